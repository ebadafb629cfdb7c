/*
 * Gives the shared entity service the schema of paradas, with one instance for the whole app.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { paradasSchema } from './paradas.schema';

@Injectable({ providedIn: 'root' })
export class ParadasService extends AppEntityService {
  override readonly schema = paradasSchema;
}
