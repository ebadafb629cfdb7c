/*
 * Models notifications in three linked tables: the notification itself, its delivery with the
 * attended marks, and the users whom that delivery reaches. Changes are announced from `notified`
 * alone: its `tell` looks up the addressees, groups them by user and sends through the channel,
 * while the other two tables stay silent. Seeding runs from `notifiedUsers`, which creates the
 * notification and the delivery first because its own rows need their ids.
 */
import { NOTIFICATION_TYPES } from '../data/notifications.ts';
import { entity, isOutside, isStaff, isSuper, type Row } from '../engine/entity.ts';
import { deliveries, needOf } from '../notify.ts';
import type { Sandbox } from '../sandbox.ts';
import { seesTrip } from '../trips/visible.ts';
import { seenWith } from './own-fleet.ts';

export const notificationTypes = entity({
  plural: 'notificationTypes',
  singular: 'notificationType',
  writers: isSuper,
  columns: { idLocalize: null, description: '', interpolateParams: null },
  rows: ({ rows, add }) => {
    // Texts are looked up by full name, `notification.` plus the type's key. A type whose text
    // isn't in `localize` yet gets a new row there, so `idLocalize` is set either way.
    const known = new Map(rows('localize').map((row) => [`${row['path']}.${row['key']}`, row.idreg]));
    return Object.entries(NOTIFICATION_TYPES).map(([id, key]) => ({
      idreg: Number(id),
      description: key,
      idLocalize: known.get(`notification.${key}`) ?? add('localize', { path: 'notification', key }).idreg,
    }));
  },
});

export const notifications = entity({
  plural: 'notifications',
  singular: 'notification',
  writers: isSuper,
  visible: seesTrip((row, store) => store.table('servicios').get(row['idServicio'])),
  comesWith: ['servicios'],
  brings: 'all',
  columns: {
    idNotificationType: null,
    data: null,
    idServicio: null,
    idPrestacion: null,
    idProveedor: null,
    idConductor: null,
  },
  tell: () => {},
});

/** Marks set on one device reach the user's others. */
const tellAddressees = (rows: readonly Row[], { store, channel }: Sandbox) => {
  // Grouping first means one `notify` call for a user, with that user's rows together, however
  // many deliveries changed at once.
  const byUser = new Map<number, Row[]>();
  for (const row of rows) {
    const idUser = Number(row['idUser']);
    byUser.set(idUser, [...(byUser.get(idUser) ?? []), row]);
  }
  for (const [idUser, own] of byUser) channel.notify(idUser, deliveries(store, own));
};

export const notified = entity({
  plural: 'notified',
  singular: 'notified',
  part: true,
  personal: true,
  visible: seenWith('notifications', 'idNotification'),
  columns: {
    idNotification: null,
    action: '',
    mandatory: 0,
    needToSolve: 2,
    idAttended: null,
    attended: null,
  },
  // Changed rows name no user, so the addressees come from `notifiedUsers` through `idNotified`. A
  // delivery without addressees tells nobody.
  tell: (rows, sandbox) => {
    const users = sandbox.store.table('notifiedUsers');
    tellAddressees(
      rows.flatMap((row) => users.by('idNotified', row.idreg)),
      sandbox,
    );
  },
});

export const notifiedUsers = entity({
  plural: 'notifiedUsers',
  singular: 'notifiedUser',
  writers: 'everybody',
  columns: { idUser: null, idNotified: null },
  page: 1000,
  // `notified` tells of its own rows, new ones included.
  tell: () => {},
  visible: (user) => (row) => row['idUser'] === user.idreg,
  rows: ({ random, rows, add, at }) => {
    const drivers = rows('proveedores').filter((row) => row['esConductor']);
    const companies = rows('empresas').filter((row) => row['tipo'] === 1);
    const people = new Map(
      rows('users').map((user) => [user.idreg, `${user['nombre']} ${user['apellidos']}`]),
    );
    const fleets = new Map(rows('empresas').map((row) => [row.idreg, row['idFlota']]));
    const fleetOfDriver = (row?: Row) => fleets.get(Number(row?.['idEmpresa']));
    /** Nobody hears of people and companies whose records they may not see. */
    const forFleet = (user: Row) => {
      // The fleet is found in two steps: the user's `proveedores` row names a company, and the
      // company names the fleet.
      const fleet = fleetOfDriver(rows('proveedores').find((row) => row['idUser'] === user.idreg));
      // Users from outside get only what shares their fleet; for anybody else everything passes.
      const isKnown = (idFlota: unknown) => !isOutside(user) || idFlota === fleet;
      const driver = random.pick(drivers.filter((row) => isKnown(fleetOfDriver(row))));
      // Whoever isn't staff gets an empty list, so type 44, which names a company, is never among
      // their choices.
      const near = isStaff(user) ? companies.filter((row) => isKnown(row['idFlota'])) : [];
      const company = near.length ? random.pick(near) : undefined;
      return random.pick([
        { type: 47, data: { idProveedor: driver.idreg, nombre: people.get(Number(driver['idUser'])) } },
        { type: 48, data: { idProveedor: driver.idreg, nombre: people.get(Number(driver['idUser'])) } },
        ...(company
          ? [{ type: 44, data: { idEmpresa: company.idreg, empresa: company['razonSocial'] } }]
          : []),
      ]);
    };
    return (
      rows('users')
        .slice(0, 8)
        // A hotel sees nobody of all these.
        .filter((user) => user['idAbstractRole'] !== 8)
        .flatMap((user) =>
          Array.from({ length: 14 }, (_, index) => {
            // Role 6 always gets type 50 with the same data; the others get a random pick of types
            // 47, 48 and, where a company was found, 44.
            const { type, data } =
              user['idAbstractRole'] === 6 ? { type: 50, data: { idreg: 1 } } : forFleet(user);
            // The first argument runs -1, -3, -5 and so on down to -27, so a higher index means an
            // older notification.
            const created = at(-index * 2 - 1, random.int(420, 1200));
            const notification = add('notifications', {
              idNotificationType: type,
              data: JSON.stringify(data),
              created,
            });
            // Indexes 0 to 2, the newest three, stay unattended; the other eleven count as
            // attended at the moment they were created. `idAttended` follows suit: null for the
            // first three, the user's own id for the rest.
            const attended = index > 2 ? created : null;
            const delivery = add('notified', {
              idNotification: notification.idreg,
              action: 'notify',
              needToSolve: needOf(type),
              attended,
              idAttended: attended && user.idreg,
            });
            return { idUser: user.idreg, idNotified: delivery.idreg };
          }),
        )
    );
  },
});
