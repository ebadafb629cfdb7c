import { stringifyRelations } from '../../core/entity/relations.ts';
import { interactionSessionsRelations } from '../../app/interactions/relations.ts';
import { chatHistory } from '../conversations/history.ts';
import { entity, isStaff, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { ofOwnFleet, seenWith, visibleTo } from './own-fleet.ts';

/** The newest messages of a session come with it, the newest first. */
const newestOf = (store: Store, { idreg }: Row, count = 1): Row[] =>
  store.table('interactionMessages').by('idInteractionSession', idreg).slice(-count).reverse();

/** A conversation by chat, or a call. */
export const interactionSessions = entity({
  plural: 'interactionSessions',
  singular: 'interactionSession',
  live: stringifyRelations(interactionSessionsRelations),
  writers: (user, row) => isStaff(user) && !!row,
  cascade: ['interactionMessages'],
  columns: {
    externalId: '',
    providerType: 1,
    channelType: 1,
    idUser: null,
    idPersona: null,
    idEmpresa: null,
    serverKey: null,
    idCallCenter: null,
    idFlota: null,
    aiEnabled: 0,
    data: '{}',
    closed: null,
  },
  computed: { interactionMessages: (row, store) => newestOf(store, row) },
  visible: visibleTo({ fleet: ofOwnFleet }),
  // People close conversations; all else is the channels' own business.
  saving: ({ closed, data }, before) => ({
    closed: closed ?? before?.['closed'],
    data: data ?? before?.['data'],
  }),
  rows: chatHistory,
});

export const interactionMessages = entity({
  plural: 'interactionMessages',
  singular: 'interactionMessage',
  writers: () => false,
  columns: {
    idInteractionSession: null,
    externalId: null,
    deliveryStatus: null,
    sentAt: null,
    receivedAt: null,
    deliveredAt: null,
    readAt: null,
    playedAt: null,
    idProveedor: null,
    mode: 1,
    origin: 1,
    kind: 1,
    body: null,
    data: '{}',
  },
  // Whoever follows chats or calls hears of them there.
  tell: () => undefined,
  visible: seenWith('interactionSessions', 'idInteractionSession'),
});

/** How each fleet's accounts of WhatsApp and Telegram stand: one row for each that was ever started. */
export const chatAccounts = entity({
  plural: 'chatAccounts',
  singular: 'chatAccount',
  internal: true,
  columns: { idFlota: null, providerType: 1, status: 'disconnected', isLinked: 0, lastEvent: null },
  rows: ({ rows }) =>
    rows('flotas').flatMap(({ idreg: idFlota, whatsApp, telegram }) =>
      [whatsApp, telegram].flatMap((settings, index) => {
        const { enabled } = JSON.parse(String(settings ?? '{}')) as { enabled?: boolean };
        const providerType = index + 1;
        return enabled ? [{ idFlota, providerType, status: 'ready', isLinked: 1 }] : [];
      }),
    ),
});
