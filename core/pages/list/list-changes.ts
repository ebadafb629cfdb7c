import { Directive } from '@angular/core';
import { NoAnswerError } from '@core/api/api-error';
import type { Timer } from '@core/base/abstract-component';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityName } from '@core/entity/entity-name';
import type { EntityRow } from '@core/entity/entity-schema';
import { type RowAction, RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { deepClone } from '@core/util/deep';
import { findRowIndex, type RowId } from '@core/util/rows';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { ListCore } from './list-core';

export type RowEventKind = 'insert' | 'update' | 'delete';

const RECHECK_AFTER_MS = 300;
const RETRY_AFTER_MS = 5_000;
const MOST_AT_ONCE = 500;

/** Whether a row that was told brings the relations that the list has asked for; without them it can't be shown. */
function likeThoseOf<Row extends object>([sample]: readonly Row[]): (row: Row) => boolean {
  const relations = Object.entries(sample ?? {}).filter(([, value]) => !!value && typeof value === 'object');
  return (row) => relations.every(([name]) => name in row);
}

/** The key of a deleted row comes negated. */
const isGone = (idreg: unknown) => Number(idreg) < 0;

/** Second layer of every list page: what is done to its rows, here and by others. */
@Directive()
export abstract class ListChanges<Row extends EntityRow = EntityRow> extends ListCore<Row> {
  /** Live changes are drawn together, this long after the first of them. */
  protected readonly redrawDelay: number = 600;
  protected redrawTimer?: Timer;
  /** Keys of changed rows that may belong to the search in force, or no more. */
  private readonly unsure = new Set<RowId>();
  private recheckTimer?: Timer;

  get ws(): RowActionChannel {
    return this.injector.get(RowActionChannel);
  }

  protected followRowActions(): void {
    const { subscribeToRowAction, rowActionEntityName } = this.model.schema;
    if (!subscribeToRowAction) return;
    this.follow(rowActionsOf(this.ws, rowActionEntityName, this.ws.rowActionsOutsideZone), (action) =>
      this.onWsRowAction(action),
    );
  }

  protected followRowEvents(): void {
    const { created, modified, deleted } = this.service;
    this.follow(created, (event) => void this.notifyCacheRow(event, 'insert'));
    this.follow(modified, (event) => void this.notifyCacheRow(event, 'update'));
    this.follow(deleted, (event) => void this.notifyCacheRow(event, 'delete'));
  }

  async saveRow(row: Row): Promise<unknown> {
    const hooked = await firstValue(EntityModel.resolveRowHook(this.list.saving, row, { host: this }, this));
    const saved = hooked === NO_VALUE ? row : hooked;
    const answer = await firstValue(this.service.saveRow(this.query!, saved, { host: this }));
    if (answer === NO_VALUE) throw new NoAnswerError();
    if (typeof answer === 'number') (saved as Record<string, unknown>)[this.primaryKey] = answer;
    else if (answer && typeof answer === 'object') Object.assign(saved, answer);
    this.rowsChanged();
    return answer;
  }

  /** Asks, deletes, and answers whether the row is gone; it leaves the list by the service's `deleted`. */
  async deleteRow(row: Row): Promise<boolean> {
    return (await firstValue(this.service.deleteRow(this.query!, row, { host: this }))) === true;
  }

  spliceRow(row: Row | number): void {
    const index = typeof row === 'number' ? row : this.rows.findIndex(findRowIndex(row));
    if (index >= 0) this.rows.splice(index, 1);
    this.rowsChanged();
  }

  /** Runs outside the zone: live changes may come by the thousand, and only their drawing needs it. */
  onWsRowAction({ entity, data, isIncomplete }: RowAction): void {
    if (entity !== this.model.schema.rowActionEntityName) return;
    if (isIncomplete) void this.renew();
    const rows = (Array.isArray(data) ? data : [data]) as Row[];
    EntityModel.resolveRowHook(this.list.map, rows, { host: this }, this).subscribe((mapped) => {
      if (!this.destroyed) this.refreshRows(mapped);
    });
  }

  /** Reads all that is loaded once more; the user notices nothing but the changes. */
  private async renew() {
    if (this.destroyed || !this.answered || this.failure) return;
    const checked = this.rowsToKeep();
    try {
      await this.service.renewRows(this.query!, { host: this });
      this.refreshRowsWithCache(checked);
      this.redrawSoon();
    } catch {
      this.later(RETRY_AFTER_MS, () => void this.renew());
    }
  }

  /** Takes in rows that changed elsewhere, and draws them in a moment. */
  refreshRows(changed: readonly Row[]): void {
    const { query } = this;
    if (!query || !changed.length) return;
    const present = changed.filter(({ idreg }) => !isGone(idreg));
    query.removeAll(changed.filter(({ idreg }) => isGone(idreg)).map(({ idreg }) => -Number(idreg)));
    const isHere = (row: Row) => query.indexOf(query.keyOf(row)) >= 0;
    const isWhole = likeThoseOf(query.rows);
    // The given rows are every page's, so they stay as they are.
    const known = present.filter((row) => isWhole(row) && (!query.isNarrowed || isHere(row)));
    query.take(known.map((row) => deepClone(row)));
    const open = query.isNarrowed ? present : present.filter((row) => !isWhole(row));
    this.recheckSoon(open.map((row) => query.keyOf(row) as RowId));
    this.redrawSoon();
  }

  /** For rows that were changed in place. */
  protected redrawSoon(): void {
    this.redrawTimer ??= this.later(this.redrawDelay, () =>
      this.zone.run(() => {
        this.redrawTimer = undefined;
        this.rowsChanged();
        this.changes.markForCheck();
      }),
    );
  }

  /** Whether a changed row belongs to what was searched is for the back-end to say, of many at once. */
  private recheckSoon(keys: readonly RowId[], delay = RECHECK_AFTER_MS) {
    for (const key of keys) this.unsure.add(key);
    if (!this.unsure.size) return;
    this.recheckTimer ??= this.later(delay, () => void this.recheck());
  }

  private async recheck() {
    const keys = [...this.unsure].slice(0, MOST_AT_ONCE);
    for (const key of keys) this.unsure.delete(key);
    let open: readonly RowId[] = [];
    try {
      await this.service.recheckRows(this.query!, keys, { host: this });
      if (!this.destroyed) this.redrawSoon();
    } catch {
      open = keys;
    }
    this.recheckTimer = undefined;
    if (!this.destroyed) this.recheckSoon(open, open.length ? RETRY_AFTER_MS : RECHECK_AFTER_MS);
  }

  /** Brings the list in step with a row that was saved or deleted in this window. */
  async notifyCacheRow(event: EntityRowEvent, kind: RowEventKind): Promise<void> {
    const { query, service } = this;
    if (!query || !EntityName.equals(event.entity, query)) return;
    const update = { insert: 'insertCacheRow', update: 'updateCacheRow', delete: 'deleteCacheRow' } as const;
    await this.whileLoading(() => service[update[kind]](query, event.row as Row, { host: this }));
    this.rowsChanged();
  }
}
