/*
 * Joins the booking rules to the back-end and to the operator's dialog. The three row lookups turn
 * the first emission of a service's observable into a promise, which rejects if the observable
 * fails or ends empty; the other two entries open the client selector and show an error.
 */
import { clientesSelectorSchema, withFleets } from '@app/clientes/clientes-selector.schema';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import { personasSchema } from '@app/personas/personas.schema';
import type { ServiciosService } from '@app/servicios/servicios.service';
import { EntityQuery } from '@core/entity/entity-query';
import { firstValueFrom } from 'rxjs';
import type { LookUps } from './reglas/for-whom';

/** Asks the back-end and the operator for whom a taxi is booked. */
export const lookUpsOf = (servicios: ServiciosService): LookUps => ({
  persona: (id) =>
    firstValueFrom(servicios.getRow(new EntityQuery(personasSchema), id)) as ReturnType<LookUps['persona']>,
  // The fleets are put in shape here for a single client; the rows of a search are passed on as
  // they come.
  cliente: async (id) =>
    withFleets(await firstValueFrom(servicios.getRow(new EntityQuery(clientesSelectorSchema), id))),
  // Unpaged, because the caller decides by how many clients are left.
  clientes: (search, idFlota) =>
    firstValueFrom(
      servicios.getRows(new EntityQuery(clientesSelectorSchema), {
        host: { idFlota },
        search,
        paginate: false,
      }),
    ),
  choose: (filter, initialize) => selectUserCliente(servicios, { filter, initialize, requestOnInit: true }),
  failed: (error) => void servicios.showError({ error }),
});
