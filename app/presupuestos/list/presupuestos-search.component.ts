/*
 * Wraps the shared dated search fields in the search frame and gives them the labels for quotes.
 * The form comes from the quotes schema, and its values decide whether a search may run.
 */
import { Component } from '@angular/core';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { isUsable } from '@core/pages/search/dated-search';
import { DatedSearchFields } from '@core/pages/search/dated-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import type { Presupuesto } from '../presupuesto.model';
import { presupuestosSchema } from '../presupuestos.schema';

/** Finds quotes by their dates, their states and by words. */
@Component({
  selector: 'app-presupuestos-search',
  imports: [DatedSearchFields, SearchFrame],
  template: `
    <search-frame [search]="this">
      <dated-search [labels]="labels" [value]="frm.value" />
    </search-frame>
  `,
})
export class PresupuestosSearchComponent extends AbstractSearchComponent<Presupuesto> {
  override readonly schema = presupuestosSchema;
  readonly labels = {
    emision: 'presupuestosListSettings.fechaEmision',
    vencimiento: 'presupuestosListSettings.fechaVencimiento',
    estado: 'presupuestosListSettings.estadosPresupuesto',
  };

  /**
   * Valid controls aren't enough: `isUsable` also turns down a search by state with no state
   * chosen, or by issue date with no date given.
   */
  override get isValid(): boolean {
    return super.isValid && isUsable(this.frm.value);
  }
}
