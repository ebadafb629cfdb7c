import { EntityModel, type ModelUrlOptions } from './entity-model';
import {
  NEW,
  type EntityNames,
  type EntityRow,
  type EntitySchema,
  type ListOrder,
  type ListSearch,
} from './entity-schema';

export interface QueryUrlOptions extends ModelUrlOptions {
  paginate?: boolean;
  itemsPerPage?: number;
  page?: number;
}

/** The loaded rows of an entity, shared by every page that registers it under the same key. */
export class EntityQuery<Row extends object = EntityRow> {
  /** As the page that opened last declares the entity, with what its settings changed. */
  model: EntityModel<Row>;
  readonly queryKey: string;

  /** In order of arrival. Pages, live changes and sorting change the list in place. */
  rows: Row[] = [];
  /** Number of pages loaded. */
  page = 0;
  /** A page came shorter than asked for: there is no more. */
  completed = false;
  /** What the loaded rows were asked with. */
  search?: ListSearch;
  orderBy?: ListOrder['pipe'] | ListOrder;
  extraParams?: ModelUrlOptions['extraParams'];
  /** The infinite scroll that asked for the last page. */
  infinite?: { complete(): Promise<void> };
  /** Number of the newest question; an answer to an older one doesn't touch the rows. */
  turn = 0;

  constructor(model: EntityModel<Row> | EntitySchema<Row>, key?: string) {
    this.model = model instanceof EntityModel ? model : new EntityModel(model);
    this.queryKey = key || this.model.schema.queryKey || this.name.plural;
  }

  get name(): EntityNames {
    return this.model.name;
  }

  async resolveUrl(options: QueryUrlOptions): Promise<string> {
    const { list } = this.model;
    const url = await this.model.resolveUrl(options);
    if (options.id || !(options.paginate ?? list.paginate)) return url;
    const size = options.itemsPerPage ?? list.itemsPerPage;
    const mark = !url.includes('?') ? '?' : url.endsWith('?') ? '' : '&';
    return `${url}${mark}limit=${size}&offset=${size * (options.page ?? this.page)}`;
  }

  clear(): void {
    this.turn++;
    this.rows = [];
    this.page = 0;
    this.completed = false;
  }

  keyOf(row: Row): unknown {
    return (row as Record<string, unknown>)[this.model.primaryKey];
  }

  /** The place of the loaded row with the key, given as a number or as text. */
  indexOf(key: unknown): number {
    if (key === undefined || key === null || key === NEW) return -1;
    const text = String(key);
    return this.rows.findIndex((row) => String(this.keyOf(row)) === text);
  }

  /** Appends rows as they arrive; one that is already here, as a live row may be, is replaced where it stands. */
  take(rows: readonly Row[]): void {
    const places = new Map<string, number>();
    this.rows.forEach((row, place) => {
      const key = this.keyOf(row);
      if (key !== undefined && key !== null) places.set(String(key), place);
    });
    for (const row of rows) {
      const place = places.get(String(this.keyOf(row)));
      if (place === undefined) this.rows.push(row);
      else this.rows[place] = row;
    }
  }

  remove(key: unknown): void {
    const place = this.indexOf(key);
    if (place >= 0) this.rows.splice(place, 1);
  }
}
