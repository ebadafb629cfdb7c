/*
 * Narrows rows by a search text, or leaves that work to the server. `transform` first lets the
 * search of the filter's host decide, and otherwise applies the test that `rowFilter` builds. The
 * other methods put a single row or value to the helpers of `./row-filter`, and none of them keeps
 * state here.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import {
  fieldsOf,
  type Filter,
  type FilterOptions,
  isRowFilter,
  matchOptions,
  type MatchOptions,
  passesPreFilter,
  rowFilter,
  rowTest,
  valueTest,
} from './row-filter';

/** The search of the list page, which knows when the server has to be asked. */
interface FilterHost {
  readonly search: {
    filterToBackendRequired(text: string | null | undefined): boolean | 'local';
    searchBackendSoon(text: string | null | undefined): void;
  };
}

// Lists filter by `rowFilter` itself, and only when something has changed: nothing uses this pipe at present.

/** The rows that match the search text. */
@Pipe({ name: 'filter', pure: false })
export class FilterPipe implements PipeTransform {
  /**
   * Being impure, it runs at every change detection, so edits within the same array show; while
   * the server has to be asked, each run calls `searchBackendSoon` again.
   */
  transform<Row extends object>(
    rows: Row[],
    text?: string | null,
    filter?: Filter<Row>,
    options: FilterOptions = {},
  ): Row[] {
    if (!Array.isArray(rows)) return rows;
    if (isRowFilter(filter) && filter.host) {
      const { search } = filter.host as FilterHost;
      const decision = search.filterToBackendRequired(text);
      if (decision === true) {
        search.searchBackendSoon(text);
        return rows;
      }
      // The text is left to the server here and only the pre-filter runs; the answer 'local' goes
      // on to the full filter below.
      if (filter.filterBehavior === 'backend' && decision !== 'local') {
        return rows.filter((row) => passesPreFilter(row, filter));
      }
    }
    return rows.filter(rowFilter(text, filter, options));
  }

  isComplex = isRowFilter;

  applyFilter<Row extends object>(
    row: Row,
    text?: string | null,
    filter?: Filter<Row>,
    options?: FilterOptions,
  ): boolean {
    return rowFilter(text, filter, options)(row);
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
    const section = isRowFilter(filter) ? filter : undefined;
    // Spread last, what `matchOptions` draws from the filter wins over the caller's options.
    return rowTest(text, fieldsOf(filter), { ...options, ...matchOptions(section) })(row);
  }

  filterProperty(value: unknown, text: string | null | undefined, options?: MatchOptions): boolean {
    return valueTest(text, options)(value);
  }
}
