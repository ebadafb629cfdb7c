import { entity } from '../engine/entity.ts';
import { seenWith } from './own-fleet.ts';

/**
 * Signed-in devices; `proved` ones have typed the PINs that the account asks for. A test lets a session run out by
 * putting `expired: 1` into its row.
 */
export const sessions = entity({
  plural: 'sessions',
  singular: 'session',
  internal: true,
  // `booksFor`: the client of the trip that is being booked.
  columns: { token: '', idUser: null, idDevice: null, proved: 0, expired: 0, booksFor: null },
});

/** PINs that were sent and not used yet. */
export const userPins = entity({
  plural: 'userPins',
  singular: 'userPin',
  visible: seenWith('users', 'idUser'),
  writers: () => false,
  tell: () => {},
  columns: { idUser: null, tipo: 1, target: '', pin: '', expiration: '' },
  hidden: ['pin'],
});
