const LAYERS = '[popover], ion-action-sheet, ion-alert, ion-menu, ion-modal, ion-popover, .ion-page';

/**
 * Windows open and close at once, so that the second half of a double click would press what has just come to lie
 * under the pointer. It ends here.
 */
export function guardDoubleClicks(page: Document): void {
  let pressed: Element | null = null;
  const guard = (event: MouseEvent) => {
    const layer = (event.target as Element).closest(LAYERS);
    if (event.detail < 2 || layer === pressed) pressed = layer;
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
