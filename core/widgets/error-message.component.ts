import { Component, Input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ExpandedDirective } from './expanded.directive';

/** One validation message under a form field, shown while `expanded` holds. */
@Component({
  selector: 'error-message',
  imports: [TranslatePipe],
  hostDirectives: [
    {
      directive: ExpandedDirective,
      inputs: ['expanded', 'expandedSm', 'expandedMd', 'expandedLg', 'expandedXl', 'expandedHeight'],
    },
  ],
  template: `
    @if (text) {
      <p [style.color]="'var(--ion-color-' + color + ')'">{{ text | translate: params }}</p>
    }
  `,
  host: { role: 'alert' },
})
export class ErrorMessageComponent {
  @Input() text = '';
  @Input() params: Record<string, unknown> = {};
  @Input() color = 'danger';
}
