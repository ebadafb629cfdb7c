const LAYERS = '[popover], ion-action-sheet, ion-alert, ion-menu, ion-modal, ion-popover, .ion-page';

/** Whoever taps again sooner, and as near, has seen nothing change yet. */
const SECOND_TAP_WITHIN_MS = 500;
const SECOND_TAP_WITHIN_PX = 40;

/**
 * Windows open and close at once, so that the second half of a double click would press what has just come to lie
 * under the pointer. It ends here.
 */
export function guardDoubleClicks(page: Document): void {
  let pressed: Element | null = null;
  let last: PointerEvent | undefined;
  const guard = (event: PointerEvent) => {
    const layer = (event.target as Element).closest(LAYERS);
    const isSecond = event.detail > 1 || (!!last && isSecondTap(last, event));
    last = event;
    if (!isSecond || layer === pressed) pressed = layer;
    else {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  page.addEventListener('click', guard, { capture: true });

  // A key held down says nothing more either: it may be the one that opened what is there now.
  const guardHeld = (event: KeyboardEvent) => {
    const isWritten = (event.target as Element).matches('textarea, [contenteditable=true]');
    if (!event.repeat || event.key !== 'Enter' || isWritten) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  page.addEventListener('keydown', guardHeld, { capture: true });
}

/** A mouse counts its clicks; of a finger each tap is the first. */
const isSecondTap = (last: PointerEvent, event: PointerEvent): boolean =>
  event.pointerType === 'touch' &&
  event.timeStamp - last.timeStamp < SECOND_TAP_WITHIN_MS &&
  Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < SECOND_TAP_WITHIN_PX;
