import { type AfterViewInit, Directive, ElementRef, inject } from '@angular/core';
import { describeFieldBefore } from '@core/widgets/described-by';

let hints = 0;

/** What stands under a field to explain it is read along with it. */
@Directive({ selector: 'p.hint', host: { '[id]': 'id' } })
export class HintDirective implements AfterViewInit {
  readonly id = `hint-${++hints}`;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngAfterViewInit(): void {
    // The kit's fields draw themselves first.
    setTimeout(() => void describeFieldBefore(this.element, () => this.element.isConnected));
  }
}
