import { Component, inject, Input } from '@angular/core';
import { ControlContainer } from '@angular/forms';
import { CredentialFieldComponent } from '@core/auth/fields/credential-field.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Empresa } from '../empresa.model';
import type { EmpresaDetailComponent, EmpresaRules } from './empresa-detail.component';

/** How a company is reached. What stands inside comes after the e-mail address. */
@Component({
  selector: 'empresa-contacto',
  imports: [...RecordParts, CredentialFieldComponent, IonIcon, TranslatePipe],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    @let open = record.canWrite();
    <credential-field
      kind="phone"
      name="telefono"
      icon="phone-portrait"
      label="generic.telefono"
      [checkTouched]="record.isNew"
      [enabled]="open"
      [required]="isRequired('telefono')"
    />
    <credential-field
      kind="phone"
      name="telefono2"
      icon="call"
      label="generic.telefonoAlternativo"
      [checkTouched]="record.isNew"
      [enabled]="open"
    />
    <credential-field
      kind="email"
      name="email"
      icon="mail"
      label="common.email"
      [checkTouched]="record.isNew"
      [enabled]="open"
      [required]="isRequired('email')"
    />
    <ng-content />
    <app-input
      formControlName="direccionFiscal"
      icon="location"
      label="direccionCliente.title"
      [enabled]="open"
      [required]="isRequired('direccionFiscal')"
    >
      @if (open) {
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
  @Input({ required: true }) record!: EmpresaDetailComponent<Empresa, EmpresaRules>;

  isRequired(name: string): boolean {
    return !!this.record.rules.checks[name]?.length;
  }
}
