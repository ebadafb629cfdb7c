/*
 * Sends and checks PINs, sets up an authenticator key and registers new accounts. A PIN goes out
 * with its target through sendPin, and validate spends it later, copying that target to the user.
 * Validation also marks the session as proved and its device as trusted. Registration filters the
 * nested data it is sent, saves the account and sends the first phone PIN.
 */
import { randomBytes } from 'node:crypto';
import { action, apiError, openAction } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { qrPicture } from '../documents/qr.ts';
import { notFound } from '../engine/rights.ts';
import { isPin, KEY_LETTERS, PIN_TYPES, sendPin, spendPin, type PinKind } from '../pins.ts';

interface PinRequest {
  validationType: 1 | 2;
  telefono?: string;
  email?: string;
}

export const send = action<PinRequest>('POST sendPin', ({ store, user, body }) => {
  if (!user) throw apiError(401, 401, 'Es necesario iniciar la sesión.');
  const kind = body.validationType === 1 ? 'phone' : 'email';
  // A number or address in the body goes before the stored one, so a new one can be confirmed
  // before it replaces the old.
  const target = kind === 'phone' ? (body.telefono ?? user['telefono']) : (body.email ?? user['email']);
  const { tipo, expiration } = sendPin(store, user.idreg, kind, String(target));
  return { tipo, expiration };
});

interface Confirmation {
  phonePin?: string;
  emailPin?: string;
  googleAuthPin?: string;
}

/** Answers the bits that the typed PINs confirm; one wrong PIN refuses them all. */
export const validate = action<Confirmation>('POST validate', ({ store, user, session, body }) => {
  if (!user) throw apiError(401, 401, 'Es necesario iniciar la sesión.');
  // Keeps the kinds for which a PIN was really typed; empty strings fall out with the missing
  // ones.
  const typed = (
    [
      ['phone', body.phonePin],
      ['email', body.emailPin],
      ['authenticator', body.googleAuthPin],
    ] as [PinKind, string | undefined][]
  ).filter(([, pin]) => pin);
  // The length test is needed because every() is true for an empty list, which would confirm a
  // request without PINs. All PINs are checked before the loop below spends one, so a wrong one
  // leaves the others usable.
  if (!typed.length || !typed.every(([kind, pin]) => isPin(store, user.idreg, kind, pin ?? ''))) {
    throw apiError(400, 495, 'API_ERR_INVALID_PIN');
  }
  // Joins one bit per kind: bits 1 and 2, for instance, would give 3.
  const confirmed = typed.reduce((bits, [kind]) => bits | PIN_TYPES[kind], 0);
  // Earlier confirmations are kept, since the new bits are added to the old. The answer holds just
  // the bits of this request.
  const changes: Values = { validated: Number(user['validated']) | confirmed };
  for (const [kind] of typed) {
    const target = spendPin(store, user.idreg, kind);
    // A new number or address is stored with its confirmation.
    if (target && kind === 'phone') changes['telefono'] = target;
    if (target && kind === 'email') changes['email'] = target;
  }
  store.table('users').change(user.idreg, changes);
  store.table('devices').change(session?.['idDevice'], { trusted: 1 });
  store.table('sessions').change(session?.idreg, { proved: 1 });
  return confirmed;
});

export const googleAuth = action('GET googleAuth', ({ store, user, query }) => {
  if (!user) throw apiError(401, 401, 'Es necesario iniciar la sesión.');
  const stored = user['googleSecret'] as string | null;
  // The stored key is shown again unless generate is the text 'true'; a new key overwrites it.
  const secretKey = stored && query['generate'] !== 'true' ? stored : newSecret();
  store.table('users').change(user.idreg, { googleSecret: secretKey });
  // Encoding keeps characters of the e-mail, such as & or ?, from being read as part of the
  // address's query.
  const label = encodeURIComponent(`Quendra:${String(user['email'])}`);
  const address = `otpauth://totp/${label}?secret=${secretKey}&issuer=Quendra`;
  return { url: `data:image/png;base64,${qrPicture(address)}`, secretKey };
});

/**
 * Makes 16 letters. As 256 is a multiple of 32, the remainder favours no index from 0 to 31.
 */
const newSecret = () => [...randomBytes(16)].map((byte) => KEY_LETTERS[byte % 32]).join('');

/** What nobody says of themselves. */
const UNPROVED = { validated: 0, permanentSession: 0, permanentTrusted: 0, banned: null };

/** What may hang on a new account. Anything else would be made without anybody's rights: a role, another account. */
const PARTS = [
  ...['direccion', 'ubicacion', 'poblacion'],
  ...['atributosPersona', 'requisitosVehiculo', 'requisitosConductor'],
];

function checkParts(sent: Values): void {
  for (const [name, value] of Object.entries(sent)) {
    // Plain values, null and empty arrays hang nothing on the account, so they pass under any
    // name.
    if (!value || typeof value !== 'object' || (Array.isArray(value) && !value.length)) continue;
    if (!PARTS.includes(name)) throw notFound();
    // Goes down with the same list at each depth: poblacion inside direccion passes, while a
    // filled role object is refused wherever it stands. Array items are named by index, so an
    // object in an array is refused too.
    checkParts(value as Values);
  }
}

/** A client signs up, with the conditions accepted; a referral code ties the account to its fleet. */
export const register = openAction('POST register', (call) => {
  if (!call.body?.['password']) throw apiError(400, 487, 'API_ERR_PASSWORD_REQUIRED');
  checkParts(call.body);
  const own = { idRole: 17, acceptedPolicy: 1, idreg: undefined };
  // The order of the spreads matters: the fixed values come last and override whatever the body
  // says about role, validation or ban. The undefined idreg keeps the body from naming a row.
  const user = call.save('users', { ...call.body, ...UNPROVED, ...own });
  // The next thing that is asked for.
  sendPin(call.store, user.idreg, 'phone', String(user['telefono']));
  return call.answer('users', user, '', '');
});
