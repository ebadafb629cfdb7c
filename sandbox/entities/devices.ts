import { entity, type EntityDeclaration, type Values } from '../engine/entity.ts';
import { hashPassword } from '../engine/password.ts';
import { signOut } from './users.ts';

export const devices = entity({
  plural: 'devices',
  singular: 'device',
  writers: 'everybody',
  cascade: ['deviceSecurity', 'deviceNotifications', 'deviceCalls', 'deviceWalkie', 'sessions'],
  columns: {
    idUser: null,
    description: '',
    info: null,
    uuid: null,
    ip: '',
    lastLogin: null,
    apiToken: '',
    apiExpiration: '',
    deviceToken: null,
    trusted: 0,
  },
  visible: (user) => (row) => row['idUser'] === user.idreg,
  // Whoever ends a session from elsewhere may have lost that device: who finds it has to prove who they are.
  saving: (values) => (values['apiToken'] === '' ? { ...values, trusted: 0 } : values),
  // Without its token a device is signed out.
  saved: (row, _before, { store }) => {
    if (row['apiToken']) return;
    for (const { idreg } of [...store.table('sessions').by('idDevice', row.idreg)])
      store.table('sessions').remove(idreg);
  },
});

/**
 * One default row for each user (no `idDevice`), added at the first sign-in, and one more for a device that
 * has its own.
 */
const settings = (
  plural: string,
  singular: string,
  columns: Values,
  hooks: Pick<EntityDeclaration, 'rows' | 'saving'> = {},
) =>
  entity({
    ...hooks,
    plural,
    singular,
    writers: 'everybody',
    columns: { idUser: null, idDevice: null, ...columns },
    visible: (user) => (row) => row['idUser'] === user.idreg,
  });

export const deviceSecurity = settings(
  'deviceSecurity',
  'deviceSecurity',
  {
    allowStoreCredentials: 0,
    allowBiometricValidation: 0,
    enableTwoFactorAuthentication: 0,
    sendEmailOnNewDevice: 0,
    sendPushOnNewDevice: 0,
    sendEmailOnChangeIp: 0,
    sendPushOnChangeIp: 0,
  },
  {
    // Everybody sets their own password here, which is the user's and no setting.
    saving: ({ password, ...values }, before, { store, user, session }) => {
      if (user && typeof password === 'string' && password) {
        store.table('users').change(user.idreg, { password: hashPassword(password) });
        signOut(store, user, session);
      }
      return values;
    },
  },
);

export const deviceNotifications = settings('deviceNotifications', 'deviceNotification', {
  recibirCorreoReservaConfirmada: 0,
  recibirCorreoReservaModificada: 0,
  recibirCorreoReservaCancelada: 0,
  allowPushNotifications: 1,
  allowPushNotificationsWhenLoggedOut: 0,
  allowSonidoPush: 0,
  sonidoPush: '',
});

export const deviceCalls = settings('deviceCalls', 'deviceCall', {
  activateCalls: 1,
  recibirLlamadasTronkales: 0,
  activateTone: 1,
  volume: 80,
  tono: '',
});

export const deviceWalkie = settings(
  'deviceWalkie',
  'deviceWalkie',
  { activateFlota: 1, activateSuper: 0 },
  {
    // Some drivers hear their fleet and the platform; whose account is there to be tried out switches it on alone.
    rows: ({ rows }) =>
      rows('proveedores')
        .filter(({ esConductor, idUser }) => esConductor && Number(idUser) > 8)
        .filter((_driver, index) => index % 3 === 0)
        .map(({ idUser }) => ({ idUser, activateSuper: 1 })),
  },
);

/** Calendars that users want bookings in, on whichever of their phones has one of that name. */
export const calendarios = entity({
  plural: 'calendarios',
  singular: 'calendario',
  writers: 'everybody',
  columns: { idUser: null, calendario: '' },
  visible: (user) => (row) => row['idUser'] === user.idreg,
});
