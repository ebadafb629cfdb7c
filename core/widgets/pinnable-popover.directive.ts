import { Directive, inject } from '@angular/core';
import { IonPopover } from '@ionic/angular';

/** Pixels that a panel keeps between itself and the edges of the window. */
const MARGIN = 8;

interface Drag {
  pointerId: number;
  startX: number;
  startY: number;
  initialOffsetX: number;
  initialOffsetY: number;
  /** The panel's place when it was taken. */
  initialBounds: DOMRect;
}

/**
 * A popover that can be pinned: it then stays while one works on the page around it, and is moved by its header.
 *
 *     <ion-popover pinnable #panel="pinnable" trigger="…">
 *       <ng-template>
 *         <header (pointerdown)="panel.start($event)"> … <button (click)="panel.togglePin()">
 */
@Directive({
  selector: 'ion-popover[pinnable]',
  exportAs: 'pinnable',
  host: {
    '[class.pinned]': 'pinned',
    '(ionPopoverDidDismiss)': 'reset()',
  },
})
export class PinnablePopover {
  pinned = false;
  offsetX = 0;
  offsetY = 0;
  private drag?: Drag;
  private readonly popover = inject(IonPopover);
  private get element(): HTMLIonPopoverElement {
    return (this.popover as unknown as { el: HTMLIonPopoverElement }).el;
  }

  togglePin(): void {
    if (this.pinned) void this.popover.dismiss();
    else this.pin(true);
  }

  /** Whoever pins it goes on working around it: no veil, no closing click, no trap for the focus. */
  private pin(pinned: boolean): void {
    this.pinned = pinned;
    Object.assign(this.element, {
      arrow: !pinned,
      backdropDismiss: !pinned,
      focusTrap: !pinned,
      showBackdrop: !pinned,
    });
  }

  /** The next opening is at its own place again. */
  reset(): void {
    this.drag = undefined;
    this.pin(false);
    this.move(0, 0);
  }

  private move(x: number, y: number): void {
    [this.offsetX, this.offsetY] = [x, y];
    this.element.style.setProperty('--offset-x', `${x}px`);
    this.element.style.setProperty('--offset-y', `${y}px`);
  }

  start(event: PointerEvent): void {
    const header = event.currentTarget as HTMLElement;
    const { isPrimary, button, pointerId, clientX, clientY } = event;
    const onButton = (event.target as Element).closest('button, ion-button');
    const panel = this.element.shadowRoot?.querySelector('[part=content]');
    if (!this.pinned || !isPrimary || button || onButton || !panel) return;
    event.preventDefault();
    header.setPointerCapture(pointerId);
    this.drag = {
      ...{ pointerId, startX: clientX, startY: clientY },
      ...{ initialOffsetX: this.offsetX, initialOffsetY: this.offsetY },
      initialBounds: panel.getBoundingClientRect(),
    };
  }

  continue(event: PointerEvent): void {
    const { drag } = this;
    if (drag?.pointerId !== event.pointerId) return;
    event.preventDefault();
    const { left, right, top, bottom } = drag.initialBounds;
    const within = (way: number, least: number, most: number) => Math.min(Math.max(way, least), most);
    this.move(
      drag.initialOffsetX +
        within(event.clientX - drag.startX, MARGIN - left, window.innerWidth - MARGIN - right),
      drag.initialOffsetY +
        within(event.clientY - drag.startY, MARGIN - top, window.innerHeight - MARGIN - bottom),
    );
  }

  finish(event: PointerEvent): void {
    if (this.drag?.pointerId !== event.pointerId) return;
    const header = event.currentTarget as HTMLElement;
    if (header.hasPointerCapture(event.pointerId)) header.releasePointerCapture(event.pointerId);
    this.drag = undefined;
  }
}
