import type { AtributosRecord } from '@app/atributos/atributo.model';
import type { ApiSearchClause, ClauseValue } from '@core/entity/clauses';
import dayjs from 'dayjs';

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

export const isDate = (text?: string | null): text is string => !!text && dayjs(text).isValid();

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
  const clauses: ApiSearchClause[] = [];
  const { creacion, creacionDesde, creacionHasta } = answer;
  const day = (date: string) => dayjs(date).format('YYYY-MM-DD');
  if (creacion && isDate(creacionDesde)) clauses.push(['DATE(created)', '>=', day(creacionDesde)]);
  if (creacion && isDate(creacionHasta)) clauses.push(['DATE(created)', '<=', day(creacionHasta)]);
  for (const [name, places] of Object.entries(PLACES)) {
    for (const [key, value] of Object.entries(answer[name as keyof typeof PLACES] ?? {})) {
      const each = places.map((place): ApiSearchClause => [`${place}.${key}`, '=', value as ClauseValue]);
      clauses.push(each.length > 1 ? { OR: each } : each[0]);
    }
  }
  if (words) clauses.push(words);
  return clauses.length ? { AND: clauses } : undefined;
}
