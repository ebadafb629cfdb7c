/*
 * Lets tests watch and change the running sandbox over HTTP. The API's router logs its requests
 * here and asks for a scripted answer before it does the real work, so `requests`, `answers` and
 * `faults` are shared by both sides. `answer` checks where a command comes from and reads it;
 * `run` picks the case by method and first part of the path, and acts on the store, clock,
 * channel, line or telephone exchange.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ChannelPosition } from '../../core/realtime/channel-contract.ts';
import type { Query } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import type { Sandbox } from '../sandbox.ts';
import type { Caller } from '../telephone/call.ts';
import { extensionOf } from '../telephone/directory.ts';
import { pressRedButton, seen } from '../tracking.ts';
import type { Span } from './delay.ts';
import { pathOf, readBody, sendJson } from './messages.ts';

export interface LoggedRequest {
  method: string;
  path: string;
  query: Query;
  authorization: string;
  body: unknown;
  at: string;
}

export interface ScriptedAnswer {
  method?: string;
  /** Without the query; `/api/users`, `/users` and `users` mean the same. */
  path: string;
  body?: unknown;
  status?: number;
  /** Milliseconds before the answer leaves. Without `body` or `status` the real answer comes, only late. */
  delay?: number;
  /** Cut the connection instead of answering. */
  drop?: boolean;
  /** Do what is asked, and cut the connection in place of the answer. */
  lose?: boolean;
  /** How many requests it holds for: 1 unless told otherwise. */
  times?: number;
}

const LOOPBACK = /^(::1|(::ffff:)?127\.\d+\.\d+\.\d+)$/;
const MOST_REQUESTS = 10_000;

/**
 * The slash has to go first: "/api/users" becomes "api/users" and then "users".
 */
const bare = (path: string) => path.replace(/^\//, '').replace(/^api\//, '');

/** What tests tell the stand-in over `/sandbox/…`, from this machine only. */
export class Steering {
  private requests: LoggedRequest[] = [];
  private answers: (ScriptedAnswer & { times: number })[] = [];
  /** What has been refused because the contract doesn't have it. */
  faults: string[] = [];

  constructor(private readonly sandbox: Sandbox) {}

  log(request: LoggedRequest): void {
    // At the limit the oldest request makes room, so a long run keeps the latest 10,000.
    if (this.requests.length >= MOST_REQUESTS) this.requests.shift();
    this.requests.push(request);
  }

  /** The scripted answer for a request, used up once. */
  take(method: string, path: string): ScriptedAnswer | undefined {
    // The first match in the order of posting wins, and an answer without a method fits any. Of
    // two for the same path, the second waits until the first is used up.
    const index = this.answers.findIndex(
      (answer) =>
        (!answer.method || answer.method.toUpperCase() === method) && bare(answer.path) === bare(path),
    );
    // Without a match the index is -1, which reads as undefined.
    const found = this.answers[index];
    // With `times` 2 the first request leaves 1 and the second leaves 0, which removes the answer.
    if (found && --found.times <= 0) this.answers.splice(index, 1);
    return found;
  }

  /**
   * Clears only what is kept here; delay, hand and clock belong to the sandbox.
   */
  reset(): void {
    this.requests = [];
    this.answers = [];
    this.faults = [];
  }

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!LOOPBACK.test(request.socket.remoteAddress ?? ''))
      return sendJson(response, 403, { message: 'Not from here' });
    const path = pathOf(request.url ?? '').replace(/^\/sandbox\//, '');
    const body = await readBody(request);
    const result = this.run(request.method ?? 'GET', path, body);
    // Undefined from `run` means that the command or the thing it names is unknown and gives 404.
    // Commands with nothing to tell therefore return an empty object.
    return sendJson(response, result === undefined ? 404 : 200, result ?? null);
  }

  private run(method: string, path: string, body: unknown): unknown {
    // "rows/servicios" gives `rows` and `servicios`; anything after a second slash is ignored.
    const [what, name] = path.split('/');
    switch (`${method} ${what}`) {
      case 'GET requests':
        return this.requests;
      case 'DELETE requests':
        this.requests = [];
        return {};
      case 'GET faults':
        return this.faults;
      case 'POST answers':
        // Takes one answer or a list of them. The copy matters, since `take` counts its `times`
        // down.
        for (const answer of [body].flat() as ScriptedAnswer[]) {
          this.answers.push({ ...answer, times: answer.times ?? 1 });
        }
        return {};
      case 'DELETE answers':
        this.answers = [];
        return {};
      case 'POST delay':
        // Expects a pair such as [20, 150] in milliseconds; [0, 0] makes the line answer without a
        // wait.
        this.sandbox.line.span = body as Span;
        return {};
      case 'POST hand':
        this.sandbox.isOtherHand = (body as { other: boolean }).other;
        return {};
      case 'POST emit': {
        const { event, args, idUser } = body as { event: string; args?: unknown[]; idUser?: number };
        return { heard: this.sandbox.channel.emit(event, args ?? [], idUser) };
      }
      case 'POST socket':
        this.sandbox.channel.setUp((body as { up: boolean }).up);
        return {};
      case 'GET rows':
        return this.sandbox.store.find(name)?.all();
      case 'POST rows': {
        const table = this.sandbox.store.find(name);
        // One row or a list goes in, and a list comes back in the same order. An unknown table
        // gives 404.
        return table && ([body].flat() as Values[]).map((values) => table.put(values));
      }
      case 'GET time':
      case 'POST time': {
        const { clock } = this.sandbox;
        // A GET without a body falls through to the report at the end and changes nothing.
        const { hold, pace, step } = (body ?? {}) as { hold?: boolean; pace?: number; step?: number };
        // Holding sets the pace to 0 and letting go sets it to 1; a `pace` in the same body is
        // applied afterwards and wins.
        if (hold !== undefined) clock.pace = hold ? 0 : 1;
        if (pace !== undefined) clock.pace = pace;
        if (step) clock.step(step);
        return { seconds: clock.seconds, pace: clock.pace };
      }
      case 'POST driver': {
        const driver = this.sandbox.store.table('proveedores').get(name);
        if (!driver) return undefined;
        const { location, redButton } = body as { location?: ChannelPosition; redButton?: boolean };
        // The position is noted before the button is pressed, so one request can do both in that
        // order.
        if (location) seen(this.sandbox, driver.idreg, location);
        if (redButton) pressRedButton(this.sandbox, driver, location);
        return {};
      }
      case 'POST calls': {
        const { extension, idUser, ...caller } = body as Caller & { extension?: string; idUser?: number };
        const { exchange } = this.sandbox;
        // A given extension wins; otherwise the user's own is looked up. What remains of the body
        // describes the caller.
        const call = exchange.ring(extension ?? extensionOf(Number(idUser)), caller);
        return call && { id: call.id, linkedId: call.linkedId };
      }
      case 'GET calls': {
        const call = this.sandbox.exchange.call(name);
        if (!call) return undefined;
        const { state, why, onHold, referredTo, heard } = call;
        return { state, why, onHold, referredTo, heard };
      }
      case 'DELETE calls':
        // Hanging up a call that doesn't exist is answered like any other, not with 404.
        this.sandbox.exchange.call(name)?.hangUp();
        return {};
      case 'POST exchange': {
        const { up, serverId, oneLine } = body as { up?: boolean; serverId?: string; oneLine?: boolean };
        // Both settings are optional and independent: what the body leaves out stays as it is.
        if (up !== undefined) this.sandbox.exchange.setUp(up, serverId);
        if (oneLine !== undefined) this.sandbox.exchange.oneLine = oneLine;
        return {};
      }
      case 'POST reset':
        this.sandbox.reset();
        return {};
    }
    return undefined;
  }
}
