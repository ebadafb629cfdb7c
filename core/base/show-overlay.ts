import type { Injector } from '@angular/core';
import { NavigationEnd, NavigationStart, Router } from '@angular/router';
import { panelAround, panelOf } from './panel-window';
import { SessionScope } from './session-scope';

type Overlay = HTMLIonModalElement | HTMLIonPopoverElement;

/** The role with which a window closes whose page has been left. */
export const LEFT_BEHIND = 'left-behind';
/** What the router is told with a page that only gives an answer: the one below is gone on with as it stands. */
export const COMES_BACK = 'comes-back';

/** What is about to appear. */
const opening = new Set<string>();

export type Host = { injector: Injector; isSessionOver?: () => boolean };

/**
 * Shows a modal or popover and answers what it closes with. Two quick clicks open one: the second is answered as if
 * its own had been closed again.
 */
export async function showOverlay<Answer>(
  host: Host,
  name: string,
  create: () => Promise<Overlay>,
): Promise<Answer | undefined> {
  return (await dismissalOf<Answer>(host, name, create))?.data;
}

/** The same for whoever also needs to know how it was closed. Answers nothing to the second click. */
export async function dismissalOf<Answer>(
  host: Host,
  name: string,
  create: () => Promise<Overlay>,
): Promise<{ data?: Answer; role?: string } | undefined> {
  if (host.isSessionOver?.() || opening.has(name)) return undefined;
  opening.add(name);
  const { injector } = host;
  const panel = panelOf(injector);
  try {
    // Its code may come when somebody else sits here.
    const overlay = await injector.get(SessionScope).open(create);
    const closed = overlay.onDidDismiss<Answer>();
    const presented = overlay.present();
    const close = () => void presented.then(() => overlay.dismiss(undefined, LEFT_BEHIND));
    const leaving = panel ? panel.moved.subscribe(close) : onLeaving(injector.get(Router), close);
    void closed.then(() => leaving.unsubscribe());
    await presented;
    opening.delete(name);
    return await closed;
  } finally {
    opening.delete(name);
  }
}

/** Whoever has gone elsewhere, to the login screen for one, takes no open window along; who stays keeps it. */
function onLeaving(router: Router, close: () => unknown) {
  const path = () => router.url.split('?')[0];
  let here: string | undefined;
  return router.events.subscribe((event) => {
    if (event instanceof NavigationStart) here = path();
    else if (event instanceof NavigationEnd && here !== undefined && here !== path()) close();
  });
}

/**
 * A question goes with the page over which it was asked: over another one "Yes" would still do what was meant there, and
 * Enter would say it.
 */
export function leaveWithPage(
  router: Router,
  question: HTMLIonAlertElement | HTMLIonActionSheetElement,
): void {
  // One that has to be answered, or in which somebody has typed, waits on.
  const close = () => question.backdropDismiss !== false && void question.dismiss(undefined, 'cancel');
  const leaving = onLeaving(router, close);
  leaving.add(panelAround(question)?.moved.subscribe(close));
  void question.onWillDismiss().then(() => leaving.unsubscribe());
}
