/*
 * Describes how the history of one trip is asked for, put into words and filtered. The search
 * takes the trip's number from the route or the host, and each row that arrives is then rewritten
 * in place with its data, header and alert. The filter runs locally over that alert and the names
 * that the relations bring, so it depends on the mapping having been done first.
 */
import { EntityModel } from '@core/entity/entity-model';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';
import { routeOf } from '@core/entity/schema-values';
import type { NotificationType, Notified } from '@core/realtime/channel-contract';
import { textKeyOf } from '@core/realtime/notification-words';
import { readJson } from '@core/util/json';
import type { TranslateService } from '@ngx-translate/core';
import type { TripPerson } from './servicio.model';

interface Someone {
  alias?: string | null;
  user?: TripPerson | null;
}

/** Something that happened to a trip, as its history tells it. */
export interface HistoryNotification extends EntityRow {
  idNotificationType: number;
  idServicio?: number | null;
  idPrestacion?: number | null;
  created: string;
  /**
   * May be missing on arrival; after readHistory it is at least an empty object.
   */
  data?: Record<string, unknown>;
  /** Who did it, and the driver whom it is about. */
  proveedor?: Someone | null;
  conductor?: Someone | null;
  notificationType?: NotificationType;
  notified?: Partial<Notified>[];
  /**
   * Still a key with its parameters, to be translated where it is shown, whereas the alert is
   * finished text.
   */
  header?: { key: string; interpolateParams?: Record<string, unknown> };
  /** In words, without the number of the trip that everybody is looking at. */
  alert?: string;
}

/**
 * What the list expects of its host: the translator for mapping, and the number for when the route
 * has none.
 */
interface Host {
  translate: TranslateService;
  idServicio?: number;
}

export const notificationsSchema: EntitySchema<HistoryNotification> = {
  name: { singular: 'notification', plural: 'notifications' },
  list: {
    headerTitle: 'notificaciones.notificaciones',
    loadingText: 'notificaciones.loading',
    relations: [
      'proveedor{notifications.idProveedor=proveedores.idreg}(alias)',
      ['user{proveedor.idUser=users.idreg}(nombre,apellidos)'],
      'proveedor->conductor{notifications.idConductor=proveedores.idreg}(alias)',
      ['user{conductor.idUser=users.idreg}(nombre,apellidos)'],
      'notificationType{idNotificationType}(idLocalize,interpolateParams,description)',
      ['localize(path,key)'],
      'notified(-idreg)',
    ],
    orderBy: 'created',
    menuId: 'servicio-detail',
    search: (host: object) => ['idServicio', '=', tripOf(host)],
    map: (row: HistoryNotification, { translate }: Host) => readHistory(row, translate),
    filter: {
      // What it says is put together here.
      filterBehavior: 'local',
      pipe: [
        'alert',
        'proveedor?.user.nombre',
        'proveedor?.user.apellidos',
        'proveedor?.alias',
        'conductor?.user.nombre',
        'conductor?.user.apellidos',
        'conductor?.alias',
      ],
    },
  },
};

/** The trip of the route, or of the page that shows the history inside; none has the number -1. */
function tripOf(host: object): number {
  // The route goes before the host's own number. '57' becomes 57; a missing value becomes NaN,
  // which like 0 falls to -1, so the search still has a number to compare with.
  const route = routeOf(host);
  const param = route && EntityModel.resolveParam(route.snapshot, 'idServicio', { throwError: false });
  return Number(param ?? (host as Host).idServicio) || -1;
}

/**
 * Order matters: the bare space must come last. Were it first, 'Viaje nº 57' would lose only ' 57'
 * and keep a stray 'nº'.
 */
const NUMBERED = [' nº: ', ' núm.: ', ' no.: ', ' nº ', ' núm. ', ' no. ', ' '];

function readHistory(row: HistoryNotification, translate: TranslateService): HistoryNotification {
  const data = (readJson(row.data) ?? {}) as Record<string, unknown>;
  const { localize, description } = row.notificationType ?? {};
  const told = (key: string | undefined) => textKeyOf(row.idNotificationType, key, data);
  // An empty vehiculo fills its placeholder when the data has none, since the translator would
  // leave it standing in the text; a value in the data comes later and wins.
  const text = translate.instant(`notification.${told(description)}`, { vehiculo: '', ...data }) as string;
  // The same row object is returned, not a copy. For trip 57, 'Viaje nº: 57 anulado' ends as
  // 'Viaje anulado'.
  return Object.assign(row, {
    data,
    header: { key: [localize?.path, told(localize?.key)].join('.'), interpolateParams: data },
    alert: NUMBERED.reduce((alert, before) => alert.replace(`${before}${data['idServicio']}`, ''), text),
  });
}
