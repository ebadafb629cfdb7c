import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { HorarioPipe } from './horario.pipe';
import type { Tarifa } from './tarifa.model';
import { TarifasService } from './tarifas.service';

@Component({
  selector: 'app-tarifas-list',
  imports: [...ListParts, HorarioPipe],
  template: `
    <list-frame [list]="this" help="tarifas">
      <ng-template [listRow]="this" let-tarifa>
        <i start rowIcon="assets/icon/tarifas.svg"></i>
        <h3 [colorized]="filter">{{ tarifa.descripcion }}</h3>
        <p [colorized]="filter">{{ tarifa | horario }}</p>
      </ng-template>
    </list-frame>
  `,
})
export class TarifasListPage extends AbstractListComponent<Tarifa> {
  override readonly service = inject(TarifasService);
}
