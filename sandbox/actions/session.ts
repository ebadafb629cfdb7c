import { randomBytes } from 'node:crypto';
import { action, apiError, openAction, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { isPassword } from '../engine/password.ts';
import { versionedRecords } from '../http/versions.ts';

interface LoginBody {
  email?: string;
  password?: string;
  idLang?: number;
}

/** The signed-in user as the console keeps it: the account's row and all that its screens ask of it. */
function apiUser({ store, query }: Call<unknown>, user: Row, token: string): Values {
  const { password: _, ...own } = user;
  return {
    ...own,
    role: store.table('roles').get(user['idRole']) ?? null,
    permissions: [],
    apiToken: token,
    pins: [],
    device: {
      idreg: 1,
      apiToken: token,
      trusted: true,
      security: {
        idDevice: null,
        allowStoreCredentials: 0,
        allowBiometricValidation: 0,
        enableTwoFactorAuthentication: 0,
      },
      notifications: { allowPushNotifications: 0 },
      calls: {},
      walkie: {},
    },
    clientes: [],
    proveedor: null,
    devicesCount: 1,
    paymentsClientesCount: 0,
    ...versionedRecords(store, query, user.idreg),
  };
}

export const login = openAction<LoginBody>('POST login', (call) => {
  const { email = '', password } = call.body ?? {};
  const user = call.store
    .table('users')
    .all()
    .find((row) => String(row['email']).toLowerCase() === email.trim().toLowerCase() && !row['deleted']);
  if (!user || !isPassword(password, user['password'])) {
    throw apiError(401, 489, 'El correo electrónico o la contraseña no son correctos.');
  }
  const token = randomBytes(24).toString('base64url');
  call.store.table('sessions').add({ token, idUser: user.idreg });
  return apiUser(call, user, token);
});

export const refreshToken = openAction<{ token?: string }>('POST refreshToken', (call) => {
  const sessions = call.store.table('sessions');
  const [session] = sessions.by('token', call.body?.token ?? call.token);
  const user = session && call.store.table('users').get(session['idUser']);
  if (!user) throw apiError(401, 498, 'La sesión no es válida.');
  const token = randomBytes(24).toString('base64url');
  sessions.change(session.idreg, { token, expired: 0 });
  return apiUser(call, user, token);
});

export const logout = openAction('GET logout', ({ session, store }) => {
  if (session) store.table('sessions').remove(session.idreg);
  return {};
});

export const blobs = action('GET blobs', ({ store, query, user }) =>
  versionedRecords(store, { blobs: '', ...query }, user?.idreg),
);
