import { Directive, inject, Input, TemplateRef } from '@angular/core';
import type { EntityRow } from '@core/entity/entity-schema';
import type { ListView } from './list-view';
import type { RowGroup } from './row-groups';

export interface ListRowContext<Row = unknown> {
  $implicit: Row;
  group: RowGroup<Row>;
  /** The row's place in its group. */
  index: number;
}

/**
 * What one row shows, in one of three views, which it is told by `[listRow]="this"` and its like:
 * - `listRow`: elements that stand under each other; those marked `start` stand before them (a spinner takes their
 *   place while the row opens), those marked `end` after them, and those marked `whole` take the full width
 * - `listCells`: in the table, a cell for each of the frame's `columns`, `<b track="name">`
 * - `listCard`: a card in a grid
 */
@Directive({ selector: 'ng-template[listRow], ng-template[listCells], ng-template[listCard]' })
export class ListRow<Row extends EntityRow> {
  readonly template = inject<TemplateRef<ListRowContext<Row>>>(TemplateRef);
  @Input() listRow?: ListView<Row> | '';
  @Input() listCells?: ListView<Row> | '';
  @Input() listCard?: ListView<Row> | '';

  static ngTemplateContextGuard<Row extends EntityRow>(
    _row: ListRow<Row>,
    _context: unknown,
  ): _context is ListRowContext<Row> {
    return true;
  }
}

/**
 * - `startButtons`, `buttons`: in the header, before and after the title
 * - `tools`, `endTools`: in the line of tools, where `<button class="list-tool">` is at home
 * - `toolbar`: below that line
 * - `results`: at the end of the results line, such as a total
 * - `divider`: the title of a group (`let-group`)
 * - `options`: the buttons that slide over a row (`let-row`)
 * - `empty`: in place of the rows when there are none
 * - `footer`: in place of the frame's own
 */
export type ListSlotName =
  | 'startButtons'
  | 'buttons'
  | 'tools'
  | 'endTools'
  | 'toolbar'
  | 'results'
  | 'divider'
  | 'options'
  | 'empty'
  | 'footer';

/** A further place of the list frame that a page fills. */
@Directive({ selector: 'ng-template[listSlot]' })
export class ListSlot {
  readonly template = inject(TemplateRef);
  @Input({ required: true }) listSlot!: ListSlotName;
}
