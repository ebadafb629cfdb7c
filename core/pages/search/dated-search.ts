/*
 * Provides the controls of a search over documents, the test of whether it may be sent, and its
 * translation into one clause. The switches decide: days are filled in from the start but count
 * only while their part is on. `isUsable` should be asked first, because `datedClauses` silently
 * drops a part that is on but empty, which would widen the result.
 */
import { FormControl } from '@angular/forms';
import type { CodeOption } from '@core/constants/option';
import type { ApiSearchClause } from '@core/entity/clauses';
import { serverClock } from '@core/util/server-clock';
import { dayClauses, isDate } from './date-range';
import { optionChoices } from './option-choices';

type Switch = boolean | number | null;

/** What can be looked for among documents that are issued, fall due and have a state. */
export interface DatedSearch {
  emision?: Switch;
  emisionDesde?: string | null;
  emisionHasta?: string | null;
  vencimiento?: Switch;
  vencimientoDesde?: string | null;
  vencimientoHasta?: string | null;
  estado?: Switch;
  estados?: { value: number; selected?: Switch }[];
  words?: string | null;
}

/** Its controls, for the form of a search; the days begin with today. */
export const datedControls = (estados: readonly CodeOption[]) => ({
  emision: new FormControl(false),
  emisionDesde: new FormControl(serverClock.today()),
  emisionHasta: new FormControl(serverClock.today()),
  vencimiento: new FormControl(false),
  vencimientoDesde: new FormControl(serverClock.today()),
  vencimientoHasta: new FormControl(serverClock.today()),
  estado: new FormControl(false),
  estados: optionChoices(estados),
});

/**
 * The literal types let `${part}Desde` be checked as a key of `DatedSearch`.
 */
const DATES = ['emision', 'vencimiento'] as const;

/** Every part that is switched on says something. */
export const isUsable = (search: DatedSearch): boolean =>
  DATES.every((part) => !search[part] || isDate(search[`${part}Desde`]) || isDate(search[`${part}Hasta`])) &&
  (!search.estado || !!search.estados?.some(({ selected }) => selected));

export function datedClauses(
  search: DatedSearch,
  words?: ApiSearchClause | null,
): ApiSearchClause | undefined {
  // An open end adds nothing, so a part yields two clauses, one or none.
  const clauses = DATES.filter((part) => search[part]).flatMap((part) =>
    dayClauses(part, search[`${part}Desde`], search[`${part}Hasta`]),
  );
  const chosen = (search.estados ?? []).filter(({ selected }) => selected);
  // States are alternatives and go in as a single clause: with 1 and 3 chosen, `estado` = 1 or
  // `estado` = 3, joined to the days by the outer `AND`.
  if (search.estado && chosen.length) clauses.push({ OR: chosen.map(({ value }) => ['estado', '=', value]) });
  if (words) clauses.push(words);
  // Without restrictions the answer is undefined, not an empty `AND`.
  return clauses.length ? { AND: clauses } : undefined;
}
