/*
 * Lists the languages by native name and marks in each name what the filter matches. The base
 * class does the loading and filtering with the service and the schema given here; the template
 * only says how a row looks.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { Idioma } from '../idioma.model';
import { idiomasSchema } from '../idiomas.schema';
import { LocalizacionService } from '../localizacion.service';

@Component({
  selector: 'app-idiomas-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this">
      <ng-template [listRow]="this" let-idioma>
        <i start rowIcon="assets/icon/lang.svg"></i>
        <h3 [colorized]="filter">{{ idioma.nativeName }}</h3>
      </ng-template>
    </list-frame>
  `,
})
export class IdiomasListPage extends AbstractListComponent<Idioma> {
  override readonly service = inject(LocalizacionService);
  override readonly schema = idiomasSchema;
}
