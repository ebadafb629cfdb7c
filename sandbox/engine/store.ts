import { secondText } from '../../core/util/timestamp.ts';
import type { Entity, EntityDeclaration, Row, Seed, Values } from './entity.ts';
import { Random } from './random.ts';

export type Change = { table: Table; before?: Row; after?: Row };

/** Date and time as the back-end writes it, in local time. */
export const timestamp = (date = new Date()): string => secondText(date);

export class Table {
  /** Grows with every change; whoever keeps something derived from the rows compares it. */
  version = 0;
  /** The fullest relation text that a list has asked for: live rows carry the same. */
  listRelations = '';
  private rows = new Map<number, Row>();
  private list: Row[] | null = null;
  private readonly indexes = new Map<string, Map<unknown, Row[]>>();
  private lastId = 0;
  /** Keys of the rows changed last, the newest at the end. */
  private recent: number[] = [];
  private pristine: { rows: Map<number, Row>; lastId: number; version: number } | null = null;

  constructor(
    readonly declaration: EntityDeclaration,
    private readonly changed: (change: Change) => void,
    private readonly clock: () => string,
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
    const known = this.known(values);
    const created = known['created'] ?? this.clock();
    const row = { idreg: id, ...this.declaration.columns, created, updated: created, ...known };
    row.idreg = id;
    return this.keep(row);
  }

  change(id: unknown, values: Values): Row {
    const before = this.get(id);
    if (!before) throw new Error(`No row ${id} in ${this.name}`);
    return this.keep({ ...before, ...this.known(values), updated: this.clock(), idreg: before.idreg });
  }

  /** Changes the row with this key, or adds it. */
  put(values: Values): Row {
    return this.get(values['idreg']) ? this.change(values['idreg'], values) : this.add(values);
  }

  remove(id: unknown): void {
    const before = this.get(id);
    if (!before) return;
    this.rows.delete(before.idreg);
    this.touch(before.idreg);
    this.changed({ table: this, before });
  }

  /** Only what the table has columns for: the rest of a sent row is relations and client-side fields. */
  private known(values: Values): Values {
    if (this.declaration.open) return values;
    const known: Values = {};
    for (const [column, value] of Object.entries(values)) {
      if (value === undefined || !(column in this.declaration.columns || AUDIT.has(column))) continue;
      // Flags are 1 and 0, whatever the screen sent.
      known[column] = typeof value === 'boolean' ? Number(value) : value;
    }
    return known;
  }

  private keep(stored: Row): Row {
    const before = this.rows.get(stored.idreg);
    const row = { ...stored, ...this.declaration.notes?.(stored, before) };
    Object.freeze(row);
    this.rows.set(row.idreg, row);
    this.lastId = Math.max(this.lastId, row.idreg);
    this.touch(row.idreg);
    this.changed({ table: this, before, after: row });
    return row;
  }

  /** Keys of the rows changed since that version, or null when that is too long ago. */
  changedSince(version: number): readonly number[] | null {
    const count = this.version - version;
    return count <= this.recent.length ? this.recent.slice(this.recent.length - count) : null;
  }

  private touch(id?: number): void {
    this.version++;
    if (id === undefined) this.recent = [];
    else if (this.recent.push(id) > 2 * MOST_RECENT) this.recent = this.recent.slice(-MOST_RECENT);
    this.list = null;
    if (this.indexes.size) this.indexes.clear();
  }

  /** The row isn't as the sample data has it. */
  isChanged(row: Row): boolean {
    return this.pristine?.rows.get(row.idreg) !== row;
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

const MOST_RECENT = 200;
/** Columns that every table has without saying so. */
export const AUDIT = new Set(['created', 'updated', 'deleted']);

/** All tables, by any of their names. */
/** Rows of a large table up to which sample data show more of what is rare. */
const DENSE = 500;

export class Store {
  readonly tables: Table[] = [];
  readonly functions = new Map<string, (store: Store, ...args: unknown[]) => unknown>();
  private readonly names = new Map<string, Table>();
  /** When sample rows were created that don't say so themselves. */
  private sampleTime: string | null = null;
  /** Told of every change once the sample rows stand. */
  onChange: ((change: Change) => void) | null = null;

  constructor(
    entities: readonly Entity[],
    readonly count: number,
    private readonly drivers = Math.round(count * 0.4),
  ) {
    for (const { declaration } of entities) {
      const { plural, singular, names = [], functions = {} } = declaration;
      if (this.names.has(plural)) throw new Error(`Two tables are called ${plural}`);
      const clock = () => this.sampleTime ?? timestamp();
      const table = new Table(declaration, (change) => this.onChange?.(change), clock);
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
    this.sampleTime = timestamp(new Date(midnight.getTime() - 90 * 86_400_000));
    const fill = (table: Table): void => {
      if (state.has(table)) return;
      state.set(table, 'filling');
      const seed: Seed = {
        random: new Random(table.name),
        count: this.count,
        drivers: this.drivers,
        isDense: this.count <= DENSE,
        store: this,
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
    for (const { declaration } of this.tables) {
      for (const [key, value] of Object.entries(declaration.userSettings ?? {})) {
        this.table('blobs').add({ key, value, perUser: 1 });
      }
    }
    for (const table of this.tables) table.keepAsSeed();
    this.sampleTime = null;
  }
}
