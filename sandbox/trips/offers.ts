import type { Row } from '../engine/entity.ts';
import { timestamp, type Store } from '../engine/store.ts';
import { PENDING } from './codes.ts';

/** The client may choose it: it was sent, its time is still to come, and the booking waits for an answer. */
export function isOffered(store: Store, { idreg }: Pick<Row, 'idreg'>): boolean {
  const offer = store.table('ofertas').get(idreg);
  const trip = store.table('servicios').get(offer?.['idServicio']);
  const isToCome = String(offer?.['fecha']).replace('T', ' ') > timestamp().slice(0, 16);
  return !!offer?.['enviada'] && isToCome && trip?.['estado'] === PENDING;
}

/** Offers end with the answer to the booking, whatever it is. */
export function endOffers(store: Store, idServicio: unknown): void {
  for (const { idreg } of [...store.table('ofertas').by('idServicio', idServicio)])
    store.table('ofertas').remove(idreg);
}
