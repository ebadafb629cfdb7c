import { panelAround, type PanelWindow } from './panel-window';

/** The windows of the screen kit, as elements and in the names of their events. */
export const OVERLAYS = 'ion-action-sheet, ion-alert, ion-loading, ion-modal, ion-popover';
export const OVERLAY_KINDS = ['ActionSheet', 'Alert', 'Loading', 'Modal', 'Popover'];

type Overlay = HTMLElement & { focusTrap?: boolean; showBackdrop?: boolean };

/** As the kit has it: what shares the focus, or has no backdrop, leaves the page open to everybody. */
const covers = ({ classList, focusTrap, showBackdrop }: Overlay) =>
  !classList.contains('overlay-hidden') && focusTrap !== false && showBackdrop !== false;

/**
 * Under a window the kit hides the page from screen readers, and from whoever looks for a place for the focus. Of two
 * windows that close together each takes the other for open, and neither shows the page again: it is done here. Where
 * the focus can't go back to, because its button works or has gone, `goOn` finds it another place, in the panel where the
 * window was.
 */
export function uncoverPage(page: Document, goOn: (panel?: PanelWindow) => void): void {
  const look = (panel?: PanelWindow) => {
    if (![...page.querySelectorAll<Overlay>(OVERLAYS)].some(covers)) {
      page.querySelector('ion-app ion-router-outlet')?.removeAttribute('aria-hidden');
      page.body.classList.remove('backdrop-no-scroll');
    }
    if (page.activeElement === page.body) goOn(panel);
  };
  // An overlay says that it has gone just before it goes and gives the focus back.
  for (const kind of OVERLAY_KINDS) {
    page.addEventListener(`ion${kind}DidDismiss`, ({ target }) => setTimeout(look, 0, panelAround(target)));
  }
}
