/*
 * Draws one column heading of a list and holds no order itself: a click, Enter or Space goes to
 * the list's `orderRows`, and the host attributes read the resulting direction back from the list.
 * A column without a `field` gets no button role or tab stop, and its taps do nothing.
 */
import { Component, inject, Input } from '@angular/core';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslateService } from '@ngx-translate/core';
import type { AbstractListComponent } from './abstract-list.component';
import type { ListColumn } from './list-columns';

/** The title of a column: a tap orders the rows by its field, a second one backwards, a third as they came. */
@Component({
  selector: 'list-title',
  imports: [RowIcon],
  host: {
    class: 'list-column',
    '[attr.role]': "column.field ? 'button' : null",
    '[attr.tabindex]': 'column.field ? 0 : null',
    '[attr.aria-label]': 'isBrief ? name : null',
    '[attr.title]': 'isBrief ? text : null',
    '[attr.aria-pressed]': 'column.field ? !!order : null',
    '[attr.data-order]': 'order',
    '[class.list-figure]': 'column.isFigure',
    '(click)': 'orderRows()',
    '(keydown.enter)': 'orderRows()',
    '(keydown.space)': 'orderRows(); $event.preventDefault()',
  },
  template: `
    @if (column.icon) {
      <i [rowIcon]="column.icon"></i>
      {{ word }}
    } @else if (!isBrief) {
      {{ text }}
    }
  `,
})
export class ListTitle {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- it serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;
  @Input({ required: true }) column!: ListColumn;
  private readonly translate = inject(TranslateService);

  get isBrief(): boolean {
    return this.column.icon !== undefined;
  }
  get text(): string | null {
    const { title } = this.column;
    // A function is called anew at each read, without its column as receiver, so the heading can
    // change while it shows.
    const text = typeof title === 'function' ? title() : title;
    return text ? (this.translate.instant(text) as string) : null;
  }
  get word(): string {
    return this.column.word ? (this.translate.instant(this.column.word) as string) : '';
  }
  /** Whoever asks for what they see by its name is heard. */
  get name(): string | null {
    return this.word ? `${this.word}: ${this.text}` : this.text;
  }
  get order(): 'asc' | 'desc' | null {
    const { column, list } = this;
    // For the field `name` the list matches both `name` and `-name`, so the direction tells them
    // apart; null after the third tap removes `data-order`.
    return column.field && list.isOrderedBy(column.field) ? (list.orderByDirection ?? null) : null;
  }
  orderRows(): void {
    const { field, serverField } = this.column;
    // An undefined `serverField` lets the list fall back on `field`; an empty string means that
    // the server can't order by this column.
    if (field) this.list.orderRows(field, typeof serverField === 'function' ? serverField() : serverField);
  }
}
