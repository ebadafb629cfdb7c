import type { Entity, EntityDeclaration, Row, Seed, Values } from './entity.ts';
import { Random } from './random.ts';

export type Change = { table: Table; before?: Row; after?: Row };

const two = (value: number) => String(value).padStart(2, '0');

/** Date and time as the back-end writes it, in local time. */
export function timestamp(date = new Date()): string {
  return (
    `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())} ` +
    `${two(date.getHours())}:${two(date.getMinutes())}:${two(date.getSeconds())}`
  );
}

export class Table {
  /** Grows with every change; whoever keeps something derived from the rows compares it. */
  version = 0;
  /** What the last list asked for, so that live rows carry the same. */
  lastList = { rel: '', fields: '' };
  private rows = new Map<number, Row>();
  private list: Row[] | null = null;
  private readonly indexes = new Map<string, Map<unknown, Row[]>>();
  private lastId = 0;
  private pristine: { rows: Map<number, Row>; lastId: number; version: number } | null = null;

  constructor(
    readonly declaration: EntityDeclaration,
    private readonly changed: (change: Change) => void,
  ) {}

  get name(): string {
    return this.declaration.plural;
  }

  hasColumn(column: string): boolean {
    return column === 'idreg' || column in this.declaration.columns;
  }

  get(id: unknown): Row | undefined {
    return this.rows.get(Number(id));
  }

  all(): readonly Row[] {
    return (this.list ??= [...this.rows.values()]);
  }

  /** Rows whose column has this value, through an index that lasts until the next change. */
  by(column: string, value: unknown): readonly Row[] {
    if (value === null || value === undefined) return [];
    let index = this.indexes.get(column);
    if (!index) {
      index = new Map();
      for (const row of this.all()) {
        const key = row[column];
        const group = index.get(key);
        if (group) group.push(row);
        else index.set(key, [row]);
      }
      this.indexes.set(column, index);
    }
    return index.get(value) ?? [];
  }

  add(values: Values): Row {
    const id = Number(values['idreg']) > 0 ? Number(values['idreg']) : this.lastId + 1;
    const now = timestamp();
    const { columns } = this.declaration;
    const row = { idreg: id, ...columns, created: now, updated: now, ...this.known(values) };
    return this.keep({ ...row, idreg: id });
  }

  change(id: unknown, values: Values): Row {
    const before = this.get(id);
    if (!before) throw new Error(`No row ${id} in ${this.name}`);
    return this.keep({ ...before, updated: timestamp(), ...this.known(values), idreg: before.idreg });
  }

  /** Changes the row with this key, or adds it. */
  put(values: Values): Row {
    return this.get(values['idreg']) ? this.change(values['idreg'], values) : this.add(values);
  }

  remove(id: unknown): void {
    const before = this.get(id);
    if (!before) return;
    this.rows.delete(before.idreg);
    this.touch();
    this.changed({ table: this, before });
  }

  /** Only what the table has columns for: the rest of a sent row is relations and client-side fields. */
  private known(values: Values): Values {
    if (this.declaration.open) return values;
    const known: Values = {};
    for (const [column, value] of Object.entries(values)) {
      if (value !== undefined && (column in this.declaration.columns || AUDIT.has(column)))
        known[column] = value;
    }
    return known;
  }

  private keep(row: Row): Row {
    const before = this.rows.get(row.idreg);
    Object.freeze(row);
    this.rows.set(row.idreg, row);
    this.lastId = Math.max(this.lastId, row.idreg);
    this.touch();
    this.changed({ table: this, before, after: row });
    return row;
  }

  private touch(): void {
    this.version++;
    this.list = null;
    if (this.indexes.size) this.indexes.clear();
  }

  keepAsSeed(): void {
    this.pristine = { rows: new Map(this.rows), lastId: this.lastId, version: this.version };
  }

  reset(): void {
    if (!this.pristine || this.pristine.version === this.version) return;
    this.rows = new Map(this.pristine.rows);
    this.lastId = this.pristine.lastId;
    this.touch();
    this.pristine.version = this.version;
  }
}

const AUDIT = new Set(['created', 'updated', 'deleted']);

/** All tables, by any of their names. */
export class Store {
  readonly tables: Table[] = [];
  readonly functions = new Map<string, (store: Store, ...args: unknown[]) => unknown>();
  private readonly names = new Map<string, Table>();
  /** Told of every change once the sample rows stand. */
  onChange: ((change: Change) => void) | null = null;

  constructor(
    entities: readonly Entity[],
    readonly count: number,
  ) {
    for (const { declaration } of entities) {
      const { plural, singular, names = [], functions = {} } = declaration;
      if (this.names.has(plural)) throw new Error(`Two tables are called ${plural}`);
      const table = new Table(declaration, (change) => this.onChange?.(change));
      this.tables.push(table);
      for (const name of [plural, singular, ...names]) if (!this.names.has(name)) this.names.set(name, table);
      for (const [name, run] of Object.entries(functions)) this.functions.set(name.toLowerCase(), run);
    }
    this.fill();
  }

  find(name: string): Table | undefined {
    return this.names.get(name);
  }

  table(name: string): Table {
    const table = this.names.get(name);
    if (!table) throw new Error(`No table ${name}`);
    return table;
  }

  reset(): void {
    for (const table of this.tables) table.reset();
  }

  private fill(): void {
    const state = new Map<Table, 'filling' | 'filled'>();
    const midnight = new Date();
    midnight.setHours(0, 0, 0, 0);
    const fill = (table: Table): void => {
      if (state.has(table)) return;
      state.set(table, 'filling');
      const seed: Seed = {
        random: new Random(table.name),
        count: this.count,
        rows: (name) => {
          fill(this.table(name));
          return this.table(name).all();
        },
        add: (name, values) => this.table(name).add(values),
        at: (days, minutes = 0) => {
          const date = new Date(midnight);
          date.setDate(date.getDate() + days);
          date.setMinutes(minutes);
          return timestamp(date);
        },
      };
      for (const values of table.declaration.rows?.(seed) ?? []) table.add(values);
      state.set(table, 'filled');
    };
    for (const table of this.tables) fill(table);
    for (const table of this.tables) table.keepAsSeed();
  }
}
