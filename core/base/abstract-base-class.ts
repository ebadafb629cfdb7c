import { inject, Injectable, type InjectionToken, Injector, NgZone } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { AppConfig } from '@core/config/app-config';
import { environment } from '@core/config/build';
import { deepClone } from '@core/util/deep';
import { safeJsonStringify } from '@core/util/json';
import { toAsync, type MaybeAsync } from '@core/util/streams';
import { isTold, markTold } from '@core/util/told';
import type {
  ActionSheetButton as KitActionSheetButton,
  ActionSheetController,
  ActionSheetOptions as KitActionSheetOptions,
  AlertButton,
  AlertController,
  AlertOptions as KitAlertOptions,
  LoadingController,
  ModalController,
  PopoverController,
  SpinnerTypes,
  ToastController,
  ToastOptions as KitToastOptions,
} from '@ionic/angular';
import { NavController } from '@ionic/angular/nav-controller';
import { TranslateService } from '@ngx-translate/core';
import { defer, type Observable } from 'rxjs';
import { failureText, NoAnswerError } from '../api/api-error';
import { AlertQueue, type AlertAnswer, type QueuedAlert } from './alert-queue';
import { formatOnly, overlayText } from './overlay-text';
import {
  ACTION_SHEETS,
  ALERTS,
  type Controller,
  LOADERS,
  MODALS,
  type Overlays,
  POPOVERS,
  TOASTS,
} from './overlays';
import { type PageExtras, withInputs } from './page-inputs';
import { panelOf, PanelWindow } from './panel-window';
import { SESSION_ENDED, SessionScope } from './session-scope';
import { leaveWithPage } from './show-overlay';

export interface AlertOptions extends Omit<KitAlertOptions, 'message'> {
  /** Translation key; `interpolateMessage` holds its values, which are escaped. */
  message?: string;
  interpolateMessage?: object;
  YesNo?: boolean;
  NoButtonId?: string;
  YesButtonId?: string;
  /** "Yes" loses or costs something, or is what few want: a quick Enter says no. */
  isRisky?: boolean;
  /** Asked when its turn has come: what is settled by then is not said. */
  isWanted?: () => boolean;
}

export interface ToastOptions extends Omit<KitToastOptions, 'message'> {
  message?: string;
  interpolateMessage?: object;
}

export interface AlertErrorOptions {
  /** The failure, normally an API error body. */
  error?: unknown;
  header?: string;
  message?: string;
  interpolateParams?: object;
  /** Pass the failure on once it has been shown. */
  emitError?: boolean;
  /** Wait until the user has read the alert. */
  synchronously?: boolean;
}

export interface ActionSheetButton<T = unknown> extends Omit<KitActionSheetButton, 'handler'> {
  handler?: (...args: never[]) => MaybeAsync<T>;
}

export interface ActionSheetOptions<T = unknown> extends Omit<KitActionSheetOptions, 'buttons'> {
  /** The object on which the handlers run. */
  host?: object;
  showCancelButton?: boolean;
  cancelHandler?: () => MaybeAsync<T>;
}

const CONFIRMED = 'confirm';

/** A toast shows by its icon what kind of news it is. */
const TOAST_ICONS: Record<string, string> = {
  danger: 'alert-circle',
  success: 'checkmark-circle',
  warning: 'warning',
};

/** What every screen and service has at hand, and the one way in which all of them talk to the user. */
@Injectable()
export abstract class AbstractBaseClass {
  readonly injector: Injector;

  constructor(injector: Injector = inject(Injector)) {
    this.injector = injector;
  }

  get debug(): boolean {
    return AppConfig.debugEnabled;
  }

  // Hundreds of controls extend this class and few need more than one of these: each is looked up when asked for.
  get translate(): TranslateService {
    return this.injector.get(TranslateService);
  }
  get router(): Router {
    return this.injector.get(Router);
  }
  get route(): ActivatedRoute {
    return this.injector.get(ActivatedRoute);
  }
  get alertCtrl(): Overlays<AlertController> {
    return this.overlaysOf(ALERTS);
  }
  get toastCtrl(): Overlays<ToastController> {
    return this.overlaysOf(TOASTS);
  }
  get actionSheetCtrl(): Overlays<ActionSheetController> {
    return this.overlaysOf(ACTION_SHEETS);
  }
  get loadingCtrl(): Overlays<LoadingController> {
    return this.overlaysOf(LOADERS);
  }
  get popoverCtrl(): Overlays<PopoverController> {
    return this.overlaysOf(POPOVERS);
  }
  get modalCtrl(): Overlays<ModalController> {
    return this.overlaysOf(MODALS);
  }
  get zone(): NgZone {
    return this.injector.get(NgZone);
  }
  get nav(): NavController {
    return this.injector.get(NavController);
  }

  /** What a screen of an ended session still wants to show, or where it wants to go, is nothing to whoever sits here. */
  isSessionOver(): boolean {
    return false;
  }

  /** A page that stands in a panel leads to others in the same panel. */
  async navigate(commands: readonly unknown[], extras?: PageExtras): Promise<boolean> {
    if (this.isSessionOver()) return false;
    const { router } = this;
    return this.inPanel((panel) =>
      this.zone.run(async () =>
        panel
          ? !!(await panel.open(router.createUrlTree(commands, extras), extras))
          : router.navigate(commands, extras && withInputs(extras)),
      ),
    );
  }

  /** What this screen opens lies over the panel in which it stands. */
  protected inPanel<T>(work: (panel?: PanelWindow) => T): T {
    const panel = panelOf(this.injector);
    return panel ? panel.run(() => work(panel)) : work();
  }

  /**
   * Opens a page that takes over what is known already: `openWith(service, { preloadedRow: row }, () =>
   * this.navigate(…))`. The letter lies in the service until that page takes it, and for a page in a panel with that
   * panel; when none opens, nobody finds it.
   */
  openWith<Service extends object, Opened>(
    service: Service,
    letter: Partial<Service>,
    open: () => Promise<Opened>,
  ): Promise<Opened> {
    return this.inPanel(async (panel) => {
      const letters: Partial<Service> = panel?.lettersIn(service) ?? service;
      Object.assign(letters, letter);
      let opened: Opened | false = false;
      try {
        return (opened = await open());
      } finally {
        const names = opened === false ? (Object.keys(letter) as (keyof Service)[]) : [];
        for (const name of names) if (letters[name] === letter[name]) letters[name] = undefined;
      }
    });
  }

  /** What was left for this page, which nobody else finds any more. */
  takeFrom<Service extends object, Name extends keyof Service>(
    service: Service,
    name: Name,
  ): Service[Name] | undefined {
    return this.inPanel((panel) => {
      const letters: Partial<Service> = panel?.lettersIn(service) ?? service;
      const letter = letters[name];
      letters[name] = undefined;
      return letter;
    });
  }

  async navPop(): Promise<boolean> {
    if (this.isSessionOver()) return false;
    return this.zone.run(() => this.nav.pop());
  }

  /**
   * Shows an alert when those before it have been answered. A question (`YesNo`) answers true for Yes and false
   * however else it closes; any other alert answers true when it closes, and false when the session has ended over it.
   */
  async showAlert(options: AlertOptions): Promise<boolean> {
    const { interpolateMessage, YesNo, NoButtonId, YesButtonId, isRisky, buttons, ...rest } = options;
    const question = !!YesNo && !buttons?.length;
    const alert: QueuedAlert = {
      ...rest,
      header: this.text(rest.header),
      subHeader: this.text(rest.subHeader),
      message: rest.message && overlayText(this.translate, rest.message, interpolateMessage),
      buttons: buttons?.length
        ? buttons.map((button) => this.translateButton(button))
        : question
          ? this.questionButtons(NoButtonId, YesButtonId, isRisky)
          : [{ id: 'AlertButtonAceptar', text: this.translate.instant('buttons.accept') }],
      ...(question && {
        focused: isRisky ? (NoButtonId ?? 'AlertButtonNo') : (YesButtonId ?? 'AlertButtonYes'),
      }),
    };
    try {
      const { role } = await this.queueAlert(alert);
      return question ? role === CONFIRMED : role !== SESSION_ENDED;
    } catch (error) {
      console.error(`${this.constructor.name}.showAlert() =>`, error);
      return false;
    }
  }

  /** Settles when the toast has gone. */
  async showToast(options: ToastOptions = {}): Promise<void> {
    const {
      interpolateMessage,
      icon = TOAST_ICONS[options.color ?? ''] ?? 'notifications',
      ...rest
    } = options;
    const toast = await this.toastCtrl.create({
      duration: 2000,
      position: 'top',
      cssClass: 'toast-custom-class',
      ...rest,
      header: this.text(rest.header),
      message: rest.message && overlayText(this.translate, rest.message, interpolateMessage),
      buttons: rest.buttons ?? [{ text: '', icon, side: 'start' }],
    });
    const gone = toast.onDidDismiss();
    await toast.present();
    await gone;
  }

  /**
   * Answers what the handler of the chosen button answers: a value, a promise's value or a stream's first value.
   * Fails with "cancel" when the sheet closes without a choice, unless there is a `cancelHandler`.
   */
  async showActionSheet<T = unknown>(
    buttons: readonly ActionSheetButton<T>[],
    options: ActionSheetOptions<T> = {},
    ...args: unknown[]
  ): Promise<T> {
    const { host = this, showCancelButton = true, cancelHandler, ...rest } = options;
    let answer: Promise<T> | undefined;
    const choose = (handler?: ActionSheetButton<T>['handler']) => () => {
      answer = (async () => toAsync(handler?.apply(host, args as never[]) as MaybeAsync<T>))() as Promise<T>;
      // The failure is the caller's, who hears of it once the sheet has closed.
      answer.catch(() => undefined);
    };
    const sheet = await this.actionSheetCtrl.create({
      ...rest,
      header: this.text(rest.header),
      subHeader: this.text(rest.subHeader),
      buttons: [
        ...buttons.map(({ handler, text, ...button }) => ({
          ...button,
          text: this.text(text),
          handler: choose(handler),
        })),
        ...(showCancelButton ? [{ text: this.translate.instant('buttons.cancel'), role: 'cancel' }] : []),
      ],
    });
    const closing = sheet.onWillDismiss();
    leaveWithPage(this.router, sheet);
    await sheet.present();
    const { role } = await closing;
    if (answer) return answer;
    if (cancelHandler && role !== SESSION_ENDED) return (await toAsync(cancelHandler.call(host))) as T;
    throw 'cancel';
  }

  /** The one way to show a failure; settles when the user has read it. */
  async showError({ error, header, message, interpolateParams }: AlertErrorOptions): Promise<void> {
    markTold(error);
    const own = (error ?? {}) as { header?: string; message?: string };
    const general = message ?? 'common.unexpectedError';
    // What the server says is for developers; that it said nothing is for everybody.
    const readable = error instanceof NoAnswerError || !environment.production;
    try {
      await this.queueAlert({
        header: this.text(header ?? own.header ?? 'common.error'),
        message:
          overlayText(this.translate, (readable && own.message) || general, interpolateParams) ||
          formatOnly(safeJsonStringify(error)),
        buttons: [this.translate.instant('buttons.accept')],
      });
    } catch (failure) {
      console.error(`${this.constructor.name}.showError() =>`, failure);
    }
  }

  /**
   * Says why there is no answer, in the server's words, to whoever waits for one: `.catch((error) =>
   * this.tellFailure(error))`. Nobody is told twice of the same failure.
   */
  async tellFailure(error: unknown, header = 'common.Atencion'): Promise<undefined> {
    if (isTold(error)) return;
    markTold(error);
    await this.showAlert({ header, message: failureText(error) });
  }

  /**
   * The same within a stream. Given only the `error`, it passes it on once the user has read it:
   * `catchError((error) => this.alertError({ error }))`. With `emitError` false the caller's stream ends normally
   * with an empty value.
   */
  alertError(options: AlertErrorOptions & { error: unknown; emitError?: true }): Observable<never>;
  alertError(options?: AlertErrorOptions): Observable<undefined>;
  alertError(options: AlertErrorOptions = {}): Observable<undefined> {
    const { error, emitError = !!error, synchronously = !!error } = options;
    return defer(async () => {
      const closed = this.showError(options);
      if (synchronously) await closed;
      if (emitError) throw error;
      return undefined;
    });
  }

  /** A deep copy; class instances become plain records. */
  clone<T>(value: T): T {
    return deepClone(value);
  }

  async presentLoader(
    text = 'api.updating',
    spinner: SpinnerTypes = 'circles',
  ): Promise<HTMLIonLoadingElement> {
    // Some of these texts are whole sentences, with a full stop of their own.
    const message = overlayText(this.translate, text || 'api.updating').replace(/\.*$/, '...');
    const loader = await this.loadingCtrl.create({ message, spinner });
    await loader.present();
    return loader;
  }

  async dismissLoader(loader?: HTMLIonLoadingElement | null): Promise<void> {
    await loader?.dismiss();
  }

  private async queueAlert(alert: QueuedAlert): Promise<AlertAnswer> {
    if (this.isSessionOver()) return { role: SESSION_ENDED };
    return this.inPanel((panel) => (panel ?? this).injector.get(AlertQueue).show(alert));
  }

  private overlaysOf<C extends Controller>(kind: InjectionToken<Overlays<C>>): Overlays<C> {
    const overlays = this.injector.get(kind);
    const isOver = this.isSessionOver();
    if (!isOver && !this.injector.get(PanelWindow, null)) return overlays;
    const scope = this.injector.get(SessionScope);
    const create = (options: never) =>
      scope.open(
        () => this.inPanel(() => overlays.create(options)),
        () => isOver,
      );
    return { ...overlays, create };
  }

  private text(key: string | undefined): string | undefined {
    return key && this.translate.instant(key);
  }

  private translateButton(button: AlertButton | string): AlertButton | string {
    return typeof button === 'string'
      ? this.translate.instant(button)
      : { ...button, text: this.translate.instant(button.text) };
  }

  /** Yes stands out: in the colour of what is to be done, or in red where something may be lost. */
  private questionButtons(
    NoButtonId = 'AlertButtonNo',
    YesButtonId = 'AlertButtonYes',
    isRisky = false,
  ): AlertButton[] {
    const cssClass = isRisky ? 'risky' : 'main';
    return [
      { id: NoButtonId, text: this.translate.instant('buttons.no'), role: 'cancel' },
      { id: YesButtonId, text: this.translate.instant('buttons.yes'), role: CONFIRMED, cssClass },
    ];
  }

  // Nothing uses this at present.

  /** `{key, interpolateParams}` gives its translation, any other record its values joined, the rest itself. */
  resolveTranslate<T>(value: T, separator = ' '): T | string {
    if (!value || typeof value !== 'object') return value;
    if ('key' in value && 'interpolateParams' in value) {
      return this.translate.instant(value.key as string, value.interpolateParams as Record<string, unknown>);
    }
    return Object.values(value).join(separator);
  }
}
