import type { ActivatedRoute, ActivatedRouteSnapshot, Params, Router } from '@angular/router';
import { NEW } from '@core/entity/entity-schema';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';

/** Whose rows or record an address is about: all the keys in it. */
export const ownerIn = (params: Params): string =>
  Object.keys(params)
    .filter((name) => /^id[A-Z]/.test(name))
    .sort()
    .map((name) => `${name}=${params[name]}`)
    .join('&');

/**
 * A number that the page's address names; none where it is missing or no number. A page that was handed to an overlay
 * as it is has no address of its own: whoever opened it tells it.
 */
export function numberInAddress(
  { route, router }: { route: ActivatedRoute; router: Router },
  name: string,
): number | undefined {
  const isRouted = route !== router.routerState.root;
  return (isRouted && Number(route.snapshot.queryParams[name])) || undefined;
}

/** A new record of somebody else is another page: what was typed for the first one is asked about before it goes. */
export class PageReuse extends IonicRouteStrategy {
  override shouldReuseRoute(future: ActivatedRouteSnapshot, current: ActivatedRouteSnapshot): boolean {
    const isNew = future.params['id'] === NEW;
    const isSameOwner = !isNew || ownerIn(future.queryParams) === ownerIn(current.queryParams);
    return isSameOwner && super.shouldReuseRoute(future, current);
  }
}
