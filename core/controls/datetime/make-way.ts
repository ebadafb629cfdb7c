import { OVERLAY_KINDS } from '@core/base/covered-page';

/**
 * The browser keeps a popover above everything else. It makes way for a window of the screen kit that comes after
 * it, and is shown again when that has gone. Answers how to stop.
 */
export function makeWay(popover: HTMLElement, show: () => void): () => void {
  const inFront = new Set<EventTarget | null>();
  const come = ({ target }: Event) => {
    inFront.add(target);
    popover.hidePopover();
  };
  const go = ({ target }: Event) => {
    if (inFront.delete(target) && !inFront.size && popover.isConnected) show();
  };
  const listen = (change: 'addEventListener' | 'removeEventListener') => {
    for (const name of OVERLAY_KINDS) {
      document[change](`ion${name}WillPresent`, come);
      document[change](`ion${name}DidDismiss`, go);
    }
  };
  listen('addEventListener');
  return () => listen('removeEventListener');
}
