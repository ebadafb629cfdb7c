import { contract } from './contract.ts';

/** People who call and write. */

export const conversations = contract(`
  GET     interactionSessions?rel&fields&orderBy
  POST    search/interactionSessions?rel&fields&orderBy clauses
  GET     interactionSession?id&rel&fields
  POST    search/interactionMessages?rel&fields&orderBy&[limit]&[offset] clauses
  PUT     interactionSessions?id&rel { closed, data }
  # The channels of a fleet, each a column of its own.
  GET     flota?id&fields
  PUT     flota?id&fields { idreg, whatsApp }
  PUT     flota?id&fields { idreg, telegram }
`);
