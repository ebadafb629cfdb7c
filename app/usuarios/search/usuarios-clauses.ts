/*
 * Turns the answer of the advanced search into one AND clause for the API: attributes first, then
 * creation dates, then free words. With nothing filled in it gives undefined instead of an empty
 * AND.
 */
import { ROLE_CLIENTE } from '@core/constants/roles';
import type { ApiSearchClause, ClauseValue } from '@core/entity/clauses';
import { dayClauses } from '@core/pages/search/date-range';
import type { AtributosRecord } from '../../atributos/atributo.model';
import { ATRIBUTOS_CLIENTE } from '../usuario.model';

/** What the advanced search answers. */
export interface BusquedaUsuarios {
  /**
   * The switch for both dates: while it is falsy, they are ignored even if filled in.
   */
  creacion?: boolean | number | null;
  creacionDesde?: string | null;
  creacionHasta?: string | null;
  atributosPersona?: AtributosRecord | null;
  requisitosVehiculo?: AtributosRecord | null;
  requisitosConductor?: AtributosRecord | null;
  words?: string | null;
}

/** Accounts that meet everything that was filled in; `words` are the clauses of the free words. */
export function usuariosClauses(
  answer: BusquedaUsuarios,
  words?: ApiSearchClause | null,
): ApiSearchClause | undefined {
  const clauses = [
    ...attributeClauses(answer),
    ...(answer.creacion ? dayClauses('created', answer.creacionDesde, answer.creacionHasta) : []),
  ];
  // An AND is unpacked into the list; any other clause, such as a single comparison, is added
  // whole.
  if (words) clauses.push(...('AND' in words ? (words.AND as ApiSearchClause[]) : [words]));
  return clauses.length ? { AND: clauses } : undefined;
}

function attributeClauses(answer: BusquedaUsuarios): ApiSearchClause[] {
  // A block `b` answered with { x: 1 } becomes ['b.x', '=', 1]; an unanswered one adds nothing.
  const clauses = ATRIBUTOS_CLIENTE.flatMap(({ name }) =>
    Object.entries(answer[name as keyof BusquedaUsuarios] ?? {}).map(([key, value]): ApiSearchClause => [
      `${name}.${key}`,
      '=',
      value as ClauseValue,
    ]),
  );
  // Only clients have any.
  return clauses.length ? [['idAbstractRole', '=', ROLE_CLIENTE], ...clauses] : [];
}
