import { Component, inject, ViewChild, ViewEncapsulation } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { apiErrorMessage } from '@core/api/api-error';
import { ServerPresence } from '@core/api/server-presence';
import { VersionControlService } from '@app/version-control/version-control.service';
import { AuthService, type LoginCredentials } from '@core/auth/auth.service';
import { BiometricAuthService } from '@core/auth/biometric-auth.service';
import { CredentialFieldComponent } from '@core/auth/fields/credential-field.component';
import { credentialRules } from '@core/auth/fields/credential-rules';
import '@core/auth/fields/sign-in-icons';
import type { SignedInUser } from '@core/auth/signed-in-user';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { showOverlay } from '@core/base/show-overlay';
import { AppConfig } from '@core/config/app-config';
import { CheckboxComponent } from '@core/controls/checkbox.component';
import { AppPlugin } from '@core/plugins/app.plugin';
import { CredentialStorePlugin } from '@core/plugins/credential-store.plugin';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { SplashScreenPlugin } from '@core/plugins/splash-screen.plugin';
import { goOnWith } from '@core/util/told';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { LOGO_KEY } from '../flotas/flota.model';
import { newcomer } from './newcomer';
import { invitation, referralCode } from './referral';

const REFERRAL_AFTER_MS = 1500;
/** Milliseconds until a session that waits is tried again. */
const RETRY_AFTER_MS = 8_000;

/** Where everybody enters the console. */
@Component({
  selector: 'app-login',
  imports: [
    CheckboxComponent,
    CredentialFieldComponent,
    IonButton,
    IonContent,
    IonIcon,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './login.page.html',
  styleUrl: './login.page.css',
  // The rows inside the fields take their look from here too.
  encapsulation: ViewEncapsulation.None,
})
export class LoginPage extends AbstractComponent {
  readonly auth = inject(AuthService);
  private readonly user = inject(UserService);
  private readonly version = inject(VersionControlService);
  private readonly biometric = inject(BiometricAuthService);
  private readonly device = inject(DevicePlugin);
  private readonly server = inject(ServerPresence);
  private readonly keyboard = inject(KeyboardPlugin);
  private readonly splash = inject(SplashScreenPlugin);
  private readonly app = inject(AppPlugin);

  readonly languages = AppConfig.language;
  readonly registerEnabled = AppConfig.registerEnabled;
  readonly title = AppConfig.app.title;
  readonly canContact = this.router.config.some(({ path }) => path === 'contactar');

  readonly frm = new FormGroup({
    idLang: new FormControl(this.languages.default.idreg, {
      nonNullable: true,
      validators: Validators.required,
    }),
    email: new FormControl('', { nonNullable: true, validators: credentialRules.email }),
    password: new FormControl('', {
      nonNullable: true,
      validators: [Validators.required, credentialRules.password],
    }),
    allowStoreCredentials: new FormControl<boolean | number>(false, { nonNullable: true }),
  });

  @ViewChild('email') private readonly emailField?: CredentialFieldComponent;
  @ViewChild('password') private readonly passwordField?: CredentialFieldComponent;

  /** Address prefix of the pictures of the client's own fleet, which may have none for this place. */
  fleetPictures = '';
  readonly canRemember = inject(CredentialStorePlugin).isAvailable;
  signingIn = false;
  /** This version of the console will do. */
  isVersionChecked = false;
  biometricEnabled = false;
  buttonBiometricIcon = 'finger-print';
  buttonBiometricText = '';

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.frm.controls.idLang.valueChanges, (idLang) => {
      this.localize.setLanguage(idLang);
      void this.checkBiometric();
    });
    this.follow(this.server.returned, () => void this.resume());
    this.resumeLater();
    this.follow(this.auth.enteredElsewhere, () => void this.resume());
    this.follow(this.app.appUrlOpenSubject, ({ url }) => this.checkReferral(url));
    if (!invitation.followed) {
      void this.app.getLaunchUrl().then((launch) => this.checkReferral(launch?.url));
    }
  }

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    if (!this.device.instant.isRealPhone) this.offerFocus(500, () => this.emailField);
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    void this.checkCredentials();
    void this.checkBiometric();
    this.user.storage.get<string>(LOGO_KEY).then(
      (prefix) => (this.fleetPictures = prefix ?? ''),
      () => undefined,
    );
  }

  override ionViewDidEnter(): void {
    void this.splash.hide();
    void this.checkVersion();
    this.later(500, () => void this.theme.checkStatusBar(this));
  }

  get canLogin(): boolean {
    const { email, password } = this.frm.controls;
    return this.frm.valid && !!email.value && !!password.value && !this.signingIn;
  }

  /** Only a language that was picked here becomes the account's: it has its own. */
  private get typed(): LoginCredentials {
    const { idLang, ...credentials } = this.frm.getRawValue();
    return { ...credentials, ...(this.frm.controls.idLang.dirty && { idLang }) };
  }

  async login(credentials: LoginCredentials = this.typed): Promise<void> {
    if (this.signingIn) return;
    this.signingIn = true;
    try {
      if (!(await this.auth.mayTakeOver(credentials.email))) return;
      const user: SignedInUser = await this.auth.login(credentials, {
        blobs: 'force',
        userSettings: 'check',
        navigate: false,
      });
      await this.remember(credentials, user);
      if (user.deletedDevicesFromOtherUsers) {
        void this.showAlert({
          header: 'common.Atencion',
          message: 'devices.deletedDevicesFromOtherUsers',
        });
      }
      void this.keyboard.hide();
      const isIn = await this.user.validate('login');
      // The next person at this screen finds no password in it.
      this.frm.controls.password.reset();
      if (!isIn) await this.recallPassword();
    } catch (error) {
      void this.keyboard.hide();
      const words = apiErrorMessage(error) ?? 'common.unexpectedError';
      // The code of alerts may be what didn't come.
      if (!(await this.showAlert({ header: words }))) this.auth.farewell = words;
    } finally {
      this.signingIn = false;
    }
  }

  async biometricLogin(): Promise<void> {
    try {
      const stored = await this.biometric.login();
      if (!stored) throw new Error('login.biometricMissing');
      const { email, password } = stored;
      await this.login({ ...this.typed, email, password });
    } catch (error) {
      await this.showAlert({ header: apiErrorMessage(error) ?? 'common.unexpectedError' });
    }
  }

  async recover(): Promise<void> {
    const email = await showOverlay<string>(this, 'recovery', async () => {
      const { RecoveryComponent } = await import('./recovery.component');
      return this.popoverCtrl.create({
        component: RecoveryComponent,
        componentProps: { current: this.typed },
        cssClass: 'popover-content-recovery',
        translucent: false,
      });
    });
    if (email) this.frm.controls.email.setValue(email);
    await (email ? this.passwordField : this.emailField)?.setFocus();
  }

  register(): void {
    void this.navigate(['register']);
  }

  contact(): void {
    void this.navigate(['contactar']);
  }

  private async checkVersion(): Promise<void> {
    this.isVersionChecked = false;
    this.isVersionChecked = await this.version.check();
  }

  /** Whoever landed here for want of a network goes on working, unless somebody has begun to sign in. */
  private async resume(): Promise<void> {
    if (this.frm.pristine && (await this.user.get())) {
      await this.nav.navigateRoot(this.auth.wanted || '/home');
    }
  }

  /** A server that was there all the while, and left only the session's question unanswered, never returns. */
  private resumeLater() {
    this.later(RETRY_AFTER_MS, () => {
      if (this.auth.farewell === 'auth.waiting' && this.server.isThere) void this.resume();
      this.resumeLater();
    });
  }

  /** Fills in what this device remembers; whatever was typed meanwhile stays. */
  private async checkCredentials(): Promise<void> {
    const stored = await this.user.getCredentials().catch(goOnWith());
    const { idLang, email, password, allowStoreCredentials } = this.frm.controls;
    if (idLang.pristine) idLang.setValue(stored?.idLang ?? (await this.deviceLanguage()));
    const opened = newcomer.email;
    newcomer.email = '';
    if (!opened && (email.dirty || password.dirty)) return;
    email.setValue(opened || (stored?.email ?? ''));
    password.setValue(opened ? '' : (stored?.password ?? ''));
    allowStoreCredentials.setValue(!!stored && !opened);
  }

  /** Whoever turned back at the PIN finds what this device remembers of them. */
  private async recallPassword(): Promise<void> {
    const stored = await this.user.getCredentials().catch(goOnWith());
    const { email, password } = this.frm.controls;
    if (stored?.email === email.value && password.pristine) password.setValue(stored.password);
  }

  private async deviceLanguage(): Promise<number> {
    const isoCode = await this.device.getIsoCode().catch(goOnWith(''));
    return this.languages.available.find((language) => language.isoCode === isoCode)?.idreg ?? 1;
  }

  private async remember(credentials: LoginCredentials, user: SignedInUser): Promise<void> {
    const { email, password, allowStoreCredentials } = credentials;
    const { idLang } = user;
    const security = user.device?.security;
    if (security && !security.idDevice) security.allowStoreCredentials = allowStoreCredentials;
    try {
      if (allowStoreCredentials) await this.user.setCredentials({ idLang, email, password });
      else await this.user.removeCredentials();
    } catch (error) {
      console.error('LoginPage.remember()', error);
    }
  }

  private async checkBiometric(): Promise<void> {
    if (!(await this.device.isRealPhone) || !(await this.biometric.enabled())) return;
    try {
      const tipo = await this.biometric.getTouchType();
      this.biometricEnabled = !!tipo;
      this.buttonBiometricIcon = tipo === 'FaceID' ? 'happy-outline' : 'finger-print';
      this.buttonBiometricText = this.translate.instant('login.scan_con', { tipo });
    } catch (error) {
      console.warn('LoginPage.checkBiometric()', error);
    }
  }

  /** An address that invites to register brings the code of whoever invites. */
  private checkReferral(url: string | undefined): void {
    const codigoReferido = referralCode(url);
    if (!codigoReferido) return;
    this.later(
      REFERRAL_AFTER_MS,
      () => void this.navigate(['register'], { queryParams: { codigoReferido } }),
    );
  }
}
