import { Injectable, type OnDestroy } from '@angular/core';
import { UntypedFormGroup } from '@angular/forms';
import {
  catchError,
  defaultIfEmpty,
  defer,
  finalize,
  firstValueFrom,
  from,
  map,
  of,
  Subject,
  switchMap,
  tap,
  throwIfEmpty,
  type Observable,
  type Subscription,
} from 'rxjs';
import { apiErrorCode, ApiErrorCode, NoAnswerError } from '../api/api-error';
import { ApiUserStore } from '../api/api-user-store';
import { ApiService } from '../api/api.service';
import { BlobService } from '../api/blob.service';
import { AbstractBaseClass } from '../base/abstract-base-class';
import { ActiveComponentsService } from '../base/active-components.service';
import type {
  MultiSelectActivation,
  MultiSelectInit,
  MultiSelectOptions,
  PickRowOptions,
} from '../pages/picker/picker-options';
import type { ListSettings, ListSettingsAction } from '../pages/settings/list-settings';
import { evalExpr, isExpression, type Expression } from '../util/expression';
import type { RowId } from '../util/rows';
import { firstValue } from '../util/streams';
import { ThemeService } from '../themes/theme.service';
import type { ApiSearchClause } from './clauses';
import { EntityModel } from './entity-model';
import { EntityName, type EntityNameSource } from './entity-name';
import { EntityQuery, type QueryUrlOptions } from './entity-query';
import { NEW, type EntityRow, type EntitySchema, type ListOrder, type ListSearch } from './entity-schema';
import { multiSelectRows, pickRow } from './row-picker';
import { resolveAsyncValue, resolveRowHook } from './schema-values';

/** Something happened to a row; the entity may be given by its query, its model or its name. */
export interface EntityRowEvent<Row extends object = EntityRow> {
  entity: EntityNameSource;
  row: Row;
}

export interface GetRowsOptions {
  /** The page or service on which the schema's functions and hooks are evaluated. */
  host?: object;
  paginate?: boolean;
  itemsPerPage?: number;
  showLoader?: boolean;
  loaderText?: string;
  search?: ListSearch;
  orderBy?: ListOrder['pipe'] | ListOrder;
  extraParams?: string | readonly string[] | null;
}

export interface RequestOptions extends Pick<GetRowsOptions, 'host' | 'search' | 'orderBy' | 'extraParams'> {
  /** The infinite scroll's event: continue with the next page. */
  event?: unknown;
  /** Show the next page in place of the loaded ones. */
  clearBefore?: boolean;
}

export interface GetRowOptions {
  host?: object;
  showLoader?: boolean;
  loaderText?: string;
  customFields?: string;
}

export interface SaveRowOptions {
  host?: object;
  showLoader?: boolean;
  loaderText?: string;
  /** An action of the back-end that takes the row, in place of a plain save. */
  action?: string;
  params?: string | readonly string[];
}

export interface DeleteRowOptions {
  host: object;
  params?: Record<string, string | number | boolean>;
}

export interface PreloadRowOptions {
  showLoader?: boolean;
  loaderText?: string;
  /** The page that shows which row is being loaded. */
  parent?: { preloading?: unknown };
  preloading?: unknown;
  /** Where to go once the row is here. */
  navigate?: string | readonly unknown[];
  queryParams?: Record<string, unknown>;
}

interface Loading {
  /** Begin again with the first page; the old rows stay until the new ones are here. */
  restart?: boolean;
  /** Let the answer take the place of the loaded rows. */
  replace?: boolean;
}

/**
 * The rows of an entity: loading, paging, saving, deleting, and keeping what is loaded in step. One service lives
 * as long as the window, so its queries outlive the pages that show them.
 */
@Injectable()
export abstract class AbstractModelService<Row extends object = EntityRow>
  extends AbstractBaseClass
  implements OnDestroy
{
  readonly api = this.injector.get(ApiService);
  readonly blob = this.injector.get(BlobService);
  readonly activeComponents = this.injector.get(ActiveComponentsService);
  readonly theme = this.injector.get(ThemeService);

  readonly queries: EntityQuery<Row>[] = [];
  /** The row loaded for the next record page to open. */
  preloadedRow?: Row | null;

  /** Requests of several rows on their way to a routed list, by timestamp. */
  readonly multiSelectInit: Record<string, MultiSelectInit> = {};

  readonly loadingChanged = new Subject<boolean>();
  readonly listSettingsAction = new Subject<ListSettingsAction>();
  /** Asks the record page of this key to read its row again. */
  readonly refreshDetail = new Subject<RowId>();
  /** A record page shows a row. */
  readonly detail = new Subject<EntityRowEvent>();
  readonly created = new Subject<EntityRowEvent>();
  readonly modified = new Subject<EntityRowEvent>();
  readonly deleted = new Subject<EntityRowEvent>();
  readonly multiSelectModeActivated = new Subject<MultiSelectActivation>();

  /** To cancel when the service ends. */
  readonly subscriptions: Subscription[] = [
    // The next user must not find the rows of the one who left.
    this.injector.get(ApiUserStore).userRemoved.subscribe(() => this.clearCache()),
  ];

  ngOnDestroy(): void {
    for (const subscription of this.subscriptions) subscription.unsubscribe();
  }

  /** The settings of a list whose user has none; entity services override it. */
  defaultListSettings(_key: string): ListSettings | undefined {
    return undefined;
  }

  /** The query under the key, or the entity's shared one; a new one only when there is none. */
  registerQuery<R extends object = Row>(
    source: EntityModel<R> | EntitySchema<R>,
    key?: string,
  ): EntityQuery<R> {
    const model = source instanceof EntityModel ? source : new EntityModel(source, this.translate);
    const queryKey = key || model.schema.queryKey;
    const [known] = this.findQueries<R>(queryKey ?? model, { throwError: false });
    if (known) return known;
    const query = new EntityQuery(model, queryKey);
    this.queries.push(query as unknown as EntityQuery<Row>);
    return query;
  }

  findQueries<R extends object = Row>(
    target: string | EntityModel<R> | EntityQuery<R>,
    { throwError = true }: { throwError?: boolean } = {},
  ): EntityQuery<R>[] {
    if (target instanceof EntityQuery) return [target];
    const key = typeof target === 'string' ? target : target.schema.queryKey;
    const found = this.queries.filter(({ queryKey }) =>
      key ? queryKey === key : EntityName.equals(queryKey, target as EntityModel<R>),
    );
    if (!found.length && throwError) {
      const entity = typeof target === 'string' ? target : target.name.plural;
      throw new Error(
        `No existe ninguna consulta para la entitdad '${entity}' en el servicio '${this.constructor.name}'.`,
      );
    }
    return found as unknown as EntityQuery<R>[];
  }

  /**
   * The rows of a list, from its first page or, with an `event`, from the next one. Without an answer, and when
   * the request fails, the loaded rows stay as they are.
   */
  async request<R extends object = Row>(
    query: EntityQuery<R>,
    { event, clearBefore, ...options }: RequestOptions = {},
  ): Promise<R[]> {
    await firstValue(this.load(query, options, { restart: !event, replace: clearBefore }));
    return query.rows;
  }

  /** The rows of the query with the next page, or all of them when it doesn't page. */
  getRows<R extends object = Row>(query: EntityQuery<R>, options: GetRowsOptions = {}): Observable<R[]> {
    return this.load(query, options);
  }

  /** Appends the rows that aren't there yet. */
  pushRowsAvoidingRepetitions<R extends object = Row>(query: EntityQuery<R>, rows: readonly R[]): void {
    const known = new Set(query.rows.map((row) => query.keyOf(row)));
    query.rows.push(...rows.filter((row) => !known.has(query.keyOf(row))));
  }

  async clearCache(): Promise<true> {
    for (const query of this.queries) query.clear();
    this.preloadedRow = null;
    return true;
  }

  /** Lets the user choose a row of this entity; nothing when the list closes without a choice. */
  pickRow<R = Row>(options: PickRowOptions): Promise<R | undefined> {
    return pickRow(this, options);
  }

  /** Lets the user choose several rows of this entity; none when the list closes without a choice. */
  multiSelectRows<R = Row>(options: MultiSelectOptions): Promise<R[]> {
    return multiSelectRows(this, options);
  }

  /** Reads a row before the page that shows it opens. */
  async preloadRow<R extends object = Row>(
    source: EntityQuery<R> | EntityModel<R>,
    key: RowId,
    options: PreloadRowOptions = {},
  ): Promise<R> {
    const { parent, navigate, queryParams, showLoader = false, loaderText } = options;
    const query = source instanceof EntityQuery ? source : this.registerQuery(source);
    if (parent) parent.preloading = options.preloading ?? query.name.plural;
    const row = await firstValueFrom(this.getRow(query, key, { showLoader, loaderText }));
    this.preloadedRow = row as unknown as Row;
    if (parent) parent.preloading = false;
    if (navigate) await this.navigate([navigate].flat(), { queryParams });
    return row;
  }

  getRow<R extends object = Row>(
    query: EntityQuery<R>,
    key?: RowId | null,
    options: GetRowOptions = {},
  ): Observable<R> {
    const { model } = query;
    const { detail } = model;
    if (key === NEW) return of({ [model.primaryKey]: NEW } as R);
    return defer(() =>
      EntityModel.resolveUrl({
        entityName: model.backend.singular,
        id: key,
        relations: detail.relations,
        fields: options.customFields ?? detail.fields,
        params: detail.params,
        host: options.host ?? this,
      }),
    ).pipe(
      switchMap((url) =>
        this.api.get<R>(url, {
          showLoader: options.showLoader ?? detail.showLoader,
          loaderText: options.loaderText ?? detail.loaderText,
        }),
      ),
      throwIfEmpty(() => new NoAnswerError('api.internetConnectionRequired')),
    );
  }

  /** Creates the row or changes it. Answers what the back-end does: the stored row, or for some entities its key. */
  saveRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    options: SaveRowOptions = {},
  ): Observable<R | number> {
    const { backend, primaryKey, detail } = query.model;
    const { [primaryKey]: key, ...rest } = row as Record<string, unknown>;
    const isNew = key === undefined || key === null || key === NEW;
    return defer(() =>
      EntityModel.resolveUrl({
        entityName: options.action ?? backend.singular,
        id: isNew ? undefined : (key as RowId),
        relations: detail.relations,
        fields: detail.fields,
        params: options.params,
        host: options.host ?? this,
      }),
    ).pipe(
      switchMap((url) =>
        this.api.request<R | number>(isNew ? 'POST' : 'PUT', url, {
          body: isNew ? rest : row,
          showLoader: options.showLoader,
          loaderText: options.loaderText ?? detail.loaderText,
        }),
      ),
      tap((answer) => {
        const event = { entity: query, row: answer as EntityRow };
        if (detail.updateCacheRow) (isNew ? this.created : this.modified).next(event);
      }),
    );
  }

  /** A row was created: the list takes it in if it belongs there. Answers whether the rows have it now. */
  async insertCacheRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    { host = this }: { host?: object } = {},
  ): Promise<boolean> {
    if (query.page && !query.completed) {
      const { search, orderBy, extraParams } = query;
      this.request(query, { host, search, orderBy, extraParams }).catch((error: unknown) =>
        console.error(`${this.constructor.name}.insertCacheRow() =>`, error),
      );
      return false;
    }
    return this.rereadRow(query, row, host);
  }

  /** A row was changed: it is read again as the list sees it, and leaves the list if it no longer belongs there. */
  async updateCacheRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    { host = this }: { host?: object } = {},
  ): Promise<boolean> {
    if (query.indexOf(query.keyOf(row)) < 0) return this.insertCacheRow(query, row, { host });
    return this.rereadRow(query, row, host);
  }

  async deleteCacheRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R | UntypedFormGroup,
  ): Promise<true> {
    if (!query) {
      throw new Error(
        'No se ha encontrado la entidad asociada con ningún esquema declarado para este servicio.',
      );
    }
    query.remove(query.keyOf(row instanceof UntypedFormGroup ? (row.value as R) : row));
    return true;
  }

  /** One row of a list, or nothing when it is gone or no longer meets the search. */
  requestCacheRow<R extends object = Row>(
    url: string,
    search?: ApiSearchClause | null,
  ): Observable<R | undefined> {
    const answer = search ? this.api.post<R | R[]>(`search/${url}`, search) : this.api.get<R | R[]>(url);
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

  /** Asks first when the schema says so. Answers false when the user declines. */
  deleteRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    options: DeleteRowOptions,
  ): Observable<boolean> {
    const { confirm, header, message } = query.model.detail.confirmDelete;
    if (!confirm) return this.removeRow(query, row, options);
    return defer(() => this.showAlert({ header, message, YesNo: true })).pipe(
      switchMap((yes) => (yes ? this.removeRow(query, row, options) : of(false))),
    );
  }

  /** Deletes the row; lists take it out when `deleted` reaches them. */
  removeRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    { host, params = {} }: DeleteRowOptions,
  ): Observable<true> {
    const key = query.keyOf(row);
    const more = Object.entries(params).map(([name, value]) => `&${name}=${encodeURIComponent(value)}`);
    return defer(() => {
      mark(host, { loading: true, preloading: key });
      return this.api.delete(`${query.model.backend.singular}?id=${key}${more.join('')}`);
    }).pipe(
      map(() => true as const),
      tap(() => this.deleted.next({ entity: query, row })),
      finalize(() => mark(host, { loading: false, preloading: false })),
    );
  }

  /** Values of the server may be expressions: `{expr}` gives its result, anything else itself. */
  evalOrExpr<T>(
    value: T | Expression,
    { host = this, args }: { host?: object; args?: Record<string, unknown> } = {},
  ): T {
    return isExpression(value) ? (evalExpr(value.expr, { host, args }) as T) : value;
  }

  private load<R extends object>(
    query: EntityQuery<R>,
    options: GetRowsOptions,
    { restart, replace }: Loading = {},
  ): Observable<R[]> {
    const { list } = query.model;
    const { host = this, paginate = list.paginate, itemsPerPage = list.itemsPerPage } = options;
    const search = options.search ?? list.search;
    return defer(() => {
      if (query.completed && !restart) return of(query.rows);
      const turn = ++query.turn;
      const page = restart ? 0 : query.page;
      return from(
        this.resolveRequest(query, { ...options, host, search, paginate, itemsPerPage, page }),
      ).pipe(
        switchMap(([url, body]) =>
          this.api.request<R[] | null>(search ? 'POST' : 'GET', url, {
            body,
            showLoader: options.showLoader ?? list.showLoader,
            loaderText: options.loaderText,
          }),
        ),
        switchMap((answer) => this.openRows(query, answer ?? [], host)),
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
          Object.assign(query, {
            search: options.search,
            orderBy: options.orderBy,
            extraParams: options.extraParams,
          });
          return query.rows;
        }),
        defaultIfEmpty(query.rows),
      );
    });
  }

  /** What the rows of a request's body and address come from. */
  private async resolveRequest<R extends object>(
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

  /** Reads one row as the list sees it, and brings the list in step. A failure changes nothing. */
  private async rereadRow<R extends object>(query: EntityQuery<R>, row: R, host: object): Promise<boolean> {
    const key = query.keyOf(row);
    const { search = query.model.list.search, extraParams } = query;
    try {
      const [url, clauses] = await this.resolveRequest(query, {
        id: key as RowId,
        search,
        extraParams,
        host,
      });
      const found = await firstValueFrom(this.requestCacheRow<R>(url, clauses));
      if (found) query.take(await firstValueFrom(this.openRows(query, [found], host)));
      else query.remove(key);
      return !!found;
    } catch {
      return false;
    }
  }

  private openRows<R extends object>(
    { model: { list } }: EntityQuery<R>,
    rows: R[],
    host: object,
  ): Observable<R[]> {
    return resolveRowHook(list.opening, rows, { host }).pipe(
      switchMap((opened) => resolveRowHook(list.map, opened, { host })),
    );
  }
}

/** Shows on the page that deletes a row that it is busy, if it has a place for it. */
function mark(host: object, values: { loading: boolean; preloading: unknown }): void {
  for (const [name, value] of Object.entries(values)) {
    if (name in host) (host as Record<string, unknown>)[name] = value;
  }
}
