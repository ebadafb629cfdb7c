import { stringifyRelations } from '../../core/entity/relations.ts';
import { interactionMessagesFields, interactionMessagesRelations } from '../../app/interactions/relations.ts';
import type {
  ChannelInteractionMessage,
  ChatProviderEventName,
} from '../../core/realtime/channel-contract.ts';
import { isOutside, type Row, type Values } from '../engine/entity.ts';
import { type Store, timestamp } from '../engine/store.ts';
import { fleetOf, ownsFleet } from '../entities/own-fleet.ts';
import { parseRelations } from '../query/relations.ts';
import { compileShape } from '../query/shape.ts';
import type { Sandbox } from '../sandbox.ts';
import { Wish } from './wish.ts';

export const [WHATSAPP, TELEGRAM, VOICE] = [1, 2, 3];
export const [CLIENT, ASSISTANT, OPERATOR, SYSTEM, MENU] = [1, 2, 3, 4, 5];
export const [TEXT, MEDIA, LOCATION, VOICE_NOTE] = [1, 2, 3, 4];
const [SENT, DELIVERED, READ] = [1, 2, 3];

/** Who follows conversations: the platform's people those of all fleets, others their own. */
export const chatRoom = (store: Store, user: Row) =>
  `chats:${isOutside(user) ? fleetOf(store, user) : 'all'}`;
const chatRooms = (idFlota: unknown) => ['chats:all', `chats:${String(idFlota)}`];

/** A message as lists and the channel have it, with its session and who wrote it. */
export function messageOf(store: Store, row: Row): ChannelInteractionMessage {
  const relations = parseRelations(stringifyRelations(interactionMessagesRelations));
  const table = store.table('interactionMessages');
  return compileShape(store, table, interactionMessagesFields, relations)(row);
}

function tellMessage({ store, channel }: Sandbox, row: Row): void {
  const message = messageOf(store, row);
  const { idFlota } = store.table('interactionSessions').get(row['idInteractionSession'])!;
  channel.emitTo(chatRooms(idFlota), 'chatMessageReceived', message);
}

export function tellProvider(
  { channel, store }: Sandbox,
  providerType: number,
  idFlota: number,
  event: ChatProviderEventName,
  data: unknown,
): void {
  // Nobody has to ask for them: whoever looks after the fleet hears what its accounts report.
  for (const idUser of channel.present) {
    const user = store.table('users').get(idUser);
    if (user && ownsFleet(user, idFlota, store))
      channel.emit('chatProviderEvent', [providerType, idFlota, event, data], idUser);
  }
}

/** Where the provider has the conversation, as every message of it says. */
const addressOf = ({ providerType, externalId }: Row) =>
  JSON.stringify({
    schemaVersion: 1,
    providerType,
    providerData: providerType === WHATSAPP ? { remoteJid: externalId } : { chatId: externalId },
  });

/** Stores a message of a conversation; whoever follows it hears of it. */
export function write(sandbox: Sandbox, session: Row, values: Values): Row {
  const now = timestamp();
  const row = sandbox.store.table('interactionMessages').add({
    idInteractionSession: session.idreg,
    origin: CLIENT,
    kind: TEXT,
    mode: 1,
    data: addressOf(session),
    externalId: `${session.idreg}-${sandbox.store.table('interactionMessages').version}`,
    ...(values['origin'] === OPERATOR || values['origin'] === ASSISTANT
      ? { deliveryStatus: SENT, sentAt: now }
      : { receivedAt: now }),
    ...values,
  });
  tellMessage(sandbox, row);
  return row;
}

/** What was written reaches the other side after a moment, and is read a little later. */
export function deliver(sandbox: Sandbox, { idreg }: Row): void {
  const { clock, store } = sandbox;
  const mark = (seconds: number, deliveryStatus: number, column: string) =>
    clock.after(seconds, () => {
      const messages = store.table('interactionMessages');
      if (messages.get(idreg))
        tellMessage(sandbox, messages.change(idreg, { deliveryStatus, [column]: timestamp() }));
    });
  mark(1, DELIVERED, 'deliveredAt');
  mark(4 + (idreg % 9), READ, 'readAt');
}

export const messagesOf = (store: Store, { idreg }: Row) =>
  store.table('interactionMessages').by('idInteractionSession', idreg);

const personOf = (store: Store, session: Row) =>
  store.table('users').get(session['idUser']) ?? store.table('personas').get(session['idPersona']);
export function wishOf(store: Store, session: Row): Wish {
  const person = personOf(store, session);
  return new Wish(session, person ? `${person['nombre']} ${person['apellidos']}` : 'Martí');
}
