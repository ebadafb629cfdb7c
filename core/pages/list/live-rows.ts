import { isRefusal } from '@core/api/api-error';
import { ASK_AGAIN_AFTER_MS } from '@core/api/until-answered';
import type { EntityQuery } from '@core/entity/entity-query';
import type { EntityRow } from '@core/entity/entity-schema';
import { deepClone } from '@core/util/deep';
import { onceMore } from '@core/util/once-more';
import { isRemoved, type RowId, storedKey } from '@core/util/rows';
import { goOnWith } from '@core/util/told';

const RECHECK_AFTER_MS = 300;
const MOST_AT_ONCE = 500;

/** Whether a row that was told brings the relations that the list has asked for; without them it can't be shown. */
function likeThoseOf<Row extends object>([sample]: readonly Row[]): (row: Row) => boolean {
  const relations = Object.entries(sample ?? {}).filter(([, value]) => !!value && typeof value === 'object');
  return (row) => relations.every(([name]) => name in row);
}

/** A failure after which one asks once more. What was refused stays refused, and the rows stay as they are. */
function unlessRefused(failure: unknown): unknown {
  goOnWith()(failure);
  return isRefusal(failure) ? null : failure;
}

interface LiveRowsContext<Row extends object> {
  query: () => EntityQuery<Row> | undefined;
  /** Asks the back-end which of these rows belong to the search in force. */
  recheck: (keys: readonly RowId[]) => Promise<unknown>;
  /** Reads all that is loaded once more. */
  renew: () => Promise<unknown>;
  /** Arranges the rows anew, and draws them. */
  draw: () => void;
  /** A timer that ends with the page. */
  later: (milliseconds: number, work: () => void) => unknown;
}

/** What others do to the rows of a list: taken in at once, drawn together. */
export class LiveRows<Row extends EntityRow = EntityRow> {
  /** Changes are drawn this long after the first of them. */
  redrawDelay = 600;
  /** Some changes are still to be drawn. */
  isBehind = false;
  /** Keys of changed rows that may belong to the search in force, or no more. */
  private readonly unsure = new Set<RowId>();
  private isRechecking = false;

  constructor(private readonly context: LiveRowsContext<Row>) {}

  refreshRows(changed: readonly Row[]): void {
    const query = this.context.query();
    if (!query || !changed.length) return;
    const present = changed.filter((row) => !isRemoved(row));
    query.removeAll(changed.filter(isRemoved).map((row) => storedKey(row)!));
    const isHere = (row: Row) => query.indexOf(query.keyOf(row)) >= 0;
    const isWhole = likeThoseOf(query.rows);
    // Events may overtake each other, and a night in October has an hour twice: only another reading tells.
    const isSure = (row: Row) => isWhole(row) && !query.isOutdated(row);
    const sure = new Set(present.filter(isSure));
    // The given rows are every page's, so they stay as they are.
    const known = [...sure].filter((row) => !query.isNarrowed || isHere(row));
    const open = query.isNarrowed ? present : present.filter((row) => !sure.has(row));
    query.take(known.map((row) => deepClone(row)));
    this.recheckSoon(open.map((row) => query.keyOf(row) as RowId));
    this.redrawSoon();
  }

  /** For rows that were changed in place. */
  redrawSoon(): void {
    if (this.isBehind) return;
    this.isBehind = true;
    this.context.later(this.redrawDelay, () => {
      this.isBehind = false;
      this.context.draw();
    });
  }

  /** The user notices nothing but the changes. */
  readonly renew = onceMore(async () => {
    const { later, renew } = this.context;
    const failure = await renew().then(() => null, unlessRefused);
    if (!failure) return this.redrawSoon();
    await new Promise<void>((resolve) => later(ASK_AGAIN_AFTER_MS, resolve));
    void this.renew();
  });

  /** Whether a changed row belongs to what was searched is for the back-end to say, of many at once. */
  recheckSoon(keys: readonly RowId[], delay = RECHECK_AFTER_MS) {
    for (const key of keys) this.unsure.add(key);
    if (!this.unsure.size || this.isRechecking) return;
    this.isRechecking = true;
    this.context.later(delay, () => void this.recheck());
  }

  private async recheck() {
    const keys = [...this.unsure].slice(0, MOST_AT_ONCE);
    for (const key of keys) this.unsure.delete(key);
    let open: readonly RowId[] = [];
    try {
      await this.context.recheck(keys);
      this.redrawSoon();
    } catch (error) {
      if (unlessRefused(error)) open = keys;
    }
    this.isRechecking = false;
    this.recheckSoon(open, open.length ? ASK_AGAIN_AFTER_MS : RECHECK_AFTER_MS);
  }
}
