/*
 * Builds a new, unsaved booking from an existing one. Both ways of doing so start from the same
 * copy, made on a deep clone: it drops what belongs to the old trip, resets keys and state, and
 * orders the vehicles afresh. A duplicate then loses its links to other trips, while the way back
 * swaps the two ends and points to the trip it returns from.
 */
import type { Direccion } from '@app/mapas/direccion.model';
import { extractDireccion, prefixDireccion, sanitizeDireccion } from '@app/mapas/shared/address-fields';
import { roundMinutes } from '@app/servicios/reglas/times';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { availablePasajeros } from '@app/servicios/reglas/prices';
import { isKept } from '@core/util/rows';
import { newPrestacion, ownRequisitos } from '@app/servicios/reglas/vehicles';
import { PRESTACION_ANULADA, SERVICIO_PENDIENTE } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { deepClone } from '@core/util/deep';
import { secondText } from '@core/util/timestamp';

export interface CopyTerms {
  /**
   * Handed in rather than read from a clock, so the caller decides which time the copy starts
   * from.
   */
  now: Date;
  idCreador: number | null;
  /** The next key for a vehicle that isn't stored. */
  idregNew(): number;
}

const OF_THE_OLD_TRIP = [
  ...['servicioAnterior', 'servicioSiguiente', 'flotasAsignadas', 'route', 'destinoEquipajeFacturado'],
  ...['puedeProgramarVuelta', 'notifications', 'ofertas', 'created', 'updated', 'deleted', 'creador'],
];
/**
 * Returns a new object but copies one level only: nested values are shared with the record. The
 * type still lists the names that were taken out.
 */
function without<T extends object>(record: T, names: readonly string[]): T {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name))) as T;
}

/** Of a vehicle who travels and what they need; driver, price and state are that trip's. */
const copyPrestacion = (
  { cargoPasajero, colaboraciones, numVehiculo, pasajeros, tipoPasajero, ...needs }: Prestacion,
  idregNew: number,
): Prestacion =>
  newPrestacion(idregNew, {
    cargoPasajero,
    colaboraciones,
    numVehiculo,
    tipoPasajero,
    ...ownRequisitos(needs),
    pasajeros: availablePasajeros({ pasajeros }).map((link) => ({ ...link, idreg: NEW, idPrestacion: NEW })),
  });

/** What was annulled isn't ordered again, unless it is all there was. */
function ridden({ prestaciones = [] }: Servicio): Prestacion[] {
  const kept = prestaciones.filter(isKept);
  const rides = kept.filter(({ estado }) => estado !== PRESTACION_ANULADA);
  // Numbers again from 1, so that leaving one out makes no gap: of vehicles 1, 2 and 3 with 2
  // annulled, the last becomes 2. If all are annulled, all are kept.
  return (rides.length ? rides : kept).map((one, at) => ({ ...one, numVehiculo: at + 1 }));
}

function copyServicio(source: Servicio, { now, idCreador, idregNew }: CopyTerms): Servicio {
  const trip = deepClone(source);
  const recogida = secondText(roundMinutes(now));
  const prestaciones = ridden(trip).map((one) => copyPrestacion(one, idregNew()));
  // The resets follow the spread because later properties win; put before it, the old key and
  // state would come back.
  return {
    ...without(trip, OF_THE_OLD_TRIP),
    idreg: NEW,
    estado: SERVICIO_PENDIENTE,
    idCreador,
    recogida,
    llegada: recogida,
    recogidaTrackingNum: '',
    destinoTrackingNum: '',
    recogidaEquipajeFacturado: false,
    precioCerradoData: null,
    idRequisitosCliente: NEW,
    requisitosCliente: { ...trip.requisitosCliente, idreg: NEW },
    numVehiculos: prestaciones.length,
    prestaciones,
  };
}

/** The same trip again, for another day. */
export const duplicarServicio = (source: Servicio, terms: CopyTerms): Servicio =>
  without(copyServicio(source, terms), ['idServicioAnterior', 'idServicioSiguiente']);

/**
 * Joined to the end's name, as in recogidaTrackingNum. Left in, the old flight could overwrite the
 * blank that the copy has set.
 */
const OF_THAT_DAY = ['TrackingNum', 'EquipajeFacturado'];
/** What a trip says of one end, without the end's name; its day and its flight belong to that trip. */
const endOf = (trip: Servicio, end: 'recogida' | 'destino'): Direccion =>
  sanitizeDireccion(
    without(
      extractDireccion(trip, end),
      OF_THAT_DAY.map((name) => end + name),
    ),
    end,
  );

/** The way back. */
export function vueltaDeServicio(source: Servicio, terms: CopyTerms): Servicio {
  // Both ends are read from the source, not from the half-swapped copy, and spread after it so
  // that they replace its own: A to B becomes B to A.
  return {
    ...copyServicio(source, terms),
    ...prefixDireccion(endOf(source, 'recogida'), 'destino'),
    ...prefixDireccion(endOf(source, 'destino'), 'recogida'),
    idServicioAnterior: Number(source.idreg),
    idRoute: null,
    cuponesUsers: [],
  };
}
