import type { Row } from '../engine/entity.ts';
import { timestamp } from '../engine/store.ts';
import type { Sandbox } from '../sandbox.ts';
import {
  ASSISTANT,
  CLIENT,
  deliver,
  LOCATION,
  MEDIA,
  messagesOf,
  tellProvider,
  VOICE,
  VOICE_NOTE,
  wishOf,
  write,
} from './chat.ts';
import { meaningOf } from './lines.ts';

/** Seconds after which somebody asks whether anybody is there, and how long a conversation stays after they left. */
const NEXT_WORD_AFTER_S = [100, 150, 240];
const CLOSED_AFTER_S = 900;

const openSession = ({ store }: Sandbox, id: number): Row | undefined => {
  const session = store.table('interactionSessions').get(id);
  return session && !session['closed'] && session['providerType'] !== VOICE ? session : undefined;
};

/** They write, and wait for an answer for as long as they have patience. */
export function clientWrites(sandbox: Sandbox, session: Row, body: string | null, kind = 1): void {
  write(sandbox, session, { origin: CLIENT, body, kind });
  if (session['aiEnabled']) assist(sandbox, session);
  waitForAnswer(sandbox, session);
}

/** How often they have asked in vain since somebody wrote to them. */
function timesAsked(sandbox: Sandbox, session: Row): number {
  const { waiting } = wishOf(sandbox.store, session).lines;
  const words: unknown[] = waiting.flat();
  const last = messagesOf(sandbox.store, session).slice(-NEXT_WORD_AFTER_S.length);
  return last.filter(({ origin, body }) => origin === CLIENT && words.includes(body)).length;
}

export function waitForAnswer(sandbox: Sandbox, { idreg }: Row): void {
  const { clock, store } = sandbox;
  const [newest] = messagesOf(store, { idreg }).slice(-1);
  const session = openSession(sandbox, idreg);
  if (!session || newest?.['origin'] !== CLIENT) return;
  const asked = timesAsked(sandbox, session);
  const hasGone = asked >= NEXT_WORD_AFTER_S.length;
  clock.after(hasGone ? CLOSED_AFTER_S : NEXT_WORD_AFTER_S[asked] + (idreg % 40), () => {
    const now = openSession(sandbox, idreg);
    if (!now || messagesOf(store, now).at(-1)?.idreg !== newest.idreg) return;
    if (hasGone) store.table('interactionSessions').change(idreg, { closed: timestamp().slice(0, 16) });
    else clientWrites(sandbox, now, wishOf(store, now).wait(asked));
  });
}

/** Somebody of the fleet has written: it arrives, is read, and answered. */
export function clientReads(sandbox: Sandbox, written: Row): void {
  const { clock, store } = sandbox;
  deliver(sandbox, written);
  const id = Number(written['idInteractionSession']);
  clock.after(12 + (written.idreg % 14), () => {
    const session = openSession(sandbox, id);
    // Who writes in pieces is answered once.
    const newest = session && messagesOf(store, session).findLast(({ origin }) => origin !== CLIENT);
    if (!session || newest?.idreg !== written.idreg) return;
    const wish = wishOf(store, session);
    const own = messagesOf(store, session).filter(({ origin }) => origin === CLIENT);
    const hasToldWhere = own.some(({ body }) => String(body).includes(wish.from));
    const kind = meaningOf(String(written['body'] ?? ''), hasToldWhere);
    if (!kind || kind === 'waiting' || kind === 'assistant') return;
    // Some show where they are instead of writing it, or say it.
    const how = kind === 'from' ? written.idreg % 5 : 0;
    if (how === 1) clientWrites(sandbox, session, wish.from, LOCATION);
    else if (how === 2) clientWrites(sandbox, session, null, VOICE_NOTE);
    else if (how === 3) clientWrites(sandbox, session, wish.say(kind), MEDIA);
    else clientWrites(sandbox, session, wish.say(kind, own.length));
  });
}

/** The assistant asks where and how many, and then leaves the conversation to the people. */
function assist(sandbox: Sandbox, { idreg }: Row): void {
  const { clock, store } = sandbox;
  clock.after(3, () => {
    const session = openSession(sandbox, idreg);
    if (!session?.['aiEnabled']) return;
    const { where, people, handOver } = wishOf(store, session).lines.assistant;
    const said = messagesOf(store, session).filter(({ origin }) => origin === ASSISTANT).length;
    const body = [where, people, handOver][Math.min(said, 2)];
    const written = write(sandbox, session, { origin: ASSISTANT, mode: 3, body });
    if (body !== handOver) return clientReads(sandbox, written);
    deliver(sandbox, written);
    setAssistant(sandbox, session, false);
  });
}

/** The assistant comes into a conversation or leaves it, and every console hears of it. */
export function setAssistant(
  sandbox: Sandbox,
  { idreg, providerType, idFlota }: Row,
  enabled: boolean,
): void {
  sandbox.store.table('interactionSessions').change(idreg, { aiEnabled: enabled });
  const command = { type: 'setAiEnabled', enabled, idInteractionSession: idreg };
  tellProvider(sandbox, Number(providerType), Number(idFlota), 'commandExecuted', command);
}
