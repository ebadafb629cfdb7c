import { EntityModel, type ModelUrlOptions } from './entity-model';
import {
  NEW,
  type EntityNames,
  type EntityRow,
  type EntitySchema,
  type ListOrder,
  type ListSearch,
} from './entity-schema';
import { splitEntities } from './fields';
import { isOutdated } from '../util/rows';
import { getRowValue } from './row-value';
import { nextMoment, RowStore } from './row-store';

export interface QueryUrlOptions extends ModelUrlOptions {
  paginate?: boolean;
  itemsPerPage?: number;
  /** How many rows of the back-end's list come before the wanted ones. */
  offset?: number;
}

/** A question for rows, as it was when it was asked. */
export interface Asked {
  /** Number of the question: an answer to an older one doesn't touch the rows. */
  turn: number;
  at: number;
  offset: number;
  /** How many rows had left the loaded pages. */
  left: number;
}

/** The loaded rows of an entity, shared by every page that registers it under the same key. */
export class EntityQuery<Row extends object = EntityRow> {
  /** As the page that opened last declares the entity, with what its settings changed. */
  model: EntityModel<Row>;
  readonly queryKey: string;

  /** Number of pages loaded. */
  page = 0;
  /** A page came shorter than asked for: there is no more. */
  completed = false;
  /** What the loaded rows were asked with. */
  search?: ListSearch;
  orderBy?: ListOrder['pipe'] | ListOrder;
  extraParams?: ModelUrlOptions['extraParams'];
  /** The loaded rows are a choice: a row that has changed may belong to them no more, or only now. */
  isNarrowed = false;
  /** The infinite scroll that asked for the last page. */
  infinite?: { complete(): Promise<void> };

  private readonly store = new RowStore<Row>((row) => this.storedKey(row));
  /** Keys of the rows that came in pages and still stand before the next one. */
  private readonly paged = new Set<unknown>();
  /** Where the last page began, and where the next one does. */
  private offsets = { last: 0, next: 0 };
  private turn = 0;
  private left = 0;

  constructor(model: EntityModel<Row> | EntitySchema<Row>, key?: string) {
    this.model = model instanceof EntityModel ? model : new EntityModel(model);
    this.queryKey = key || this.model.schema.queryKey || this.name.plural;
  }

  get name(): EntityNames {
    return this.model.name;
  }

  /** In order of arrival. Pages, live changes and sorting change the list in place. */
  get rows(): Row[] {
    return this.store.rows;
  }
  set rows(rows: Row[]) {
    this.store.rows = rows;
  }

  async resolveUrl(options: QueryUrlOptions): Promise<string> {
    const { list } = this.model;
    const url = await this.model.resolveUrl(options);
    if (options.id || !(options.paginate ?? list.paginate)) return url;
    const size = options.itemsPerPage ?? list.itemsPerPage;
    const mark = !url.includes('?') ? '?' : url.endsWith('?') ? '' : '&';
    return `${url}${mark}limit=${size}&offset=${options.offset ?? this.offsets.next}`;
  }

  clear(): void {
    this.turn++;
    this.store.clear();
    this.paged.clear();
    this.offsets = { last: 0, next: 0 };
    this.page = 0;
    this.completed = false;
  }

  /** Begins a question, for the first rows or for those that follow. */
  ask(restart: boolean): Asked {
    const { left, offsets } = this;
    return { turn: ++this.turn, at: nextMoment(), offset: restart ? 0 : offsets.next, left };
  }

  isCurrent({ turn }: Asked): boolean {
    return turn === this.turn;
  }

  /** Takes the answer to a question in; rows that have left meanwhile may have hidden others from it. */
  takePage(rows: readonly Row[], asked: Asked): void {
    this.store.take(rows, asked.at);
    for (const row of rows) this.paged.add(this.storedKey(row));
    const left = this.left - asked.left;
    const next = left ? asked.offset - left : asked.offset + rows.length;
    this.offsets = { last: asked.offset, next: Math.max(0, next) };
  }

  /** The next page will be the one before the last. Answers how to take that back. */
  turnBack(size: number): () => void {
    const { page, completed, offsets } = this;
    const next = Math.max(0, offsets.last - size);
    Object.assign(this, { page: Math.max(0, page - 2), completed: false, offsets: { last: next, next } });
    return () => void Object.assign(this, { page, completed, offsets });
  }

  /** The first page is asked for again; the rows stay. */
  rewind(): void {
    Object.assign(this, { page: 0, completed: false, offsets: { last: 0, next: 0 } });
  }

  keyOf(row: Row): unknown {
    return (row as Record<string, unknown>)[this.model.primaryKey];
  }

  /** Rows that are not stored yet share their key. */
  private storedKey(row: Row) {
    const key = this.keyOf(row);
    return key === NEW ? undefined : key;
  }

  /** The place of the loaded row with the key, given as a number or as text. */
  indexOf(key: unknown): number {
    return key === NEW ? -1 : this.store.indexOf(key);
  }

  /** Something newer of the row is here already, or it has gone since. */
  isOutdated(row: Row): boolean {
    const key = this.keyOf(row);
    return this.store.hasLeft(key) || isOutdated(row, this.rows[this.indexOf(key)]);
  }

  /** Takes rows as they were at a moment; one that is already here, as a live row may be, is replaced where it stands. */
  take(rows: readonly Row[], at?: number): void {
    const hasMoved = this.placeReader();
    for (const [former, row] of this.store.take(rows, at)) if (hasMoved(former, row)) this.unpage(row);
  }

  /** Takes rows out that have gone, or no longer belong here. */
  removeAll(keys: Iterable<unknown>, at?: number): void {
    for (const row of this.store.remove(keys, at)) this.unpage(row);
  }
  remove(key: unknown, at?: number): void {
    this.removeAll([key], at);
  }

  /** What has been heard of rows since that moment. */
  newsSince(at: number): { rows: Row[]; gone: unknown[] } {
    return this.store.newsSince(at);
  }

  /** One row less comes before the next page. */
  private unpage(row: Row) {
    if (!this.paged.delete(this.storedKey(row))) return;
    this.left++;
    this.offsets.next = Math.max(0, this.offsets.next - 1);
  }

  /** Tells rows that may now stand elsewhere in the back-end's order. */
  private placeReader(): (former: Row, row: Row) => boolean {
    const given = this.orderBy ?? this.model.list.orderBy;
    const order = given && typeof given === 'object' && 'pipe' in given ? given.pipe : given;
    if (!order) return () => false;
    if (typeof order === 'function') return () => true;
    // What stands in the row under the name of a field, as far as it does.
    const fields = splitEntities([order].flat(9).join(',')).map((field) => field.replace(/[?-]/g, ''));
    const read = (row: Row, field: string) => {
      try {
        return String(getRowValue(row, field));
      } catch {
        return undefined;
      }
    };
    return (former, row) => fields.some((field) => read(former, field) !== read(row, field));
  }
}
