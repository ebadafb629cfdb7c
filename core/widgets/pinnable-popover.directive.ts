import { Directive, inject } from '@angular/core';
import { IonPopover } from '@ionic/angular';
import { type Offset, PanelDrag } from './panel-drag';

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
  offset: Offset = { x: 0, y: 0 };
  private readonly drag = new PanelDrag();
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
    this.drag.cancel();
    this.pin(false);
    this.move({ x: 0, y: 0 });
  }

  move(offset: Offset): void {
    this.offset = offset;
    this.element.style.setProperty('--offset-x', `${offset.x}px`);
    this.element.style.setProperty('--offset-y', `${offset.y}px`);
  }

  start(event: PointerEvent): void {
    const panel = this.element.shadowRoot?.querySelector('[part=content]');
    if (this.pinned) this.drag.start(event, panel, this.offset);
  }
  continue(event: PointerEvent): void {
    const offset = this.drag.continue(event);
    if (offset) this.move(offset);
  }
  finish(event: PointerEvent): void {
    this.drag.finish(event);
  }
}
