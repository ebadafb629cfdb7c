import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { matchAtributos, mergeAtributos } from '@app/atributos/reglas/atributos';
import { bloqueAtributos } from '@app/atributos/bloque-atributos.model';
import type { TripCliente } from '@app/servicios/servicio.model';
import { ATTR_ENTIDAD } from '@core/constants/attributes';

/** What a client brings and needs, in the order in which it is shown. */
export const CLIENTE_NEEDS = [
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Vehiculo),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Conductor),
  bloqueAtributos('capacidades', ATTR_ENTIDAD.Cliente),
  bloqueAtributos('capacidades', ATTR_ENTIDAD.Persona),
];

const known = new WeakMap<object, Record<string, unknown>>();

/** The needs of the person and of the company together, under the names of `CLIENTE_NEEDS`. */
export function clienteNeeds(cliente: TripCliente): Record<string, unknown> {
  const user = cliente.user;
  const empresa = cliente.empresa;
  let needs = known.get(cliente);
  if (!needs) {
    const both = (name: string) => mergeAtributos([user?.[name], empresa?.[name]]);
    needs = {
      requisitosVehiculo: both('requisitosVehiculo'),
      requisitosConductor: both('requisitosConductor'),
      atributosCliente: empresa?.['atributosCliente'],
      atributosPersona: user?.['atributosPersona'],
    };
    known.set(cliente, needs);
  }
  return needs;
}

/** Whether the client has all that is asked for. */
export function meetsNeeds(cliente: TripCliente, requisitos?: RequisitosAtributos | null): boolean {
  const needs = clienteNeeds(cliente);
  return CLIENTE_NEEDS.every(({ kind, name }) => matchAtributos(requisitos?.[kind], needs[name]));
}
