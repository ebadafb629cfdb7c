import type { ActivatedRoute, Router } from '@angular/router';

interface Page {
  route: ActivatedRoute;
  router: Router;
}

/**
 * A number that the page's address names; none where it is missing or no number. A page that was handed to an overlay
 * as it is has no address of its own: whoever opened it tells it.
 */
export function numberInAddress({ route, router }: Page, name: string): number | undefined {
  const isRouted = route !== router.routerState.root;
  return (isRouted && Number(route.snapshot.queryParams[name])) || undefined;
}

/** The fleet whose rows a list shows and a record belongs to. */
export const fleetInAddress = (page: Page): number | undefined => numberInAddress(page, 'idFlota');

/** What a page of one fleet has. */
export interface FleetHost {
  idFlota?: number | null;
}

/** The same fleet as a parameter of every request. */
export const fleetParam = ({ idFlota }: FleetHost): string => `idFlota=${idFlota || ''}`;

/** The record pages that a fleet's list opens belong to that fleet. */
export const ofSameFleet = (_row: unknown, { idFlota }: FleetHost) => ({ idFlota });
