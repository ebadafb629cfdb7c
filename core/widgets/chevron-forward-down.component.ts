import { booleanAttribute, Component, Input } from '@angular/core';

/** A chevron that points down while its section is open and forward while it is closed. */
@Component({
  selector: 'chevron-forward-down',
  template: '',
  host: {
    class: 'chevron chevron-forward',
    'aria-hidden': 'true',
    '[class.chevron-turned]': 'expanded',
    '[class.chevron-small]': "size === 'small'",
    '[class.chevron-large]': "size === 'large'",
  },
})
export class ChevronForwardDownComponent {
  @Input({ transform: booleanAttribute }) expanded = true;
  @Input() size: 'small' | 'normal' | 'large' = 'normal';

  @Input({ transform: booleanAttribute }) set collapsed(collapsed: boolean) {
    this.expanded = !collapsed;
  }
}
