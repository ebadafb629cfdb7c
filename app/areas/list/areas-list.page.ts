/*
 * Lists the areas by name. Loading and filtering are inherited and use the schema of the service;
 * the template adds only the row, where the text searched for is highlighted, and offers the add
 * button to developers alone.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { Area } from '../area.model';
import { AreasService } from '../areas.service';

@Component({
  selector: 'app-areas-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" help="areas" madeOn="areas.listTitle" [showAdd]="service.user.isDeveloper">
      <ng-template [listRow]="this" let-area>
        <i start rowIcon="map-outline"></i>
        <h3 [colorized]="filter">{{ area.nombre }}</h3>
      </ng-template>
    </list-frame>
  `,
})
export class AreasListPage extends AbstractListComponent<Area> {
  override readonly service = inject(AreasService);
}
