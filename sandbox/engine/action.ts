import type { Sandbox } from '../sandbox.ts';
import type { Row } from './entity.ts';
import type { Store } from './store.ts';

/** The parameters behind "?", decoded. */
export type Query = Readonly<Record<string, string>>;

export interface Call<Body = Record<string, unknown>> {
  method: string;
  /** Without the leading `/api/`. */
  path: string;
  query: Query;
  body: Body;
  /** The session's token as the request carried it. */
  token: string;
  /** The signed-in user's row, null when signed out. */
  user: Row | null;
  /** The session's row: `token`, `idUser`, `idDevice`. */
  session: Row | null;
  store: Store;
  sandbox: Sandbox;
  /** One row as the generic read answers it, with the call's `rel` and `fields` unless others are given. */
  answer(plural: string, row: Row, rel?: string, fields?: string): Record<string, unknown>;
}

/** Thrown by actions and hooks; becomes the body `{http_code, api_code, message}`. */
export class ApiFailure extends Error {
  constructor(
    readonly httpCode: number,
    readonly apiCode: number,
    message: string,
    readonly details: Record<string, unknown> = {},
  ) {
    super(message);
  }
}

export const apiError = (
  httpCode: number,
  apiCode: number,
  message: string,
  details?: Record<string, unknown>,
) => new ApiFailure(httpCode, apiCode, message, details);

export class Action {
  readonly isAction = true;
  readonly method: string | null;
  readonly path: string;
  constructor(
    route: string,
    readonly open: boolean,
    readonly run: (call: Call<never>) => unknown,
  ) {
    const [first, second] = route.split(' ');
    this.method = second ? first : null;
    this.path = second ?? first;
  }
}

/**
 * Declares what a path does, with or without a method: `action('PUT servicios.asignar', …)`. The result is
 * the answer's body. Any file in `actions/` may export as many as it likes; they are found by themselves.
 */
export const action = <Body = Record<string, unknown>>(
  route: string,
  run: (call: Call<Body>) => unknown,
): Action => new Action(route, false, run as (call: Call<never>) => unknown);

/** An action that also answers people who are not signed in. */
export const openAction = <Body = Record<string, unknown>>(
  route: string,
  run: (call: Call<Body>) => unknown,
): Action => new Action(route, true, run as (call: Call<never>) => unknown);
