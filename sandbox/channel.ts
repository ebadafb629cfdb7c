/*
 * Runs the socket.io server of the sandbox and turns row changes in the store into `rowAction`
 * events. A connection passes the session check, is welcomed into its rooms, and from then on its
 * events are run as channel actions and acknowledged. In the other direction, `rowChanged`
 * collects changes until the current synchronous work is over, `tellChanges` folds them by table
 * and row, and `tell` shapes them for each listener according to what that user may see. Until
 * `attach` has been called there is no server, and sending does nothing.
 */
import type { Server as HttpServer } from 'node:http';
import { Server, type Socket } from 'socket.io';
import type {
  ChannelHandshake,
  ChannelRow,
  ClientToServerEvents,
  NotifiedUser,
  RowAction,
  ServerEventName,
  ServerToClientEvents,
  SocketAckAnswer,
} from '../core/realtime/channel-contract.ts';
import { refusalIn } from './data/refusals.ts';
import { ApiFailure, type ChannelCall } from './engine/action.ts';
import type { Row, Values } from './engine/entity.ts';
import { isGone } from './entities/users.ts';
import { type Change, type Store, type Table, timestamp } from './engine/store.ts';
import { inOtherHand } from './http/other-hand.ts';
import { Journal } from './journal.ts';
import { parseRelations } from './query/relations.ts';
import { compileShape } from './query/shape.ts';
import type { Sandbox } from './sandbox.ts';
import { roomsOf, tellOfDriver } from './tracking.ts';

interface SocketData {
  idUser: number;
  idreg: number;
}

export type ChannelSocket = Socket<
  ClientToServerEvents,
  ServerToClientEvents,
  Record<string, never>,
  SocketData
>;

export interface News extends Omit<RowAction, 'data'> {
  table: Table;
  rows: readonly Row[];
  /** How somebody reads them. */
  shapeFor: (user: Row) => (row: Row) => Values;
  /** People who have just lost sight of a row, and hear what became of it. */
  formerly?: ReadonlyMap<number, ReadonlySet<number>>;
  /** The rows as they were: others who saw one then hear that it is gone. */
  before?: ReadonlyMap<number, Row>;
}

type Told = Omit<RowAction, 'data'> & { data: ChannelRow[] };

export const roomOf = (entity: string) => `rows:${entity}`;
const userRoom = (idUser: number) => `user:${idUser}`;

/** The real-time side: who is connected, and what everybody hears when rows change. */
export class Channel {
  private io: Server<ClientToServerEvents, ServerToClientEvents, Record<string, never>, SocketData> | null =
    null;
  private up = true;
  /** Also of consoles that have still to say who they are. */
  private readonly lines = new Set<ChannelSocket['conn']>();
  private pending: Change[] = [];
  /**
   * Tokens that have connected before; `reset` leaves them, so a console coming back still counts
   * as reconnected.
   */
  private readonly seen = new Set<string>();
  /** What each console was told last of each row. */
  private readonly told = new WeakMap<ChannelSocket, Map<string, Told>>();

  /** What was told while somebody may not have been listening. */
  readonly journal = new Journal();

  private readonly store: Store;

  constructor(private readonly sandbox: Sandbox) {
    this.store = sandbox.store;
  }

  attach(server: HttpServer): void {
    this.io = new Server(server, {
      path: '/ws/socket.io',
      serveClient: false,
      perMessageDeflate: true,
      cors: { origin: true, credentials: true },
      allowRequest: (_request, answer) => answer(this.up ? null : 'The channel is down', this.up),
    });
    this.io.engine.on('connection', (line: ChannelSocket['conn']) => {
      this.lines.add(line);
      line.on('close', () => this.lines.delete(line));
      // Let in just before the channel went down.
      if (!this.up) line.close();
    });
    // Runs before `connection` fires: a failed check leaves the console without a socket, so
    // `welcome` can count on a stored user and on `idUser` being set.
    this.io.use((socket, next) => {
      const { apiToken } = socket.handshake.auth as Partial<ChannelHandshake>;
      const [session] = this.store.table('sessions').by('token', apiToken ?? '');
      const user = this.store.table('users').get(session?.['idUser']);
      if (!user || isGone(this.store, user) || session['expired']) return next(new Error('Sesión no válida'));
      socket.data.idUser = Number(session['idUser']);
      return next();
    });
    this.io.on('connection', (socket) => this.welcome(socket));
  }

  /**
   * Joins the rooms first, then listens for events, and only then greets the console, so whatever
   * it sends on `userLogged` finds a handler.
   */
  private welcome(socket: ChannelSocket): void {
    const { apiToken } = socket.handshake.auth as ChannelHandshake;
    const { store } = this;
    const user = store.table('users').get(socket.data.idUser) as Row;
    void socket.join([userRoom(user.idreg), ...roomsOf(store, user)]);
    const [driver] = store.table('proveedores').by('idUser', user.idreg);
    if (driver?.['esConductor']) {
      tellOfDriver(this.sandbox, driver.idreg, 'conductorConnected', user.idreg);
      socket.on('disconnect', () => {
        tellOfDriver(this.sandbox, driver.idreg, 'conductorDisconnected', user.idreg);
      });
    }
    socket.onAny((event: string, ...args: unknown[]) => this.hear(socket, event, args));
    socket.emit('userLogged', timestamp());
    // Looked up before the token is added, or the first connection would already count as a
    // return.
    if (this.seen.has(apiToken)) socket.emit('reconnectedSecurly', timestamp());
    this.seen.add(apiToken);
    this.sandbox.exchange.welcome(user, socket.handshake.headers.host ?? '', (gateway) =>
      socket.emit('voiceIpGatewaySnapshot', gateway),
    );
  }

  /**
   * Looks the user up again for each event, since the account can have gone after the handshake. A
   * console that passes no function as its last argument gets no answer, though the action runs
   * all the same.
   */
  private hear(socket: ChannelSocket, event: string, args: unknown[]): void {
    const ack = typeof args.at(-1) === 'function' ? (args.at(-1) as (answer: SocketAckAnswer) => void) : null;
    const action = this.sandbox.channelActions.find((one) => one.event === event);
    const user = this.store.table('users').get(socket.data.idUser);
    if (!action || !user || isGone(this.store, user))
      return ack?.({ failed: { code: 1, message: `El servidor no atiende "${event}".` } });
    // Taken only once the event is known to be served. `drop` leaves the action undone and the
    // console unanswered; `lose` carries the action out and withholds only the answer, for success
    // and failure alike.
    const { drop, lose } = this.sandbox.steering.take('CHANNEL', event) ?? {};
    if (drop) return;
    const answer = (given: SocketAckAnswer) => (lose ? undefined : ack?.(given));
    const run = action.run as (call: ChannelCall, ...args: unknown[]) => unknown;
    try {
      const success = run({ user, store: this.store, sandbox: this.sandbox, socket }, ...args);
      return answer({ success });
    } catch (error) {
      if (!(error instanceof ApiFailure)) console.error(`Channel event ${event}:`, error);
      const { message, code } = {
        message: refusalIn(user['idLang'], (error as Error).message),
        code: (error as ApiFailure).apiCode ?? 1,
      };
      return answer({ failed: { message, code } });
    }
  }

  /** Sends an event to the sockets in a room, once to those in several. */
  emitTo<Event extends ServerEventName>(
    room: string | string[],
    event: Event,
    ...args: Parameters<ServerToClientEvents[Event]>
  ): void {
    const target = this.io?.to(room) as { emit(event: string, ...args: unknown[]): void } | undefined;
    target?.emit(event, ...args);
  }

  /** Sends an event to everybody, or to one user's windows, and says how many consoles hear it. */
  emit(event: string, args: readonly unknown[], idUser?: number): number {
    const target = idUser === undefined ? this.io : this.io?.to(userRoom(idUser));
    (target as { emit(event: string, ...args: unknown[]): void } | undefined)?.emit(event, ...args);
    // Counts open sockets, not people: a user with two windows counts as 2. With no server the
    // answer is 0.
    const { sockets, adapter } = this.io?.sockets ?? {};
    return (idUser === undefined ? sockets?.size : adapter?.rooms.get(userRoom(idUser))?.size) ?? 0;
  }

  /** Everybody who has a console open. */
  get present(): number[] {
    return [...new Set([...(this.io?.sockets.sockets.values() ?? [])].map(({ data }) => data.idUser))];
  }

  /** Somebody has a console open with this account. */
  isThere(idUser: number): boolean {
    return Boolean(this.io?.sockets.adapter.rooms.get(userRoom(idUser))?.size);
  }

  notify(idUser: number, notifiedUsers: NotifiedUser[]): void {
    this.io?.to(userRoom(idUser)).emit('notifiedUsers', notifiedUsers);
  }

  /** Changes made in one go leave together, one row action for each table. */
  rowChanged(change: Change): void {
    // Done at once and not with the batch, so a signed-out console is off before the microtask
    // tells the changes made along with it.
    if (change.table.name === 'sessions' && !change.after) this.hangUp(change.before?.['token']);
    const { internal, tell } = change.table.declaration;
    if (!this.io || (internal && !tell)) return;
    // Only the first change of a batch queues the microtask: three changes in a row make one call
    // of `tellChanges` with three entries.
    if (!this.pending.length) queueMicrotask(() => this.tellChanges());
    this.pending.push(change);
  }

  /** Whoever has been signed out hears nothing more, and is refused when calling again. */
  private hangUp(token: unknown): void {
    for (const socket of this.io?.sockets.sockets.values() ?? [])
      if (socket.handshake.auth['apiToken'] === token) socket.disconnect(true);
  }

  private tellChanges(): void {
    const byTable = new Map<Table, Map<number, Change>>();
    for (const change of this.pending) {
      const id = (change.after ?? change.before)?.idreg ?? 0;
      const changes = byTable.get(change.table) ?? new Map<number, Change>();
      // Folds successive changes of a row into one: a name going from 'a' to 'b' and then to 'c'
      // leaves `before` with 'a' and `after` with 'c'.
      changes.set(id, { ...change, before: changes.get(id)?.before ?? change.before });
      byTable.set(change.table, changes);
    }
    // Emptied before the hooks below run: a change they make starts a new batch, and clearing
    // afterwards would throw it away.
    this.pending = [];
    for (const [table, changes] of byTable) {
      const { internal, tell, also } = table.declaration;
      // A table's own `tell` takes the place of `tellRows`, and gets the new rows and the old ones
      // as two lists. They need not line up, since a row without one side is missing from that
      // list.
      if (tell)
        tell(
          [...changes.values()].flatMap(({ after }) => after ?? []),
          this.sandbox,
          [...changes.values()].flatMap(({ before }) => before ?? []),
        );
      else if (!internal) this.tellRows(table, [...changes.values()]);
      if (!also) continue;
      for (const { before, after } of changes.values())
        if (before && after) also(after, before, this.sandbox);
    }
  }

  private tellRows(table: Table, changes: readonly Change[]): void {
    const { live = table.listRelations, rooms } = table.declaration;
    const relations = parseRelations(live);
    const shapeFor = (user: Row) => compileShape(this.store, table, '', relations, user);
    const byRoom = new Map<string, Pick<News, 'action' | 'entity'> & { rows: Row[] }>();
    for (const { before, after } of changes) {
      const row = after ?? before;
      if (!row) continue;
      // Being marked `deleted` counts as removal only in the change that marks it. Later changes
      // to such a row, and its return, go out as 'modified'.
      const isGone = !after || Boolean(after['deleted'] && !before?.['deleted']);
      const action = isGone ? 'deleted' : before ? 'modified' : 'created';
      for (const entity of rooms?.(row) ?? [table.name]) {
        const key = `${entity} ${action}`;
        const told = byRoom.get(key) ?? { action, entity, rows: [] };
        told.rows.push(row);
        byRoom.set(key, told);
      }
    }
    const former = new Map(changes.flatMap(({ before }) => (before ? [[before.idreg, before]] : [])));
    for (const told of byRoom.values()) this.tell({ ...told, table, shapeFor, before: former });
  }

  /** Tells changed rows to whoever listens to them: each person those in their sight, as they would read them. */
  tell({ action, entity, rows, table, shapeFor, formerly, before }: News): void {
    // Noted even when nobody is listening, and before sight is considered, so the journal covers
    // rows that some users can't see.
    this.journal.note(
      entity,
      rows.map(({ idreg }) => idreg),
    );
    for (const id of this.io?.sockets.adapter.rooms.get(roomOf(entity)) ?? []) {
      const socket = this.io?.sockets.sockets.get(id);
      const user = socket && this.store.table('users').get(socket.data.idUser);
      if (!socket || !user) continue;
      const isSeen = table.declaration.visible?.(user, this.store);
      const shape = shapeFor(user);
      const data = rows.flatMap((row): ChannelRow[] => {
        const { idreg } = row;
        // A removed row keeps its shape and has its key negated: row 12 arrives as -12.
        if (!isSeen || isSeen(row) || formerly?.get(idreg)?.has(user.idreg))
          return [{ ...shape(row), idreg: action === 'deleted' ? -idreg : idreg }];
        // The row is out of this user's sight now. If its earlier state was in sight, the user
        // gets the bare key, -12, whatever the action is called; otherwise the row is left out.
        const former = before?.get(idreg);
        return former && isSeen(former) ? [{ idreg: -idreg }] : [];
      });
      if (data.length) this.tellOne(socket, { action, entity, data });
    }
  }

  /** The other hand tells everything twice, and once more what it had told of a row before. */
  private tellOne(socket: ChannelSocket, news: Told): void {
    if (!this.sandbox.isOtherHand) return void socket.emit('rowAction', news);
    const { store, told } = this;
    const written = { ...news, data: inOtherHand(store, news.data) as ChannelRow[] };
    socket.emit('rowAction', written);
    socket.emit('rowAction', written);
    const former = told.get(socket) ?? new Map<string, Told>();
    told.set(socket, former);
    for (const row of written.data) {
      // `Math.abs` puts a removal, -12, under the same key as the row it removes, 12.
      const key = `${news.entity} ${Math.abs(row.idreg)}`;
      const before = former.get(key);
      // Resends the earlier message after the newer one, so the stale row arrives last and a
      // console has to go by `updated`. The stamps are compared as text, and an equal one isn't
      // sent again.
      if (before && String(before.data[0]['updated']) < String(row['updated']))
        socket.emit('rowAction', before);
      former.set(key, { ...written, data: [row] });
    }
  }

  /** Down, the channel drops everybody and refuses new connections. */
  setUp(up: boolean): void {
    // Set before the lines are closed, so a console that calls back at once is refused.
    this.up = up;
    if (!up) for (const line of this.lines) line.close();
  }

  /**
   * Open connections, known tokens and what each console was told all stay. A microtask already
   * queued still runs, and finds only what has changed since.
   */
  reset(): void {
    this.pending = [];
    this.journal.clear();
    this.up = true;
  }

  /**
   * Closing the socket.io server also closes the HTTP server it is attached to.
   */
  async close(): Promise<void> {
    await this.io?.close();
  }
}
