const GAP = 4;

const wrapperOf = (toast: Element) => toast.shadowRoot?.querySelector<HTMLElement>('[part=wrapper]');

interface Span {
  top: number;
  height: number;
}

/** The first place from above that is high enough. */
function freePlace(height: number, taken: readonly Span[]): number {
  let top = 0;
  for (const one of [...taken].sort((a, b) => a.top - b.top)) {
    if (top + height + GAP <= one.top) break;
    top = Math.max(top, one.top + one.height + GAP);
  }
  return top;
}

/**
 * The kit lays all toasts on the same place, where the last one hides the others: of two drivers in danger one would be
 * seen. Here each has its own, and keeps it. Pressing one leaves the focus where it is.
 */
export function arrangeToasts(page: Document): void {
  page.addEventListener('mousedown', (event) => {
    if ((event.target as Element).closest('ion-toast')) event.preventDefault();
  });
  page.addEventListener('ionToastWillPresent', ({ target }) =>
    // It has its height in a moment.
    queueMicrotask(() => {
      const toast = target as HTMLIonToastElement;
      // Else the kit takes it for the window in front, and Escape closes nothing while something is told.
      toast.overlayIndex = 0;
      const spanOf = (one: HTMLElement) => ({
        top: parseFloat(one.style.top) || 0,
        height: wrapperOf(one)?.offsetHeight ?? 0,
      });
      const others = [
        ...(toast.parentElement?.querySelectorAll<HTMLElement>(':scope > ion-toast:not(.overlay-hidden)') ??
          []),
      ].filter((one) => one !== toast);
      toast.style.top = `${freePlace(spanOf(toast).height, others.map(spanOf))}px`;
    }),
  );
}
