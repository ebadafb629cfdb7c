import { Directive, inject, Input } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ListFrame } from './list-frame.component';

/** The title of a column: a tap orders the rows by the field, a second one backwards, a third as they came. */
@Directive({
  selector: '[listColumn]',
  host: {
    class: 'list-column',
    role: 'button',
    tabindex: '0',
    '[attr.aria-label]': 'text',
    '[attr.title]': 'text',
    '[attr.aria-pressed]': '!!order',
    '[attr.data-order]': 'order',
    '(click)': 'orderRows()',
    '(keydown.enter)': 'orderRows()',
    '(keydown.space)': 'orderRows(); $event.preventDefault()',
  },
})
export class ListColumn {
  @Input({ required: true }) listColumn!: string;
  /** What a column is called that shows no text of its own: a translation key. */
  @Input() label?: string;
  private readonly frame = inject(ListFrame);
  private readonly translate = inject(TranslateService);

  get text(): string | null {
    return this.label ? (this.translate.instant(this.label) as string) : null;
  }
  get order(): 'asc' | 'desc' | null {
    const { list } = this.frame;
    return list.isOrderedBy(this.listColumn) ? (list.orderByDirection ?? null) : null;
  }
  orderRows(): void {
    this.frame.list.orderRows(this.listColumn);
  }
}
