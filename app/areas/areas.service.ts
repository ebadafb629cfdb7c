/*
 * Ties the generic entity service to the schema of areas; the rest is inherited.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { areasSchema } from './areas.schema';

@Injectable({ providedIn: 'root' })
export class AreasService extends AppEntityService {
  override readonly schema = areasSchema;
}
