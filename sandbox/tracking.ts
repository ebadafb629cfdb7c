import { randomUUID } from 'node:crypto';
import type {
  ChannelPosition,
  RedButtonPressedPayload,
  ServerEventName,
  ServerToClientEvents,
  TrackingNotified,
} from '../core/realtime/channel-contract.ts';
import { apiError } from './engine/action.ts';
import type { Row } from './engine/entity.ts';
import { type Store, timestamp } from './engine/store.ts';
import { fleetOf, fleetOfDriver, guardiansOf } from './entities/own-fleet.ts';
import { staysAt, type Stay } from './life/zones.ts';
import { notify } from './notify.ts';
import type { Sandbox } from './sandbox.ts';
import { toPoint } from './town/geometry.ts';

const CLIENT = 6;
const ALL = 'all';

/** The drivers that somebody may see: all, those of one fleet, or none. */
function sightOf(store: Store, user: Row): number | typeof ALL | null {
  const role = Number(user['idAbstractRole']);
  return role < 5 ? ALL : role === CLIENT ? null : fleetOf(store, user);
}

/** Rooms for what everybody hears who may see the drivers, asked or not. */
export function roomsOf(store: Store, user: Row): string[] {
  const sight = sightOf(store, user);
  return sight === null ? [] : [`drivers:${sight}`];
}

const isCarrying = (estado: unknown) => Number(estado) >= 4 && Number(estado) <= 7;

/** Clients follow the taxi that is on its way to them. */
function isWaitingFor(store: Store, user: Row, idProveedor: number): boolean {
  const own = new Set(
    store
      .table('clientes')
      .by('idUser', user.idreg)
      .map((link) => link.idreg),
  );
  return store
    .table('prestaciones')
    .by('idProveedor', idProveedor)
    .some(
      ({ estado, idServicio }) =>
        isCarrying(estado) && own.has(Number(store.table('servicios').get(idServicio)?.['idCliente'])),
    );
}

/** The room to follow one driver or all, provided that this user may. */
export function followRoom(store: Store, user: Row, idProveedor: number | null): string {
  const sight = sightOf(store, user);
  if (idProveedor === null) return `tracking:${sight ?? 'none'}`;
  const driver = store.table('proveedores').get(idProveedor);
  const isSeen = sight === ALL || (sight !== null && fleetOfDriver(store, driver) === sight);
  if (!driver || !(isSeen || driver['idUser'] === user.idreg || isWaitingFor(store, user, idProveedor))) {
    throw apiError(404, 404, 'No se ha encontrado el conductor.');
  }
  return `tracking:one:${idProveedor}`;
}

/** What is known of the drivers that this user follows. */
export function snapshot(store: Store, user: Row, idProveedor: number | null): TrackingNotified[] {
  const trackings = store.table('trackings');
  const sight = sightOf(store, user);
  const rows =
    idProveedor !== null
      ? [trackings.get(idProveedor)]
      : trackings
          .all()
          .filter(
            ({ idreg }) =>
              sight === ALL || fleetOfDriver(store, store.table('proveedores').get(idreg)) === sight,
          );
  return rows.flatMap((row) => (row ? [sampleOf(store, row)] : []));
}

function sampleOf(store: Store, row: Row): TrackingNotified {
  return {
    idProveedor: row.idreg,
    location: { lat: Number(row['lat']), lng: Number(row['lng']) },
    estado: stateOf(store.table('proveedores').get(row.idreg) as Row),
    dispositivo: {
      dispositivoConectado: Boolean(row['dispositivoConectado']),
      luzEncendida: Boolean(row['luzEncendida']),
    },
    zonas: row['zonas'] as Stay[],
    occurredAt: new Date(String(row['occurredAt'])).toISOString(),
  };
}

export const stateOf = ({ fueraServicio, fueraTurno, disponible }: Row) =>
  ({ fueraServicio, fueraTurno, disponible }) as NonNullable<TrackingNotified['estado']>;

/** Tells something of a driver to whoever may see the fleet. */
export function tellOfDriver<Event extends ServerEventName>(
  { store, channel }: Sandbox,
  idProveedor: number,
  event: Event,
  ...args: Parameters<ServerToClientEvents[Event]>
): void {
  const fleet = fleetOfDriver(store, store.table('proveedores').get(idProveedor));
  channel.emitTo([`drivers:${ALL}`, `drivers:${fleet}`], event, ...args);
}

/** Who follows this driver, or the fleet, hears where and how the driver is. */
export function tellTracking({ store, channel }: Sandbox, sample: TrackingNotified): void {
  const { idProveedor } = sample;
  const fleet = fleetOfDriver(store, store.table('proveedores').get(idProveedor));
  const rooms = [`tracking:${ALL}`, `tracking:${fleet}`, `tracking:one:${idProveedor}`];
  channel.emitTo(rooms, 'trackingNotified', { occurredAt: new Date().toISOString(), ...sample });
}

/** A driver was seen somewhere: keeps it, with the zones entered and left, and tells it. */
export function seen(
  sandbox: Sandbox,
  idProveedor: number,
  location: ChannelPosition,
  more: Partial<TrackingNotified> = {},
): void {
  const { store } = sandbox;
  const trackings = store.table('trackings');
  const before = trackings.get(idProveedor)?.['zonas'] as Stay[] | undefined;
  const fleet = fleetOfDriver(store, store.table('proveedores').get(idProveedor));
  const zonas = staysAt(store.table('zonas').all(), toPoint(location), fleet, timestamp(), before);
  const occurredAt = more.occurredAt ?? new Date().toISOString();
  trackings.put({ idreg: idProveedor, idProveedor, ...location, ...more.dispositivo, occurredAt, zonas });
  tellTracking(sandbox, { idProveedor, ...more, location, zonas, occurredAt });
}

/** Seconds until somebody has seen to an alarm. */
const ALARM_S = 150;

/** A driver's own press, as the phone would tell it. */
export function pressRedButton(sandbox: Sandbox, driver: Row, location?: ChannelPosition): void {
  raiseAlarm(sandbox, {
    eventId: randomUUID(),
    occurredAt: new Date().toISOString(),
    idProveedor: driver.idreg,
    idVehiculo: Number(driver['idVehiculo']),
    location,
    background: false,
  });
}

/** Raises an alarm that stands until it has been seen to, and tells the people who run the fleet. */
export function raiseAlarm(sandbox: Sandbox, press: RedButtonPressedPayload): void {
  const { store, clock } = sandbox;
  const { idProveedor } = press;
  const alert = (active: boolean) => {
    const alarm = { ...press, active };
    if (store.table('trackings').get(idProveedor)) {
      store.table('trackings').change(idProveedor, { redButton: active ? alarm : null });
    }
    tellOfDriver(sandbox, idProveedor, 'redButtonAlertChanged', alarm);
  };
  alert(true);
  clock.after(ALARM_S, () => alert(false));
  const driver = store.table('proveedores').get(idProveedor);
  const user = store.table('users').get(driver?.['idUser']);
  notify(store, {
    type: 57,
    data: { idProveedor, nombre: `${user?.['nombre']} ${user?.['apellidos']}` },
    needToSolve: 3,
    to: guardiansOf(store, fleetOfDriver(store, driver)),
  });
}
