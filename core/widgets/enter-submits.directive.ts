import { Directive } from '@angular/core';

/**
 * Enter in a field sends the form at once. The browser's own way asks the form's button, which a busy computer enables
 * only after the next key.
 */
@Directive({ selector: 'form[enterSubmits]', host: { '(keydown.enter)': 'submit($event)' } })
export class EnterSubmits {
  submit(event: Event): void {
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    if (!(event as KeyboardEvent).repeat) (event.currentTarget as HTMLFormElement).requestSubmit();
  }
}
