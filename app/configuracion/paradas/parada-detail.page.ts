/*
 * Edits one taxi stand: its town, its address, its coordinates and whether the location still
 * counts as a stand. The town is picked from the list of towns, while the other values are typed
 * or toggled. Deleting isn't offered here; the toggle is what takes a location off the stands.
 */
import { Component, inject } from '@angular/core';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import type { Parada } from './paradas.schema';
import { ParadasService } from './paradas.service';

/**
 * The placeholder of the town shows only while none is chosen; after that the field holds the
 * locality of the related row.
 */
@Component({
  selector: 'app-parada-detail',
  imports: [...RecordParts],
  template: `
    <record-frame [record]="this" [showDelete]="false">
      <app-select-foreign
        formControlName="idPoblacion"
        icon="location-outline"
        label="common.poblacion"
        required
        [placeholder]="row.idPoblacion ? '' : 'poblacion.select'"
        (selected)="$event.pickFrom({ route: 'poblaciones', requestOnInit: true })"
      >
        {{ row.poblacion?.locality }}
      </app-select-foreign>
      <app-toggle formControlName="parada" icon="assets/icon/parada-taxi.svg" label="parada.esParada" />
      <app-input formControlName="infraestructura" inputmode="numeric" placeholder="parada.infraestructura" />
      <app-input formControlName="descripcion" label="common.descripcion" required />
      <app-input formControlName="direccion" label="generic.direccion" required />
      <app-input formControlName="codigoPostal" inputmode="numeric" label="generic.codigoPostal" required />
      <app-numeric-input
        formControlName="lat"
        icon="location-outline"
        digits="1.0-10"
        label="generic.lat"
        required
      />
      <app-numeric-input
        formControlName="lng"
        icon="location-outline"
        digits="1.0-10"
        label="generic.lng"
        required
      />
    </record-frame>
  `,
})
export class ParadaDetailPage extends AbstractDetailComponent<Parada> {
  override readonly service = inject(ParadasService);

  /** Most stands have none. */
  override mapping(parada: Parada): Parada {
    // Turns 0, an empty text or undefined into null, so the field shows its placeholder and not a
    // zero; a 2 stays 2. The row passed in isn't changed.
    return { ...parada, infraestructura: parada.infraestructura || null };
  }
}
