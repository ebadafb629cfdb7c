import { Component, inject } from '@angular/core';
import { cabDeviceModel } from '@core/constants/vehicles';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { numberInAddress } from '@core/pages/page-owner';
import { withAccessoryBar } from '@core/plugins/keyboard.plugin';
import type { VehiculoDispositivo } from '../vehiculo.model';
import { vehiculoDispositivoSchema } from '../vehiculos.schema';
import { VehiculosService } from '../vehiculos.service';

/** A Bluetooth unit as the office declares it; the driver's phone pairs it. */
@Component({
  selector: 'app-dispositivo-detail',
  imports: [...RecordParts],
  template: `
    <record-frame [record]="this" help="ficha-vehiculo">
      <app-input formControlName="nombre" icon="bluetooth" label="common.nombre" />
      <app-input formControlName="address" icon="bluetooth" label="vehiculoDispositivo.address" />
      <app-select
        formControlName="model"
        icon="bluetooth"
        label="common.tipo"
        required
        [enabled]="!isLocked"
        [options]="models"
      />
      @if (service.user.isSuper) {
        <app-input formControlName="data" icon="bluetooth" label="vehiculoDispositivo.data" />
      }
    </record-frame>
  `,
})
export class DispositivoDetailPage extends AbstractDetailComponent<VehiculoDispositivo> {
  override readonly service = inject(VehiculosService);
  override readonly schema = vehiculoDispositivoSchema;
  readonly models = cabDeviceModel;
  readonly isLocked = !!this.route.snapshot.queryParams['isLocked'];

  constructor() {
    super();
    withAccessoryBar();
  }

  get idVehiculo(): number | undefined {
    return numberInAddress(this, 'idVehiculo');
  }

  override mapping(row: VehiculoDispositivo): VehiculoDispositivo {
    return this.idVehiculo ? { ...row, idVehiculo: this.idVehiculo } : row;
  }
}
