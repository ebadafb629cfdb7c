/*
 * Provides one shared service for the whole application, with the schema of tariffs as its own.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { tarifasSchema } from './tarifas.schema';

/** Serves tariffs, their prices and holidays. */
@Injectable({ providedIn: 'root' })
export class TarifasService extends AppEntityService {
  override readonly schema = tarifasSchema;
}
