import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { ofertasSchema } from './ofertas.schema';

/** Other dates that the fleet offers for a trip. */
@Injectable({ providedIn: 'root' })
export class OfertasService extends AppEntityService {
  override readonly schema = ofertasSchema;
}
