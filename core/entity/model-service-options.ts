import type { EntityNameSource } from './entity-name';
import type { EntityRow, ListOrder, ListSearch } from './entity-schema';

/** Something happened to a row; the entity may be given by its query, its model or its name. */
export interface EntityRowEvent<Row extends object = EntityRow> {
  entity: EntityNameSource;
  row: Row;
  /** The row is whole, as the record pages of the entity read it. */
  isWhole?: boolean;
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

export interface CacheRowOptions {
  host?: object;
  /** Hears that there was no answer; nothing has changed then. */
  failed?: () => void;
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
