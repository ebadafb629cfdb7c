import { Directive, ElementRef, inject, Input, type OnDestroy } from '@angular/core';

/** By then whoever has pressed sees that something else lies there. */
const SEEN_AFTER_MS = 1000;

/**
 * Around buttons that do one step after another: `[changingButtons]="names"`. When others take their place, a click or
 * tap that was under way was meant for the former ones. So for a second they take none (the class `changed`); keys go by
 * the focus, and are as quick as ever.
 */
@Directive({ selector: '[changingButtons]' })
export class ChangingButtons implements OnDestroy {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private shown?: string;
  private timer?: ReturnType<typeof setTimeout>;

  @Input({ required: true }) set changingButtons(names: readonly string[]) {
    const before = this.shown;
    this.shown = names.join();
    if (before === undefined || before === this.shown) return;
    this.element.classList.add('changed');
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.element.classList.remove('changed'), SEEN_AFTER_MS);
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
  }
}
