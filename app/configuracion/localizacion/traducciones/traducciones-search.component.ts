import { Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import { SelectComponent } from '@core/controls/select.component';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import { IonSelectOption } from '@ionic/angular';
import type { TraduccionRow } from '../traduccion.model';
import { traduccionesSchema } from '../traducciones.schema';

@Component({
  selector: 'app-traducciones-search',
  imports: [IonSelectOption, ReactiveFormsModule, SearchFrame, SelectComponent],
  template: `
    <search-frame [search]="this" title="buttons.search">
      <app-select formControlName="idLang" label="generic.language">
        @for (language of languages; track language.idreg) {
          <ion-select-option [value]="language.idreg">{{ language.nativeName }}</ion-select-option>
        }
      </app-select>
    </search-frame>
  `,
})
export class TraduccionesSearchComponent extends AbstractSearchComponent<TraduccionRow> {
  override readonly schema = traduccionesSchema;
  readonly languages = AppConfig.language.available;
}
