/*
 * Takes a new customer from the registration form to a confirmed phone. The form belongs to
 * registerSchema, not to the page, so it outlives the page and has to be reset explicitly. Saving
 * checks the form, asks whether this e-mail may take over, creates the account, empties the form
 * and signs the user in with the password just typed. If that sign-in yields a user, the phone is
 * confirmed here; otherwise the e-mail is left in newcomer and the login screen takes over.
 */
import { UpperCasePipe } from '@angular/common';
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule, Validators } from '@angular/forms';
import { RouterLink } from '@angular/router';
import type { ApiUser } from '@core/api/api-user';
import { apiErrorMessage } from '@core/api/api-error';
import { AuthService } from '@core/auth/auth.service';
import { CredentialFieldComponent } from '@core/auth/fields/credential-field.component';
import { NewPasswordComponent } from '@core/auth/fields/new-password.component';
import type { SignedInUser } from '@core/auth/signed-in-user';
import { UserService } from '@core/auth/user.service';
import { VALIDATION_PHONE } from '@core/auth/user-validation';
import { AbstractComponent } from '@core/base/abstract-component';
import { AppConfig } from '@core/config/app-config';
import { InputComponent } from '@core/controls/input.component';
import { ToggleComponent } from '@core/controls/toggle.component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { withAccessoryBar } from '@core/plugins/keyboard.plugin';
import { normalizePhoneNumber } from '@core/util/phone';
import { goOnWith } from '@core/util/told';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { IonButton, IonContent, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { first } from 'rxjs';
import { newcomer } from './newcomer';
import { invitation } from './referral';
import { registerSchema } from './register.schema';

/** A private person opens an account, and confirms their phone to finish it. */
@Component({
  selector: 'app-register',
  imports: [
    CredentialFieldComponent,
    ErrorMessageComponent,
    InputComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonSpinner,
    NewPasswordComponent,
    PageHeader,
    ReactiveFormsModule,
    RouterLink,
    ToggleComponent,
    TranslatePipe,
    UpperCasePipe,
  ],
  templateUrl: './register.page.html',
  styleUrl: './register.page.css',
})
export class RegisterPage extends AbstractComponent {
  private readonly auth = inject(AuthService);
  private readonly user = inject(UserService);

  /**
   * The shared instance: a page opened later finds the values, validators and dirty state that the
   * previous one left.
   */
  readonly frm = registerSchema.detail.frm;
  readonly multiFlota = AppConfig.multiFlota;
  readonly registerExclusive = AppConfig.registerExclusive;
  /**
   * Looks at the top-level routes only; a nested "legal" path would not count.
   */
  readonly hasLegal = this.router.config.some(({ path }) => path === 'legal');
  /**
   * Set by each attempt to save, even one that canSave turns down.
   */
  submitted = false;
  isSaving = false;

  constructor() {
    super();
    withAccessoryBar();
    // Whoever turned back leaves nothing to the next person, though this screen has gone by then.
    const { frm } = this;
    // Waits for the first truthy admission and then completes by itself. It is not tied to the
    // life of the page, because the admission may come after the page has been left.
    this.auth.admission.pipe(first(Boolean)).subscribe(() => frm.reset());
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { codigoReferido } = this.frm.controls;
    // Replaces whatever validators the shared control had, so that repeated visits do not pile
    // them up; null removes them. The new rule takes effect only with the update on the next line.
    codigoReferido.setValidators(this.registerExclusive ? Validators.required : null);
    codigoReferido.updateValueAndValidity({ emitEvent: false });
    this.follow(this.route.queryParams, (params) => {
      // An address without a code leaves the field alone, so a code typed earlier survives.
      if (!params['codigoReferido']) return;
      invitation.followed = true;
      // A value set from code does not mark the form dirty, so an invitation alone is not enough
      // for canSave.
      codigoReferido.setValue(params['codigoReferido'], { emitEvent: false });
    });
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    void this.theme.checkStatusBar(this);
  }

  get canSave(): boolean {
    // The conditions are tested here because their control has no validator. It may hold a boolean
    // or a number, so false and 0 both refuse while true and 1 both accept. A form that has just
    // been reset is not dirty and cannot be saved either.
    return this.frm.valid && this.frm.dirty && !this.isSaving && !!this.frm.controls.aceptoCondiciones.value;
  }

  async save(): Promise<void> {
    this.submitted = true;
    if (!this.canSave) return;
    // Set before the first await, so a second tap finds canSave false. Each way out below has to
    // clear it again.
    this.isSaving = true;
    if (!(await this.auth.mayTakeOver(this.frm.getRawValue().email))) {
      this.isSaving = false;
      return;
    }
    const loader = await this.presentLoader('register.checkingPhone').catch(goOnWith(null));
    // A snapshot that must be taken before the form is reset: the password for signing in and the
    // e-mail for the login screen are read from it afterwards. The language in use replaces the
    // idLang of the form, which starts as null.
    const record = {
      ...this.frm.getRawValue(),
      idLang: this.localize.language.idreg,
    };
    // Phone numbers go out normalized, and one that comes out empty is sent as null rather than as
    // an empty string.
    const result = await this.auth.register(registerSchema.name, {
      ...record,
      telefono: normalizePhoneNumber(record.telefono) || null,
      telefono2: normalizePhoneNumber(record.telefono2) || null,
    });
    this.isSaving = false;
    // A refused registration keeps the form filled in, so the user can correct it and save again.
    if (!result.status) {
      await this.dismissLoader(loader);
      await this.showAlert({ header: apiErrorMessage(result.error) ?? 'common.unexpectedError' });
      return;
    }
    // The account exists: nobody who comes to this screen next needs to see its data.
    this.frm.reset();
    // Otherwise the emptied form would still count as submitted.
    this.submitted = false;
    // By now the account exists, so a failed sign-in must not look like a failed registration; it
    // leads to the login screen below instead.
    const user = await this.signIn(result.row, record.passwords.password).catch(goOnWith(null));
    await this.dismissLoader(loader);
    if (user) return this.confirmPhone(user);
    // Has to be set before the navigation, for the login screen to begin with it.
    newcomer.email = record.email;
    await this.showAlert({ header: 'register.accountIsThere', message: 'register.signInToGoOn' });
    await this.nav.navigateRoot('/login', { animationDirection: 'back' });
  }

  /**
   * Asks for neither navigation nor a loader: save still shows its own loader, and confirming the
   * phone comes next.
   */
  private signIn({ idLang, email = '' }: ApiUser, password: string): Promise<SignedInUser> {
    return this.auth.login(
      { idLang, email, password, allowStoreCredentials: false },
      { blobs: 'force', userSettings: 'force', navigate: false, showLoader: false },
    );
  }

  /**
   * Only the phone is required here; the e-mail is passed along without prompting for its
   * validation.
   */
  private async confirmPhone({ telefono, email, pins }: SignedInUser): Promise<void> {
    await this.showAlert({ header: 'user.validation', message: 'register.pinSent' });
    const confirmed = await this.user.showValidation('login', {
      required: [VALIDATION_PHONE],
      telefono,
      email,
      pins,
      promptEmailValidation: false,
    });
    // Without confirmation the login screen replaces this one in the history, so going back does
    // not return to the registration.
    if (confirmed) await this.showAlert({ header: 'register.enhorabuena', message: 'register.success' });
    else await this.nav.navigateForward('/login', { replaceUrl: true });
  }
}
