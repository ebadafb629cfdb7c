/*
 * Fills the store with past conversations, open and closed, and offers sessionOf for making a
 * single new one. For each session chatHistory draws a writer, lets a Wish phrase the client's
 * lines, adds the messages with times counted back from now, and then yields the session itself.
 * Messages point to their session by its position, so the yielded rows must get the ids 1, 2, 3
 * and so on in that order.
 */
import type { Row, Seed, Values } from '../engine/entity.ts';
import { timestamp } from '../engine/store.ts';
import { Wish } from './wish.ts';

/**
 * These numbers must stay equal to those in chat.ts, because the live conversation reads the
 * stored rows with them.
 */
const [WHATSAPP, TELEGRAM] = [1, 2];
const [CLIENT, OPERATOR] = [1, 3];
const [SENT, READ] = [1, 3];

/** Conversations that are going on when the day begins, the last words minutes ago; and those of the days before. */
const [LEAST_OPEN, LEAST_CLOSED] = [9, 16];
/** One of them goes on for longer than a screen. */
const LONG = 90;

/** Who writes: clients of the fleet, passengers whom a fleet knows, and people whom nobody knows yet. */
function writerOf({ random, rows }: Pick<Seed, 'random' | 'rows'>, idFlota: number): Values {
  // One draw decides: below 0.45 a client, below 0.8 a passenger, otherwise a stranger. A fleet
  // without passengers gets a stranger instead.
  const kind = random.next();
  const alive = (row: Row) => !row['deleted'] && !row['banned'];
  if (kind < 0.45) {
    // Clients are tied to a fleet through two links: the fleet's referral ids first, then the
    // users who carry one of them.
    const codes = new Set(
      rows('referidosFlotas').flatMap((link) => (link['idFlota'] === idFlota ? [link['idReferido']] : [])),
    );
    const own = new Set(
      rows('clientes').flatMap((link) => (codes.has(link['idReferido']) ? [link['idUser']] : [])),
    );
    const clients = rows('users').filter(
      (row) => row['idRole'] === 17 && row.idreg > 8 && own.has(row.idreg) && alive(row),
    );
    const { idreg, telefono } = random.pick(clients);
    return { idUser: idreg, telefono };
  }
  const passengers = rows('personas').filter((row) => row['idFlota'] === idFlota && alive(row));
  if (kind < 0.8 && passengers.length) {
    const { idreg, telefono } = random.pick(passengers);
    return { idPersona: idreg, telefono };
  }
  // Padding keeps the number at nine digits: a draw of 42 gives 600000042.
  return { telefono: `6${String(random.int(0, 99_999_999)).padStart(8, '0')}` };
}

/** A new conversation; at WhatsApp it is known by its telephone, at Telegram by a number of its own. */
export function sessionOf(
  seed: Pick<Seed, 'random' | 'rows'>,
  providerType: number,
  idFlota: number,
): Values {
  // The telephone only serves to build the address; the session keeps just idUser or idPersona, or
  // neither for a stranger.
  const { telefono, ...who } = writerOf(seed, idFlota);
  const externalId =
    providerType === WHATSAPP ? `34${String(telefono)}@s.whatsapp.net` : String(seed.random.int(1e8, 9e8));
  return { externalId, providerType, channelType: providerType, idFlota, ...who };
}

export function* chatHistory(seed: Seed): Iterable<Values> {
  const { random, add, count } = seed;
  // The cap at 3000 limits this to 60 open and 200 closed; a count of 60 would give 1 and 4, so
  // the minimums 9 and 16 apply.
  const open = Math.max(LEAST_OPEN, Math.round(Math.min(count, 3000) / 50));
  const closed = Math.max(LEAST_CLOSED, Math.round(Math.min(count, 3000) / 15));
  const operator = seed.rows('proveedores').find((row) => row['idUser'] === 3)?.idreg;
  const ago = (minutes: number) => timestamp(new Date(Date.now() - minutes * 60_000));
  for (let index = 1; index <= open + closed; index++) {
    const isOpen = index <= open;
    const providerType = index % 4 === 3 ? TELEGRAM : WHATSAPP;
    const session = sessionOf(seed, providerType, index % 3 === 2 ? 2 : 1);
    const wish = new Wish(session, 'Martí');
    const minutes = (isOpen ? 0 : 1440 * random.int(1, 6)) + random.int(1, 20);
    const talk: [origin: number, words: string][] = [[CLIENT, wish.say(index % 2 ? 'whole' : 'vague')]];
    // Every third open conversation keeps only its first words, so it still waits for an operator.
    if (index % 3 || !isOpen) {
      talk.push([OPERATOR, wish.lines.assistant.people], [CLIENT, wish.say('people')]);
    }
    if (!isOpen) talk.push([OPERATOR, '6 min 🚕'], [CLIENT, wish.say('good')]);
    // A hotel that has been writing for months.
    const before = index === 1 ? LONG : 0;
    // Inserting at the growing turn puts these older lines, in order, before the opening words.
    for (let turn = 0; turn < before; turn++) {
      const words = wish.say(turn % 3 === 2 ? 'good' : turn % 2 ? 'to' : 'from', turn);
      talk.splice(turn, 0, [turn % 3 === 1 ? OPERATOR : CLIENT, turn % 3 === 1 ? 'Ok, 5 min 🚕' : words]);
    }
    for (const [turn, [origin, body]] of talk.entries()) {
      // Older turns lie 300 minutes apart, the current ones a single minute.
      const created = ago(minutes + (talk.length - 1 - turn) * (turn < before ? 300 : 1));
      const isOwn = origin === OPERATOR;
      add('interactionMessages', {
        idInteractionSession: index,
        externalId: `${index}-${turn}`,
        origin,
        body,
        created,
        data: JSON.stringify({
          schemaVersion: 1,
          providerType,
          providerData: { [providerType === WHATSAPP ? 'remoteJid' : 'chatId']: session['externalId'] },
        }),
        ...(isOwn
          ? { idProveedor: operator, deliveryStatus: turn === talk.length - 1 ? SENT : READ, sentAt: created }
          : { receivedAt: created }),
      });
    }
    const created = ago(minutes + talk.length - 1 + before * 300);
    yield { ...session, created, closed: isOpen ? null : ago(minutes - 1).slice(0, 16) };
  }
}
