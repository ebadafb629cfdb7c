import { booleanAttribute, Component, Input } from '@angular/core';

/** A chevron that points up while its section is open and down while it is closed. */
@Component({
  selector: 'chevron-up-down',
  template: '',
  host: {
    class: 'chevron chevron-up',
    'aria-hidden': 'true',
    '[class.chevron-turned]': 'collapsed',
    '[class.chevron-small]': "size === 'small'",
    '[class.chevron-large]': "size === 'large'",
  },
})
export class ChevronUpDownComponent {
  @Input({ transform: booleanAttribute }) collapsed = true;
  @Input() size: 'small' | 'normal' | 'large' = 'normal';

  @Input({ transform: booleanAttribute }) set expanded(expanded: boolean) {
    this.collapsed = !expanded;
  }
}
