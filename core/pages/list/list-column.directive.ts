import { Directive, inject, Input } from '@angular/core';
import { ListFrame } from './list-frame.component';

/** The title of a column: a tap orders the rows by the field, a second one backwards, a third as they came. */
@Directive({
  selector: '[listColumn]',
  host: {
    class: 'list-column',
    role: 'columnheader',
    tabindex: '0',
    '[attr.aria-sort]': 'sort',
    '(click)': 'order()',
    '(keydown.enter)': 'order()',
    '(keydown.space)': 'order(); $event.preventDefault()',
  },
})
export class ListColumn {
  @Input({ required: true }) listColumn!: string;
  private readonly frame = inject(ListFrame);

  get sort(): 'ascending' | 'descending' | null {
    const { list } = this.frame;
    if (!list.isOrderedBy(this.listColumn)) return null;
    return list.orderByDirection === 'asc' ? 'ascending' : 'descending';
  }
  order(): void {
    this.frame.list.orderRows(this.listColumn);
  }
}
