import { within } from '@core/util/number';
/** Pixels that a panel keeps between itself and the edges of the window. */
const MARGIN = 8;

export interface Offset {
  x: number;
  y: number;
}

interface Taken {
  pointerId: number;
  /** Where the pointer took the panel, and where the panel was. */
  at: Offset;
  offset: Offset;
  box: DOMRect;
}

/** Moves a panel by its header, never out of the window. Whoever has the panel puts it where this says. */
export class PanelDrag {
  private taken?: Taken;

  /** The first pointer alone, and never by a button in the header. */
  start(event: PointerEvent, panel: Element | null | undefined, offset: Offset): void {
    const { isPrimary, button, pointerId, clientX: x, clientY: y } = event;
    const onButton = (event.target as Element).closest('button, ion-button');
    if (!isPrimary || button || onButton || !panel) return;
    event.preventDefault();
    (event.currentTarget as Element).setPointerCapture(pointerId);
    this.taken = { pointerId, at: { x, y }, offset, box: panel.getBoundingClientRect() };
  }

  continue(event: PointerEvent): Offset | undefined {
    const { taken } = this;
    if (taken?.pointerId !== event.pointerId) return undefined;
    event.preventDefault();
    const { at, offset, box } = taken;
    return {
      x: offset.x + within(event.clientX - at.x, MARGIN - box.left, window.innerWidth - MARGIN - box.right),
      y: offset.y + within(event.clientY - at.y, MARGIN - box.top, window.innerHeight - MARGIN - box.bottom),
    };
  }

  finish(event: PointerEvent): void {
    if (this.taken?.pointerId !== event.pointerId) return;
    const header = event.currentTarget as Element;
    if (header.hasPointerCapture(event.pointerId)) header.releasePointerCapture(event.pointerId);
    this.taken = undefined;
  }

  cancel(): void {
    this.taken = undefined;
  }
}
