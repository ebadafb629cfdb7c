import { Directive } from '@angular/core';
import { NoAnswerError } from '@core/api/api-error';
import type { Timer } from '@core/base/abstract-component';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityName } from '@core/entity/entity-name';
import type { EntityRow } from '@core/entity/entity-schema';
import { type RowAction, RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { findRowIndex } from '@core/util/rows';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { ListCore } from './list-core';
import { mergeRows } from './merge-rows';

export type RowEventKind = 'insert' | 'update' | 'delete';

/** Live changes are drawn together, this long after the first of them. */
const REDRAW_DELAY = 600;

/** Second layer of every list page: what is done to its rows, here and by others. */
@Directive()
export abstract class ListChanges<Row extends EntityRow = EntityRow> extends ListCore<Row> {
  protected redrawTimer?: Timer;
  private readonly changedMeanwhile: Row[] = [];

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
  onWsRowAction({ entity, data }: RowAction): void {
    if (entity !== this.model.schema.rowActionEntityName) return;
    const rows = (Array.isArray(data) ? data : [data]) as Row[];
    EntityModel.resolveRowHook(this.list.map, rows, { host: this }, this).subscribe((mapped) => {
      if (!this.destroyed) this.refreshRows(mapped);
    });
  }

  /** Merges rows that changed elsewhere, and draws them in a moment. */
  refreshRows(changed: readonly Row[]): void {
    if (!changed.length) return;
    // The answer on its way may have been written before these changes: they are merged into it once more.
    if (this.loading) this.changedMeanwhile.push(...changed);
    mergeRows(this.rows, changed);
    this.redrawSoon();
  }

  /** For rows that were changed in place. */
  protected redrawSoon(): void {
    this.redrawTimer ??= this.later(REDRAW_DELAY, () =>
      this.zone.run(() => {
        this.redrawTimer = undefined;
        this.rowsChanged();
        this.changes.markForCheck();
      }),
    );
  }

  protected override becameIdle(): void {
    this.refreshRows(this.changedMeanwhile.splice(0));
    super.becameIdle();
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
