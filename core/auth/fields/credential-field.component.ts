import { booleanAttribute, Component, EventEmitter, inject, Input, Output, ViewChild } from '@angular/core';
import { ControlContainer, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { InputComponent } from '@core/controls/input.component';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import './sign-in-icons';

const KINDS = {
  email: {
    icon: 'mail-outline',
    type: 'email',
    error: 'email',
    message: 'generic.email_invalid',
    placeholder: 'common.email',
  },
  phone: {
    icon: 'call-outline',
    type: 'tel',
    error: 'pattern',
    message: 'generic.telefono_invalid',
    placeholder: 'generic.telefono',
  },
  password: {
    icon: 'lock-closed-outline',
    type: 'password',
    error: 'pattern',
    message: 'login.pass_minlength',
    placeholder: 'login.password',
  },
} as const;

/**
 * A row for an e-mail address, a phone number or a password, with its message; passwords can be looked at. What
 * stands inside is shown at its end.
 */
@Component({
  selector: 'credential-field',
  imports: [ErrorMessageComponent, InputComponent, IonButton, IonIcon, ReactiveFormsModule, TranslatePipe],
  host: { '[attr.name]': 'name' },
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    <app-input
      [autocomplete]="autocomplete"
      [clearOnEdit]="false"
      [enabled]="enabled"
      [enterkeyhint]="enterkeyhint"
      [formControlName]="name"
      [icon]="icon ?? look.icon"
      [invalid]="checkTouched ? '' : hasError(look.error)"
      [isNew]="checkTouched"
      [label]="label"
      [placeholder]="label ? '' : placeholder || look.placeholder"
      [required]="required"
      [type]="shown ? 'text' : look.type"
    >
      @if (kind === 'password') {
        <ion-button
          slot-end
          fill="clear"
          color="medium"
          [attr.tabindex]="hasEyeInReach ? null : -1"
          [attr.aria-label]="(shown ? 'login.hidePassword' : 'login.showPassword') | translate"
          (click)="toggle()"
          (keydown.enter)="$event.stopPropagation()"
        >
          <ion-icon slot="icon-only" [name]="shown ? 'eye-off-outline' : 'eye-outline'" aria-hidden="true" />
        </ion-button>
      }
      <ng-content ngProjectAs="[slot-end]" />
    </app-input>
    @if (hasError(look.error)) {
      <error-message [expanded]="true" [text]="look.message" />
    }
  `,
})
export class CredentialFieldComponent {
  @Input({ required: true }) kind!: keyof typeof KINDS;
  /** Name of the control in the form around. */
  @Input({ required: true }) name!: string;
  /** In place of a placeholder, where the fields around have labels too. */
  @Input() label?: string;
  @Input() placeholder = '';
  /** In place of the icon of its kind. */
  @Input() icon?: string;
  @Input({ transform: booleanAttribute }) enabled = true;
  @Input({ transform: booleanAttribute }) required = false;
  /** Say what is wrong only once the field was touched or changed. */
  @Input() checkTouched = true;
  @Input() autocomplete: InputComponent['autocomplete'] = 'off';
  @Input() enterkeyhint?: InputComponent['enterkeyhint'];
  /** Tab stops at the eye. Where the next field shares it, the way to that one is free. */
  @Input() hasEyeInReach = true;
  /** The password can be read; two fields may share one eye. */
  @Input() shown = false;
  @Output() readonly shownChange = new EventEmitter<boolean>();

  @ViewChild(InputComponent) private readonly input?: InputComponent;
  private readonly form = inject(ControlContainer, { skipSelf: true });

  get look() {
    return KINDS[this.kind];
  }

  hasError(error: string): boolean {
    const control = (this.form.control as FormGroup).controls[this.name];
    return control.hasError(error) && (!this.checkTouched || control.touched || control.dirty);
  }

  toggle(): void {
    this.shown = !this.shown;
    this.shownChange.emit(this.shown);
  }

  async setFocus(): Promise<void> {
    await this.input?.setFocus();
  }
}
