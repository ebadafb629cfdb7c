/*
 * Offers the dated search fields for invoices, with the invoice schema as the base class's schema
 * and its own labels for the two dates and the state.
 */
import { Component } from '@angular/core';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { isUsable } from '@core/pages/search/dated-search';
import { DatedSearchFields } from '@core/pages/search/dated-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import type { FacturaRow } from '../factura.model';
import { facturasSchema } from '../facturas.schema';

/** Finds invoices by their dates and states. */
@Component({
  selector: 'app-facturas-search',
  imports: [DatedSearchFields, SearchFrame],
  template: `
    <search-frame [search]="this"><dated-search [labels]="labels" [value]="frm.value" /></search-frame>
  `,
})
export class FacturasSearchComponent extends AbstractSearchComponent<FacturaRow> {
  override readonly schema = facturasSchema;
  readonly labels = {
    emision: 'facturas.fechaEmision',
    vencimiento: 'facturas.fechaVencimiento',
    estado: 'facturas.estadosFactura',
  };

  /**
   * The rules of the base class come first; the form must also pass isUsable, which judges the
   * current values, before the search counts as valid.
   */
  override get isValid(): boolean {
    return super.isValid && isUsable(this.frm.value);
  }
}
