import { FormControl } from '@angular/forms';
import type { ApiSearchClause } from '@core/entity/clauses';
import { serverClock } from '@core/util/server-clock';
import { dayClauses, isDate } from './date-range';

/** What can be looked for among rows that came into being by themselves: when, and by words. */
export interface CreatedSearch {
  creacion?: boolean | number | null;
  creacionDesde?: string | null;
  creacionHasta?: string | null;
  words?: string | null;
}

/** Its controls, for the form of a search; the days begin with today. */
export const createdControls = () => ({
  creacion: new FormControl<boolean | null>(false),
  creacionDesde: new FormControl<string | null>(serverClock.today()),
  creacionHasta: new FormControl<string | null>(serverClock.today()),
  words: new FormControl<string | null>(null),
});

export const isUsable = ({ creacion, creacionDesde, creacionHasta }: CreatedSearch): boolean =>
  !creacion || isDate(creacionDesde) || isDate(creacionHasta);

/** The words go as one clause, however the list joins them. */
export function createdClauses(
  { creacion, creacionDesde, creacionHasta }: CreatedSearch,
  ...more: (ApiSearchClause | null | undefined)[]
): ApiSearchClause | undefined {
  const clauses = [
    ...(creacion ? dayClauses('created', creacionDesde, creacionHasta) : []),
    ...more.filter((clause) => !!clause),
  ];
  return clauses.length ? { AND: clauses } : undefined;
}
