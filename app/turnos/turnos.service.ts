/*
 * Hands turnosSchema to the shared entity service, which the shift pages use by injection.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { turnosSchema } from './turnos.schema';

@Injectable({ providedIn: 'root' })
export class TurnosService extends AppEntityService {
  override readonly schema = turnosSchema;
}
