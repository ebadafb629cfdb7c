/*
 * Describes to the entity layer how sessions and their messages are read, searched and listed.
 * Rows pass through the map functions on their way in, where their data is parsed. Messages nested
 * in a session go through the same reader as those of the message list, so both have one shape.
 */
import type { EntitySchema } from '@core/entity/entity-schema';
import { type InteractionMessage, type InteractionSession, parseInteractionData } from './interaction.model';
import {
  interactionMessagesFields,
  interactionMessagesRelations,
  interactionSessionsFields,
  interactionSessionsRelations,
} from './relations';

/**
 * The random factor stays below 1, so the floor gives at most 798 and the added 1 makes the range
 * 1 to 799, never 0.
 */
const MOST_APART = 799;

/** The clocks of a list tick apart: each session's begins so many milliseconds later. */
const apart = (created?: string) =>
  created && `${created.split('.')[0]}.${Math.floor(MOST_APART * Math.random()) + 1}`;

/**
 * Returns a copy, so the row that was received keeps its unparsed data.
 */
const readMessage = (message: InteractionMessage): InteractionMessage => ({
  ...message,
  data: parseInteractionData(message.data),
});

const sessions = { fields: interactionSessionsFields, relations: interactionSessionsRelations };

export const interactionSessionsEntitySchema: EntitySchema<InteractionSession> = {
  name: { singular: 'interactionSession', plural: 'interactionSessions' },
  preload: true,
  subscribeToRowAction: true,
  detail: { ...sessions, headerTitle: 'interactionMessages.listTitle', confirmDelete: false },
  list: {
    ...sessions,
    addNewText: 'interactionSessions.listTitle',
    paginate: false,
    orderBy: 'created, idFlota',
    filter: {
      pipe: [
        'flota?.nombre',
        'user?.nombre',
        'user?.apellidos',
        'user?.telefono',
        'persona?.nombre',
        'persona?.apellidos',
        'persona?.telefono',
        'empresa?.razonSocial',
        'data?.callerNumber?',
      ],
      filterBehavior: 'local',
    },
    // The new values follow the spread, or the raw ones would win. A session read without messages
    // gets no such key, rather than an empty list. A second read draws another fraction for
    // created.
    map: (session) => ({
      ...session,
      data: parseInteractionData(session.data),
      created: apart(session.created),
      ...(session.interactionMessages && {
        interactionMessages: session.interactionMessages.map(readMessage),
      }),
    }),
  },
};

/** The page that shows a conversation. */
interface Conversation {
  idInteractionSession?: number | null;
}

export const interactionMessagesEntitySchema: EntitySchema<InteractionMessage> = {
  name: { singular: 'interactionMessage', plural: 'interactionMessages' },
  list: {
    fields: interactionMessagesFields,
    relations: interactionMessagesRelations,
    // The default replaces only undefined, so a page without a session still yields a complete
    // condition, with null as its value.
    search: ({ idInteractionSession = null }: Conversation) => [
      'idInteractionSession',
      '=',
      idInteractionSession,
    ],
    paginate: true,
    itemsPerPage: 20,
    orderBy: '-idreg',
    filter: { pipe: 'body', filterBehavior: 'local' },
    map: readMessage,
  },
};
