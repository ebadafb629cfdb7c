/*
 * Runs password recovery as one form that is sent twice. The first send posts the e-mail to ask
 * for a PIN; askForPin then reveals the PIN field and makes it required. The second send posts the
 * same form to the login endpoint, and enter closes this dialog and hands the returned user to the
 * auth service. The showPIN flag decides which of the two happens, while loading blocks a further
 * send until the current one has ended.
 */
import { UpperCasePipe } from '@angular/common';
import { Component, inject, Input, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { apiErrorMessage } from '@core/api/api-error';
import { ApiService } from '@core/api/api.service';
import { AuthService, type LoginCredentials } from '@core/auth/auth.service';
import { CredentialFieldComponent } from '@core/auth/fields/credential-field.component';
import { credentialRules } from '@core/auth/fields/credential-rules';
import type { SignedInUser } from '@core/auth/signed-in-user';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { InputComponent } from '@core/controls/input.component';
import { readClipboard } from '@core/plugins/clipboard';
import { EnterSubmits } from '@core/widgets/enter-submits.directive';
import { IonButton, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom, type Observable } from 'rxjs';
import { lostPassword } from '../usuarios/shared/lost-password';

/** For those who forgot their password: a PIN by e-mail, and with it into the console and its security settings. */
@Component({
  selector: 'app-recovery',
  imports: [
    CredentialFieldComponent,
    EnterSubmits,
    InputComponent,
    IonButton,
    IonIcon,
    IonSpinner,
    ReactiveFormsModule,
    TranslatePipe,
    UpperCasePipe,
  ],
  template: `
    <form class="boxed-fields" enterSubmits [formGroup]="frm" (ngSubmit)="send()">
      <ion-icon class="key" src="assets/icon/key.svg" aria-hidden="true" />
      <h2>{{ 'login.forgot_pass' | translate }}</h2>
      <credential-field #email kind="email" name="email" placeholder="login.email" autocomplete="username" />
      @if (showPIN) {
        <app-input
          #pin
          formControlName="pin"
          placeholder="PIN"
          inputmode="numeric"
          autocomplete="one-time-code"
          [isNew]="true"
        >
          <ion-button
            slot-end
            fill="clear"
            [attr.aria-label]="'login.pastePin' | translate"
            (click)="paste()"
          >
            <ion-icon slot="icon-only" name="clipboard-outline" aria-hidden="true" />
          </ion-button>
        </app-input>
      }
      <div class="buttons">
        <ion-button fill="clear" color="medium" (click)="close()">
          {{ 'buttons.cancel' | translate | uppercase }}
        </ion-button>
        <ion-button type="submit" [color]="frm.valid ? 'primary' : 'medium'" [disabled]="!canSend">
          @if (loading) {
            <ion-spinner slot="start" />
          }
          {{ 'buttons.send' | translate | uppercase }}
        </ion-button>
      </div>
    </form>
  `,
  styles: `
    form {
      padding: 1.25rem;
    }
    .key {
      color: var(--accent-text);
      display: block;
      font-size: var(--icon-large);
      margin: 0 auto;
    }
    h2 {
      font-size: var(--text-large);
      margin-block: 0.75rem 1rem;
      text-align: center;
    }
    credential-field {
      display: block;
      margin-bottom: 0.75rem;
    }
    .buttons {
      display: flex;
      gap: 0.5rem;
      justify-content: end;
      margin-top: 1rem;
    }
  `,
})
export class RecoveryComponent extends AbstractComponent {
  private readonly api = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly user = inject(UserService);

  /**
   * The PIN has no validators at first, so the e-mail alone makes the form valid for the first
   * send; askForPin adds them later.
   */
  readonly frm = new FormGroup({
    email: new FormControl('', {
      nonNullable: true,
      validators: [Validators.required, credentialRules.email],
    }),
    pin: new FormControl('', { nonNullable: true }),
  });
  /** The language that somebody has picked on the login screen. Without one the account keeps its own. */
  private picked?: number;
  /** The PIN has been sent: now it is asked for. */
  showPIN = false;
  loading = false;

  @ViewChild('email') private readonly emailField?: CredentialFieldComponent;

  /**
   * A setter rather than a plain field, because the PIN input exists only once showPIN has
   * rendered it. Angular also calls this with undefined while the input is absent, hence the
   * check.
   */
  @ViewChild('pin') protected set pinField(field: InputComponent | undefined) {
    if (field) this.later(100, () => void field.setFocus());
  }

  /**
   * Credentials without an e-mail empty the field rather than leave an earlier value in it.
   */
  @Input() set current(credentials: Partial<LoginCredentials> | undefined) {
    this.frm.controls.email.setValue(credentials?.email ?? '', { emitEvent: false });
    this.picked = credentials?.idLang;
  }

  override ionViewDidEnter(): void {
    void this.emailField?.setFocus();
  }

  get canSend(): boolean {
    return this.frm.valid && !this.loading;
  }

  async send(): Promise<void> {
    // This return stands before the try on purpose: a second submit during a request must not
    // reach the finally block, which would clear loading for the request still running.
    if (!this.canSend) return;
    this.loading = true;
    try {
      // Asked only when a PIN is about to sign somebody in, not when one is merely requested. A
      // refusal leaves through the finally block, so the form can be used again.
      if (this.showPIN && !(await this.auth.mayTakeOver(this.frm.controls.email.value))) return;
      const device = await this.auth.device.ready();
      // A missing language adds no idLang key at all. With picked = 2 the body is idLang 2, email,
      // pin and device; with picked undefined it is just the last three. On the first send pin is
      // an empty string.
      const body = { ...(this.picked && { idLang: this.picked }), ...this.frm.getRawValue(), device };
      const settings = { blobs: 'force', userSettings: 'check' } as const;
      if (this.showPIN)
        await this.enter(await firstValueFrom(this.api.post<SignedInUser>('login', body, settings)));
      else await this.askForPin(this.api.post('passwordRecoveryPIN', body));
    } catch (error) {
      // Both steps are awaited inside the try, so a failed request for the PIN and a failed login
      // end here alike. Errors without a message of their own get the general text.
      await this.showAlert({
        header: 'common.Atencion',
        message: apiErrorMessage(error) ?? 'common.unexpectedError',
      });
    } finally {
      this.loading = false;
    }
  }

  async paste(): Promise<void> {
    try {
      // Copied text often brings spaces along, and the digits-only pattern would reject them: "
      // 123456 " has to become "123456".
      this.frm.controls.pin.setValue((await readClipboard()).trim());
    } catch (error) {
      // An unreadable clipboard leaves the field as it was, and the PIN can still be typed.
      console.error('Cannot read clipboard text: ', error);
    }
  }

  /**
   * If the request fails, the await throws before showPIN changes, so the next send asks for a PIN
   * again instead of trying to log in.
   */
  private async askForPin(request: Observable<unknown>): Promise<void> {
    await firstValueFrom(request);
    await this.showAlert({ message: 'recovery.Enviado_email' });
    this.showPIN = true;
    const { pin } = this.frm.controls;
    // Six digits or more: "12345" is refused, "123456" and "1234567" pass.
    pin.setValidators([Validators.required, Validators.pattern(/^\d{6,}$/)]);
    // Setting validators does not run them. Without this call the form would still count as valid
    // with an empty PIN, and the send button would stay enabled.
    pin.updateValueAndValidity();
  }

  /** The back-end has let the user in: however the alert closes, so does the console. */
  private async enter(user: SignedInUser): Promise<void> {
    // Closes first, with the e-mail as the result; the remaining steps run on although the dialog
    // is gone.
    await this.close(this.frm.controls.email.value);
    await this.showAlert({ message: 'recovery.contrasenyaModificada' });
    // Noted before doLogin starts, so that it is already in place for whatever the login sets off.
    lostPassword.of(user.idreg);
    await firstValueFrom(this.auth.doLogin(user, 'login'));
    // Comes last because it needs the login above to have completed.
    await this.user.validate('login');
  }
}
