import type { UserService } from '@core/auth/user.service';
import { serverClock } from '@core/util/server-clock';
import type { TripUser } from '../reglas/context';
import { isUserInvolved } from '../reglas/involvement';
import { totalPrestacion } from '../reglas/prices';
import { secondText } from '../reglas/times';
import type {
  Prestacion,
  PrestacionRow,
  Servicio,
  TripCliente,
  TripPerson,
  TripProveedor,
} from '../servicio.model';

/**
 * A trip as the channel brings it, as the rows that a list of trips has of it: one for each vehicle. Those that are
 * not the user's to see come marked as deleted.
 */
export function tripRows(
  servicio: Servicio,
  user: TripUser & Pick<UserService, 'reduceEstadoConfirmado'>,
  now = serverClock.now(),
): PrestacionRow[] {
  const {
    prestaciones = [],
    notifications: _told,
    ofertas: _offers,
    cuponesUsers: _coupons,
    ...trip
  } = servicio;
  const {
    route: _route,
    flotasAsignadas: _fleets,
    servicioAnterior: _out,
    servicioSiguiente: _back,
    ...rest
  } = trip;
  return prestaciones.map((vehicle) => {
    const row = rowOf(vehicle, { ...rest, cliente: clientOf(trip.cliente) });
    // Each vehicle answers for itself: another one of the trip may be another fleet's.
    if (!isUserInvolved(user, trip, vehicle).isInvolved) row.deleted = secondText(now);
    return withListFields(row, user);
  });
}

function rowOf(vehicle: Prestacion, servicio: Servicio): PrestacionRow {
  const {
    colaboraciones: _shared,
    detallesFactura: _invoices,
    vehiculo,
    proveedor,
    pasajeros = [],
    ...rest
  } = vehicle;
  const car = vehiculo && {
    idreg: vehiculo.idreg,
    descripcion: vehiculo.descripcion,
    matricula: vehiculo.matricula,
    licencia: vehiculo.licencia,
  };
  return {
    ...rest,
    servicio,
    vehiculo: car,
    proveedor: driverOf(proveedor),
    pasajeros: pasajeros.map((link) => ({ ...link, persona: link.persona && { ...link.persona } })),
  };
}

/** Copies of whoever gets a full name: the trip itself belongs to others, too. */
const clientOf = (cliente: TripCliente | null | undefined) =>
  cliente && { ...cliente, user: cliente.user && { ...cliente.user } };

const driverOf = (proveedor: TripProveedor | null | undefined) =>
  proveedor && {
    idreg: proveedor.idreg,
    alias: proveedor.alias,
    idUser: proveedor.idUser,
    idEmpresa: proveedor.idEmpresa,
    empresa: proveedor.empresa && { idFlota: proveedor.empresa.idFlota },
    user: proveedor.user && { ...proveedor.user },
  };

/** The fleet whose attributes a row is described with. */
export const resolveIdFlota = (row: PrestacionRow, user: Pick<UserService, 'idFlota'>): number | undefined =>
  Number(row.proveedor?.empresa?.idFlota ?? row.servicio.creador?.empresa?.idFlota ?? user.idFlota) ||
  undefined;

/** Fields by which the list groups, filters and searches. */
export function withListFields(
  row: PrestacionRow,
  user?: Pick<UserService, 'reduceEstadoConfirmado'>,
): PrestacionRow {
  const { servicio } = row;
  row.total = totalPrestacion(row);
  row.diaRecogida = servicio.recogida?.slice(0, 10);
  servicio.estadoUser = user?.reduceEstadoConfirmado(servicio.estado) ?? servicio.estado;
  nameInFull(servicio.cliente?.user);
  nameInFull(row.proveedor?.user);
  for (const { persona } of row.pasajeros ?? []) nameInFull(persona);
  return row;
}

function nameInFull(person: TripPerson | null | undefined) {
  if (person) person.nombre_apellidos = `${person.nombre} ${person.apellidos}`;
}
