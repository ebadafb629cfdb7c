/*
 * Gives the collaborations list its advanced search form, with the creation fields as the sole
 * input. The frame gets the component itself and so reads its state, `isValid` included.
 */
import { Component } from '@angular/core';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { isUsable } from '@core/pages/search/created-search';
import { CreatedSearchFields } from '@core/pages/search/created-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import type { ColaboracionRow } from '../colaboracion.model';
import { colaboracionesSchema } from '../colaboraciones.schema';

@Component({
  selector: 'app-colaboraciones-search',
  imports: [CreatedSearchFields, SearchFrame],
  template: `<search-frame [search]="this"><created-search [value]="frm.value" /></search-frame>`,
})
export class ColaboracionesSearchComponent extends AbstractSearchComponent<ColaboracionRow> {
  override readonly schema = colaboracionesSchema;

  /**
   * Both have to hold: the base form's own check, and creation values that a search can use.
   */
  override get isValid(): boolean {
    return super.isValid && isUsable(this.frm.value);
  }
}
