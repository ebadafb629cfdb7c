import { booleanAttribute, Component, Input } from '@angular/core';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { TranslatePipe } from '@ngx-translate/core';

/**
 * One step of a sum: what it is, and what it comes to. A field that stands inside is written into: the rate beside its
 * amount, or the amount itself where the step has none.
 */
@Component({
  selector: 'sum-step',
  imports: [LocalizePipe, TranslatePipe],
  host: { '[class.total]': 'total', '[class.negative]': '!!amount && amount < 0' },
  template: `
    <span class="sum-label">
      {{ label | translate }}
      @if (rate !== undefined) {
        {{ rate | localize: 'percent' }}
      }
    </span>
    <ng-content />
    @if (amount !== undefined) {
      <span class="sum-amount">{{ amount | localize: 'currency' }}</span>
    }
  `,
})
export class SumStep {
  /** Translation key. */
  @Input({ required: true }) label!: string;
  @Input() amount?: number;
  /** A fraction. */
  @Input() rate?: number;
  /** What all the others come to. */
  @Input({ transform: booleanAttribute }) total = false;
}

/** What the rows above come to, step by step, on the edge of their own amounts. */
@Component({ selector: 'sum-ladder', template: '<ng-content />' })
export class SumLadder {}
