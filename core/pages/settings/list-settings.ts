/**
 * What one user chose for one list: the searches on offer, the fields the search bar looks at, the page
 * size, the view, the grouping and the print entries. The back-end creates the record; the list page, its
 * side menu and the settings panel hold the same object and change it in place.
 */
export interface ListSettings {
  search?: SearchSettings;
  view?: SettingsSection<ViewSetting>;
  group?: SettingsSection<GroupSetting>;
  print?: SettingsSection<PrintSetting>;
}

/** A text of the server that stands for a value: evaluated on the list's entity service. */
interface ExprValue {
  expr: string;
}

type OrExpr<T> = T | ExprValue;

interface SettingsSection<Entry> {
  /** The `name` of the entry in force; empty for none. */
  current?: string;
  visible?: OrExpr<boolean>;
  values?: Record<string, Entry>;
}

/** Search modes that are not the name of a predefined search. */
export const SEARCH_CACHE = 'cache';
export const SEARCH_WORDS = 'words';
export const SEARCH_ADVANCED = 'avanzada';

interface SearchSettings extends SettingsSection<PredefinedSearch> {
  /** Choosing the current search again goes back to the plain list, unless this is false. */
  toggleable?: boolean;
  filter?: SearchBarSettings;
}

export interface PredefinedSearch {
  name: string;
  label?: OrExpr<string>;
  icon?: { tipo?: 'estado' | 'icono' | 'badge'; value?: string | number; color?: string };
  visible?: OrExpr<boolean>;
  available?: OrExpr<boolean>;
  search?: { clauses?: unknown; info?: OrExpr<string> };
}

/** Any further key overrides the same key of the list's own filter section. */
export interface SearchBarSettings {
  pipe?: Record<string, FieldSet>;
  itemsPerPage?: number;
  splitPipeWords?: boolean;
  concatPipeWords?: 'AND' | 'OR';
  ignoreCase?: boolean;
  [option: string]: unknown;
}

export interface FieldSet {
  fields: string | string[];
  value?: boolean;
  label?: OrExpr<string>;
  available?: OrExpr<boolean>;
}

export interface ViewSetting {
  name: string;
  label?: OrExpr<string>;
  options?: Record<string, { label: string; value?: boolean }>;
}

export interface GroupSetting {
  name: string;
  label?: OrExpr<string>;
  /** The path whose value groups the rows. */
  fields: string;
  orderBy?: string;
  available?: OrExpr<boolean>;
}

export interface PrintSetting {
  name?: string;
  label?: OrExpr<string>;
  icon?: { value?: string };
  notes?: Record<string, string>;
  available?: OrExpr<boolean>;
  [option: string]: unknown;
}

export type SettingsSectionName = 'search' | 'view' | 'group' | 'print';

/** What the panel asks of the list page, over the entity service. */
export type ListSettingsAction =
  | { name: 'find'; data: PredefinedSearch | typeof SEARCH_CACHE }
  | { name: 'advancedSearch'; data?: true }
  | { name: 'groupBy'; data: string }
  | { name: 'print'; data: PrintSetting }
  | { name: 'restartSettings'; data?: undefined };

/** An edit of the panel, told to the side menu that holds it. */
export type ListSettingsChange =
  | { event: 'toggleFilterOption'; data: { data: SearchBarSettings } }
  | { event: 'toggleFilterPipe'; data: FieldSet }
  | { event: 'toggleView'; data: { item: ViewSetting } }
  | { event: 'toggleViewOption'; data: { item: ViewSetting; option: string } }
  | { event: 'toggleGroupBy'; data: { item: GroupSetting; group?: GroupSetting } };
