import { type Injector, runInInjectionContext, type Type } from '@angular/core';
import {
  ActivatedRoute,
  convertToParamMap,
  type Data,
  type Params,
  type Route,
  type Routes,
} from '@angular/router';
import { type MaybeAsync, toAsync } from '@core/util/streams';
import { of } from 'rxjs';

interface RouteMatch {
  component: Type<unknown>;
  params: Params;
  data: Data;
}

/** The page that the router's own table holds for a path, with the parameters and data of its route. */
export async function matchRoute(
  injector: Injector,
  routes: Routes,
  segments: readonly string[],
  params: Params = {},
  data: Data = {},
): Promise<RouteMatch | undefined> {
  for (const route of routes) {
    const own = matchPath(route, segments);
    if (!own) continue;
    const rest = segments.slice(own.length);
    const found = { params: { ...params, ...own.params }, data: { ...data, ...route.data } };
    const children = route.children ?? (await load<Routes>(injector, route.loadChildren));
    const deeper = children && (await matchRoute(injector, children, rest, found.params, found.data));
    if (deeper) return deeper;
    if (rest.length) continue;
    const component = route.component ?? (await load<Type<unknown>>(injector, route.loadComponent));
    if (component) return { component, ...found };
  }
  return undefined;
}

function matchPath({ path = '' }: Route, segments: readonly string[]) {
  const pieces = path.split('/').filter(Boolean);
  const params: Params = {};
  for (const [index, piece] of pieces.entries()) {
    const segment = segments[index];
    if (segment === undefined) return null;
    if (piece.startsWith(':')) params[piece.slice(1)] = decodeURIComponent(segment);
    else if (piece !== segment) return null;
  }
  return { params, length: pieces.length };
}

async function load<T>(injector: Injector, loader?: () => unknown): Promise<T | undefined> {
  if (!loader) return undefined;
  const loaded = await toAsync(runInInjectionContext(injector, loader) as MaybeAsync<T | { default: T }>);
  return loaded && typeof loaded === 'object' && 'default' in loaded ? loaded.default : loaded;
}

/**
 * The route that a page in a modal or popover reads its parameters from: its own and no other, so that it
 * never takes the `id` of the page below for its own.
 */
export function overlayRoute({ component, params, data }: RouteMatch, queryParams: Params): ActivatedRoute {
  const snapshot = alone({
    url: [],
    params,
    queryParams,
    data,
    fragment: null,
    outlet: 'primary',
    component,
    routeConfig: null,
    paramMap: convertToParamMap(params),
    queryParamMap: convertToParamMap(queryParams),
  });
  const route = {
    url: of([]),
    params: of(params),
    queryParams: of(queryParams),
    data: of(data),
    fragment: of(null),
    paramMap: of(snapshot['paramMap']),
    queryParamMap: of(snapshot['queryParamMap']),
    title: of(undefined),
    outlet: 'primary',
    component,
    routeConfig: null,
    snapshot,
  };
  // Whoever asks "is it a route?" is told so.
  return alone(route, ActivatedRoute.prototype) as unknown as ActivatedRoute;
}

/** Its own members in place of the inherited ones, and the whole of its route tree. */
function alone(members: Record<string, unknown>, prototype: object | null = null): Record<string, unknown> {
  const node = Object.create(prototype) as Record<string, unknown>;
  const tree = { root: node, parent: null, firstChild: null, children: [], pathFromRoot: [node] };
  for (const [name, value] of Object.entries({ ...members, ...tree })) {
    Object.defineProperty(node, name, { value, writable: true, enumerable: true });
  }
  return node;
}
