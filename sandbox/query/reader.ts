import type { Row } from '../engine/entity.ts';
import type { Store, Table } from '../engine/store.ts';

type Sight = (row: Row) => boolean;

/**
 * What somebody may read, asked once for each question: the rows in their sight, and of a row beyond it that another
 * one points to, the columns that its entity lets come along. Without a user it is the system itself that reads.
 */
export class Reader {
  private readonly sights = new Map<Table, Sight | null>();

  constructor(
    private readonly store: Store,
    readonly user?: Row | null,
  ) {}

  /** Who of a table's rows are in sight; null when all are. */
  sight(table: Table): Sight | null {
    if (!this.user) return null;
    let sight = this.sights.get(table);
    if (sight === undefined) {
      sight = table.declaration.visible?.(this.user, this.store) ?? null;
      this.sights.set(table, sight);
    }
    return sight;
  }

  /** Which rows this column can be read of, among those that another row points to; null when of all. */
  reads(table: Table, column: string): Sight | null {
    return comesAlong(table, column) ? null : this.sight(table);
  }
}

const broughtBy = ({ declaration: { part, brings } }: Table): readonly string[] | 'all' =>
  brings ?? (part ? 'all' : []);

/** Somebody who reads a row reads this column of the one that it points to. */
export function comesAlong(table: Table, column: string): boolean {
  const brought = broughtBy(table);
  return brought === 'all' || (brought.length > 0 && column === 'idreg') || brought.includes(column);
}
