/*
 * Shows a translated message and ties it to the field before it through `aria-describedby`. The
 * parent directive turns inputs into style classes, and the `collapsed` class is read back here to
 * drive both the template and that tie.
 */
import { Component, Input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { describeFieldBefore } from './described-by';
import { ExpandedDirective } from './expanded.directive';

let messages = 0;

/** One validation message under a form field, shown while `expanded` holds. */
@Component({
  selector: 'error-message',
  imports: [TranslatePipe],
  template: `
    @if (text && isShown) {
      <p [style.color]="textColor">{{ text | translate: params }}</p>
    }
  `,
  host: { role: 'alert', '[id]': 'id' },
})
export class ErrorMessageComponent extends ExpandedDirective {
  @Input() text = '';
  @Input() params: Record<string, unknown> = {};
  @Input() color = 'danger';

  readonly id = `error-message-${++messages}`;
  isShown = true;

  get textColor(): string {
    return this.color === 'danger' ? 'var(--danger-text)' : `var(--ion-color-${this.color})`;
  }

  protected override apply(): void {
    super.apply();
    const isShown = !this.element.classList.contains('collapsed');
    // Only a message that stays hidden is skipped; one that stays shown is tied again at each
    // change of an input.
    if (isShown === this.isShown && !isShown) return;
    this.isShown = isShown;
    // The field is found asynchronously, so the state is asked for then, not now.
    void describeFieldBefore(this.element, () => this.isShown);
  }
}
