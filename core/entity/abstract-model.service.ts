import type { PrintSetting } from '@core/pages/settings/list-settings';
import { Injectable, type OnDestroy } from '@angular/core';
import { UntypedFormGroup } from '@angular/forms';
import {
  catchError,
  defer,
  finalize,
  firstValueFrom,
  map,
  of,
  Subject,
  switchMap,
  tap,
  throwError,
  throwIfEmpty,
  type Observable,
  type Subscription,
} from 'rxjs';
import { isNotFound, isUncertain, NoAnswerError } from '../api/api-error';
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
import { goOnWith } from '../util/told';
import { ThemeService } from '../themes/theme.service';
import type { ApiSearchClause } from './clauses';
import { EntityModel } from './entity-model';
import { EntityName } from './entity-name';
import { EntityQuery } from './entity-query';
import { NEW, type EntityRow, type EntitySchema } from './entity-schema';
import { loadRows, recheckRows, refreshListRow, renewRows, requestListRow } from './load-rows';
import { findCreated, lookForCreated } from './lost-creation';
import type {
  CacheRowOptions,
  DeleteRowOptions,
  EntityRowEvent,
  GetRowOptions,
  GetRowsOptions,
  PreloadRowOptions,
  RequestOptions,
  SaveRowOptions,
} from './model-service-options';
import { multiSelectRows, pickRow } from './row-picker';
import { nextMoment } from './row-store';

export type * from './model-service-options';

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
  /** When a row was asked for: whoever takes it over sees whether it still holds. */
  readonly askedAt = new WeakMap<object, number>();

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
    this.injector.get(ApiUserStore).userRemoved.subscribe(() => void this.clearCache()),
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
      key ? queryKey === key : EntityName.equals(queryKey, target),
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
   * The rows of a list, from its first page or, with an `event`, from the next one. When the request fails, or gets
   * no answer, the loaded rows stay as they are.
   */
  async request<R extends object = Row>(
    query: EntityQuery<R>,
    { event, clearBefore, ...options }: RequestOptions = {},
  ): Promise<R[]> {
    const how = { restart: !event, replace: clearBefore };
    await firstValue(loadRows(this.api, query, { host: this, ...options, ...how }));
    return query.rows;
  }

  /** The rows of the query with the next page, or all of them when it doesn't page. */
  getRows<R extends object = Row>(query: EntityQuery<R>, options: GetRowsOptions = {}): Observable<R[]> {
    return loadRows(this.api, query, { host: this, ...options });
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
    const here = this.router.url;
    const row = await firstValueFrom(this.getRow(query, key, { showLoader, loaderText }));
    if (parent) parent.preloading = false;
    const letter = { preloadedRow: row as unknown as Row };
    await this.openWith(
      this as AbstractModelService<Row>,
      letter,
      // Whoever has gone elsewhere in the meantime isn't fetched back.
      async () =>
        !navigate || (this.router.url === here && this.navigate([navigate].flat(), { queryParams })),
    );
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
    const at = nextMoment();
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
      throwIfEmpty(() => new NoAnswerError(this.api.absence)),
      tap((row) => row && this.askedAt.set(row, at)),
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
    const at = nextMoment();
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
      catchError((error: unknown) => {
        if (!isNew || !isUncertain(error)) throw error;
        return lookForCreated(() => this.findCreated(query.model, rest as R, options.host));
      }),
      tap((answer) => {
        if (!detail.updateCacheRow) return;
        // Some entities answer only the key.
        const isWhole = !!answer && typeof answer === 'object';
        const stored = isWhole ? answer : { ...row, [primaryKey]: answer || key };
        this.askedAt.set(stored, at);
        (isNew ? this.created : this.modified).next({ entity: query, row: stored, isWhole });
      }),
    );
  }

  /** The row that was created with these values and got no answer; fails when that can't be told. */
  findCreated<R extends object = Row>(
    model: EntityModel<R>,
    sent: R,
    host: object = this,
  ): Promise<R | undefined> {
    return findCreated(this.api, model, sent, host);
  }

  /** A row was created: the list takes it in if it belongs there. Answers whether the rows have it now. */
  insertCacheRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    { host = this, failed }: CacheRowOptions = {},
  ): Promise<boolean> {
    return refreshListRow(this.api, query, row, host).catch(goOnWithout(failed));
  }

  /** A row was changed: it is read again as the list sees it, and leaves the list if it no longer belongs there. */
  updateCacheRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    { host = this, failed }: CacheRowOptions = {},
  ): Promise<boolean> {
    return refreshListRow(this.api, query, row, host).catch(goOnWithout(failed));
  }

  /** Rows were changed elsewhere: those that belong to the list are read again in one go, the others leave it. */
  recheckRows<R extends object = Row>(
    query: EntityQuery<R>,
    keys: readonly RowId[],
    { host = this }: { host?: object } = {},
  ): Promise<void> {
    return recheckRows(this.api, query, keys, host);
  }

  /** Nobody knows what was changed elsewhere: what is loaded is read again, and what is new comes in. */
  renewRows<R extends object = Row>(
    query: EntityQuery<R>,
    { host = this }: { host?: object } = {},
  ): Promise<void> {
    return renewRows(this.api, query, host);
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

  /** Asks first when the schema says so. Answers false when the user declines. */
  deleteRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    options: DeleteRowOptions,
  ): Observable<boolean> {
    const { confirm, header, message } = query.model.detail.confirmDelete;
    if (!confirm) return this.removeRow(query, row, options);
    return defer(() => this.showAlert({ header, message, YesNo: true, isRisky: true })).pipe(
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
      // Somebody was quicker, or the answer to an earlier attempt got lost.
      catchError((error: unknown) => (isNotFound(error) ? of(null) : throwError(() => error))),
      map(() => true as const),
      tap(() => this.deleted.next({ entity: query, row })),
      finalize(() => mark(host, { loading: false, preloading: false })),
    );
  }

  /** Whether the user may have what a list's settings offer to print. */
  offers(_entry: PrintSetting): boolean {
    return true;
  }

  /** Values of the server may be expressions: `{expr}` gives its result, anything else itself. */
  evalOrExpr<T>(
    value: T | Expression,
    { host = this, args }: { host?: object; args?: Record<string, unknown> } = {},
  ): T {
    return isExpression(value) ? (evalExpr(value.expr, { host, args }) as T) : value;
  }

  // Nothing uses these at present.

  /** Appends the rows that aren't there yet. */
  pushRowsAvoidingRepetitions<R extends object = Row>(query: EntityQuery<R>, rows: readonly R[]): void {
    const known = new Set(query.rows.map((row) => query.keyOf(row)));
    query.rows.push(...rows.filter((row) => !known.has(query.keyOf(row))));
  }

  /** One row of a list, or nothing when it is gone or no longer meets the search. */
  requestCacheRow<R extends object = Row>(
    url: string,
    search?: ApiSearchClause | null,
  ): Observable<R | undefined> {
    return requestListRow(this.api, url, search);
  }
}

/** The row isn't known to be there; whoever can looks for it again. */
const goOnWithout = (failed?: () => void) => (error: unknown) => {
  if (failed) failed();
  else goOnWith()(error);
  return false;
};

/** Shows on the page that deletes a row that it is busy, if it has a place for it. */
function mark(host: object, values: { loading: boolean; preloading: unknown }): void {
  for (const [name, value] of Object.entries(values)) {
    if (name in host) (host as Record<string, unknown>)[name] = value;
  }
}
