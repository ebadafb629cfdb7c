import type { ClientEventName, ClientToServerEvents } from '../../core/realtime/channel-contract.ts';
import type { ChannelSocket } from '../channel.ts';
import type { Sandbox } from '../sandbox.ts';
import type { Row, Values } from './entity.ts';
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
  /** From where the request came, and what the program there says that it is. */
  caller: { address: string; agent: string };
  /** The signed-in user's row, null when signed out. */
  user: Row | null;
  /** The session's row: `token`, `idUser`, `idDevice`. */
  session: Row | null;
  store: Store;
  sandbox: Sandbox;
  /** One row as the generic read answers it, with the call's `rel` and `fields` unless others are given. */
  answer(plural: string, row: Row, rel?: string, fields?: string): Values;
  /** Stores a row with its child rows as the generic save does; with an `idreg` it changes that one. */
  save(plural: string, values: Values): Row;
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
  private readonly method: string | undefined;
  private readonly path: RegExp;

  constructor(
    route: string,
    /** Answers people who are not signed in, too. */
    readonly open: boolean,
    readonly run: (call: Call<never>) => unknown,
  ) {
    const [path, method] = route.split(' ').reverse();
    this.method = method;
    this.path = new RegExp(`^${path.replace(/[.()]/g, '\\$&').replace('*', '.+')}$`);
  }

  answers(method: string, path: string): boolean {
    return (!this.method || this.method === method) && this.path.test(path);
  }
}

/**
 * Declares what a path does, with or without a method: `action('PUT servicios.asignar', …)`; "*" stands for
 * any text. The result is the answer's body. Any file in `actions/` may export as many as it likes; they are
 * found by themselves.
 */
export const action = <Body = Record<string, unknown>>(
  route: string,
  run: (call: Call<Body>) => unknown,
): Action => new Action(route, false, run);

/** An action that also answers people who are not signed in. */
export const openAction = <Body = Record<string, unknown>>(
  route: string,
  run: (call: Call<Body>) => unknown,
): Action => new Action(route, true, run);

/** What an event of the channel gets to work with. */
export interface ChannelCall {
  user: Row;
  store: Store;
  sandbox: Sandbox;
  socket: ChannelSocket;
}

export class ChannelAction<Event extends ClientEventName = ClientEventName> {
  constructor(
    readonly event: Event,
    readonly run: (call: ChannelCall, ...args: Parameters<ClientToServerEvents[Event]>) => unknown,
  ) {}
}

/**
 * Declares what the server does with an event of the channel. When the client waits for an acknowledgement,
 * the result reaches it as `{success}`, and a thrown `apiError` as `{failed}`.
 */
export const channelAction = <Event extends ClientEventName>(
  event: Event,
  run: (call: ChannelCall, ...args: Parameters<ClientToServerEvents[Event]>) => unknown,
): ChannelAction<Event> => new ChannelAction(event, run);
