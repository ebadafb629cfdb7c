import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { vehiculosSchema } from './vehiculos.schema';

@Injectable({ providedIn: 'root' })
export class VehiculosService extends AppEntityService {
  override readonly schema = vehiculosSchema;
}
