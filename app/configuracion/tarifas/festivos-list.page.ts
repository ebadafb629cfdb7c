/*
 * Lists the festivos by their date and the hours that they cover. The base class works from the
 * service and the schema given here, and the template adds just the look of a row.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { HorarioPipe } from './horario.pipe';
import type { Festivo } from './tarifa.model';
import { festivosSchema } from './tarifas.schema';
import { TarifasService } from './tarifas.service';

/**
 * There is no add button when the list is open as a modal. The text from HorarioPipe is
 * highlighted by the filter just as the date is.
 */
@Component({
  selector: 'app-festivos-list',
  imports: [...ListParts, HorarioPipe],
  template: `
    <list-frame [list]="this" help="festivos" [showAdd]="!isModal">
      <ng-template [listRow]="this" let-festivo>
        <i start rowIcon="calendar-outline"></i>
        <h3 [colorized]="filter">{{ festivo.fecha }}</h3>
        <p [colorized]="filter">{{ festivo | horario }}</p>
      </ng-template>
    </list-frame>
  `,
})
export class FestivosListPage extends AbstractListComponent<Festivo> {
  override readonly service = inject(TarifasService);
  override readonly schema = festivosSchema;
}
