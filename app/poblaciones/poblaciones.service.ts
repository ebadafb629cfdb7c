/*
 * Gives the shared entity service the schema of towns, as one instance for the app.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { poblacionesSchema } from './poblaciones.schema';

@Injectable({ providedIn: 'root' })
export class PoblacionesService extends AppEntityService {
  override readonly schema = poblacionesSchema;
}
