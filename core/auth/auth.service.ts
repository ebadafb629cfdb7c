import { inject, Injectable } from '@angular/core';
import type { AbstractControl } from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import {
  BehaviorSubject,
  defer,
  first,
  firstValueFrom,
  map,
  type Observable,
  of,
  ReplaySubject,
  Subject,
  throwError,
} from 'rxjs';
import { answered, apiErrorMessage } from '../api/api-error';
import { ApiService, type ApiRequestOptions } from '../api/api.service';
import { ApiUserStore } from '../api/api-user-store';
import type { ApiUser } from '../api/api-user';
import { ServerPresence } from '../api/server-presence';
import { AbstractBaseClass, type AlertOptions } from '../base/abstract-base-class';
import { windowOf } from '../base/windows';
import { SessionScope } from '../base/session-scope';
import { EntityName, type EntityNameSource } from '../entity/entity-name';
import { DevicePlugin, type DeviceInfoRecord } from '../plugins/device.plugin';
import { OtherWindows, type WindowNews } from './other-windows';
import { Session, type SessionAction, SessionEndedError } from './session';
import { inTurn } from '@core/util/in-turn';
import { SESSION_LISTENERS } from './session-listeners';
import {
  addressesOf,
  applyRedirect,
  type ForceRedirectEnvironment,
  goBackTo,
  isApiAddress,
  isDoorCall,
  isTurnedAway,
} from './session-rules';
import type { SignedInUser } from './signed-in-user';
import { asksNothing } from './validation/requirement';
import type { ValidationOptions, ValidationPin, ValidationResult } from './validation/validation-options';

export interface LoginCredentials {
  idLang?: number;
  email: string;
  password: string;
  allowStoreCredentials?: boolean | number;
  device?: DeviceInfoRecord;
}

interface LoginOptions extends Pick<
  ApiRequestOptions,
  'blobs' | 'userSettings' | 'showLoader' | 'loaderText'
> {
  /** Go to the home screen afterwards. */
  navigate?: boolean;
}

export interface AuthenticationChangedEvent {
  isAuthenticated: boolean;
  user: SignedInUser | null;
  action: SessionAction;
}

export type RegisterResult = { status: true; row: ApiUser } | { status: false; error: unknown };

interface SendPinBody {
  /** 1 phone, 2 e-mail. */
  validationType: number;
  telefono?: string | null;
  email?: string | null;
}

interface ValidateBody {
  phonePin: string;
  emailPin: string;
  googleAuthPin: string;
  telefono?: string | null;
  email?: string | null;
}

export interface GoogleAuthCode {
  url: string;
  secretKey: string;
}

/** A token may be taken only once: who asks with it while another window's answer is late would be refused. */
const RENEWED_WITHIN_MS = 60_000;
/** The role with which the window for PINs closes once another one has had them. */
const LET_IN = 'let-in';

/** The signed-in state of the console, and the back-end's sign-in protocol. */
@Injectable({ providedIn: 'root' })
export class AuthService extends AbstractBaseClass {
  readonly device = inject(DevicePlugin);
  private readonly server = inject(ServerPresence);
  private readonly api = inject(ApiService);
  private readonly store = inject(ApiUserStore);
  private readonly listen = inject(SESSION_LISTENERS);
  private readonly scope = inject(SessionScope);
  private readonly windows = inject(OtherWindows);

  readonly authenticationChanged = new Subject<AuthenticationChangedEvent>();
  /**
   * Whether the signed-in user has been let in: PINs typed, conditions accepted. Until then there is no menu, no page
   * and no data.
   */
  readonly admission = new BehaviorSubject(false);
  /** The user may work: nothing is left to prove. Says what led there. */
  readonly validated = new Subject<'login' | 'refresh'>();
  /** The same user goes on with a new token. */
  readonly silentlyRefreshedToken = new Subject<void>();

  /** Somebody has signed in in another window of this browser. */
  readonly enteredElsewhere = new Subject<void>();
  /** The user of this window has been let in by another one: here, too, nothing is left to prove. */
  readonly letInElsewhere = new Subject<void>();

  /** Why the last session ended, as a translation key, when its user didn't end it. The login screen says it. */
  farewell = '';

  /** The page that was asked for before anybody was let in. A restored session goes on there. */
  wanted = '';

  /** What the signed-in user typed, for the security settings. Only in memory, and only while signed in. */
  password = '';

  /** Where everybody begins: an order to work elsewhere holds for whoever got it. */
  private readonly configured = addressesOf(AppConfig);
  private leaving?: Promise<void>;
  private validation?: Promise<ValidationResult>;
  private readonly session = new Session<ApiUser>({
    read: () => this.store.get(),
    // A device that can't keep the user lets them work all the same, until the window closes.
    store: (user) => this.store.set(user).catch((error) => console.error('AuthService.store() =>', error)),
    forget: () => this.store.remove(),
    isPresent: ({ idreg }) => idreg === this.store.idreg,
    tokenOf: (user) => this.store.resolveToken(user),
    renew: (token) => this.renew(token),
    alone: (renewal) => inTurn('quendra.renewal', renewal, RENEWED_WITHIN_MS),
    redirect: (answer) => this.checkForceRedirect(answer),
    here: () => {
      const addresses = addressesOf(AppConfig);
      return () => this.workAt(addresses);
    },
    ended: () => {
      this.wanted = '';
      this.admission.next(false);
      this.scope.end();
    },
    changed: (action, user) =>
      this.authenticationChanged.next({ isAuthenticated: this.isAuthenticated, user, action }),
    renewed: () => {
      this.windows.tell('renewed', this.store.idreg);
      this.silentlyRefreshedToken.next();
    },
  });

  constructor() {
    super();
    this.windows.news.subscribe((news) => void this.hear(news));
  }

  get isAuthenticated(): boolean {
    return this.session.isAuthenticated;
  }

  get isAdmitted(): boolean {
    return this.admission.value;
  }

  /**
   * Between signing in and being let in only the door's own questions are asked; the others wait. With nobody signed in
   * they are what an ended session had still in mind.
   */
  turnOf(url: string): Observable<unknown> {
    if (!isApiAddress(url, ApiService.url) || isDoorCall(url, ApiService.url)) return of(true);
    if (!this.isAuthenticated) {
      this.scope.unwind();
      return throwError(() => new SessionEndedError());
    }
    return this.scope.during(this.admission.pipe(first(Boolean)));
  }

  /** The user has proved who they are and accepted the conditions. */
  letIn(): void {
    this.farewell = '';
    this.scope.begin();
    this.admission.next(true);
    this.windows.tell('entered', this.store.idreg);
  }

  /**
   * One browser has one session. Whoever signs in while somebody else is at work in another window is asked before
   * anything is lost there.
   */
  async mayTakeOver(email: string): Promise<boolean> {
    const present = this.isAuthenticated ? this.store.instant : await this.store.readAnew();
    if (!present || present.email?.toLowerCase() === email.toLowerCase()) return true;
    return this.mayEndElsewhere({
      message: 'auth.endsElsewhere',
      interpolateMessage: { name: present.nombre },
    });
  }

  /** Asks about each thing that the other windows would lose if the session ended. */
  async mayEndElsewhere(words: Pick<AlertOptions, 'message' | 'interpolateMessage'> = {}): Promise<boolean> {
    for (const header of await this.windows.lossesElsewhere())
      if (!(await this.showAlert({ ...words, header, YesNo: true, isRisky: true }))) return false;
    return true;
  }

  async login(credentials: LoginCredentials, options: LoginOptions = {}): Promise<ApiUser> {
    const { navigate = true, showLoader = true, loaderText = 'auth.login', ...rest } = options;
    credentials.device = await this.device.ready();
    const user = await this.session.login(() =>
      this.admit(this.api.post('login', credentials, { showLoader, loaderText, ...rest })).then((answer) =>
        this.greet(answer),
      ),
    );
    this.password = credentials.password;
    if (navigate) await this.nav.navigateForward('/home', { replaceUrl: true });
    return user;
  }

  /** Takes an answer obtained elsewhere as the signed-in user. */
  doLogin(user: ApiUser, action: 'login' | 'refresh'): Observable<ApiUser> {
    return defer(async () => {
      await this.listen();
      return this.session.enter(action === 'login' ? this.greet(user) : user, action);
    });
  }

  /**
   * Signs out; with or without network nothing of the user stays on this device. `why` is a translation key, for
   * whoever didn't ask for it.
   */
  async logout({ navigate = true, why = '' } = {}): Promise<void> {
    // A stored session that waits there for the server may still be refused by it.
    const isOver = !this.isAuthenticated && this.farewell !== 'auth.waiting';
    if (isOver && this.router.url.split('?')[0] === '/login') return;
    // A question that ended with its session signs out once more, and has no better reason.
    if (!this.leaving && (why || !isOver)) this.farewell = why;
    const lastThings = why ? undefined : this.scope.finish();
    this.leaving ??= this.leave(navigate, lastThings).finally(() => (this.leaving = undefined));
    await this.leaving;
  }

  /** Forgets the user on this device and says so. */
  doLogout(): Promise<void> {
    this.password = '';
    const left = this.session.leave();
    this.workAt(this.configured);
    return left;
  }

  async canNavigate(): Promise<boolean> {
    if (this.isAuthenticated) return true;
    const asked = this.store.resolveToken(await this.store.readAnew());
    try {
      return !!this.store.resolveToken(await this.session.refresh());
    } catch (error) {
      // Somebody has typed a password meanwhile.
      if (this.isAuthenticated) return true;
      const stored = this.store.resolveToken(await this.store.readAnew());
      // Nobody has refused the session that is stored by now: it waits for the next try.
      if (stored && (stored !== asked || !isTurnedAway(error))) {
        this.farewell = 'auth.waiting';
        await this.nav.navigateRoot('/login', { animationDirection: 'back' });
      } else {
        await this.logout({ why: stored ? 'auth.sessionEnded' : '' });
      }
      return false;
    }
  }

  getToken(): Observable<string> {
    return defer(() => this.store.get()).pipe(map((user) => this.store.resolveToken(user)));
  }

  refreshToken(): Observable<string> {
    return defer(() => this.session.refresh()).pipe(map((user) => this.store.resolveToken(user)));
  }

  /** A valid token for one that the back-end calls expired. */
  exchangeToken(expired: string): Observable<string> {
    return defer(() => this.session.exchange(expired));
  }

  /** Whether a request sent with this token concerns the user who is signed in now. */
  isOwnToken(token: string): boolean {
    return this.session.owns(token, this.store.resolveToken(this.store.instant));
  }

  async register(entity: EntityNameSource, data: AbstractControl | object): Promise<RegisterResult> {
    const value = this.api.getFormValue(data) as object;
    const { confirm: _confirm, aceptoCondiciones: _accepted, ...body } = this.api.unGroupData(value);
    try {
      return {
        status: true,
        row: await answered(this.api.post<ApiUser>(`${EntityName.plural(entity)}`, body)),
      };
    } catch (error) {
      return { status: false, error };
    }
  }

  /** Asks for the PINs that the options require; a second click gets the answer to the first. */
  async showValidation(options: ValidationOptions): Promise<ValidationResult> {
    if (asksNothing(options.required)) return { status: true, validated: 0 };
    this.validation ??= this.askForPins(options).finally(() => (this.validation = undefined));
    return this.validation;
  }

  private async askForPins(options: ValidationOptions): Promise<ValidationResult> {
    const letIn = new ReplaySubject<void>();
    const elsewhere = this.letInElsewhere.subscribe(letIn);
    const modal = await this.scope.open(async () =>
      this.modalCtrl.create({
        component: await windowOf(this, 'pin'),
        componentProps: { initialize: options },
        // Closing it unanswered signs out: that takes more than a click beside it.
        backdropDismiss: false,
      }),
    );
    const closed = modal.onDidDismiss<number>();
    await modal.present();
    // Only what shows can be closed, and the PIN may have been typed before.
    letIn.subscribe(() => void modal.dismiss(undefined, LET_IN));
    const { data, role } = await closed;
    elsewhere.unsubscribe();
    return { status: !!data || role === LET_IN, validated: data || 0 };
  }

  /** Answers nothing after a failure, which the user has read by then. */
  sendPin(body: SendPinBody): Promise<ValidationPin | undefined> {
    return this.orShowFailure(this.api.post('sendPin', body));
  }

  /** The bits that the back-end confirmed, or nothing after a failure. */
  validate(body: ValidateBody): Promise<number | undefined> {
    return this.orShowFailure(this.api.post('validate', body));
  }

  requestGoogleAuthCode({ generate = false } = {}): Promise<GoogleAuthCode> {
    return answered(this.api.get(generate ? 'googleAuth?generate=true' : 'googleAuth'));
  }

  /** Follows an order to work against another environment; true when requests now go there. */
  checkForceRedirect(answer: SignedInUser): boolean {
    if (!answer.forceRedirectEnvironment) return false;
    const order = JSON.parse(answer.forceRedirectEnvironment) as ForceRedirectEnvironment;
    const moved = applyRedirect(order, AppConfig);
    if (moved) ApiService.url = AppConfig.api;
    return moved;
  }

  private workAt(addresses: Parameters<typeof goBackTo>[0]): void {
    goBackTo(addresses, AppConfig);
    ApiService.url = AppConfig.api;
  }

  private async leave(navigate: boolean, lastThings?: Promise<void>): Promise<void> {
    if (lastThings) await lastThings;
    // Signed in, the user is in memory, and the session ends before anything else can happen.
    const user = this.store.instant ?? (await this.store.get());
    this.windows.tell('left', this.store.idreg);
    const address = this.api.getUrl('logout');
    const forgotten = this.doLogout();
    if (navigate) void this.nav.navigateRoot('/login', { animationDirection: 'back' });
    try {
      await forgotten;
    } finally {
      const token = this.store.resolveToken(user);
      if (token) void this.revoke(token, address);
    }
  }

  /** The back-end that gave the token forgets it too; without network, as soon as there is one. */
  private async revoke(token: string, address: string): Promise<void> {
    if (!this.api.isConnected) {
      await firstValueFrom(this.server.returned);
    }
    // A refusal means that the token is worth nothing any more.
    this.api.get(address, { headers: { Authorization: token } }).subscribe({ error: () => undefined });
  }

  /** A new token for the former one, unless another window of the same user has got one meanwhile. */
  private async renew(token: string): Promise<ApiUser> {
    await this.store.reread();
    const { instant } = this.store;
    if (instant && this.store.resolveToken(instant) !== token) return instant;
    return this.admit(this.api.post('refreshToken', { token }, { blobs: 'check', userSettings: 'check' }));
  }

  /** One browser has one session: what becomes of it elsewhere holds here too. */
  private async hear({ event, idreg }: WindowNews): Promise<void> {
    if (!this.isAuthenticated) {
      if (event === 'entered') this.enteredElsewhere.next();
    } else if (idreg === this.store.idreg) {
      if (event === 'left') return this.follow('auth.leftElsewhere');
      this.session.succeed(this.store.resolveToken(this.store.instant));
      await this.store.reread();
      if (event === 'entered' && !this.isAdmitted) this.letInElsewhere.next();
    } else if (event === 'entered' && !(await this.store.reread())) {
      // Of two who sign in at once the last one stays, in all windows.
      const token = this.store.resolveToken(this.store.instant);
      const address = this.api.getUrl('logout');
      await this.follow();
      await this.nav.navigateRoot('/home');
      await this.revoke(token, address);
    }
  }

  /** The stored session is another one now, or none: nothing of the former one stays open here, not even its home. */
  private async follow(why = ''): Promise<void> {
    this.farewell = why;
    await this.doLogout();
    await this.nav.navigateRoot('/login', { animationDirection: 'back' });
  }

  /** The answer that signs a user in, once everybody is there who must hear of it. */
  private async admit(request: Observable<ApiUser>): Promise<ApiUser> {
    const [user] = await Promise.all([answered(request), this.listen()]);
    return user;
  }

  /** Whoever signs in proves everything anew, also on top of a session. */
  private greet(user: ApiUser): ApiUser {
    this.password = '';
    this.admission.next(false);
    return user;
  }

  private async orShowFailure<T>(request: Observable<T>): Promise<T | undefined> {
    try {
      return await answered(request);
    } catch (error) {
      await this.showAlert({
        header: (error as { header?: string }).header ?? 'common.error',
        message: apiErrorMessage(error) ?? 'common.unexpectedError',
      });
      return undefined;
    }
  }
}
