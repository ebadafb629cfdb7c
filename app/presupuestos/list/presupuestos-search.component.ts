import { Component } from '@angular/core';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import { ReactiveFormsModule } from '@angular/forms';
import type { Presupuesto } from '../presupuesto.model';
import { isUsable } from '../presupuesto-rules';
import { presupuestosSchema } from '../presupuestos.schema';

/** Finds quotes by their dates, their states and by words. */
@Component({
  selector: 'app-presupuestos-search',
  imports: [...FormControlsBarrel, ReactiveFormsModule, SearchFrame],
  template: `
    <search-frame [search]="this">
      <app-checkbox formControlName="emision" label="presupuestosListSettings.fechaEmision" />
      @if (frm.value.emision) {
        <app-datetime formControlName="emisionDesde" label="common.desde" />
        <app-datetime formControlName="emisionHasta" label="common.hasta" [from]="frm.value.emisionDesde" />
      }
      <app-checkbox formControlName="vencimiento" label="presupuestosListSettings.fechaVencimiento" />
      @if (frm.value.vencimiento) {
        <app-datetime formControlName="vencimientoDesde" label="common.desde" />
        <app-datetime
          formControlName="vencimientoHasta"
          label="common.hasta"
          [from]="frm.value.vencimientoDesde"
        />
      }
      <app-checkbox formControlName="estado" label="presupuestosListSettings.estadosPresupuesto" />
      @if (frm.value.estado) {
        <div formArrayName="estados">
          @for (estado of frm.value.estados; track estado.value) {
            <div [formGroupName]="$index">
              <app-toggle formControlName="selected" [label]="estado.display" />
            </div>
          }
        </div>
      }
    </search-frame>
  `,
})
export class PresupuestosSearchComponent extends AbstractSearchComponent<Presupuesto> {
  override readonly schema = presupuestosSchema;

  override get isValid(): boolean {
    return super.isValid && isUsable(this.frm.value);
  }
}
