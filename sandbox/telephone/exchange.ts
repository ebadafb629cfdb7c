import { createHash, randomBytes } from 'node:crypto';
import type { Server } from 'node:http';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Row } from '../engine/entity.ts';
import type { Sandbox } from '../sandbox.ts';
import { Call, type Caller, type Telephone } from './call.ts';
import {
  answersFor,
  type Desk,
  type Desks,
  extensionName,
  extensionOf,
  GATEWAY,
  gatewayFor,
  ownerOf,
  queuesFor,
  SERVERS,
  telephonePassword,
} from './directory.ts';
import { quoted, SipMessage, uriOf, userOf } from './sip.ts';

const PATH = '/ws';
const REALM = 'quendra.test';
/** Marks the way back of what is passed on between two consoles. */
const PASSED = 'z9hG4bKq';
/** Milliseconds until who has lost the line is given up. */
const GIVEN_UP_AFTER_MS = 60_000;
/** Seconds until somebody who isn't there picks up. */
const PICK_UP_AFTER_S = 3;

const md5 = (text: string) => createHash('md5').update(text).digest('hex');
const serverOf = (extension: string) => SERVERS.find(({ digit }) => digit === extension[0]);

/** One console's open line. */
class Line implements Telephone {
  extension = '';
  contact = '';
  readonly nonce = randomBytes(8).toString('hex');

  constructor(
    readonly socket: WebSocket,
    readonly host: string,
  ) {}

  send(message: SipMessage): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(message.toString());
  }
}

/** What somebody has done at the telephone today. */
type Day = Omit<Desk, 'isThere' | 'isSpeaking'>;
const newDay = (): Day => ({
  isPaused: false,
  taken: 0,
  missed: 0,
  lastCallAt: null,
  lastPauseAt: null,
  since: null,
});

/** Told of every call when it rings, is answered and has ended. */
export type CallListener = (call: Call, user: Row) => void;

/**
 * The telephone exchanges of the house, on the port that serves everything else: consoles register and speak with one
 * another, and people who aren't there ring and are called.
 */
export class Exchange implements Desks {
  private readonly lines = new Set<Line>();
  private readonly calls = new Map<string, Call>();
  /** Extensions of two consoles that speak with each other, by their call. */
  private readonly pairs = new Map<string, readonly [string, string]>();
  private readonly days = new Map<number, Day>();
  /** How those are doing who have no console open here. */
  private readonly colleagues = new Map<number, Desk>();
  /** Servers that take no lines. */
  private readonly down = new Set<string>();
  private readonly listeners = new Set<CallListener>();
  /** Each extension has one line: a second console is refused as long as the first is there. */
  oneLine = false;
  private telling?: NodeJS.Immediate;

  constructor(private readonly sandbox: Sandbox) {}

  attach(server: Server): void {
    const sockets = new WebSocketServer({ noServer: true, handleProtocols: () => 'sip' });
    server.on('upgrade', (request, socket, head) => {
      if (request.url?.split('?')[0] !== PATH) return;
      if (this.down.size === SERVERS.length) return void socket.destroy();
      sockets.handleUpgrade(request, socket, head, (line) => this.open(line, request.headers.host ?? ''));
    });
  }

  /** Tells a console that has just come what exchanges there are. */
  welcome(user: Row, host: string, tell: (snapshot: ReturnType<typeof gatewayFor>) => void): void {
    tell(gatewayFor(this.sandbox.store, user, this, host));
  }

  follow(listener: CallListener): void {
    this.listeners.add(listener);
  }

  // Who is there

  of(serverId: string, user: Row): Desk {
    const digit = SERVERS.find((server) => server.serverId === serverId)?.digit;
    const isThere = !!this.lineOf(extensionOf(user.idreg, digit));
    const colleague = this.colleagues.get(user.idreg);
    if (colleague && !isThere && !this.days.has(user.idreg)) return colleague;
    return { ...(this.days.get(user.idreg) ?? newDay()), isThere, isSpeaking: this.isSpeaking(user.idreg) };
  }

  seat(idUser: number, desk: Desk): void {
    this.colleagues.set(idUser, desk);
    this.changed();
  }

  /** The second server stands by: whoever rings comes through the first. */
  waiting(serverId: string, queue: string) {
    if (serverId !== SERVERS[0].serverId) return { waiting: 0, completed: 0, abandoned: 0 };
    const days = [...this.days.values(), ...this.colleagues.values()];
    const sum = (field: 'taken' | 'missed') => days.reduce((total, day) => total + day[field], 0);
    const waiting = (Math.floor(this.sandbox.clock.seconds / 40) + Number(queue)) % 3;
    return { waiting, completed: sum('taken'), abandoned: sum('missed') };
  }

  statusOf(serverId: string) {
    return this.down.has(serverId) ? ('disconnected' as const) : ('ready' as const);
  }

  /** Users with a telephone on which nobody speaks. */
  get idle(): number[] {
    const ids = [...this.lines].flatMap(({ extension }) => ownerOf(extension)?.ownerId ?? []);
    return [...new Set(ids)].filter((id) => !this.isSpeaking(id) && !this.days.get(id)?.isPaused);
  }

  isSpeaking(idUser: number): boolean {
    const speaking = [...this.calls.values()].filter(({ state }) => state !== 'ended');
    return [...speaking.map(({ telephone }) => telephone.extension), ...[...this.pairs.values()].flat()].some(
      (extension) => ownerOf(extension)?.ownerId === idUser,
    );
  }

  pause(idUser: number, isPaused: boolean): void {
    const day = this.dayOf(idUser);
    Object.assign(day, { isPaused, ...(isPaused && { lastPauseAt: Date.now() }) });
    this.changed();
  }

  // What people and tests do

  /** Somebody rings at an extension, if there is a telephone. */
  ring(extension: string, caller: Caller): Call | undefined {
    const line = this.lineOf(extension);
    if (!line) return undefined;
    const call = this.begin(line, caller);
    void call.ring().catch((error: unknown) => call.end(String(error)));
    return call;
  }

  call(id: string): Call | undefined {
    return this.calls.get(id);
  }

  /** Down, a server drops its lines and takes no new ones; without a name all of them. */
  setUp(up: boolean, serverId?: string): void {
    for (const server of SERVERS) {
      if (serverId && serverId !== server.serverId) continue;
      if (up) this.down.delete(server.serverId);
      else this.down.add(server.serverId);
    }
    for (const line of this.lines) {
      const server = serverOf(line.extension);
      if (!up && (!server || this.down.has(server.serverId))) line.socket.terminate();
    }
  }

  reset(): void {
    for (const call of this.calls.values()) call.hangUp();
    this.calls.clear();
    this.pairs.clear();
    this.days.clear();
    this.down.clear();
    this.oneLine = false;
  }

  // Lines

  private open(socket: WebSocket, host: string): void {
    const line = new Line(socket, host.replace(/:\d+$/, ''));
    this.lines.add(line);
    socket.on('message', (data: Buffer) => {
      const message = SipMessage.parse(data.toString());
      if (message) this.hear(line, message);
    });
    socket.on('close', () => {
      this.lines.delete(line);
      // Who has lost the line has time to come back: both sides go on hearing each other.
      for (const call of this.calls.values()) {
        if (call.telephone === line) setTimeout(() => call.leave(line), GIVEN_UP_AFTER_MS).unref();
      }
      this.changed();
    });
    socket.on('error', () => socket.terminate());
  }

  /** Its last words have still to be passed on. */
  private release(callId: string): void {
    setTimeout(() => this.pairs.delete(callId), 1_000).unref();
  }

  private lineOf(extension = ''): Line | undefined {
    if (!extension) return undefined;
    return [...this.lines].findLast((line) => line.extension === extension);
  }

  private hear(line: Line, message: SipMessage): void {
    if (message.status) return this.hearAnswer(message);
    if (message.method === 'REGISTER') return this.register(line, message);
    const call = [...this.calls.values()].find(({ callId }) => callId === message.callId);
    if (call) {
      call.telephone = line;
      void call.hear(message).catch((error: unknown) => call.end(String(error)));
      return;
    }
    const partner = this.partnerOf(line, message);
    if (partner) return this.pass(line, partner, message);
    if (message.method === 'INVITE') return this.invited(line, message);
    if (message.method !== 'ACK') line.send(message.reply(200, 'OK'));
  }

  /** The other console of a call, or the one that it is for. */
  private partnerOf(line: Line, { method, callId, target }: SipMessage): Line | undefined {
    const pair = this.pairs.get(callId);
    if (method === 'BYE') this.release(callId);
    if (pair) return this.lineOf(pair.find((extension) => extension !== line.extension) ?? '');
    if (method !== 'INVITE' || !line.extension) return undefined;
    const owner = ownerOf(target);
    const { store } = this.sandbox;
    const called =
      owner?.kind === 'flota'
        ? answersFor(store, owner.ownerId).map(({ idreg }) => extensionOf(idreg))
        : [target];
    const idle = new Set(this.idle);
    const free = called.find((extension) => this.lineOf(extension) && idle.has(ownerOf(extension)!.ownerId));
    if (free) this.pairs.set(callId, [line.extension, free]);
    return free ? this.lineOf(free) : undefined;
  }

  private hearAnswer(answer: SipMessage): void {
    const call = [...this.calls.values()].find(({ callId }) => callId === answer.callId);
    if (call) return void call.hear(answer).catch((error: unknown) => call.end(String(error)));
    // On its way back to the console that has asked.
    const [, extension] = new RegExp(`${PASSED}(\\d+)x`).exec(answer.get('Via')) ?? [];
    const asker = this.lineOf(extension);
    if (answer.status >= 300 && answer.method === 'INVITE') this.release(answer.callId);
    const [, ...vias] = answer.headers.filter(([name]) => /^via$/i.test(name));
    const rest = answer.headers.filter(([name]) => !/^via$/i.test(name));
    asker?.send(new SipMessage(answer.start, [...vias, ...rest], answer.body));
  }

  private register(line: Line, request: SipMessage): void {
    const extension = userOf(request.get('To'));
    const server = serverOf(extension);
    const user = this.sandbox.store.table('users').get(ownerOf(extension)?.ownerId);
    if (!server || !user) return line.send(request.reply(404, 'Not Found'));
    // Both share one port: one that is down drops whoever comes to it.
    if (this.down.has(server.serverId)) return line.socket.terminate();
    const given = Object.fromEntries(
      [...request.get('Authorization').matchAll(/(\w+)="?([^",]+)"?/g)].map(([, name, value]) => [
        name,
        value,
      ]),
    );
    const secret = md5(`${extension}:${REALM}:${telephonePassword(user)}`);
    const expected = md5(`${secret}:${line.nonce}:${md5(`REGISTER:${given['uri']}`)}`);
    if (given['response'] !== expected) {
      const challenge = `Digest realm="${REALM}", nonce="${line.nonce}", algorithm=MD5`;
      return line.send(
        given['response'] && given['nonce'] === line.nonce
          ? request.reply(403, 'Forbidden')
          : request.reply(401, 'Unauthorized', { 'WWW-Authenticate': challenge }),
      );
    }
    const other = this.lineOf(extension);
    if (this.oneLine && other && other !== line) return line.send(request.reply(403, 'Forbidden'));
    const contact = request.get('Contact');
    const expires = /expires=(\d+)/.exec(contact)?.[1] ?? request.get('Expires');
    const isLeaving = expires === '0';
    Object.assign(line, { extension: isLeaving ? '' : extension, contact: isLeaving ? '' : uriOf(contact) });
    for (const call of this.calls.values()) if (call.telephone.extension === extension) call.telephone = line;
    this.dayOf(user.idreg).since ??= Date.now();
    line.send(request.reply(200, 'OK', { Contact: contact, Expires: expires }));
    this.changed();
  }

  /** A console calls another one: everything between them goes through here, but for their voices. */
  private pass(from: Line, to: Line, message: SipMessage): void {
    const branch = /branch=([^;,\s]+)/.exec(message.get('Via'))?.[1] ?? '';
    const via = `SIP/2.0/WS ${from.host};branch=${PASSED}${from.extension}x${branch}`;
    const isNew = message.method === 'INVITE' && !/;tag=/.test(message.get('To'));
    const start = isNew ? `INVITE ${to.contact} SIP/2.0` : message.start.replace(/ \S+ /, ` ${to.contact} `);
    const caller = this.sandbox.store.table('users').get(ownerOf(from.extension)?.ownerId);
    const linkedId = `${Math.floor(Date.now() / 1000)}.${from.extension}`;
    const passed = message.with(
      isNew && caller
        ? {
            From: `${quoted(extensionName(caller))} <${uriOf(message.get('From'))}>${/;tag=.*$/.exec(message.get('From'))?.[0] ?? ''}`,
            'X-Asterisk-Linkedid': linkedId,
            'X-Asterisk-Uniqueid': `${linkedId}-1`,
          }
        : {},
      start,
    );
    to.send(new SipMessage(passed.start, [['Via', via], ...passed.headers], passed.body));
  }

  /** A console calls somebody who has none open: after a moment they pick up their telephone. */
  private invited(line: Line, invitation: SipMessage): void {
    const owner = ownerOf(invitation.target);
    const plural = { user: 'users', flota: 'flotas', referidos: 'referidos' } as const;
    if (!owner || !this.sandbox.store.table(plural[owner.kind]).get(owner.ownerId)) {
      return line.send(invitation.reply(404, 'Not Found'));
    }
    const call = this.begin(line, { from: invitation.target }, invitation.callId);
    void call.called(invitation);
    this.sandbox.clock.after(PICK_UP_AFTER_S, () => {
      void call.answer().catch((error: unknown) => call.end(String(error)));
    });
  }

  private begin(line: Line, caller: Caller, callId?: string): Call {
    const call = new Call(line, caller, (changed) => this.onCall(changed), callId);
    this.calls.set(call.id, call);
    this.onCall(call);
    return call;
  }

  private onCall(call: Call): void {
    const user = this.sandbox.store.table('users').get(ownerOf(call.telephone.extension)?.ownerId);
    if (user) {
      const day = this.dayOf(user.idreg);
      if (call.state === 'answered' && !call.isCounted) {
        call.isCounted = true;
        day.taken++;
        day.lastCallAt = Date.now();
      } else if (call.state === 'ended' && !call.isCounted) day.missed++;
      for (const listener of this.listeners) listener(call, user);
    }
    this.changed();
  }

  private dayOf(idUser: number): Day {
    const day = this.days.get(idUser) ?? newDay();
    this.days.set(idUser, day);
    return day;
  }

  /** Everybody who sees the queues hears how they are now. */
  private changed(): void {
    this.telling ??= setImmediate(() => {
      this.telling = undefined;
      const { store, channel } = this.sandbox;
      for (const idUser of channel.present) {
        const user = store.table('users').get(idUser);
        for (const server of user ? SERVERS : []) {
          const queues = queuesFor(store, user!, this, server);
          if (!queues.length) continue;
          const { serverId } = server;
          const event = {
            gatewayKey: GATEWAY,
            serverId,
            observedAt: Date.now(),
            requestId: 'changed',
            queues,
          };
          channel.emit('voiceIpQueueSnapshot', [event], idUser);
        }
      }
    });
  }
}
