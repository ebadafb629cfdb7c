/*
 * Turns field and order texts into tables with their columns, and back into the text sent to the
 * back-end. Both directions cut the text into items; each plain item becomes one entity, and
 * groups in parentheses are taken apart by recursion. Parsing results are remembered by text and
 * shared, so entities must stay unchanged and callers get a fresh array. The text of a table is
 * also its key when entities are joined, so it has to be readable again by the constructor.
 */
import { memoByText } from '../util/memo';
import {
  type SplitFieldsOptions,
  isConcat,
  isGroup,
  splitEntities,
  splitTableAndFields,
  trimParents,
  ungroup,
} from './fields';
import { AliasName, sanitizeEntityName } from './names';
import { getRowValue } from './row-value';

export type FieldList = string | readonly FieldList[];
type Columns = string | readonly (string | AliasName)[] | null;

/**
 * Parsing looks at `trimNestedChildren` alone; `mainEntityName` matters when an order is written.
 */
interface ParseFieldsOptions extends SplitFieldsOptions {
  /** The table whose columns stand without a prefix. */
  mainEntityName?: string;
}

/** One table of a query with the columns wanted of it; no columns means all. */
export class ApiEntity {
  readonly table: AliasName;
  /** How the table is joined, as written in braces. */
  readonly relation?: string;
  readonly columns: readonly AliasName[];

  static getRowValue = getRowValue;

  constructor(table: string | AliasName, columns?: Columns) {
    const { name, alias } = AliasName.parse(table);
    // The braces stand after the alias if there is one:
    // `empresa->empresaEmisora{idEmpresaEmisora}` gives the alias `empresaEmisora` and the
    // relation `idEmpresaEmisora`.
    const [text, relation] = (alias || name).split('{');
    this.table = alias ? new AliasName(name, text) : new AliasName(text);
    if (relation !== undefined) this.relation = relation.replace('}', '');
    this.columns = listColumns(columns).map((column) => AliasName.parse(column));
  }

  /** The tables and columns that a field list of `entity` names. */
  static parseEntityFields(
    entity: string,
    fields?: FieldList | null,
    options: ParseFieldsOptions = {},
  ): ApiEntity[] {
    // An empty text counts as no fields too, also as a member of a list, and stands for the whole
    // table.
    if (!fields) return [new ApiEntity(entity)];
    if (Array.isArray(fields)) {
      return fields.flatMap((member) => ApiEntity.parseEntityFields(entity, member, options));
    }
    if (typeof fields !== 'string') {
      throw new Error(`Invalid 'fields' declaration for entity '${entity}'.`);
    }
    // Spread into a new array, because the remembered one would otherwise change for later callers
    // when this one is sorted or extended.
    return [...parseFields(fields, entity, options.trimNestedChildren)];
  }

  /** An order text as the back-end reads it, in parts: "-servicio.tipo" becomes "servicio.-tipo". */
  static parseAndStringifyOrderByFields(
    entity: string,
    orderBy?: FieldList | null,
    options: ParseFieldsOptions = {},
  ): string[] {
    if (!orderBy) return [];
    if (Array.isArray(orderBy)) {
      return orderBy.flatMap((member) => ApiEntity.parseAndStringifyOrderByFields(entity, member, options));
    }
    if (typeof orderBy !== 'string') {
      throw new Error(`Invalid 'fields' declaration for entity '${entity}'.`);
    }
    // `entity` owns the columns written without a table, `main` is the table whose prefix is left
    // out. If they differ, `nombre` of entity `x` is written `x.nombre`.
    return [...writeOrder(orderBy, entity, options.mainEntityName ?? entity, options.trimNestedChildren)];
  }

  /**
   * Entities without columns are left out. The main table is known by its name, but the prefix of
   * the others is their alias where they have one.
   */
  static stringifyFields(main: string, entities: readonly ApiEntity[], onlyMain = false): string[] {
    return entities
      .filter(({ table, columns }) => columns.length && (!onlyMain || table.name === main))
      .map((entity) => {
        const columns = entity.columnsToUrl();
        if (entity.table.name === main) return columns;
        const table = entity.table.aliasOrName;
        return entity.columns.length === 1 ? `${table}.${columns}` : `${table}(${columns})`;
      })
      .filter((text) => text.trim());
  }

  /** One entity for each table, with the columns of all its entries. */
  static joinEntityFields(entities: readonly ApiEntity[]): ApiEntity[] {
    // Keyed by the table's text with its relation, so two joins of one table stay apart. A Map
    // keeps the order of insertion, which leaves tables and columns where they first appeared.
    const tables = new Map<string, Map<string, AliasName>>();
    for (const entity of entities) {
      const url = entity.tableToUrl();
      const columns = tables.get(url) ?? new Map<string, AliasName>();
      for (const column of entity.columns)
        if (!columns.has(column.toUrl())) columns.set(column.toUrl(), column);
      tables.set(url, columns);
    }
    return [...tables].map(([url, columns]) => new ApiEntity(url, [...columns.values()]));
  }

  tableToUrl(): string {
    return this.table.toUrl() + (this.relation ? `{${this.relation}}` : '');
  }

  columnsToUrl(): string {
    return this.columns.map((column) => column.toUrl()).join(',');
  }

  toString(): string {
    return `${this.tableToUrl()}(${this.columnsToUrl()})`;
  }

  // Nothing uses these at present.

  static sanitizeEntityName = sanitizeEntityName;
  static splitEntities = splitEntities;
  static splitTableAndFields = splitTableAndFields;

  clone(): ApiEntity {
    return new ApiEntity(this.tableToUrl(), this.columns);
  }
}

function listColumns(columns: Columns | undefined): readonly (string | AliasName)[] {
  if (typeof columns !== 'string') return (columns ?? []).filter(Boolean);
  // The commas of a CONCAT separate its arguments, not columns.
  if (isConcat(columns)) return [columns];
  return columns
    .split(',')
    .map((column) => column.trim())
    .filter(Boolean);
}

/** Schemas ask with the same few texts at every request; entities never change, so they are shared. */
const parseFields = memoByText((fields, entity: string, trimNestedChildren?: boolean): readonly ApiEntity[] =>
  splitEntities(fields, false).flatMap((item) =>
    isGroup(item)
      ? parseFields(ungroup(item), entity, trimNestedChildren)
      : [parseItem(entity, item, trimNestedChildren)],
  ),
);

/**
 * Groups keep their sign and parentheses here, as their members are written by recursion: `-(a,b)`
 * stays `-(a,b)`, where `parseFields` would give two unsigned columns.
 */
const writeOrder = memoByText(
  (orderBy, entity: string, main: string, trimNestedChildren?: boolean): readonly string[] =>
    splitEntities(orderBy, false).flatMap((item) => {
      if (!isGroup(item))
        return ApiEntity.stringifyFields(main, parseFields(item, entity, trimNestedChildren));
      const members = writeOrder(ungroup(item), entity, main, trimNestedChildren);
      return [`${item.startsWith('-') ? '-' : ''}(${members.join(',')})`];
    }),
);

function parseItem(entity: string, text: string, trimNestedChildren?: boolean): ApiEntity {
  // Has to come first, since the parentheses and commas of a CONCAT would pass for a table with
  // columns below.
  if (isConcat(text)) return new ApiEntity(entity, text);
  // Trimmed before the test for dots, so that `cliente|.telefono` ends as a plain column of
  // `entity`.
  const item = trimNestedChildren ? trimParents(text) : text;
  if (!item.includes('(') && !item.includes('.')) return new ApiEntity(entity, item);
  const { table, columns, direction } = splitTableAndFields(item);
  // The sign moves from the table to the column: `-servicio.tipo` becomes table `servicio` with
  // column `-tipo`.
  return new ApiEntity(table, direction + columns.join(','));
}
