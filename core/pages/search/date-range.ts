import type { ApiSearchClause } from '@core/entity/clauses';
import dayjs from 'dayjs';

export const isDate = (text?: string | null): text is string => !!text && dayjs(text).isValid();

/** From one day to another, both included; either may be open. */
export function dayClauses(field: string, from?: string | null, to?: string | null): ApiSearchClause[] {
  const clause = (operator: '>=' | '<=', date?: string | null): ApiSearchClause[] =>
    isDate(date) ? [[`DATE(${field})`, operator, dayjs(date).format('YYYY-MM-DD')]] : [];
  return [...clause('>=', from), ...clause('<=', to)];
}
