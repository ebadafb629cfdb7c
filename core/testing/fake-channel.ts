/*
 * Lets a test play the server and the session of the realtime channel. Each opening through
 * `fakeChannel` adds a `FakeSocket` to `sockets`, unconnected until the test calls `accept`. The
 * test then speaks with `hear`, breaks the line with `lose`, and reads in `sent` what went out.
 * Replies come from `answers`, which must be filled before the event is emitted.
 */
import type { Provider } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { AuthService } from '@core/auth/auth.service';
import { type ChannelAddress, type ChannelSocket, OPEN_SOCKET } from '@core/realtime/channel-socket';
import { BehaviorSubject, Subject } from 'rxjs';

type Handler = (...args: never[]) => void;

/** A socket whose other end is the test. */
class FakeSocket {
  connected = false;
  readonly sent: [event: string, ...args: unknown[]][] = [];
  /** What the server answers to an event that waits for it. */
  answers: Record<string, (...args: unknown[]) => unknown> = {};
  connections = 0;
  /**
   * The event name is ignored: whatever listens here is called on every `hear`.
   */
  readonly io = { on: (_event: string, heard: () => void) => void this.signsOfLife.push(heard) };
  private readonly signsOfLife: (() => void)[] = [];
  private handlers: [event: string, handler: Handler][] = [];

  constructor(
    readonly address: ChannelAddress,
    readonly handshake: () => object,
  ) {}

  on(event: string, handler: Handler): void {
    this.handlers.push([event, handler]);
  }
  off(): void {
    this.handlers = [];
  }
  connect(): void {
    this.connections++;
  }
  /**
   * Raises no 'disconnect' event, unlike `lose`.
   */
  disconnect(): void {
    this.connected = false;
  }

  get volatile() {
    return this;
  }
  emit(event: string, ...args: unknown[]): void {
    // A trailing function is the acknowledgement and is kept out of the record: emit('a', 1, ack)
    // is stored as ['a', 1].
    const ack = typeof args.at(-1) === 'function' ? (args.pop() as (answer: unknown) => void) : undefined;
    this.sent.push([event, ...args]);
    // Answers at once, before `emit` returns; an event without an entry stays unanswered.
    if (ack && event in this.answers) ack(this.answers[event](...args));
  }
  timeout(milliseconds: number) {
    return {
      emit: (event: string, ...args: unknown[]) => {
        const ack = args.pop() as (error: Error | null, answer?: unknown) => void;
        // The timer must exist before `emit`, since the answer may come during that call and
        // clears it.
        const late = setTimeout(() => ack(new Error('late')), milliseconds);
        this.emit(event, ...args, (answer: unknown) => {
          clearTimeout(late);
          ack(null, answer);
        });
      },
    };
  }

  /** The server sends an event. */
  hear(event: string, ...args: unknown[]): void {
    for (const heard of this.signsOfLife) heard();
    this.raise(event, ...args);
  }
  private raise(event: string, ...args: unknown[]) {
    // Loops over a copy, so a handler added meanwhile waits for the next event.
    for (const [name, handler] of [...this.handlers]) if (name === event) handler(...(args as never[]));
  }
  accept(): void {
    this.connected = true;
    this.hear('connect');
  }
  lose(): void {
    this.connected = false;
    this.raise('disconnect', 'transport close');
  }
  refuse(): void {
    this.raise('connect_error', new Error('refused'));
  }

  /**
   * Compares as JSON, so all arguments count: sentTimes('a') does not count ['a', 1].
   */
  sentTimes(event: string, ...args: unknown[]): number {
    return this.sent.filter((one) => JSON.stringify(one) === JSON.stringify([event, ...args])).length;
  }
}

/** Who is signed in, as far as the channel cares. */
class FakeSession {
  isAuthenticated = false;
  readonly authenticationChanged = new Subject<{ isAuthenticated: boolean }>();
  readonly silentlyRefreshedToken = new Subject<void>();
  readonly validated = new Subject<void>();
  readonly admission = new BehaviorSubject(false);

  get isAdmitted(): boolean {
    return this.admission.value;
  }

  /**
   * Admission changes before the announcement, so its listeners already read the new `isAdmitted`.
   */
  enter(): void {
    this.isAuthenticated = true;
    this.admission.next(true);
    this.authenticationChanged.next({ isAuthenticated: true });
  }
  leave(): void {
    this.isAuthenticated = false;
    this.admission.next(false);
    this.authenticationChanged.next({ isAuthenticated: false });
  }
}

/** A channel without a network, and a session that the test begins and ends. */
export function fakeChannel() {
  AppConfig.ws = { url: 'https://ws.test', path: '/ws', urlLocal: 'http://localhost', local: false };
  const sockets: FakeSocket[] = [];
  const session = new FakeSession();
  const providers: Provider[] = [
    { provide: AuthService, useValue: session },
    {
      provide: OPEN_SOCKET,
      useValue: async (address: ChannelAddress, handshake: () => object) => {
        const socket = new FakeSocket(address, handshake);
        sockets.push(socket);
        return socket as unknown as ChannelSocket;
      },
    },
  ];
  return { sockets, session, providers };
}
