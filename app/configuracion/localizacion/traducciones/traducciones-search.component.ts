/*
 * Offers the advanced search of the translations, which narrows them to one language. The select
 * is bound to idLang, a control declared in the filter form of traduccionesSchema.
 */
import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { languageChoices } from '@core/controls/choice';
import { SelectComponent } from '@core/controls/select.component';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import type { TraduccionRow } from '../traduccion.model';
import { traduccionesSchema } from '../traducciones.schema';

@Component({
  selector: 'app-traducciones-search',
  imports: [ReactiveFormsModule, SearchFrame, SelectComponent],
  template: `
    <search-frame [search]="this" title="buttons.search">
      <app-select formControlName="idLang" label="generic.language" [options]="languages" />
    </search-frame>
  `,
})
export class TraduccionesSearchComponent extends AbstractSearchComponent<TraduccionRow> {
  override readonly schema = traduccionesSchema;
  /**
   * Taken once, when the component is created.
   */
  readonly languages = languageChoices();
}
