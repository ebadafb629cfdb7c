import { createHmac, timingSafeEqual } from 'node:crypto';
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

/** The letters in which an authenticator's key is written, five bits each. */
export const KEY_LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';
/** Seconds for which an authenticator shows a code. */
const CODE_SHOWN_S = 30;

/** What an authenticator shows for this key, so many seconds after 1970. */
export function codeOf(key: string, seconds: number): string {
  const bits = [...key].map((letter) => KEY_LETTERS.indexOf(letter).toString(2).padStart(5, '0')).join('');
  const secret = Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => parseInt(byte, 2)));
  const period = Buffer.alloc(8);
  period.writeBigUInt64BE(BigInt(Math.floor(seconds / CODE_SHOWN_S)));
  const digest = createHmac('sha1', secret).update(period).digest();
  const number = digest.readUInt32BE(digest[19] & 0xf) & 0x7fffffff;
  return String(number % 1_000_000).padStart(6, '0');
}

/** The codes that count now: somebody may have begun to type the one before, or have a clock that is ahead. */
function codesNow(store: Store, idUser: number): string[] {
  const key = store.table('users').get(idUser)?.['googleSecret'] as string | null | undefined;
  const now = Date.now() / 1000;
  return key ? [-CODE_SHOWN_S, 0, CODE_SHOWN_S].map((away) => codeOf(key, now + away)) : [];
}

export function isPin(store: Store, idUser: number, kind: PinKind, typed: string): boolean {
  const sent = store
    .table('userPins')
    .by('idUser', idUser)
    .find((row) => row['tipo'] === PIN_TYPES[kind]);
  const isShown = kind === 'authenticator';
  if (!isShown && (!sent || String(sent['expiration']) < timestamp())) return false;
  const wanted = [String(sent?.['pin'] ?? SAMPLE_PIN), ...(isShown ? codesNow(store, idUser) : [])];
  const given = Buffer.from(String(typed));
  return wanted.some((pin) => given.length === pin.length && timingSafeEqual(given, Buffer.from(pin)));
}

/** A used PIN is gone. Answers what it confirms: the number or address to which it was sent. */
export function spendPin(store: Store, idUser: number, kind: PinKind): string | undefined {
  const pins = store.table('userPins');
  const sent = pins.by('idUser', idUser).find((row) => row['tipo'] === PIN_TYPES[kind]);
  if (sent) pins.remove(sent.idreg);
  return sent?.['target'] as string | undefined;
}
