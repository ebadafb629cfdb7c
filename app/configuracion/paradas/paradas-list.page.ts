/*
 * Lists the taxi stands with description, postal code and address, marking what the filter
 * matches. A stand at an airport, a station or a port also gets an icon at the end of its row,
 * found by its infraestructura.
 */
import { Component, inject } from '@angular/core';
import { UBICACION_AEROPUERTO, UBICACION_PUERTO, UBICACION_TREN } from '@core/constants/places';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { Parada } from './paradas.schema';
import { ParadasService } from './paradas.service';

/**
 * Keyed by the value of infraestructura. A kind without an entry simply shows no icon, and the
 * template looks up 0 when the value is null.
 */
const ICONS: Record<number, { name: string; label: string }> = {
  [UBICACION_AEROPUERTO]: { name: 'airplane', label: 'zona.tipoAeropuerto' },
  [UBICACION_TREN]: { name: 'train', label: 'zona.tipoTren' },
  [UBICACION_PUERTO]: { name: 'boat', label: 'zona.tipoPuerto' },
};

@Component({
  selector: 'app-paradas-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this">
      <ng-template [listRow]="this" let-parada>
        <i start rowIcon="assets/icon/parada-taxi.svg"></i>
        <h3 [colorized]="filter">{{ parada.descripcion }}</h3>
        @if (parada.codigoPostal) {
          <p short [colorized]="filter">{{ parada.codigoPostal }}</p>
        }
        @if (parada.direccion) {
          <p [colorized]="filter">{{ parada.direccion }}</p>
        }
        @if (icons[parada.infraestructura ?? 0]; as icon) {
          <i end [rowIcon]="icon.name" [label]="icon.label"></i>
        }
      </ng-template>
    </list-frame>
  `,
})
export class ParadasListPage extends AbstractListComponent<Parada> {
  override readonly service = inject(ParadasService);
  /**
   * Makes the module's table available to the template.
   */
  readonly icons = ICONS;
}
