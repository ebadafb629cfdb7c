import { catchError, defer, firstValueFrom, map, of, switchMap, throwIfEmpty, type Observable } from 'rxjs';
import { answered, apiErrorCode, ApiErrorCode, NoAnswerError } from '../api/api-error';
import type { ApiService } from '../api/api.service';
import type { RowId } from '../util/rows';
import { firstValue, NO_VALUE } from '../util/streams';
import { type ApiSearchClause, combineClauses } from './clauses';
import type { EntityQuery, QueryUrlOptions } from './entity-query';
import type { GetRowsOptions } from './model-service-options';
import { nextMoment } from './row-store';
import { resolveAsyncValue, resolveRowHook } from './schema-values';

interface LoadOptions extends GetRowsOptions {
  host: object;
  /** Begin again with the first page; the old rows stay until the new ones are here. */
  restart?: boolean;
  /** Let the answer take the place of the loaded rows. */
  replace?: boolean;
}

/** Pages asked for until one brings something new. */
const MOST_TRIES = 5;

/** Asks for the next rows of a list and answers all that it holds then. Fails when there is no answer; then nothing changes. */
export function loadRows<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  options: LoadOptions,
): Observable<R[]> {
  return defer(async () => {
    for (let tries = 0; tries < MOST_TRIES && (options.restart || !query.completed); tries++) {
      const known = query.rows.length;
      const rows = await loadPage(api, query, options);
      if (rows !== query.rows) return rows;
      // Where rows have moved, a page may hold only what is here already.
      const isFruitless = !options.restart && !options.replace && rows.length === known;
      if (!isFruitless || !isPaged(query, options)) break;
    }
    return query.rows;
  });
}

const isPaged = <R extends object>({ model: { list } }: EntityQuery<R>, options: LoadOptions) =>
  options.paginate ?? list.paginate;

async function loadPage<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  options: LoadOptions,
): Promise<R[]> {
  const { list } = query.model;
  const { host, restart = false, replace, extraParams, orderBy } = options;
  const { itemsPerPage = list.itemsPerPage } = options;
  const paginate = isPaged(query, options);
  const search = options.search ?? list.search;
  const asked = query.ask(restart);
  const { offset } = asked;
  const [url, body] = await resolveRequest(query, {
    host,
    search,
    orderBy,
    extraParams,
    paginate,
    itemsPerPage,
    offset,
  });
  const request = api.request<R[] | null>(search ? 'POST' : 'GET', url, {
    body,
    showLoader: options.showLoader ?? list.showLoader,
    loaderText: options.loaderText,
  });
  const answer = await firstValue(request);
  // Nobody has said that there are none.
  if (answer === NO_VALUE) throw new NoAnswerError(api.absence);
  const rows = await firstValueFrom(openRows(query, answer ?? [], host));
  // The answer to an older question is its asker's alone.
  if (!query.isCurrent(asked)) return rows;
  const afresh = restart || !paginate;
  const news = afresh && query.newsSince(asked.at);
  if (afresh) query.clear();
  else if (replace) query.rows = [];
  query.takePage(rows, asked);
  if (paginate) {
    query.page++;
    query.completed = rows.length < itemsPerPage;
  }
  Object.assign(query, { search: options.search, orderBy, extraParams, isNarrowed: narrows(url, body) });
  if (news) keepNews(api, query, news, host);
  return query.rows;
}

/** What was heard of rows while the answer was on its way is newer than the answer. */
function keepNews<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  { rows, gone }: { rows: R[]; gone: unknown[] },
  host: object,
) {
  const isHere = (row: R) => query.indexOf(query.keyOf(row)) >= 0;
  const others = rows.filter((row) => !isHere(row)).map((row) => query.keyOf(row));
  query.take(query.isNarrowed ? rows.filter(isHere) : rows);
  if (!query.isNarrowed) return query.removeAll(gone);
  const open = [...others, ...gone] as RowId[];
  if (!open.length) return;
  // They were chosen by another search, maybe.
  recheckRows(api, query, open, host).catch((error: unknown) => console.warn('recheckRows() =>', error));
}

/** Parameters that only shape the answer. */
const SHAPING = ['rel', 'fields', 'orderBy', 'limit', 'offset'];

/** Whether the request asks for some rows only; a parameter without a value narrows nothing. */
function narrows(url: string, clauses: unknown): boolean {
  const parameters = url.split('?')[1]?.split('&') ?? [];
  return (
    !!clauses ||
    parameters.some((parameter) => {
      const [name, value] = parameter.split('=');
      return !!value && !SHAPING.includes(name);
    })
  );
}

/**
 * Reads one row as the list sees it, and brings the list in step: a row that is gone or no longer meets the search
 * leaves it. Answers whether the list has the row now. Fails when there is no answer.
 */
export async function refreshListRow<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  row: R,
  host: object,
): Promise<boolean> {
  const id = query.keyOf(row) as RowId;
  const { rows: loaded, search = query.model.list.search, extraParams } = query;
  const at = nextMoment();
  const [url, clauses] = await resolveRequest(query, { id, search, extraParams, host });
  const found = await firstValueFrom(requestListRow<R>(api, url, clauses));
  const opened = found ? await firstValueFrom(openRows(query, [found], host)) : [];
  // The list has begun anew meanwhile: what belonged to its last search may be none of this one's.
  if (query.rows !== loaded) return refreshListRow(api, query, row, host);
  if (found) query.take(opened, at);
  else query.remove(id, at);
  return !!found;
}

/**
 * Asks for those of the rows that belong to the list, all in one question, and brings it in step. Fails when there
 * is no answer.
 */
export async function recheckRows<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  keys: readonly RowId[],
  host: object,
): Promise<void> {
  const { rows: loaded, search = query.model.list.search, extraParams, model } = query;
  const at = nextMoment();
  const options = { host, search, extraParams, paginate: false };
  const [url, clauses] = await resolveRequest(query, options);
  const wanted = [model.primaryKey, 'in', keys] as unknown as ApiSearchClause;
  const own = clauses && (model.list.searchOR ? { OR: clauses as unknown as ApiSearchClause[] } : clauses);
  const path = `search/${url.replace(/^search(\(OR\))?\//, '')}`;
  const answer = await answered(api.post<R[] | null>(path, combineClauses(own, wanted)));
  const rows = await firstValueFrom(openRows(query, answer ?? [], host));
  if (query.rows !== loaded) return recheckRows(api, query, keys, host);
  query.take(rows, at);
  const found = new Set(rows.map((row) => String(query.keyOf(row))));
  query.removeAll(
    keys.filter((key) => !found.has(String(key))),
    at,
  );
}

/** Reads as many rows as are loaded once more and brings the list in step. Fails when there is no answer. */
export async function renewRows<R extends object>(
  api: ApiService,
  query: EntityQuery<R>,
  host: object,
): Promise<void> {
  const { rows: loaded, extraParams, orderBy, model } = query;
  const { search = model.list.search } = query;
  const { paginate, itemsPerPage } = model.list;
  const at = nextMoment();
  const found = new Set<unknown>();
  const wanted = loaded.length;
  let offset = 0;
  let isLast: boolean;
  // The server answers no more than a page at once.
  do {
    const [url, body] = await resolveRequest(query, {
      host,
      search,
      orderBy,
      extraParams,
      itemsPerPage,
      offset,
    });
    const request = api.request<R[] | null>(search ? 'POST' : 'GET', url, { body });
    const answer = await answered(request);
    const rows = await firstValueFrom(openRows(query, answer ?? [], host));
    // The list has begun anew meanwhile, maybe with another search.
    if (query.rows !== loaded) return;
    for (const row of rows) found.add(query.keyOf(row));
    query.take(rows, at);
    isLast = !paginate || rows.length < itemsPerPage;
    offset += itemsPerPage;
  } while (!isLast && offset < wanted);
  const missing = loaded.map((row) => query.keyOf(row) as RowId).filter((key) => !found.has(key));
  if (isLast && offset === itemsPerPage) query.removeAll(missing, at);
  // Rows that came or went meanwhile may have moved them to another page.
  else if (missing.length) await recheckRows(api, query, missing, host);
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
