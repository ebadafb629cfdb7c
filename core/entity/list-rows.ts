import {
  catchError,
  defaultIfEmpty,
  defer,
  firstValueFrom,
  from,
  map,
  of,
  switchMap,
  throwIfEmpty,
  type Observable,
} from 'rxjs';
import { apiErrorCode, ApiErrorCode, NoAnswerError } from '../api/api-error';
import type { ApiService } from '../api/api.service';
import type { RowId } from '../util/rows';
import type { ApiSearchClause } from './clauses';
import type { EntityQuery, QueryUrlOptions } from './entity-query';
import type { GetRowsOptions } from './model-service-options';
import { resolveAsyncValue, resolveRowHook } from './schema-values';

interface LoadOptions extends GetRowsOptions {
  host: object;
  /** Begin again with the first page; the old rows stay until the new ones are here. */
  restart?: boolean;
  /** Let the answer take the place of the loaded rows. */
  replace?: boolean;
}

/** Asks for the next rows of a list and answers all that it holds then. Without an answer nothing changes. */
export function loadRows<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  options: LoadOptions,
): Observable<R[]> {
  const { list } = query.model;
  const { host, restart, replace, extraParams, orderBy } = options;
  const { paginate = list.paginate, itemsPerPage = list.itemsPerPage } = options;
  const search = options.search ?? list.search;
  return defer(() => {
    if (query.completed && !restart) return of(query.rows);
    const turn = ++query.turn;
    const page = restart ? 0 : query.page;
    const request = resolveRequest(query, {
      host,
      search,
      orderBy,
      extraParams,
      paginate,
      itemsPerPage,
      page,
    });
    return from(request).pipe(
      switchMap(([url, body]) =>
        api.request<R[] | null>(search ? 'POST' : 'GET', url, {
          body,
          showLoader: options.showLoader ?? list.showLoader,
          loaderText: options.loaderText,
        }),
      ),
      switchMap((answer) => openRows(query, answer ?? [], host)),
      map((rows) => {
        // The answer to an older question is its asker's alone.
        if (turn !== query.turn) return rows;
        if (restart || !paginate) query.clear();
        else if (replace) query.rows = [];
        query.take(rows);
        if (paginate) {
          query.page = page + 1;
          query.completed = rows.length < itemsPerPage;
        }
        Object.assign(query, { search: options.search, orderBy, extraParams });
        return query.rows;
      }),
      defaultIfEmpty(query.rows),
    );
  });
}

/**
 * Reads one row as the list sees it, and brings the list in step: a row that is gone or no longer meets the search
 * leaves it. Answers whether the list has the row now; a failure changes nothing.
 */
export async function refreshListRow<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  row: R,
  host: object,
): Promise<boolean> {
  const id = query.keyOf(row) as RowId;
  const { search = query.model.list.search, extraParams } = query;
  try {
    const [url, clauses] = await resolveRequest(query, { id, search, extraParams, host });
    const found = await firstValueFrom(requestListRow<R>(api, url, clauses));
    if (found) query.take(await firstValueFrom(openRows(query, [found], host)));
    else query.remove(id);
    return !!found;
  } catch {
    return false;
  }
}

export function requestListRow<R extends object>(
  api: ApiService,
  url: string,
  search?: ApiSearchClause | null,
): Observable<R | undefined> {
  const answer = search ? api.post<R | R[]>(`search/${url}`, search) : api.get<R | R[]>(url);
  return answer.pipe(
    throwIfEmpty(() => new NoAnswerError()),
    map((rows) => {
      if (!Array.isArray(rows)) return rows;
      if (rows.length > 1) {
        console.warn(`No se esperaba obtener del backend un array con ${rows.length} fila(s)`);
      }
      return rows[0];
    }),
    catchError((failure: unknown) => {
      if (apiErrorCode(failure) === ApiErrorCode.NOT_FOUND) return of(undefined);
      throw failure;
    }),
  );
}

async function resolveRequest<R extends object>(
  query: EntityQuery<R>,
  options: QueryUrlOptions,
): Promise<[url: string, body: ApiSearchClause | null]> {
  const { host, search } = options;
  const [url, clauses] = await Promise.all([
    query.resolveUrl(options),
    firstValueFrom(resolveAsyncValue(search, { host }, host)),
  ]);
  return [url, clauses ?? null];
}

function openRows<R extends object>(
  { model: { list } }: EntityQuery<R>,
  rows: R[],
  host: object,
): Observable<R[]> {
  return resolveRowHook(list.opening, rows, { host }).pipe(
    switchMap((opened) => resolveRowHook(list.map, opened, { host })),
  );
}
