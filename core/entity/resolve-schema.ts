/*
 * Turns a schema, or just an entity name, into one with its defaults filled in. The name is
 * resolved first, because the back-end and friendly names, the translation prefixes and the
 * default route derive from it; the detail and list sections are then completed with it and the
 * schema's showLoader. Defaults are written into the objects passed in, so whoever holds the
 * schema sees them too.
 */
import type { TranslateService } from '@ngx-translate/core';
import { EntityName } from './entity-name';
import type {
  ConfirmDelete,
  EntityNames,
  EntityRow,
  EntitySchema,
  ListFilter,
  ListGrouping,
  ListOrder,
  ResolvedSchema,
} from './entity-schema';
import { fleetParam } from './fleet';

const ITEMS_PER_PAGE = 100;

/** Fills the defaults of a schema into it, and its texts in the current language. */
export function resolveSchema<Row extends object = EntityRow>(
  given: EntitySchema<Row> | string,
  translate?: TranslateService,
): ResolvedSchema<Row> {
  const schema: EntitySchema<Row> = typeof given === 'string' ? { name: given } : given;
  // Without a translate service the keys themselves stand as texts.
  const text = (key: string): string => translate?.instant(key) ?? key;
  const name = namesOf(schema.name);
  const showLoader = schema.showLoader ?? false;
  // Object.assign returns the given schema itself, not a copy; values already set are kept by the
  // ?? on each field.
  return Object.assign(schema, {
    name,
    backend: schema.backend ? namesOf(schema.backend) : rename(name, '_'),
    friendly: schema.friendly ? namesOf(schema.friendly) : rename(name, ' '),
    primaryKey: schema.primaryKey ?? 'idreg',
    showLoader,
    preload: schema.preload ?? true,
    subscribeToRowAction: schema.subscribeToRowAction ?? false,
    rowActionEntityName: schema.rowActionEntityName ?? name.plural,
    detail: resolveDetail(schema.detail ?? {}, name, showLoader, text),
    list: resolveList(schema.list ?? {}, name, showLoader, text),
  });
}

type Section<Row extends object, Name extends 'detail' | 'list'> = NonNullable<EntitySchema<Row>[Name]>;
type Text = (key: string) => string;

function resolveDetail<Row extends object>(
  detail: Section<Row, 'detail'>,
  name: EntityNames,
  showLoader: boolean,
  text: Text,
): ResolvedSchema<Row>['detail'] {
  // Details take the singular and lists the plural: 'trip' leads to 'trip.detailTitle', 'trips' to
  // 'trips.listTitle'.
  const translatePrefix = detail.translatePrefix ?? name.singular;
  const key = keysOf(translatePrefix);
  const route = detail.route ?? `${name.singular}/:id`;
  // A bare boolean stands for the confirm field alone. With false the header and message are still
  // filled in; with nothing given, confirm becomes true.
  const confirmDelete: Partial<ConfirmDelete> =
    typeof detail.confirmDelete === 'boolean'
      ? { confirm: detail.confirmDelete }
      : (detail.confirmDelete ?? {});
  return Object.assign(detail, {
    translatePrefix,
    showLoader: detail.showLoader ?? showLoader,
    id: detail.id ?? { param: 'id' },
    route: typeof route === 'string' && !route.startsWith('/') ? `/${route}` : route,
    navigateBackOnSave: detail.navigateBackOnSave ?? true,
    navigateBackOnDelete: detail.navigateBackOnDelete ?? true,
    confirmDelete: {
      confirm: confirmDelete.confirm ?? true,
      // Keys: the question is asked later, maybe in another language.
      header: confirmDelete.header ?? 'buttons.delete',
      message: confirmDelete.message ?? key('deleteMessage'),
    },
    updateCacheRow: detail.updateCacheRow ?? true,
    checkChangesComparingPristineRow: detail.checkChangesComparingPristineRow ?? true,
    headerTitle: text(detail.headerTitle ?? key('detailTitle')),
    flatRow: detail.flatRow ?? false,
  });
}

function resolveList<Row extends object>(
  list: Section<Row, 'list'>,
  name: EntityNames,
  showLoader: boolean,
  text: Text,
): ResolvedSchema<Row>['list'] {
  const translatePrefix = list.translatePrefix ?? name.plural;
  const key = keysOf(translatePrefix);
  // resolved is the same object as list, so the lines below change the schema's own section. An
  // itemsPerPage of 0 is a number and is kept.
  const resolved = Object.assign(list, {
    translatePrefix,
    showLoader: list.showLoader ?? showLoader,
    searchOR: list.searchOR ?? false,
    paginate: typeof list.paginate === 'boolean' ? list.paginate : true,
    itemsPerPage: typeof list.itemsPerPage === 'number' ? list.itemsPerPage : ITEMS_PER_PAGE,
    requestOnInit: list.requestOnInit ?? true,
    requestOnSettings: list.requestOnSettings ?? false,
    clearQueryOnDestroy: list.clearQueryOnDestroy ?? true,
    toggleSelection: list.toggleSelection ?? false,
    notifyCacheRow: list.notifyCacheRow ?? true,
    headerTitle: text(list.headerTitle ?? key('listTitle')),
    addNewText: text(list.addNewText ?? key('addNew')),
    loadingText: text(list.loadingText ?? key('loading')),
    scrollToTop: { allow: true, allowFabButton: true, headerCssClass: 'shadow', ...list.scrollToTop },
  });
  // Parameters that the list brings itself win over the fleet's.
  if (list.ofFleet) resolved.params ??= fleetParam;
  // Absent sections stay absent. One that is present but undefined still becomes an object, here
  // the filter defaults with an undefined pipe.
  if ('filter' in list) resolved.filter = resolveFilter(list.filter);
  if ('groupBy' in list) resolved.groupBy = section<ListGrouping<Row>>('property', list.groupBy);
  if ('orderBy' in list) resolved.orderBy = section<ListOrder>('pipe', list.orderBy);
  return resolved as ResolvedSchema<Row>['list'];
}

/**
 * The schema's own filter is spread last, so each field it names overrides the default above it.
 */
function resolveFilter<Row extends object>(filter: Section<Row, 'list'>['filter']): ListFilter<Row> {
  return {
    filterBehavior: 'combined',
    ignoreCase: true,
    ignoreAccents: true,
    splitPipeWords: true,
    concatPipeWords: 'AND',
    distinguishWords: true,
    maxDistinctions: 3,
    ...section<ListFilter<Row>>('pipe', filter),
  };
}

/** Some sections may be written as their main field alone. */
function section<T extends object>(field: keyof T, value: unknown): T {
  // Arrays and functions count as the main field's value, not as a section: ['a', 'b'] under
  // 'pipe' becomes { pipe: ['a', 'b'] }, while { pipe: 'a' } passes through as the same object.
  return (value && typeof value === 'object' && !Array.isArray(value) ? value : { [field]: value }) as T;
}

const namesOf = (name: EntityNames | string): EntityNames => EntityName.resolve(name)!;

/**
 * Replaces every hyphen: 'trip-stops' becomes 'trip_stops' for the back-end and 'trip stops' for
 * the friendly name.
 */
const rename = ({ singular, plural }: EntityNames, blank: string): EntityNames => ({
  singular: singular.replaceAll('-', blank),
  plural: plural.replaceAll('-', blank),
});

/**
 * An empty prefix leaves the key bare, without a leading dot.
 */
const keysOf = (prefix: string) => (name: string) => (prefix ? `${prefix}.${name}` : name);
