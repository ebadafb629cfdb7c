/** What the numbers in a trip's columns mean. */

/** `tipo` of a trip. */
export const [BOOKING, REQUEST, STAND, STREET] = [1, 2, 3, 4];

/** `estado` of a vehicle; a trip has the same up to DONE. */
export const [PENDING, CONFIRMED, ASSIGNED, ACCEPTED, ON_THE_WAY, ARRIVING] = [0, 1, 2, 3, 4, 5];
export const [WAITING, RUNNING, DONE, ANNULLED] = [6, 7, 8, 9];
export const [CANCELLED_BY_CLIENT, CANCELLED_BY_STAFF] = [9, 10];

/** `tipoImporte`: how a vehicle is priced. */
export const [METER, CLOSED, TARIFF, QUOTE] = [1, 2, 3, 4];

/** `idPayment`: how it was paid. */
export const [CASH, TERMINAL, GATEWAY] = [1, 7, 9];
