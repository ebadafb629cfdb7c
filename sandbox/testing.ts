import { after, beforeEach } from 'node:test';
import { io, type Socket } from 'socket.io-client';
import type { SampleOptions } from './sandbox.ts';
import { startSandbox } from './server.ts';

/** Answers are read loosely in tests: the assertions tell what they hold. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type Loose = any;

/** A running sandbox for the tests of a file. Each of them begins with the sample data, and with these people signed in. */
export async function sandboxWith(people: readonly string[], options: SampleOptions = {}) {
  const { sandbox, url, close } = await startSandbox({ port: 0, ...options });
  const users = new Map<string, Loose>();
  const sockets: Socket[] = [];

  async function send(who: string, method: string, path: string, body?: unknown): Promise<Loose> {
    const response = await fetch(`${url}/api/${path}`, {
      method,
      headers: { 'content-type': 'application/json', authorization: users.get(who)?.apiToken ?? '' },
      body: JSON.stringify(body),
    });
    return response.json();
  }

  async function signIn(who: string, email = `${who}@quendra.test`): Promise<Loose> {
    const user = await send('', 'POST', 'login', { email, password: 'Clave123' });
    users.set(who, user);
    return user;
  }

  /** Somebody's console, once the channel knows who it is. */
  async function connect(who: string): Promise<Socket> {
    const auth = users.get(who) ?? (await signIn(who));
    const socket = io(url, { path: '/ws/socket.io', auth, transports: ['websocket'] });
    sockets.push(socket);
    await new Promise((resolve) => socket.once('userLogged', resolve));
    return socket;
  }

  /** Every console has heard what was told: an answer comes after all that was said before it. */
  async function allHeard(): Promise<void> {
    const connected = sockets.filter((socket) => socket.connected);
    await Promise.all(connected.map((socket) => socket.emitWithAck('subscribeRowAction', 'nothing')));
  }

  after(() => {
    for (const socket of sockets) socket.close();
    return close();
  });
  beforeEach(async () => {
    sandbox.reset();
    users.clear();
    for (const who of people) await signIn(who);
  });
  return { sandbox, store: sandbox.store, url, send, signIn, connect, allHeard };
}
