import type { UserService } from '@core/auth/user.service';
import { serverClock } from '@core/util/server-clock';
import { fullName } from '@core/util/text';
import { secondText } from '@core/util/timestamp';
import type { TripUser } from '../reglas/context';
import { isUserInvolved } from '../reglas/involvement';
import { totalPrestacion } from '../reglas/prices';
import type {
  Prestacion,
  PrestacionRow,
  Servicio,
  TripCliente,
  TripPerson,
  TripProveedor,
  Ubicacion,
} from '../servicio.model';

/**
 * A trip as the channel brings it, as the rows that a list of trips has of it: one for each vehicle. Those that are
 * not the user's to see come marked as deleted.
 */
export function parseServicioDetailToPrestacionesList(
  servicio: Servicio,
  user: TripUser & Pick<UserService, 'reduceEstadoConfirmado'>,
  now = serverClock.now(),
): PrestacionRow[] {
  const { prestaciones = [] } = servicio;
  const trip = { ...servicio };
  for (const name of NOT_LISTED) delete trip[name];
  return prestaciones.map((vehicle) => {
    const row = rowOf(vehicle, {
      ...trip,
      cliente: clientOf(servicio.cliente),
      creador: creatorOf(servicio.creador),
      recogidaUbicacion: placeOf(servicio.recogidaUbicacion),
      destinoUbicacion: placeOf(servicio.destinoUbicacion),
    });
    // Each vehicle answers for itself: another one of the trip may be another fleet's.
    if (!isUserInvolved(user, servicio, vehicle).isInvolved) row.deleted = secondText(now);
    return withListFields(row, user);
  });
}

const NOT_LISTED = [
  ...(['prestaciones', 'notifications', 'ofertas', 'cuponesUsers', 'route', 'flotasAsignadas'] as const),
  ...(['servicioAnterior', 'servicioSiguiente'] as const),
];

function rowOf(vehicle: Prestacion, servicio: Servicio): PrestacionRow {
  const {
    colaboraciones: _shared,
    detalleFactura: _invoice,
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
  const row: PrestacionRow = {
    ...rest,
    servicio,
    vehiculo: car,
    proveedor: driverOf(proveedor),
    pasajeros,
  };
  // A copy: the trip belongs to others, too. Read from its text a record takes a fifth of the room of one put together.
  return JSON.parse(JSON.stringify(row)) as PrestacionRow;
}

/** Of each record what a list asks for: thousands of rows stay for a whole day. */
function part<Row extends object>(
  row: Row | null | undefined,
  names: readonly (keyof Row)[],
): Row | null | undefined {
  return row && (Object.fromEntries(names.map((name) => [name, row[name]])) as Row);
}

const PERSON = ['idreg', 'nombre', 'apellidos', 'email', 'telefono', 'telefono2'] as const;
const COMPANY = [
  ...(['idreg', 'codigo', 'razonSocial', 'pagoDemorado', 'idPagoDemorado'] as const),
  'facturarAutomaticamente',
] as const;
const PLACE = ['idreg', 'descripcion', 'direccion', 'idPoblacion', 'infraestructura', 'poblacion'] as const;

const placeOf = (place: Ubicacion | null | undefined) => part(place, PLACE);

const clientOf = (cliente: TripCliente | null | undefined) =>
  cliente && {
    ...cliente,
    user: part(cliente.user, PERSON),
    empresa: part(cliente.empresa, COMPANY),
  };

const creatorOf = (creador: TripProveedor | null | undefined) =>
  creador && {
    idreg: creador.idreg,
    alias: creador.alias,
    user: part(creador.user, PERSON),
    empresa: creador.empresa && {
      idFlota: creador.empresa.idFlota,
      flota: part(creador.empresa.flota, ['nombre']),
    },
  };

const driverOf = (proveedor: TripProveedor | null | undefined) =>
  proveedor && {
    idreg: proveedor.idreg,
    alias: proveedor.alias,
    fueraServicio: proveedor.fueraServicio,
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
  if (person) person.nombre_apellidos = fullName(person);
}
