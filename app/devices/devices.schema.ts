/*
 * Describes devices and their groups of settings to the entity layer: names, forms, starting
 * values and how a row is made ready to show. For devices, infoOf turns the JSON text of info into
 * an object, in the detail and the list alike. The settings schemas come from one factory, which
 * puts the same four controls in front of the fields of the group.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { credentialRules } from '@core/auth/fields/credential-rules';
import type { UserService } from '@core/auth/user.service';
import { type EntityRow, type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { LocalizeService } from '@core/localization/localize.service';
import { matchValidator } from '@core/util/validators';
import {
  type DeviceCallsSettings,
  type DeviceNotificationsSettings,
  type DeviceSecuritySettings,
  type DeviceWalkieSettings,
  infoOf,
  type UserDevice,
} from './device.model';

export const devicesSchema: EntitySchema<UserDevice> = {
  name: { singular: 'device', plural: 'devices' },
  preload: true,
  detail: {
    route: '/device/:id',
    headerTitle: 'device.detailTitle',
    confirmDelete: { header: 'buttons.delete', message: 'device.deleteMessage' },
    frm: new FormGroup({
      idreg: new FormControl(NEW),
      description: new FormControl('', Validators.required),
    }),
    // A fresh object, so that the row handed in keeps its info as text. Reading it twice does no
    // harm, since infoOf gives back an object as it is.
    mapping: (row) => ({ ...row, info: infoOf(row) }),
  },
  list: {
    headerTitle: 'devices.listTitle',
    orderBy: '-lastLogin',
    // Limits the list to the devices of the signed-in user; Number turns the key into the number
    // the clause compares with.
    search: ({ service }: { service: { user: UserService } }) => ['idUser', '=', Number(service.user.idreg)],
    filter: {
      pipe: ['description', 'info?.model?', 'info?.manufacturer?', 'lastLoginShortDate', 'lastLoginLong'],
      filterBehavior: 'local',
    },
    // The two texts of the date exist only here. The filter above searches them by name, so they
    // have to be renamed together; a device without a login gets empty texts.
    map: (row, { localize }: { localize: LocalizeService }) => ({
      ...row,
      info: infoOf(row),
      lastLoginShortDate: row.lastLogin ? localize.shortDate(row.lastLogin) : '',
      lastLoginLong: row.lastLogin ? localize.longDateHour(row.lastLogin) : '',
    }),
  },
};

/** A page of settings brings its row itself, and needs no permission to drop one. */
const settings = <Row extends EntityRow>(
  singular: string,
  plural: string,
  fields: Record<string, unknown>,
  more: Record<string, FormGroup> = {},
): EntitySchema<Row> => ({
  name: { singular, plural },
  detail: {
    confirmDelete: false,
    flatRow: Object.keys(more).length > 0,
    frm: new FormGroup({
      idreg: new FormControl(NEW),
      idUser: new FormControl(),
      idDevice: new FormControl(),
      allowChangeOptions: new FormControl(1),
      ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, new FormControl(value)])),
      ...more,
    }),
  },
});

/**
 * These values fill the form until a row is there: everything off and no sound chosen.
 */
export const deviceNotificationsSchema = settings<DeviceNotificationsSettings>(
  'deviceNotification',
  'deviceNotifications',
  {
    recibirCorreoReservaConfirmada: 0,
    recibirCorreoReservaModificada: 0,
    recibirCorreoReservaCancelada: 0,
    allowPushNotifications: 0,
    allowPushNotificationsWhenLoggedOut: 0,
    allowSonidoPush: 0,
    sonidoPush: '',
  },
);

/**
 * The passwords sit in a group of their own, because matchValidator is set on the group and so
 * gets both controls at once. The security page binds to that group by the name 'passwords'.
 */
export const deviceSecuritySchema = settings<DeviceSecuritySettings>(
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
    passwords: new FormGroup(
      {
        password: new FormControl('', credentialRules.password),
        confirm: new FormControl('', credentialRules.password),
      },
      matchValidator,
    ),
  },
);

/**
 * Without a stored row calls are on and the tone is on at 80 of 100, but with no tone chosen.
 */
export const deviceCallsSchema = settings<DeviceCallsSettings>('deviceCall', 'deviceCalls', {
  activateCalls: 1,
  recibirLlamadasTronkales: 0,
  activateTone: 1,
  volume: 80,
  tono: '',
});

export const deviceWalkieSchema = settings<DeviceWalkieSettings>('deviceWalkie', 'deviceWalkie', {
  activateFlota: 1,
  activateSuper: 0,
});
