import { Component, Input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** The small windows in which one thing about a vehicle is decided: title, fields, and buttons marked `answers`. */
@Component({
  selector: 'popover-card',
  imports: [TranslatePipe],
  styles: `
    :host {
      display: grid;
      gap: var(--space-3);
      padding: var(--space-4);
    }
    h2 {
      font-size: var(--text-large);
      font-weight: 650;
      margin: 0;
    }
    .answers {
      display: flex;
      flex-flow: row-reverse wrap;
      gap: var(--space-2);
    }
  `,
  host: { '[attr.title]': 'null' },
  template: `
    @if (title) {
      <h2>{{ title | translate }}</h2>
    }
    <ng-content />
    <div class="answers"><ng-content select="[answer]" /></div>
  `,
})
export class PopoverCard {
  @Input() title?: string;
}
