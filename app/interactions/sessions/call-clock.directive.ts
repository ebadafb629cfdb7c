/*
 * Writes the running time of a call into its element and plans its own next update. Setting the
 * input starts the cycle, each tick sets one timer for the next, and destroying the directive ends
 * it.
 */
import { Directive, ElementRef, inject, Input, NgZone, type OnDestroy } from '@angular/core';
import { serverClock } from '@core/util/server-clock';
import type { InteractionSession } from '../interaction.model';
import { clockText, elapsedSince, untilNextTick } from '../reglas/call-clock';

/** How long a call has been going on. It writes its own text and nobody else is checked for it. */
@Directive({ selector: '[callClock]' })
export class CallClock implements OnDestroy {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private session?: InteractionSession;
  private timer?: ReturnType<typeof setTimeout>;

  @Input({ required: true }) set callClock(session: InteractionSession) {
    this.session = session;
    // Timers started inside the zone would make Angular check the whole page at each tick.
    this.zone.runOutsideAngular(() => this.tick());
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
  }

  private tick() {
    // A new session may arrive while a timer is pending; without this, two cycles would run side
    // by side.
    clearTimeout(this.timer);
    const { created, idreg } = this.session!;
    if (!created) return;
    const elapsed = elapsedSince(created, serverClock.now().valueOf());
    const text = clockText(elapsed);
    if (this.element.textContent !== text) this.element.textContent = text;
    this.timer = setTimeout(() => this.tick(), untilNextTick(elapsed, Number(idreg)));
  }
}
