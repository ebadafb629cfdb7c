import { DestroyRef, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { filter, merge, skipWhile, Subject } from 'rxjs';
import { ApiUserStore } from '../api/api-user-store';
import { ApiService } from '../api/api.service';
import { putRight } from '../api/put-right';
import { ServerPresence } from '../api/server-presence';
import { AuthService } from '../auth/auth.service';
import { AbstractBaseClass } from '../base/abstract-base-class';
import { AppPlugin, type AppState } from '../plugins/app.plugin';
import { NetworkPlugin } from '../plugins/network.plugin';
import type {
  ChannelHandshake,
  ChannelRow,
  ClientEventName,
  NotifiedUser,
  RowAction,
  SocketAckAnswer,
} from './channel-contract';
import { type ChannelAddress, type ChannelSocket, OPEN_SOCKET } from './channel-socket';
import { retryDelay } from './connection-rules';
import { mergeRowActions } from './merge-row-actions';
import { PerFrame } from './per-frame';
import { Rooms, type Topic } from './rooms';
import type { RowActionChannel } from './row-actions';
import { serverClock } from '../util/server-clock';
import { SleepWatch } from './sleep-watch';

export type ChannelStatus = 'idle' | 'connecting' | 'connected' | 'reconnecting' | 'closing';

interface SingleResolution<Result, Answer> {
  timeoutMs?: number;
  /** What the caller gets without an answer. */
  fallback: Result;
  mapResponse?: (answer: Answer) => Result;
  /** Without a connection, give up at once instead of waiting for one. */
  requireConnected?: boolean;
}

const ROWS: Topic = { join: 'subscribeRowAction', leave: 'unsubscribeRowAction', isAnswered: true };

/**
 * The one connection to the server: open while somebody is signed in, opened again after every loss, with the
 * same rooms. Its traffic stays outside Angular's zone until there is something to show.
 */
@Injectable()
export abstract class AbstractWebsocketService extends AbstractBaseClass implements RowActionChannel {
  readonly auth = this.injector.get(AuthService);
  readonly network = this.injector.get(NetworkPlugin);
  private readonly store = this.injector.get(ApiUserStore);
  private readonly api = this.injector.get(ApiService);
  private readonly openSocket = this.injector.get(OPEN_SOCKET);

  socket?: ChannelSocket;
  readonly statusChanged = new Subject<ChannelStatus>();
  /** When the connection was last lost. */
  disconnectedAt?: string;
  /** The server's last sign of life: all that it had sent until then is here. */
  heardAt = Date.now();

  readonly rowActionSubject = new Subject<RowAction>();
  readonly rowActionsOutsideZone = new Subject<RowAction>();
  /** The same changes one by one, at the moment they come from the server and outside the zone. */
  readonly rowActionHeard = new Subject<RowAction>();
  readonly notifiedUsersSubject = new Subject<NotifiedUser[]>();
  readonly socketErrorSubject = new Subject<Error>();
  readonly userLoggedSubject = new Subject<void>();
  readonly reconnectedSecurlySubject = new Subject<void>();
  /** The machine has slept, and lines that look open may be dead. */
  readonly wokeSubject = new Subject<void>();
  /** Connected, with every room joined: from now on nothing is missed. */
  readonly roomsJoinedSubject = new Subject<void>();
  isListening = false;
  /** The platform's company as the channel last told it. */
  empresaApp?: ChannelRow;

  private currentStatus: ChannelStatus = 'idle';
  private isAttempting = false;
  private failures = 0;
  private retryTimer?: ReturnType<typeof setTimeout>;
  /** Counts connections asked for, so that a slow one never comes back over a newer one. */
  private turn = 0;
  /** Everything that is followed on the channel: rows, drivers, conversations. */
  protected readonly rooms = new Rooms({
    ...{ tell: (event, args) => this.tell(event, args) },
    ask: (event, args) => this.emitWithSingleResolution<unknown>(event, args, { fallback: undefined }),
    isOpen: () => this.wsConnected,
  });
  private readonly rowActions = new PerFrame<RowAction>((heard) => {
    const actions = mergeRowActions(heard);
    for (const action of actions) this.rowActionsOutsideZone.next(action);
    if (!this.rowActionSubject.observed) return;
    this.zone.run(() => actions.forEach((action) => this.rowActionSubject.next(action)));
  });
  private readonly sleep = this.zone.runOutsideAngular(() => new SleepWatch((since) => this.onWake(since)));

  constructor() {
    super();
    this.auth.admission
      .pipe(skipWhile((isAdmitted) => !isAdmitted))
      .subscribe((isAdmitted) => this.followSession(isAdmitted));
    const network = this.network.connectionChangedSubject.pipe(filter(({ connected }) => connected));
    merge(network, this.injector.get(ServerPresence).returned).subscribe(() => {
      if (this.auth.isAdmitted && !this.hasActiveConnectionOrAttempt) void this.reconnect();
    });
    this.injector.get(AppPlugin).stateChangedSubject.subscribe((state) => void this.onAppStateChanged(state));
    this.injector.get(DestroyRef).onDestroy(() => this.sleep.stop());
  }

  abstract onAppStateChanged(state: AppState): Promise<void>;

  get status(): ChannelStatus {
    return this.currentStatus;
  }
  set status(status: ChannelStatus) {
    if (status === this.currentStatus) return;
    this.currentStatus = status;
    this.publish(this.statusChanged, status);
  }

  get wsConnected(): boolean {
    return !!this.socket?.connected;
  }
  get hasActiveConnectionOrAttempt(): boolean {
    return this.wsConnected || this.isAttempting;
  }

  async connect(): Promise<void> {
    const turn = ++this.turn;
    clearTimeout(this.retryTimer);
    this.isAttempting = true;
    if (this.status !== 'reconnecting') this.status = 'connecting';
    try {
      const socket = await this.openSocket(channelAddress(), () => this.handshake());
      if (turn !== this.turn) return;
      this.socket = socket;
      this.zone.runOutsideAngular(() => {
        this.listen(socket);
        socket.connect();
      });
    } catch (error) {
      if (turn === this.turn) this.onFailure(error as Error);
    }
  }

  async reconnect(): Promise<void> {
    this.drop();
    await this.connect();
  }

  async close(): Promise<void> {
    this.status = 'closing';
    this.drop();
  }

  subscribeRowAction(entity: string): void {
    this.rooms.follow(ROWS, [entity]);
  }

  unsubscribeRowAction(entity: string): void {
    this.rooms.leave(ROWS, [entity]);
  }

  /** The entities whose changes some screen follows. */
  get rowActionEntities(): string[] {
    return this.rooms.argsOf(ROWS).map(([entity]) => entity as string);
  }

  /** Takes a row action as if the server had sent it. */
  onRowAction(rowAction: RowAction, ack?: () => void): void {
    this.api.outdate(rowAction.entity, [rowAction.data].flat());
    this.rowActions.take(rowAction);
    if (rowAction.notifications?.length) this.publish(this.notifiedUsersSubject, rowAction.notifications);
    ack?.();
  }

  /** Sends an event and settles once: with its answer, or without one in time with the fallback. */
  async emitWithSingleResolution<Result, Answer = SocketAckAnswer<Result>>(
    event: ClientEventName,
    args: readonly unknown[],
    options: SingleResolution<Result, Answer>,
  ): Promise<Result> {
    const { timeoutMs = 3_000, fallback, requireConnected = true } = options;
    const { mapResponse = (answer: Answer) => answer as unknown as Result } = options;
    const socket = this.socket as AnySocket | undefined;
    if (!socket || (requireConnected && !socket.connected)) return fallback;
    // The time limit is the socket's own: what it gives up is not sent later either.
    const answer = await new Promise<Answer | typeof NO_ANSWER>((resolve) => {
      const ack = (error: Error | null, given: Answer) => resolve(error ? NO_ANSWER : given);
      socket.timeout(timeoutMs).emit(event, ...args, ack);
    });
    return answer === NO_ANSWER ? fallback : mapResponse(answer);
  }

  /** Sends an event now or never: what waits for a connection arrives when nobody wants it any more. */
  protected tell(event: ClientEventName, args: readonly unknown[] = []): boolean {
    if (!this.wsConnected) return false;
    (this.socket as unknown as AnySocket).emit(event, ...args);
    return true;
  }

  /** Hands something that came from the server to the rest of the console. */
  protected publish<T>(subject: Subject<T>, value: T): void {
    this.zone.run(() => subject.next(value));
  }

  /** Attaches the handlers of a new socket, once. */
  protected listen(socket: ChannelSocket): void {
    const heard = () => {
      this.sleep.look();
      if (socket === this.socket) this.heardAt = Date.now();
    };
    socket.io.on('packet', heard);
    socket.io.on('ping', heard);
    socket.on('connect', () => void this.onConnected());
    socket.on('disconnect', () => this.onLost());
    socket.on('connect_error', (error) => this.onFailure(error));
    const accepted = (subject: Subject<void>) => (time?: string) => {
      serverClock.told(time);
      this.publish(subject, undefined);
    };
    socket.on('userLogged', accepted(this.userLoggedSubject));
    socket.on('reconnectedSecurly', accepted(this.reconnectedSecurlySubject));
    socket.on('notifiedUsers', (notified) => this.publish(this.notifiedUsersSubject, notified));
    socket.on('rowAction', (rowAction, ack) => {
      putRight(rowAction.data);
      this.rowActionHeard.next(rowAction);
      this.onRowAction(rowAction, ack);
    });
  }

  private followSession(isAdmitted: boolean) {
    if (!isAdmitted) {
      this.rowActions.forget();
      this.empresaApp = undefined;
      void this.close();
    } else if (!this.hasActiveConnectionOrAttempt) void this.reconnect();
  }

  private handshake(): ChannelHandshake {
    const user = this.store.instant;
    const { idreg = 0, idAbstractRole = 0 } = user ?? {};
    return { apiToken: this.store.resolveToken(user), idreg, idAbstractRole };
  }

  private async onConnected() {
    const { socket } = this;
    this.isAttempting = false;
    this.failures = 0;
    this.heardAt = Date.now();
    this.status = 'connected';
    await this.rooms.joinAll();
    if (socket !== this.socket || !this.wsConnected) return;
    this.isListening = true;
    this.publish(this.roomsJoinedSubject, undefined);
  }

  /**
   * What arrived at waking may be older than the sleep: all since then counts as missed, and the line, which may be
   * dead without knowing it, is opened anew.
   */
  private onWake(since: number) {
    this.publish(this.wokeSubject, undefined);
    this.heardAt = Math.min(this.heardAt, since);
    if (!this.socket) return;
    this.status = 'reconnecting';
    void this.reconnect();
    this.disconnectedAt = serverClock.at(since);
  }

  private onLost() {
    this.isListening = false;
    this.disconnectedAt = serverClock.at();
    this.status = 'reconnecting';
    this.retryLater();
  }

  private onFailure(error: Error) {
    this.isAttempting = false;
    this.status = 'reconnecting';
    this.retryLater();
    this.publish(this.socketErrorSubject, error);
  }

  private retryLater() {
    clearTimeout(this.retryTimer);
    this.zone.runOutsideAngular(() => {
      this.retryTimer = setTimeout(() => {
        if (!this.socket) return void this.connect();
        this.isAttempting = true;
        this.socket.connect();
      }, retryDelay(this.failures++));
    });
  }

  /** Forgets the socket; whatever it still hears is nobody's business. */
  private drop() {
    const { socket } = this;
    this.turn++;
    clearTimeout(this.retryTimer);
    this.isListening = false;
    this.isAttempting = false;
    this.failures = 0;
    this.socket = undefined;
    if (!socket) return;
    if (socket.connected) this.disconnectedAt = serverClock.at();
    socket.off();
    socket.disconnect();
  }
}

const NO_ANSWER = Symbol('no answer');

/** A socket for events whose names are known only when they are sent. */
interface AnySocket {
  connected: boolean;
  emit(event: string, ...args: unknown[]): void;
  timeout(milliseconds: number): { emit(event: string, ...args: unknown[]): void };
}

/** A sign-in may have moved the console to another environment. */
function channelAddress(): ChannelAddress {
  const { url, urlLocal, path, local } = AppConfig.ws;
  return local ? { url: urlLocal, path: '/socket.io' } : { url, path };
}
