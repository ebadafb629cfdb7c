import { ApplicationRef, Injector } from '@angular/core';
import { ActivatedRoute, ChildrenOutletContexts, type Params, Router } from '@angular/router';
import { MODALS, POPOVERS } from './overlays';
import { type PageInputs, withInputs } from './page-inputs';
import { panelOf } from './panel-window';
import { matchRoute, overlayRoute } from './route-match';
import { type Host, showOverlay } from './show-overlay';
import { withKeys } from './type-ahead';

interface OpenPageOptions {
  /** In place, as any navigation (the default), or over the page in front. */
  present?: 'page' | 'modal' | 'popover';
  queryParams?: Params;
  inputs?: PageInputs;
  cssClass?: string | string[];
  /** The click that a popover points at. */
  event?: Event;
}

/** What a page that answers offers; `AbstractComponent` does. */
interface AnsweringPage {
  onClosed?: (answer: unknown) => void;
}

/**
 * Opens a page by its route, so that whoever opens it needn't import it: `openPage(this, 'flotas', { present:
 * 'modal' })`. Settles when the page has gone, whatever closed it, with what the page gave to `close(answer)`;
 * with nothing when it gave nothing or could not be opened.
 */
export async function openPage<Answer = unknown>(
  host: Host,
  route: string | readonly unknown[],
  options: OpenPageOptions = {},
): Promise<Answer | undefined> {
  if (host.isSessionOver?.()) return undefined;
  const path = typeof route === 'string' ? route : route.join('/');
  const open = !options.present || options.present === 'page' ? openInPlace : openOver;
  return (await open(host.injector, path, options)) as Answer | undefined;
}

async function openInPlace(injector: Injector, path: string, { queryParams, inputs }: OpenPageOptions) {
  const router = injector.get(Router);
  const target = router.parseUrl(path.startsWith('/') ? path : `/${path}`);
  target.queryParams = { ...target.queryParams, ...queryParams };
  const panel = panelOf(injector);
  const page: AnsweringPage | undefined = panel
    ? await panel.open(target, { inputs })
    : (await router.navigateByUrl(target, withInputs({ inputs })))
      ? pageInFront(injector)
      : undefined;
  if (!page || !('onClosed' in page)) return undefined;
  return new Promise((resolve) => {
    const earlier = page.onClosed;
    page.onClosed = (answer) => {
      earlier?.(answer);
      resolve(answer);
    };
  });
}

function pageInFront(injector: Injector): AnsweringPage | undefined {
  let contexts: ChildrenOutletContexts | undefined = injector
    .get(ApplicationRef)
    .injector.get(ChildrenOutletContexts);
  let page: AnsweringPage | undefined;
  while (contexts) {
    const context = contexts.getContext('primary');
    if (!context?.outlet?.isActivated) break;
    page = context.outlet.component as AnsweringPage;
    contexts = context.children;
  }
  return page;
}

function openOver(injector: Injector, path: string, options: OpenPageOptions) {
  const create = async () => {
    const router = injector.get(Router);
    const [url, query] = path.split('?');
    const match = await matchRoute(injector, router.config, url.split('/').filter(Boolean));
    if (!match) throw new Error(`No existe ninguna página en la ruta '${path}'.`);
    const queryParams = { ...router.parseUrl(`/?${query ?? ''}`).queryParams, ...options.queryParams };
    const shown = {
      component: match.component,
      componentProps: options.inputs,
      cssClass: options.cssClass,
      injector: Injector.create({
        parent: injector.get(ApplicationRef).injector,
        providers: [{ provide: ActivatedRoute, useValue: overlayRoute(match, queryParams) }],
      }),
    };
    if (options.present !== 'popover') return injector.get(MODALS).create(shown);
    const cssClass = ['page-popover', options.cssClass ?? []].flat();
    return injector.get(POPOVERS).create({ ...shown, event: options.event, cssClass });
  };
  return showOverlay({ injector }, path, () => withKeys(create));
}
