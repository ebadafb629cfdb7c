/*
 * Binds the general entity service to the schema of points, one instance for the application.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { zonasUbicacionesSchema } from './infraestructuras.schema';

@Injectable({ providedIn: 'root' })
export class InfraestructurasService extends AppEntityService {
  override readonly schema = zonasUbicacionesSchema;
}
