import { UBICACION_MI_DIRECCION } from '@core/constants/places';
import { PASAJERO_ANONIMO, PASAJERO_CLIENTE, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { isDifferent } from '@core/util/deep';
import { MINUTE_MS, secondText } from '@core/util/timestamp';
import { newPrestacion, ownRequisitos } from '../reglas/vehicles';
import type { AtributosValues, Prestacion, Servicio, TripCliente, Ubicacion } from '../servicio.model';

/** An address of the client, or one that was picked. */
export interface SolicitudDireccion {
  idreg?: number | null;
  /** Of an address that was picked; its own key says the same. */
  idDireccion?: number | null;
  idUbicacion?: number | 'new' | null;
  ubicacion?: Ubicacion | null;
  direccion?: string | null;
  descripcion?: string | null;
  observaciones?: string | null;
}

export interface SolicitudOptions {
  requisitosCliente?: AtributosValues;
  requisitosPersona?: AtributosValues;
  requisitosVehiculo?: AtributosValues;
  requisitosConductor?: AtributosValues;
  destino?: SolicitudDireccion;
  destinoSeleccion?: number | null;
  recogidaObservaciones?: string | null;
  forcePasajeroAnonimo?: boolean;
  forceCargoPasajero?: boolean;
}

interface Requester {
  /** The staff's own record; none when a client asks. */
  idCreador?: number | null;
  /** Where the signed-in user is picked up. */
  recogida: SolicitudDireccion;
}

const addressFields = (end: 'recogida' | 'destino', address?: SolicitudDireccion) => ({
  [`${end}IdUbicacion`]: address?.idUbicacion ?? null,
  [`${end}IdDireccion`]: address?.idDireccion ?? address?.idreg ?? null,
  [`${end}Ubicacion`]: address?.ubicacion ?? null,
  [`${end}Direccion`]: address?.direccion || address?.ubicacion?.direccion || null,
  [`${end}Descripcion`]: address?.descripcion || address?.ubicacion?.descripcion || null,
  [`${end}TrackingNum`]: null,
});

/** What tells two requests apart: for whom, with what, and where to. Each has an hour of its own. */
const askedFor = (trip: Servicio) => {
  const { idCliente, recogidaObservaciones, requisitosCliente, prestaciones: [vehicle] = [] } = trip;
  const { requisitosPersona, requisitosVehiculo, requisitosConductor } = vehicle ?? {};
  return {
    idCliente,
    recogidaObservaciones,
    destino: [trip.destinoIdDireccion, trip.destinoIdUbicacion],
    requisitosCliente,
    requisitosPersona,
    requisitosVehiculo,
    requisitosConductor,
  };
};

/** Both may mean one taxi. */
export const isSameRequest = (one: Servicio, other: Servicio): boolean =>
  !isDifferent(askedFor(one), askedFor(other));

/** The trip of somebody who wants a taxi at once, from where he is known to be. */
export function createSolicitud(
  cliente: TripCliente,
  { idCreador = null, recogida }: Requester,
  options: SolicitudOptions,
  now: Date,
): Servicio {
  const remarks = [recogida.observaciones, options.recogidaObservaciones].filter(Boolean).join(' ');
  return {
    idreg: NEW,
    idCliente: cliente.idreg ?? null,
    cliente,
    idCreador,
    tipo: TIPO_SERVICIO_SOLICITUD,
    estado: 0,
    sistema: null,
    recogida: secondText(new Date(now.getTime() + MINUTE_MS)),
    llegada: null,
    idRoute: null,
    ...addressFields('recogida', recogida),
    recogidaSeleccion: UBICACION_MI_DIRECCION,
    recogidaEquipajeFacturado: false,
    recogidaObservaciones: remarks || null,
    ...addressFields('destino', options.destino),
    destinoSeleccion: options.destinoSeleccion ?? null,
    destinoObservaciones: null,
    numGrupo: null,
    numVehiculos: 1,
    trazabilidad: null,
    esPrecioCerrado: false,
    precioCerradoData: null,
    idServicioAnterior: null,
    idServicioSiguiente: null,
    idRequisitosCliente: NEW,
    requisitosCliente: { ...options.requisitosCliente, idreg: NEW },
    prestaciones: [vehicleFor(options)],
  };
}

const vehicleFor = (options: SolicitudOptions): Prestacion =>
  newPrestacion(1, {
    tipoPasajero: options.forcePasajeroAnonimo ? PASAJERO_ANONIMO : PASAJERO_CLIENTE,
    cargoPasajero: !!options.forceCargoPasajero,
    ...ownRequisitos(options),
  });
