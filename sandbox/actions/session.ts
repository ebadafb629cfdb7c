/*
 * Signs users in and out, renews their tokens, sends PINs for recovery and answers with versioned
 * blobs. A login finds the user, checks the PIN or password and opens a session: a new token is
 * written to the device and to a row of sessions that ties it to user and device. A renewal adds
 * another such row for the same device. Logout therefore goes by device and ends the renewed
 * sessions along with the first.
 */
import { randomBytes } from 'node:crypto';
import { action, apiError, openAction, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { isPassword } from '../engine/password.ts';
import { timestamp } from '../engine/store.ts';
import { versionedRecords } from '../http/versions.ts';
import { isPin, sendPin } from '../pins.ts';
import { apiUser } from '../api-user.ts';
import { isBanned, isGone } from '../entities/users.ts';

interface Credentials {
  /** The language chosen on the login screen. */
  idLang?: number;
  email?: string;
  password?: string;
  pin?: string;
  allowStoreCredentials?: boolean | 0 | 1;
  device?: { uuid?: string; model?: string; operatingSystem?: string };
}

/**
 * The address typed is trimmed and compared without regard to case. Accounts that isGone reports
 * are passed over, so a login with one fails like a login with an unknown address.
 */
const findUser = ({ store }: Call<unknown>, email = '') =>
  store
    .table('users')
    .all()
    .find((row) => String(row['email']).toLowerCase() === email.trim().toLowerCase() && !isGone(store, row));

const SESSION_MS = 24 * 3_600_000;

/** What a browser calls itself; most of them name others, too. */
const BROWSERS: readonly (readonly [name: string, sign: RegExp])[] = [
  ['Edge', /Edg\//],
  ['Firefox', /Firefox\//],
  ['Chrome', /Chrome\//],
  ['Safari', /Safari\//],
];
/**
 * The first match wins, so the order of the list matters: Edge also names Chrome and Safari, and
 * Chrome also names Safari. With Safari at the top, all three would be called Safari.
 */
const browserOf = (agent: string) => BROWSERS.find(([, sign]) => sign.test(agent))?.[0] ?? 'Navegador';

/** The installation that signs in: known by its identifier, new otherwise. */
function openDevice(
  { store, caller }: Call<unknown>,
  user: Row,
  info: Credentials['device'] = {},
  token: string,
): Row {
  const devices = store.table('devices');
  const own = devices.by('idUser', user.idreg);
  // The search stays within the user's own devices, so two people on one telephone have a row
  // each. A missing uuid is compared as null, the way it is stored below, and finds the earlier
  // row without one.
  const known = own.find((row) => row['uuid'] === (info.uuid ?? null));
  const name = [info.model ?? browserOf(caller.agent), info.operatingSystem].filter(Boolean).join(', ');
  // Numbers devices of the same name: if two descriptions already begin with 'Chrome, Windows',
  // the next is 'Chrome, Windows (3)'. A known device keeps its description.
  const alike = own.filter((row) => String(row['description']).startsWith(name)).length;
  return devices.put({
    idreg: known?.idreg,
    description: known?.['description'] ?? (alike ? `${name} (${alike + 1})` : name),
    ip: caller.address,
    idUser: user.idreg,
    uuid: info.uuid ?? null,
    info: JSON.stringify(info),
    apiToken: token,
    apiExpiration: timestamp(new Date(Date.now() + SESSION_MS)),
    lastLogin: timestamp(),
  });
}

function openSession(call: Call<unknown>, user: Row, device: Credentials['device']): Values {
  const token = randomBytes(24).toString('base64url');
  const { idreg: idDevice } = openDevice(call, user, device, token);
  call.store.table('users').change(user.idreg, { lastLogin: timestamp() });
  const answer = apiUser(call, user.idreg, idDevice, token);
  const { trusted, security } = answer['device'] as Values;
  // Becomes 1 if the device is trusted, the user validated and two-factor authentication off,
  // otherwise 0. These facts come from the answer of apiUser, which is why the session is stored
  // after it.
  const proved = Number(
    trusted && Number(user['validated']) && !(security as Values)['enableTwoFactorAuthentication'],
  );
  call.store.table('sessions').add({ token, idUser: user.idreg, idDevice, proved });
  return answer;
}

export const login = openAction<Credentials>('POST login', (call) => {
  const { idLang, email, password, pin, device } = call.body ?? {};
  const user = findUser(call, email);
  // A PIN that is sent decides alone; the password isn't tried after a wrong one.
  const isKnown =
    user && (pin ? isPin(call.store, user.idreg, 'recovery', pin) : isPassword(password, user['password']));
  if (!isKnown) throw apiError(401, 489, 'API_ERR_INVALID_CREDENTIALS');
  // The ban is mentioned after the credentials have proved right; whoever gets them wrong reads
  // the general refusal.
  if (isBanned(user))
    throw apiError(401, 489, `Esta cuenta está bloqueada hasta el ${String(user['banned'])}.`);
  if (idLang) call.store.table('users').change(user.idreg, { idLang });
  return openSession(call, user, device);
});

export const refreshToken = openAction<{ token?: string }>('POST refreshToken', (call) => {
  const sessions = call.store.table('sessions');
  const [session] = sessions.by('token', call.body?.token ?? call.token);
  const user = session && call.store.table('users').get(session['idUser']);
  if (!user || isGone(call.store, user)) throw apiError(401, 498, 'API_ERR_INVALID_TOKEN');
  // The former token stays good for the requests that are still under way with it.
  const token = randomBytes(24).toString('base64url');
  // The new session inherits proved as it stands: renewing a token neither grants nor withdraws
  // it.
  const { idUser, idDevice, proved } = session;
  sessions.add({ token, idUser, idDevice, proved });
  call.store.table('devices').change(idDevice, { apiToken: token });
  return apiUser(call, user.idreg, Number(idDevice), token);
});

export const logout = openAction('GET logout', ({ session, store }) => {
  if (!session) return {};
  const { idDevice } = session;
  for (const { idreg } of store.table('sessions').by('idDevice', idDevice))
    store.table('sessions').remove(idreg);
  // It may have been deleted meanwhile.
  if (store.table('devices').get(idDevice))
    store.table('devices').change(idDevice, { apiToken: '', apiExpiration: '' });
  return {};
});

export const passwordRecoveryPIN = openAction<Credentials>('POST passwordRecoveryPIN', (call) => {
  const user = findUser(call, call.body?.email);
  // Whether an address has an account is nobody's business.
  if (user) sendPin(call.store, user.idreg, 'recovery', String(user['email']));
  return {};
});

export const blobs = action('GET blobs', ({ store, query, user }) =>
  versionedRecords(store, { blobs: '', ...query }, user?.idreg),
);
