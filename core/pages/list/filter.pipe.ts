import { Pipe, type PipeTransform } from '@angular/core';
import type { FieldList } from './field-path';
import { type MatchOptions, type RowTexts, rowTest, valueTest } from './row-filter';

type FilterBehavior = 'local' | 'combined' | 'backend';

/** What the filter asks of the list page. */
interface FilterHost<Row = object> {
  /** Whether the text has to be searched on the server (true), in the loaded rows ("local"), or not at all. */
  filterToBackendRequired(text: string | null | undefined): boolean | 'local';
  /** Starts the server search once the running check of the view is over. */
  searchBackendSoon(text: string | null | undefined): void;
  readonly checks: { isChecked(row: Row): boolean };
}

/** The part of a list's `filter` section that decides which loaded rows show. */
export interface RowFilter<Row = object> {
  pipe?: FieldList;
  filterBehavior?: FilterBehavior;
  ignoreCase?: boolean;
  ignoreAccents?: boolean;
  splitPipeWords?: boolean;
  concatPipeWords?: 'AND' | 'OR';
  matchBeginning?: boolean;
  preFilter?: ((row: Row, page: never) => unknown) | null;
  host?: unknown;
}

interface FilterOptions {
  /** Checked rows pass whatever the text; on unless it is false. */
  ignoreChecked?: boolean;
  concat?: 'AND' | 'OR';
  /** Kept by whoever knows when rows change: the next letter needn't read them again. */
  texts?: RowTexts;
}

type Filter<Row> = RowFilter<Row> | FieldList | null | undefined;

/** The rows that match the search text. List pages show `shown`, which asks for this only when something changed. */
@Pipe({ name: 'filter', pure: false })
export class FilterPipe implements PipeTransform {
  transform<Row extends object>(
    rows: Row[],
    text?: string | null,
    filter?: Filter<Row>,
    options: FilterOptions = {},
  ): Row[] {
    if (!Array.isArray(rows)) return rows;
    if (this.isComplex(filter) && filter.host) {
      const host = filter.host as FilterHost<Row>;
      const decision = host.filterToBackendRequired(text);
      if (decision === true) {
        host.searchBackendSoon(text);
        return rows;
      }
      if (filter.filterBehavior === 'backend' && decision !== 'local') {
        return filter.preFilter ? rows.filter((row) => passesPreFilter(row, filter)) : rows;
      }
    }
    return rows.filter(this.rowFilter(text, filter, options));
  }

  isComplex<Row>(filter: Filter<Row>): filter is RowFilter<Row> {
    return !!filter && typeof filter === 'object' && !Array.isArray(filter) && 'pipe' in filter;
  }

  /** `applyFilter` for many rows: text and fields are looked at once. */
  rowFilter<Row extends object>(
    text?: string | null,
    filter?: Filter<Row>,
    { ignoreChecked = true, concat = 'AND', texts }: FilterOptions = {},
  ): (row: Row) => boolean {
    const section = this.isComplex(filter) ? filter : undefined;
    const host = section?.host as FilterHost<Row> | undefined;
    const every = (section?.concatPipeWords ?? concat) === 'AND';
    const options = { ...matchOptions(section), every };
    const matches = text ? rowTest(text, fieldsOf(filter), options, texts) : () => true;
    return (row) => {
      if (ignoreChecked && ((row as { checked?: unknown }).checked || host?.checks.isChecked(row)))
        return true;
      return (!section || passesPreFilter(row, section)) && matches(row);
    };
  }

  filterProperty(value: unknown, text: string | null | undefined, options?: MatchOptions): boolean {
    return valueTest(text, options)(value);
  }

  // Nothing uses these at present.

  applyFilter<Row extends object>(
    row: Row,
    text?: string | null,
    filter?: Filter<Row>,
    options?: FilterOptions,
  ): boolean {
    return this.rowFilter(text, filter, options)(row);
  }

  applyFilterAND<Row extends object>(row: Row, text: string, filter?: Filter<Row>, options?: MatchOptions) {
    return this.matches(row, text, filter, { ...options, every: true });
  }

  applyFilterOR<Row extends object>(row: Row, text: string, filter?: Filter<Row>, options?: MatchOptions) {
    return this.matches(row, text, filter, { ...options, every: false });
  }

  private matches<Row extends object>(
    row: Row,
    text: string,
    filter: Filter<Row>,
    options: MatchOptions & { every: boolean },
  ) {
    const section = this.isComplex(filter) ? filter : undefined;
    return rowTest(text, fieldsOf(filter), { ...options, ...matchOptions(section) })(row);
  }
}

function fieldsOf<Row>(filter: Filter<Row>): FieldList | undefined {
  if (!filter) return undefined;
  return typeof filter === 'string' || Array.isArray(filter)
    ? (filter as FieldList)
    : (filter as RowFilter<Row>).pipe;
}

function passesPreFilter<Row>(row: Row, { preFilter, host }: RowFilter<Row>): boolean {
  return !preFilter || !!preFilter.call(host, row, host as never);
}

/** The search options that a filter section sets; those it leaves out keep their defaults. */
function matchOptions(section?: RowFilter<never>): MatchOptions {
  const { splitPipeWords: splitWords, ignoreCase, ignoreAccents, matchBeginning } = section ?? {};
  const options = { splitWords, ignoreCase, ignoreAccents, matchBeginning };
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));
}
