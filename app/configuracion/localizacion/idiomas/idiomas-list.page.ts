import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { Colorized } from '@core/pages/list/colorized.directive';
import { ListFrame } from '@core/pages/list/list-frame.component';
import { ListRow } from '@core/pages/list/list-slots';
import { IonIcon } from '@ionic/angular';
import type { Idioma } from '../idioma.model';
import { idiomasSchema } from '../idiomas.schema';
import { LocalizacionService } from '../localizacion.service';

@Component({
  selector: 'app-idiomas-list',
  imports: [Colorized, IonIcon, ListFrame, ListRow],
  template: `
    <list-frame [list]="this">
      <ng-template [listRow]="this" let-idioma>
        <ion-icon start aria-hidden="true" src="assets/icon/lang.svg" />
        <h3 [colorized]="filter">{{ idioma.nativeName }}</h3>
      </ng-template>
    </list-frame>
  `,
})
export class IdiomasListPage extends AbstractListComponent<Idioma> {
  override readonly service = inject(LocalizacionService);
  override readonly schema = idiomasSchema;
}
