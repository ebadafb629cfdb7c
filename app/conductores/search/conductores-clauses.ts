/*
 * Turns the answers of the advanced search into one clause for the back-end. Every condition has
 * to hold, while an attribute that may stand in several places is satisfied by one of them.
 */
import type { AtributosRecord } from '@app/atributos/atributo.model';
import type { ApiSearchClause, ClauseValue } from '@core/entity/clauses';
import { dayClauses } from '@core/pages/search/date-range';

/** What the advanced search answers. */
export interface BusquedaConductores {
  creacion?: boolean | number | null;
  creacionDesde?: string | null;
  creacionHasta?: string | null;
  atributosConductor?: AtributosRecord | null;
  atributosVehiculo?: AtributosRecord | null;
  requisitosCliente?: AtributosRecord | null;
  requisitosPersona?: AtributosRecord | null;
  words?: string | null;
}

/** Where each kind of attribute may stand: what clients need, driver or vehicle can offer. */
const PLACES = {
  atributosConductor: ['atributosConductor'],
  atributosVehiculo: ['vehiculo.atributosVehiculo'],
  requisitosCliente: ['requisitosCliente', 'vehiculo.requisitosCliente'],
  requisitosPersona: ['requisitosPersona', 'vehiculo.requisitosPersona'],
} as const;

export function conductoresClauses(
  answer: BusquedaConductores,
  words?: ApiSearchClause | null,
): ApiSearchClause | undefined {
  const { creacion, creacionDesde, creacionHasta } = answer;
  // Dates count only while `creacion` is set; otherwise they are ignored even if filled in.
  const clauses = creacion ? dayClauses('created', creacionDesde, creacionHasta) : [];
  for (const [name, places] of Object.entries(PLACES)) {
    for (const [key, value] of Object.entries(answer[name as keyof typeof PLACES] ?? {})) {
      // A key `k` under `requisitosCliente` asks for `requisitosCliente.k` or
      // `vehiculo.requisitosCliente.k`; with a single place the condition stands without OR.
      const each = places.map((place): ApiSearchClause => [`${place}.${key}`, '=', value as ClauseValue]);
      clauses.push(each.length > 1 ? { OR: each } : each[0]);
    }
  }
  if (words) clauses.push(words);
  // Nothing asked gives undefined, not an AND without conditions.
  return clauses.length ? { AND: clauses } : undefined;
}
