import { Directive, ElementRef, inject, NgZone, type OnDestroy, output } from '@angular/core';

/**
 * A control that is held while somebody speaks, with a finger, the mouse or the space bar. Letting go anywhere ends it;
 * whatever else takes the hold away, such as another window, gives it up.
 */
@Directive({
  selector: '[holdToTalk]',
  host: {
    '(contextmenu)': '$event.preventDefault()',
    '(keydown)': 'press($event)',
    '(keyup)': 'lift($event)',
    '(pointerdown)': 'hold($event)',
    '(pointerup)': 'end(true)',
    '(pointercancel)': 'end(false)',
    '(lostpointercapture)': 'end(false)',
    '(blur)': 'end(false)',
  },
})
export class HoldToTalk implements OnDestroy {
  readonly held = output<void>({ alias: 'holdToTalk' });
  readonly released = output<void>();
  readonly abandoned = output<void>();
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private isHeld = false;

  hold({ button, pointerId }: PointerEvent): void {
    if (button || this.isDisabled) return;
    // The pointer is heard wherever it goes.
    this.element.setPointerCapture(pointerId);
    this.begin();
  }

  press(event: KeyboardEvent): void {
    if (event.key !== ' ' && event.key !== 'Enter') return;
    event.preventDefault();
    if (!event.repeat && !this.isDisabled) this.begin();
  }
  lift({ key }: KeyboardEvent): void {
    if (key === ' ' || key === 'Enter') this.end(true);
  }

  end(isMeant: boolean): void {
    if (!this.isHeld) return;
    this.isHeld = false;
    window.removeEventListener('blur', this.lose);
    document.removeEventListener('visibilitychange', this.lose);
    if (isMeant) this.released.emit();
    else this.abandoned.emit();
  }

  ngOnDestroy(): void {
    this.end(false);
  }

  private get isDisabled(): boolean {
    return (this.element as HTMLButtonElement).disabled;
  }

  private begin(): void {
    if (this.isHeld) return;
    this.isHeld = true;
    window.addEventListener('blur', this.lose);
    document.addEventListener('visibilitychange', this.lose);
    this.held.emit();
  }

  private readonly lose = () => this.zone.run(() => this.end(false));
}
