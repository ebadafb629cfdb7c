import type { AppEntityService } from '@core/entity/app-entity.service';
import { type Persona, personasFilter, travelsCalled } from '../reglas/vehicles';
import { availablePasajeros, usaTarifas } from '../reglas/prices';
import type { Prestacion, Servicio } from '../servicio.model';

/** Somebody of the client's people, or a new one, who is to travel in a vehicle; nothing when the list closes. */
export async function pickPersona(
  service: AppEntityService,
  { cliente, idCliente = null, prestaciones }: Servicio,
  prestacion: Prestacion,
  /** Who is called by this number, unless nobody is known by it. */
  caller: { telefono?: string; isUnknown?: boolean } = {},
): Promise<Persona | undefined> {
  // Once its owner travels in one of the taxis, the number says nothing of whoever else does.
  const telefono = travelsCalled(prestaciones, caller.telefono) ? undefined : caller.telefono;
  const persona = await service.pickRow<Persona>({
    route: 'mi-perfil/personas',
    selected: availablePasajeros(prestacion)[0]?.idPersona,
    canCreate: true,
    filter: personasFilter(prestaciones, caller.isUnknown ? undefined : telefono),
    initialize: { idCliente, telefono },
    queryParamsForDetail: { idCliente, usaTarifas: usaTarifas(cliente), telefono },
  });
  return persona?.idreg ? persona : undefined;
}
