/*
 * Compares what a trip asks for with what drivers and their vehicles offer. `meetsTrip` judges one
 * driver against a whole set of needs, and `unmetBy` calls it with one need at a time to find
 * those that nobody in a group can fulfil.
 */
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { isDefaultAtributos, matchAtributos, parseAtributos } from '@app/atributos/reglas/atributos';
import { bloqueAtributos } from '@app/atributos/bloque-atributos.model';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import type { Conductor } from './conductor.model';

/** What a driver can do for clients and passengers, and is. */
export const CONDUCTOR_ATRIBUTOS = [
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Cliente),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Persona),
  bloqueAtributos('capacidades', ATTR_ENTIDAD.Conductor),
];
export const VEHICULO_ATRIBUTOS = [bloqueAtributos('capacidades', ATTR_ENTIDAD.Vehiculo)];

/** Driver or vehicle have to offer what client and passenger need; the rest each has to be by itself. */
export function meetsTrip(row: Conductor, requisitos?: RequisitosAtributos | null): boolean {
  const { Cliente, Persona, Vehiculo, Conductor: driver } = requisitos ?? {};
  const { vehiculo } = row;
  // The client's needs have to be met in full by the driver or in full by the vehicle; halves from
  // both don't add up. The same goes for the passenger's.
  return (
    [row.requisitosCliente, vehiculo?.requisitosCliente].some((offer) => matchAtributos(Cliente, offer)) &&
    [row.requisitosPersona, vehiculo?.requisitosPersona].some((offer) => matchAtributos(Persona, offer)) &&
    matchAtributos(Vehiculo, vehiculo?.atributosVehiculo) &&
    matchAtributos(driver, row.atributosConductor)
  );
}

/**
 * Parts that are null or hold just defaults ask for nothing.
 */
export const asksForSomething = (requisitos?: RequisitosAtributos | null): boolean =>
  Object.values(requisitos ?? {}).some((part) => part && !isDefaultAtributos(part));

/** What of it none of them offers. */
export function unmetBy(
  rows: readonly Conductor[],
  requisitos: RequisitosAtributos = {},
): RequisitosAtributos {
  const unmet = Object.entries(requisitos).map(([kind, part]) => {
    // Tested alone, a need counts as met if one row offers it. The result can therefore be empty
    // although no single driver meets everything.
    const isUnmet = ([key, value]: [string, unknown]) =>
      !rows.some((row) => meetsTrip(row, { [kind]: { [key]: value } }));
    // If somebody offers `a` but nobody `b`, a part with both keeps `b`. A part that is fully
    // covered stays as an empty object, and without rows nothing is taken out.
    return [kind, Object.fromEntries(Object.entries(parseAtributos(part)).filter(isUnmet))];
  });
  return Object.fromEntries(unmet) as RequisitosAtributos;
}
