import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { referidosListSchema } from './referidos.schema';

@Injectable({ providedIn: 'root' })
export class ReferidosService extends AppEntityService {
  override readonly schema = referidosListSchema;
}
