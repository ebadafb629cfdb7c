/*
 * Asks for creation date, words and invoicing state, both for the list's advanced search and for
 * its export. The inputs change the title, button and icon, so the export can open the same form
 * as a dialogue with its own texts. The values it yields have the shape of `ComisionesSearch`.
 */
import { Component, Input } from '@angular/core';
import { SegmentComponent } from '@core/controls/segment.component';
import { ReactiveFormsModule } from '@angular/forms';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { type CreatedSearch, isUsable } from '@core/pages/search/created-search';
import { CreatedSearchFields } from '@core/pages/search/created-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import type { ComisionRow } from '../comision.model';
import { comisionesSchema } from '../comisiones.schema';

export interface ComisionesSearch extends CreatedSearch {
  facturado?: 'pendiente' | 'facturado' | false | null;
}

/** Which commissions to find, or to export. */
@Component({
  selector: 'app-comisiones-search',
  imports: [CreatedSearchFields, ReactiveFormsModule, SearchFrame, SegmentComponent],
  template: `
    <search-frame [action]="buttonText" [icon]="icon" [search]="this" [title]="title">
      <created-search [value]="frm.value" />
      <app-segment formControlName="facturado" [options]="facturado" />
    </search-frame>
  `,
})
export class ComisionesSearchComponent extends AbstractSearchComponent<ComisionRow> {
  override readonly schema = comisionesSchema;
  /** Translation keys. */
  @Input() title = 'common.busquedaAvanzada';
  /**
   * The defaults suit a search; the export passes its own values in `componentProps`.
   */
  @Input() buttonText = 'buttons.search';
  @Input() icon = 'search';

  /**
   * `false` is a choice of its own, for either state, and it passes the control's required check.
   */
  readonly facturado = [
    { value: false, display: 'search_servicio.indiferente' },
    { value: 'pendiente', display: 'search_servicio.pendiente_facturar' },
    { value: 'facturado', display: 'search_servicio.facturado' },
  ];

  /**
   * `false` for `facturado` counts as unchanged, so choosing it alone isn't a search.
   */
  get hasChanges(): boolean {
    const { creacion, facturado, words } = this.frm.value as ComisionesSearch;
    return !!creacion || !!facturado || !!words;
  }
  /**
   * Unlike the form of the collaborations, this one can't be sent untouched: at least one of the
   * three has to be filled in.
   */
  override get isValid(): boolean {
    return super.isValid && isUsable(this.frm.value) && this.hasChanges;
  }
}
