/*
 * Draws the contact part of a company's record: the phone and e-mail fields, whatever the parent
 * projects, then the fiscal address with a button to pick it. The inputs bind by name to the form
 * around this component, whose container is looked up with skipSelf so that the provider doesn't
 * find itself. The record passed in supplies the state and takes the picked address.
 */
import { Component, inject, Input } from '@angular/core';
import { ControlContainer } from '@angular/forms';
import { CredentialFieldComponent } from '@core/auth/fields/credential-field.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Empresa } from '../empresa.model';
import type { EmpresaDetailComponent } from './empresa-detail.component';

/**
 * The order here is the order on screen, and each name must match a control of the surrounding
 * form.
 */
const CONTACTS = [
  { name: 'telefono', kind: 'phone', icon: 'phone-portrait', label: 'generic.telefono' },
  { name: 'telefono2', kind: 'phone', icon: 'call-outline', label: 'generic.telefonoAlternativo' },
  { name: 'email', kind: 'email', icon: 'mail', label: 'common.email' },
] as const;

/** How a company is reached. What stands inside comes after the e-mail address. */
@Component({
  selector: 'empresa-contacto',
  imports: [...RecordParts, CredentialFieldComponent, IonIcon, TranslatePipe],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    @for (contact of contacts; track contact.name) {
      <credential-field
        [checkTouched]="record.isNew"
        [icon]="contact.icon"
        [kind]="contact.kind"
        [label]="contact.label"
        [name]="contact.name"
      />
    }
    <ng-content />
    <app-input formControlName="direccionFiscal" icon="location" label="direccionCliente.title">
      @if (!record.rules?.isLocked) {
        <button
          slot-end
          type="button"
          id="direccionFiscalButton"
          class="tool"
          [attr.aria-label]="'generic.indiqueDireccion' | translate"
          (click)="record.pickDireccionFiscal()"
        >
          <ion-icon aria-hidden="true" name="location" />
        </button>
      }
    </app-input>
  `,
})
export class EmpresaContactoComponent {
  /**
   * The address button is hidden only once the record's rules say it is locked; while there are no
   * rules yet, it shows.
   */
  @Input({ required: true }) record!: EmpresaDetailComponent<Empresa>;
  readonly contacts = CONTACTS;
}
