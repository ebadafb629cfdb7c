import { ActivatedRoute, type ActivatedRouteSnapshot } from '@angular/router';
import { defer, isObservable, of, throwError, type Observable } from 'rxjs';
import { toAsync, type MaybeAsync } from '../util/streams';
import type { Resolvable, RouteParam, SchemaFunction } from './entity-schema';

export interface HostOption {
  /** The page or service that asks. */
  host: object;
}

/** What a schema function answers for the host, which comes last unless other arguments are given. */
export async function resolveFunction<Args extends unknown[], T>(
  fn: SchemaFunction<Args, T>,
  { host }: HostOption,
  ...args: unknown[]
): Promise<T> {
  return (await toAsync(call(fn, host, args))) as T;
}

/** A schema value as it holds for the host: itself, a parameter of the host's route, or a function's answer. */
export function resolveAsyncValue<T>(
  value: Resolvable<T>,
  { host }: HostOption,
  ...args: unknown[]
): Observable<T> {
  if (typeof value === 'function')
    return defer(() => resolveFunction(value as never, { host }, ...args)) as Observable<T>;
  if (!isRouteParam(value)) return of(value);
  const route = [...args, host].map(routeOf).find(Boolean);
  return route
    ? defer(async () => resolveParam(route.snapshot, value.param) as T)
    : throwError(() => new Error('No instance has been provided for the "route" parameter'));
}

/** The rows as the hook leaves them: at once, or together when the last of them is ready. */
export function resolveRowHook<R>(
  hook: SchemaFunction<never[], unknown> | null | undefined,
  rows: R,
  { host }: HostOption,
  ...args: unknown[]
): Observable<R> {
  if (!rows) {
    const message =
      'No se ha establecido la fila o filas como segundo argumento para EntityModel.resolveRowHook()';
    return throwError(() => new Error(message));
  }
  if (!hook) return of(rows);
  return defer(() => {
    const list: unknown[] = Array.isArray(rows) ? rows : [rows];
    const answers = list.map((row) => call(hook, host, args.length ? [row, ...args] : [row, host]));
    const finish = (all: unknown[]) => (Array.isArray(rows) ? all : all[0]) as R;
    return answers.some(isPending) ? Promise.all(answers.map(toAsync)).then(finish) : of(finish(answers));
  });
}

/** A parameter of the route: its own, its query's, or the first found from the root down. */
export function resolveParam(
  snapshot: ActivatedRouteSnapshot,
  name: string,
  options?: { throwError?: true },
): string;
export function resolveParam(
  snapshot: ActivatedRouteSnapshot,
  name: string,
  options: { throwError?: boolean },
): string | undefined;
export function resolveParam(
  snapshot: ActivatedRouteSnapshot,
  name: string,
  { throwError: must = true }: { throwError?: boolean } = {},
): string | undefined {
  const read = (route: ActivatedRouteSnapshot): string | undefined =>
    route.params[name] || route.queryParams[name] || undefined;
  let value = read(snapshot);
  for (let step: ActivatedRouteSnapshot | null = snapshot.root; !value && step; step = step.firstChild) {
    value = read(step);
  }
  if (!value && must) {
    throw new Error(
      `No se ha encontrado el parámetro '${name}' en el host suministrado para poder resolver la ruta.`,
    );
  }
  return value;
}

const call = (fn: SchemaFunction<never[], unknown>, host: object, args: unknown[]) =>
  (fn as (...all: unknown[]) => MaybeAsync<unknown>).apply(host, args.length ? args : [host]);

const isPending = (value: unknown) => isObservable(value) || value instanceof Promise;

const isRouteParam = (value: unknown): value is RouteParam =>
  !!value && typeof value === 'object' && typeof (value as Partial<RouteParam>).param === 'string';

export function routeOf(host: unknown): ActivatedRoute | undefined {
  if (host instanceof ActivatedRoute) return host;
  const route = (host as { route?: unknown } | null | undefined)?.route;
  return (route as ActivatedRoute | undefined)?.snapshot ? (route as ActivatedRoute) : undefined;
}
