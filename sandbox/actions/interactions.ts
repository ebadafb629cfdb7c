/*
 * Serves the conversations between operators and clients. Subscribing joins the caller's socket to
 * a room for chat or for calls, and leaving takes it out again. Sending a message looks up its
 * conversation, checks fleet and state, and only then writes. Commands to a provider pass the same
 * fleet check.
 */
import { checkReady, command } from '../conversations/accounts.ts';
import { callRoom } from '../conversations/calls.ts';
import { chatRoom, messageOf, OPERATOR, TEXT, VOICE, write } from '../conversations/chat.ts';
import { clientReads } from '../conversations/people.ts';
import { action, apiError, channelAction } from '../engine/action.ts';
import { isStaff, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { permissionsOf } from '../entities/roles.ts';
import { ownsFleet } from '../entities/own-fleet.ts';
import { answerEntity } from '../http/api.ts';

const DENIED = 9;

/** Whoever asks for conversations without saying which gets those that are going on. */
export const conversations = action('GET interactionSessions', (call) =>
  call.query['id']
    ? answerEntity(call)
    : answerEntity({ ...call, path: 'search/interactionSessions', body: { AND: [['closed', 'is', null]] } }),
);

export const subscribeChatMessages = channelAction('subscribeChatMessages', ({ socket, store, user }) => {
  // Anybody who is not staff gets no error, but does not join the room either.
  if (isStaff(user)) void socket.join(chatRoom(store, user));
});
export const unsubscribeChatMessages = channelAction(
  'unsubscribeChatMessages',
  ({ socket, store, user }) => void socket.leave(chatRoom(store, user)),
);

const checkFleet = (user: Row, idFlota: unknown, store: Store) => {
  if (!ownsFleet(user, idFlota, store)) throw apiError(400, DENIED, 'No tiene permisos en esta flota.');
};

export const sendChatMessage = channelAction('sendChatMessage', ({ sandbox, store, user }, sent) => {
  const session = store.table('interactionSessions').get(sent.idInteractionSession);
  if (!session) throw apiError(404, 404, 'La conversación no existe.');
  // The fleet comes from the stored conversation, not from what was sent, so a caller cannot name
  // another one.
  checkFleet(user, session['idFlota'], store);
  if (session['closed']) throw apiError(400, 400, 'La conversación está cerrada.');
  const body = String(sent['body'] ?? '');
  // Trimming serves the test only; the text is written with its spaces.
  if (!body.trim() || sent['kind'] !== TEXT) throw apiError(400, 400, 'No hay nada que enviar.');
  // What is written beside a call is a note that nobody else reads.
  const isNote = session['providerType'] === VOICE;
  // A note needs no account that is ready, and is not passed to clientReads below.
  if (!isNote) checkReady(sandbox, session);
  // A user without a row in proveedores still writes; idProveedor is then undefined.
  const [proveedor] = store.table('proveedores').by('idUser', user.idreg);
  const written = write(sandbox, session, { origin: OPERATOR, idProveedor: proveedor?.idreg, body });
  if (!isNote) clientReads(sandbox, written);
  return messageOf(store, written);
});

export const sendChatProviderCommand = channelAction(
  'sendChatProviderCommand',
  ({ sandbox, store, user }, providerType, idFlota, asked) => {
    // Must come before the command, which is handed the fleet but not the user.
    checkFleet(user, idFlota, store);
    return command(sandbox, Number(providerType), Number(idFlota), asked);
  },
);

export const subscribeVoiceIpMessages = channelAction(
  'subscribeVoiceIpMessages',
  ({ socket, store, user }) => {
    // Joining asks for the permission; leaving does not, so who has lost it can still get out.
    if (permissionsOf(store, user).includes('features.callCenter')) void socket.join(callRoom(store, user));
  },
);
export const unsubscribeVoiceIpMessages = channelAction(
  'unsubscribeVoiceIpMessages',
  ({ socket, store, user }) => void socket.leave(callRoom(store, user)),
);
