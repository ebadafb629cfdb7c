import { booleanAttribute, Directive, Input } from '@angular/core';

/** A button that is on or off: by itself, or as `one` among others. */
@Directive({
  selector: 'button[choice]',
  host: {
    type: 'button',
    class: 'check',
    '[attr.role]': 'one ? "radio" : "checkbox"',
    '[attr.aria-checked]': '!!choice',
  },
})
export class Choice {
  @Input({ required: true }) choice: unknown;
  @Input({ transform: booleanAttribute }) one = false;
}
