import { UBICACION_AEROPUERTO } from '@core/constants/places';
import { IMPORTE_PRECIO_CERRADO, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { serverClock } from '@core/util/server-clock';
import { MINUTE_MS, secondText, timeOf } from '@core/util/timestamp';
import { arrivalMoved } from '../reglas/times';
import type { Prestacion, Servicio } from '../servicio.model';

/** What only exists while a trip is shown or edited. */
const NEVER_SENT = [
  ...['puedeProgramarVuelta', 'notifications', 'ofertas', 'servicioAnterior', 'servicioSiguiente'],
  ...['flotasAsignadas', 'recogidaAutocomplete', 'destinoAutocomplete', 'destinoEquipajeFacturado'],
];
const NEVER_SENT_OF_VEHICLES = ['precioCerrado', 'idregNew', 'total', 'proveedor'];

const isRecord = (value: unknown): value is object => !!value && typeof value === 'object';
const asText = (value: unknown) => (isRecord(value) ? JSON.stringify(value) : null);

function without(record: object, names: readonly string[]): void {
  for (const name of names) delete (record as Record<string, unknown>)[name];
}

/** Who wants a taxi at once is given a minute, from the sending where the form has taken longer. */
function wanted({ llegada, recogida }: Servicio, now: Date): Pick<Servicio, 'recogida' | 'llegada'> {
  const pickup = secondText(new Date(Math.max(timeOf(recogida), now.getTime()) + MINUTE_MS));
  return { recogida: pickup, llegada: llegada && arrivalMoved(llegada, recogida, pickup) };
}

/**
 * Turns a trip, in place, into what the back-end stores. `summarize` cuts a route down to what is kept of it.
 */
export function prepareServicio(
  servicio: Servicio,
  idModifier: number,
  summarize: (route: never) => unknown,
  now = serverClock.now(),
): Servicio {
  servicio.idModifier = idModifier;
  for (const end of ['recogida', 'destino'] as const) prepareEnd(servicio, end);
  if (servicio.recogidaSeleccion !== UBICACION_AEROPUERTO) servicio.recogidaEquipajeFacturado = false;
  without(servicio, NEVER_SENT);

  const vehicles = servicio.prestaciones ?? [];
  for (const vehicle of vehicles) preparePrestacion(vehicle);
  const hasClosedPrice = vehicles.some(({ tipoImporte }) => tipoImporte === IMPORTE_PRECIO_CERRADO);
  const { precioCerradoData, route } = servicio;
  const isData = precioCerradoData === null || isRecord(precioCerradoData);
  servicio.precioCerradoData = hasClosedPrice && isData ? JSON.stringify(precioCerradoData) : null;

  // Once, and not with each change.
  if (servicio.tipo === TIPO_SERVICIO_SOLICITUD && servicio.idreg === NEW)
    Object.assign(servicio, wanted(servicio, now));
  if (isRecord(route?.data)) {
    servicio.idRoute ||= 'new';
    route.data = JSON.stringify(summarize(route.data as never));
  }
  return servicio;
}

/** An address is kept only where it says something else than its place. */
function prepareEnd(servicio: Servicio, end: 'recogida' | 'destino'): void {
  const place = servicio[`${end}Ubicacion`];
  const description = place?.descripcion || place?.poblacion?.locality;
  if (servicio[`${end}Descripcion`] === description) servicio[`${end}Descripcion`] = null;
  if (servicio[`${end}Direccion`] === place?.direccion) servicio[`${end}Direccion`] = null;
  if (servicio[`${end}Seleccion`] !== UBICACION_AEROPUERTO) servicio[`${end}TrackingNum`] = null;
  if (!place) delete servicio[`${end}Ubicacion`];
}

function preparePrestacion(vehicle: Prestacion): void {
  without(vehicle, NEVER_SENT_OF_VEHICLES);
  if (!vehicle.pasajeros?.length) delete vehicle.pasajeros;
  for (const link of vehicle.pasajeros ?? []) delete link.persona;
  vehicle.externalApi = vehicle.tipoImporte === IMPORTE_PRECIO_CERRADO ? asText(vehicle.externalApi) : null;
}
