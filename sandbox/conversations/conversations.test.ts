/*
 * Drives taxi conversations end to end: sockets sign in and send commands, and the simulated
 * clients, the assistant and the account linking go on only as the clock is stepped. The tests
 * share one store and one clock, so conversations and elapsed time of one test are still there in
 * the next. Each checks what the sockets heard or what the store holds afterwards. The last one
 * needs neither and calls meaningOf directly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Socket } from 'socket.io-client';
import type { ChannelInteractionMessage, SocketAckAnswer } from '../../core/realtime/channel-contract.ts';
import type { Row } from '../engine/entity.ts';
import { sandboxWith } from '../testing.ts';
import { meaningOf } from './lines.ts';

const { sandbox, store, connect, allHeard } = await sandboxWith([], { rows: 60, drivers: 20 });
const { clock } = sandbox;

async function signIn(name: string): Promise<Socket> {
  const socket = await connect(name);
  socket.emit('subscribeChatMessages');
  return socket;
}

type Values = Record<string, unknown>;
const ask = <T = Values>(socket: Socket, event: string, ...args: unknown[]) =>
  socket.emitWithAck(event, ...args) as Promise<SocketAckAnswer<T>>;
/**
 * Returns the list that the listener goes on filling, so it has to be called before the step whose
 * events are wanted.
 */
const heard = (socket: Socket, event: string) => {
  const all: unknown[][] = [];
  socket.on(event, (...args: unknown[]) => all.push(args));
  return all;
};
const talk = (id: number) =>
  store
    .table('interactionMessages')
    .by('idInteractionSession', id)
    .map(({ origin, body }) => [origin, body]);
/**
 * Wish is seeded with externalId, so conversations opened with these defaults share language,
 * addresses and number of people.
 */
const open = (values: object = {}): Row =>
  store.table('interactionSessions').add({ externalId: '34600000000@s.whatsapp.net', idFlota: 1, ...values });
const send = (socket: Socket, id: number, body: string) =>
  ask<ChannelInteractionMessage>(socket, 'sendChatMessage', { idInteractionSession: id, kind: 1, body });

test('whoever is written to reads it and answers', async () => {
  const socket = await signIn('operador');
  const messages = heard(socket, 'chatMessageReceived');
  const { idreg } = open();
  clock.step(1);
  const { success } = await send(socket, idreg, 'Bon dia, a quina adreça us recollim?');
  assert.equal(success?.['deliveryStatus'], 1);
  // Forty seconds cover it all: delivered after 1, read after at most 4 + 8 = 12, answered after
  // at most 12 + 13 = 25. The client's first impatient word comes 100 seconds after that answer at
  // the earliest.
  clock.step(40);
  await allHeard();
  const own = messages.map(([message]) => message as ChannelInteractionMessage);
  const states = own.filter((one) => one.idreg === success?.idreg).map((one) => one['deliveryStatus']);
  assert.deepEqual(states, [1, 2, 3]);
  assert.equal(talk(idreg)[1]?.[0], 1);
  store.table('interactionSessions').change(idreg, { closed: '2030-01-01 10:00' });
  assert.ok((await send(socket, idreg, 'Hola?')).failed);
});

test('nobody waits for ever', async () => {
  // The longest wait without an answer is 100 + 150 + 240 seconds, up to 39 more each time, and
  // then 900 until it closes: 1507 in all.
  clock.step(1800);
  const sessions = store.table('interactionSessions').all();
  const left = sessions.filter((row) => row['closed'] && String(row['closed']) >= String(row['created']));
  assert.ok(left.length > 0);
  assert.ok(sessions.length > 25, 'others begin to write');
});

test('the assistant asks, and leaves the rest to people', async () => {
  const socket = await signIn('flota');
  const events = heard(socket, 'chatProviderEvent');
  const { idreg } = open();
  clock.step(1);
  const command = { type: 'setAiEnabled', enabled: true, idInteractionSession: idreg };
  assert.ok((await ask(socket, 'sendChatProviderCommand', 1, 1, command)).success);
  assert.ok((await ask(socket, 'sendChatProviderCommand', 1, 2, command)).failed, 'of another fleet');
  await send(socket, idreg, 'Hola');
  clock.step(300);
  await allHeard();
  const assistant = talk(idreg).filter(([origin]) => origin === 2);
  assert.equal(assistant.length, 3);
  // The arguments are provider, fleet, event and data; handing over switches the assistant off,
  // which is the last thing told.
  const [, , , executed] = events.at(-1) ?? [];
  assert.deepEqual(executed, { ...command, enabled: false });
});

test('an account is linked by a code that somebody scans', async () => {
  const socket = await signIn('super');
  const events = heard(socket, 'chatProviderEvent');
  assert.equal(
    (await ask(socket, 'sendChatProviderCommand', 1, 3, { type: 'start' })).success?.['status'],
    'pairing',
  );
  clock.step(12);
  await allHeard();
  const codes = events.flatMap(([, , event, data]) =>
    event === 'requireAction' ? [(data as { qr: { base64: string } }).qr.base64] : [],
  );
  assert.equal(new Set(codes).size, 2);
  // A PNG begins with one byte that is not text, followed by these three letters.
  assert.ok(Buffer.from(codes[0], 'base64').subarray(1, 4).equals(Buffer.from('PNG')));
  clock.step(20);
  const asked = await ask(socket, 'sendChatProviderCommand', 1, 3, { type: 'getProviderSnapshot' });
  assert.equal(asked.success?.['status'], 'ready');
  const credentials = { apiId: '7', apiHash: 'short' };
  const refused = await ask(socket, 'sendChatProviderCommand', 2, 3, {
    type: 'startWithCredentials',
    credentials,
  });
  assert.equal(refused.failed?.code, 4);
});

test('words are understood in three languages', () => {
  const meanings = ['Quants sou?', '¿En qué dirección está?', 'What is your name?', '6 min', 'De res!'];
  assert.deepEqual(
    meanings.map((words) => meaningOf(words, true)),
    ['people', 'from', 'name', 'good', undefined],
  );
  // No pattern fits a greeting, so the address, not yet told, is the answer.
  assert.equal(meaningOf('Hola', false), 'from');
});
