import type { Type } from '@angular/core';

type PickerMode = 'modal' | 'popover' | 'navigation';

/** Where the rows are: a list page by its route, which one needn't import, or over a page the component itself. */
type RowSource =
  { route: string | unknown[]; component?: Type<unknown> } | { component: Type<unknown>; route?: undefined };

export type PickerOptions = RowSource & PickerWishes;

interface PickerWishes {
  mode?: PickerMode;
  /** Search clauses that restrict the list. */
  filter?: unknown;
  /** Fields set on the list page before it starts, for example an `idFlota` that narrows it. */
  initialize?: Record<string, unknown>;
  cssClass?: string | string[];
  /** Translation key of the list's title. */
  title?: string;
  /** What tells this request from all others. */
  timestamp?: string;
}

export type PickRowOptions = RowSource & PickRowWishes;

export interface PickRowWishes extends PickerWishes {
  /** Key of the row shown as selected. */
  selected?: unknown;
  /** The list loads its rows as it opens, even when its schema doesn't ask for it. */
  requestOnInit?: boolean;
  canCreate?: boolean;
  /** Query parameters added to the detail route when the answer is a new row. */
  queryParamsForDetail?: Record<string, unknown>;
}

export type MultiSelectOptions = RowSource & MultiSelectWishes;

interface MultiSelectWishes extends PickerWishes {
  /** Name of the list's multi-select mode to start. */
  name: string;
  /** Rows, or keys, shown as already chosen. */
  checkedRows?: unknown[];
}

/** What the list page of a one-row picker is given before it starts. */
export interface PickRowInit {
  timestamp: string;
  title?: string;
  selected?: unknown;
  filter?: unknown;
  requestOnInit?: boolean;
  canCreate?: boolean;
  queryParamsForDetail?: Record<string, unknown>;
  isModal?: boolean;
  isPopover?: boolean;
  initialize?: Record<string, unknown>;
}

/** What the list page of a several-rows picker is given before it starts. */
export interface MultiSelectInit {
  name: string;
  timestamp: string;
  title?: string;
  filter?: unknown;
  checkedRows?: unknown[];
  isModal?: boolean;
  isPopover?: boolean;
  initialize?: Record<string, unknown>;
  multiSelectNotify?: boolean;
  /** False leaves it to the page to start the mode. */
  initAfterNavigation?: boolean;
}

/** The answer of a one-row picker; without a row when it closed without a choice. */
export interface PickRowNotification<Row = unknown> {
  model?: unknown;
  row?: Row | null;
  timestamp?: string;
}

export interface MultiSelectNotification<Row = unknown> {
  name?: string;
  model?: unknown;
  rows: Row[];
  timestamp?: string;
}

/** One way of checking rows in a list, as its schema declares it. */
export interface MultiSelectMode<Row = unknown, Page = unknown> {
  name: string;
  /** Several rows may be checked; otherwise checking one unchecks the others. */
  multi?: boolean;
  /** A checked row decides about the others: there is no checking them all. */
  oneByOne?: boolean;
  checkable?(row: Row, page: Page): boolean;
  icon?: string;
  color?: string;
  checkedIcon?: string;
  uncheckedIcon?: string;
}

/** Starts or ends a multi-select mode in every list and side menu of an entity service. */
export interface MultiSelectActivation {
  name?: string;
  active: boolean;
  timestamp?: string;
  /** Apply the change once the side menu has closed. */
  setAfterCloseMenu?: boolean;
}
