import { timingSafeEqual } from 'node:crypto';
import type { Row } from './engine/entity.ts';
import { timestamp, type Store } from './engine/store.ts';

/** What a PIN confirms. The authenticator's code isn't sent, only checked. */
export type PinKind = 'phone' | 'email' | 'recovery' | 'authenticator';

export const PIN_TYPES: Readonly<Record<PinKind, number>> = {
  phone: 1,
  email: 2,
  authenticator: 4,
  recovery: 100,
};

const PIN_LIFETIME_MS = 2 * 60_000;

/** Every PIN is this one, until a test puts another into the row of `userPins`. */
const SAMPLE_PIN = '123456';

/** "Sends" a PIN: there is no telephone and no mailbox here, so it waits in its row. */
export function sendPin(store: Store, idUser: number, kind: PinKind, target: string): Row {
  const pins = store.table('userPins');
  const tipo = PIN_TYPES[kind];
  const former = pins.by('idUser', idUser).find((row) => row['tipo'] === tipo);
  const expiration = timestamp(new Date(Date.now() + PIN_LIFETIME_MS));
  return pins.put({
    idreg: former?.idreg,
    idUser,
    tipo,
    target,
    pin: former?.['pin'] || SAMPLE_PIN,
    expiration,
  });
}

export function isPin(store: Store, idUser: number, kind: PinKind, typed: string): boolean {
  const sent = store
    .table('userPins')
    .by('idUser', idUser)
    .find((row) => row['tipo'] === PIN_TYPES[kind]);
  if (kind !== 'authenticator' && (!sent || String(sent['expiration']) < timestamp())) return false;
  const [given, wanted] = [Buffer.from(String(typed)), Buffer.from(String(sent?.['pin'] ?? SAMPLE_PIN))];
  return given.length === wanted.length && timingSafeEqual(given, wanted);
}

/** A used PIN is gone. Answers what it confirms: the number or address to which it was sent. */
export function spendPin(store: Store, idUser: number, kind: PinKind): string | undefined {
  const pins = store.table('userPins');
  const sent = pins.by('idUser', idUser).find((row) => row['tipo'] === PIN_TYPES[kind]);
  if (sent) pins.remove(sent.idreg);
  return sent?.['target'] as string | undefined;
}
