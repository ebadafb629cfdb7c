/*
 * Lists the fixed pickup and arrival points, with name and town, for looking up and choosing. The
 * page only describes a row; loading, filtering and selection come from the list base class,
 * driven by the service and its schema. `pickPoint` opens this same route as a picker with a
 * filter of its own.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { ZonaUbicacion } from './infraestructura.model';
import { InfraestructurasService } from './infraestructuras.service';

/** Where taxis stop at airports, stations and ports. The back-end keeps these points; here one is chosen. */
@Component({
  selector: 'app-infraestructuras-list',
  imports: [...ListParts],
  template: `
    <list-frame
      [list]="this"
      help="infraestructuras"
      [showAdd]="false"
      tracks="'icon name town' / 18px minmax(0, 22rem) minmax(4rem, 1fr)"
    >
      <ng-template [listRow]="this" let-punto>
        <i track="icon" rowIcon="location"></i>
        <!-- Terminals of one airport differ at the end of their names. -->
        <h3 track="name" style="white-space: normal" [colorized]="filter">
          {{ punto.ubicacion?.descripcion }}
        </h3>
        <span track="town" class="note" [colorized]="filter">{{
          punto.ubicacion?.poblacion?.aliasLocality
        }}</span>
      </ng-template>
    </list-frame>
  `,
})
export class InfraestructurasListPage extends AbstractListComponent<ZonaUbicacion> {
  override readonly service = inject(InfraestructurasService);
  /**
   * Rows have no detail page to open; the schema declares a list and nothing else.
   */
  override canDetail = false;
}
