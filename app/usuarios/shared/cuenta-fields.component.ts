/*
 * Supplies the template of the account fields with its lists of contacts, languages and session
 * switches, and with the way in which a ban's end is shown. The `cuenta` handed in brings the form
 * and the rules. The view provider takes the `ControlContainer` from outside this component, so
 * that the fields inside register with the surrounding form group.
 */
import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { ControlContainer } from '@angular/forms';
import { CredentialFieldComponent } from '@core/auth/fields/credential-field.component';
import { NewPasswordComponent } from '@core/auth/fields/new-password.component';
import { ValidationBadgeComponent } from '@core/auth/fields/validation-badge.component';
import { languageChoices } from '@core/controls/choice';
import { TextRowComponent } from '@core/controls/text-row.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Cuenta } from './cuenta';

/**
 * The fields of an account. What stands inside comes after the e-mail address; what is marked `access`, after the
 * password.
 */
@Component({
  selector: 'cuenta-fields',
  imports: [
    ...RecordParts,
    CredentialFieldComponent,
    IonButton,
    NewPasswordComponent,
    TextRowComponent,
    TranslatePipe,
    ValidationBadgeComponent,
  ],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  templateUrl: './cuenta-fields.component.html',
})
export class CuentaFields {
  @Input({ required: true }) cuenta!: Cuenta;
  /** Here a ban ends at a moment. */
  @Input({ transform: booleanAttribute }) banToTheMinute = false;

  /**
   * `confirmed` names the key in `CONFIRMED_BY` whose bit tells whether the contact is confirmed.
   * The alternative telephone has no such bit, hence null.
   */
  readonly contacts = [
    {
      name: 'telefono',
      kind: 'phone',
      icon: 'phone-portrait',
      label: 'generic.telefono',
      confirmed: 'telefono',
    },
    {
      name: 'telefono2',
      kind: 'phone',
      icon: 'call-outline',
      label: 'generic.telefonoAlternativo',
      confirmed: null,
    },
    { name: 'email', kind: 'email', icon: 'mail', label: 'common.email', confirmed: 'email' },
  ] as const;
  readonly idiomas = languageChoices();
  readonly permanent = [
    { name: 'permanentSession', label: 'Sessió permanent' },
    { name: 'permanentTrusted', label: 'Dispositius confiables permanentment' },
  ];

  /** Elsewhere it ends with a day, but for those that were set here. */
  get endsAtMoment(): boolean {
    // Judged by the length of the value: '2030-05-10' has 10 characters and ends with a day,
    // '2030-05-10 14:30' has 16 and ends at a moment. No value counts as length 0.
    return this.banToTheMinute || String(this.cuenta.frm.value.banned ?? '').length > 'YYYY-MM-DD'.length;
  }
}
