import type { Type } from '@angular/core';
import type { UntypedFormGroup } from '@angular/forms';
import type { Joining, JoiningFor } from '../pages/detail/rebase';
import type { MultiSelectMode } from '../pages/picker/picker-options';
import type { KeyedRow } from '../util/rows';
import type { MaybeAsync } from '../util/streams';
import type { FieldList } from './api-entity';
import type { ApiSearchClause } from './clauses';
import type { OrderDirection } from './order';
import type { Relations } from './relations';

/** The key of a row that is not stored yet. */
export const NEW = 'new';

export interface EntityNames {
  singular: string;
  plural: string;
}

/** What a row is at least. */
export type EntityRow = KeyedRow & object;

/**
 * A function of the schema. It gets the page or service that asks as its last argument, never as `this`, and
 * names the little it needs of it: `({ idFlota }: { idFlota: number }) => …`.
 */
export type SchemaFunction<Args extends unknown[], Result> = {
  call(...args: Args): MaybeAsync<Result>;
}['call'];
type HostFunction<Result> = SchemaFunction<[host: object], Result>;
export type RowHook<Row> = SchemaFunction<[row: Row, host: object], Row>;

/** A parameter of the host's route. */
export interface RouteParam {
  param: string;
}

export type Resolvable<T> = T | RouteParam | HostFunction<T>;

/** Further parameters of a request, as they stand in its address: "idFlota=7". */
export type ExtraParams = Resolvable<string | readonly string[] | null | undefined>;

export interface ConfirmDelete {
  confirm: boolean;
  header: string;
  message: string;
}

interface DetailSchema<Row extends object = EntityRow> {
  translatePrefix?: string;
  showLoader?: boolean;
  loaderText?: string;
  /** Where the row's key comes from. */
  id?: Resolvable<string | number>;
  /** "zona/:id"; ":id" is the row's key, other names are parameters of the route of the page that navigates. */
  route?: string | HostFunction<string>;
  queryParams?: Record<string, unknown> | SchemaFunction<[row: Row, host: object], Record<string, unknown>>;
  relations?: Relations;
  fields?: FieldList;
  params?: ExtraParams;
  frm?: UntypedFormGroup;
  /** Services to set on the page and its service, by property name. */
  dependencies?: Record<string, Type<unknown>>;
  navigateBackOnSave?: boolean;
  navigateBackOnDelete?: boolean;
  confirmDelete?: boolean | Partial<ConfirmDelete>;
  /** Tell the lists about rows saved here. */
  updateCacheRow?: boolean;
  checkChangesComparingPristineRow?: boolean;
  headerTitle?: string;
  /** The row is flat although the form nests some controls in groups. */
  flatRow?: boolean;
  /** Nobody tells what others do to it: it is read again whenever somebody comes back to its page. */
  readOnReturn?: boolean;
  /** What belongs together in it, when two people change it at once. */
  joining?: Joining | JoiningFor;
  adding?: RowHook<Row>;
  opening?: RowHook<Row>;
  mapping?: RowHook<Row>;
  saving?: RowHook<Row>;
}

/** The fields that the search bar looks at, and how. */
export interface ListFilter<Row extends object = EntityRow> {
  pipe?: string | readonly string[];
  /** Filter what is loaded, ask the back-end, or one after the other. */
  filterBehavior?: 'local' | 'combined' | 'backend';
  ignoreCase?: boolean;
  ignoreAccents?: boolean;
  splitPipeWords?: boolean;
  concatPipeWords?: 'AND' | 'OR';
  distinguishWords?: boolean;
  maxDistinctions?: number;
  matchBeginning?: boolean;
  /** Rows for which it is false are never shown. */
  preFilter?: { call(row: Row, host: object): boolean }['call'];
  /** Rewrites a field path before it becomes a back-end clause; an empty text leaves it to the loaded rows. */
  mapFilterBackend?: (field: string) => string;
  /** The form of the advanced search, and the page that shows it. */
  frm?: UntypedFormGroup;
  component?: Type<unknown>;
  onDismiss?: { call(host: object, dismissal: { data?: unknown; role?: string }): void }['call'];
  host?: object;
}

export interface ListGrouping<Row extends object = EntityRow> {
  property?: string | { call(row: Row, host: object): unknown }['call'];
  host?: object;
}

export interface ListOrder {
  pipe?: FieldList | OrderDirection | HostFunction<FieldList | undefined>;
  /** Runs after every sort. */
  callback?: { call(host: object): void }['call'];
  host?: object;
}

interface ScrollToTop {
  allow: boolean;
  allowFabButton: boolean;
  headerCssClass: string;
}

export type ListSearch = Resolvable<ApiSearchClause | null | undefined>;

interface ListSchema<Row extends object = EntityRow> {
  translatePrefix?: string;
  showLoader?: boolean;
  fields?: FieldList;
  relations?: Relations;
  params?: ExtraParams;
  /**
   * The list can be narrowed to one fleet, its page's `idFlota`: the address, the screen around it or whoever opens it
   * as a picker names it. The back-end is asked for it, and the records that open from here are told.
   */
  ofFleet?: boolean;
  /** Clauses that every request carries. */
  search?: ListSearch;
  /** Join all clauses with OR. */
  searchOR?: boolean;
  orderBy?: ListOrder['pipe'] | ListOrder;
  groupBy?: ListGrouping<Row>['property'] | ListGrouping<Row>;
  filter?: ListFilter<Row>['pipe'] | ListFilter<Row>;
  paginate?: boolean;
  itemsPerPage?: number;
  requestOnInit?: boolean;
  /** Wait for the list settings before the first request. */
  requestOnSettings?: boolean;
  clearQueryOnDestroy?: boolean;
  /** Choosing the selected row again unselects it. */
  toggleSelection?: boolean;
  /** Follow the rows that are created, changed and deleted elsewhere. */
  notifyCacheRow?: boolean;
  menuId?: string;
  multiSelectModes?: readonly MultiSelectMode<Row, object>[];
  headerTitle?: string;
  addNewText?: string;
  loadingText?: string;
  scrollToTop?: Partial<ScrollToTop>;
  /** Every row that is read passes `opening` and then `map`. */
  opening?: RowHook<Row>;
  map?: RowHook<Row>;
  saving?: RowHook<Row>;
}

/** All that the lists, record pages, searches and requests of an entity need to know of it. */
export interface EntitySchema<Row extends object = EntityRow> {
  name: EntityNames | string;
  /** Names in the back-end's addresses. */
  backend?: EntityNames | string;
  friendly?: EntityNames | string;
  primaryKey?: string;
  showLoader?: boolean;
  /** A list reads the chosen row before it opens the record page. */
  preload?: boolean;
  subscribeToRowAction?: boolean;
  rowActionEntityName?: string;
  /** Key of the query, for lists that keep rows of their own. */
  queryKey?: string;
  detail?: DetailSchema<Row>;
  list?: ListSchema<Row>;
}

type Filled<T, Keys extends keyof T> = Omit<T, Keys> & { [K in Keys]-?: NonNullable<T[K]> };

type ResolvedDetail<Row extends object = EntityRow> = Filled<
  DetailSchema<Row>,
  | 'translatePrefix'
  | 'showLoader'
  | 'id'
  | 'route'
  | 'navigateBackOnSave'
  | 'navigateBackOnDelete'
  | 'updateCacheRow'
  | 'checkChangesComparingPristineRow'
  | 'headerTitle'
  | 'flatRow'
> & { confirmDelete: ConfirmDelete };

type ResolvedList<Row extends object = EntityRow> = Omit<
  Filled<
    ListSchema<Row>,
    | 'translatePrefix'
    | 'showLoader'
    | 'searchOR'
    | 'paginate'
    | 'itemsPerPage'
    | 'requestOnInit'
    | 'requestOnSettings'
    | 'clearQueryOnDestroy'
    | 'toggleSelection'
    | 'notifyCacheRow'
    | 'headerTitle'
    | 'addNewText'
    | 'loadingText'
  >,
  'filter' | 'groupBy' | 'orderBy' | 'scrollToTop'
> & { filter?: ListFilter<Row>; groupBy?: ListGrouping<Row>; orderBy?: ListOrder; scrollToTop: ScrollToTop };

/** A schema with every default in its place. */
export interface ResolvedSchema<Row extends object = EntityRow> extends Filled<
  Omit<EntitySchema<Row>, 'name' | 'backend' | 'friendly' | 'detail' | 'list'>,
  'primaryKey' | 'showLoader' | 'preload' | 'subscribeToRowAction' | 'rowActionEntityName'
> {
  name: EntityNames;
  backend: EntityNames;
  friendly: EntityNames;
  detail: ResolvedDetail<Row>;
  list: ResolvedList<Row>;
}
