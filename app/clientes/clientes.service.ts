import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { clientesSelectorSchema } from './clientes-selector.schema';

/** Client links, for whoever asks for whom something is done. */
@Injectable({ providedIn: 'root' })
export class ClientesService extends AppEntityService {
  override readonly schema = clientesSelectorSchema;
}
