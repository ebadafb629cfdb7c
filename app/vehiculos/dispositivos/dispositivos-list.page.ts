import { Component, inject } from '@angular/core';
import { cabDeviceModelLabel } from '@core/constants/vehicles';
import { EntityModel } from '@core/entity/entity-model';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { TranslatePipe } from '@ngx-translate/core';
import { isPaired, type VehiculoDispositivo } from '../vehiculo.model';
import { vehiculoDispositivoSchema } from '../vehiculos.schema';
import { VehiculosService } from '../vehiculos.service';

/** The Bluetooth units of one vehicle. */
@Component({
  selector: 'app-dispositivos-list',
  imports: [...ListParts, TranslatePipe],
  template: `
    <list-frame [list]="this" help="vehiculos">
      <ng-template [listRow]="this" let-row>
        <i start rowIcon="bluetooth"></i>
        <h3>{{ modelLabel(row.model) | translate }}</h3>
        <p [colorized]="filter">
          {{ isPaired(row) ? row.nombre : ('vehiculoDispositivo.noConectado' | translate) }}
        </p>
      </ng-template>
    </list-frame>
  `,
})
export class DispositivosListPage extends AbstractListComponent<VehiculoDispositivo> {
  override readonly service = inject(VehiculosService);
  override readonly schema = vehiculoDispositivoSchema;
  readonly idVehiculo = Number(
    EntityModel.resolveParam(this.route.snapshot, 'idVehiculo', { throwError: false }) ?? 0,
  );
  readonly isPaired = isPaired;
  readonly modelLabel = cabDeviceModelLabel;

  override navigateToDetail(
    row: VehiculoDispositivo,
    route?: SelectRowOptions['route'],
    extras: SelectRowOptions['extras'] = {},
  ): Promise<void> {
    const queryParams = { idVehiculo: this.idVehiculo, ...extras.queryParams };
    return super.navigateToDetail(row, route, { ...extras, queryParams });
  }
}
