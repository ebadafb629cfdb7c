import type { Direccion, ParadaCercana } from '@app/mapas/direccion.model';
import { parseDireccion } from '@app/mapas/shared/address-fields';
import { distance } from '@app/mapas/shared/lat-lng';
import { availablePasajeros } from '@app/servicios/reglas/prices';
import type { Servicio } from '@app/servicios/servicio.model';
import { UBICACION_AEROPUERTO } from '@core/constants/places';
import { PASAJERO_PERSONA } from '@core/constants/trips';
import { patterns } from '@core/util/patterns';

/** Where a trip begins, and where it ends. */
export type End = 'recogida' | 'destino';
export const ENDS: readonly End[] = ['recogida', 'destino'];
export const otherEnd = (end: End): End => (end === 'recogida' ? 'destino' : 'recogida');

type Ends = Partial<Pick<Servicio, 'recogidaIdUbicacion' | 'destinoIdUbicacion'>>;

/** The end that a click on the map is about, when nobody has said so. */
export const nextEnd = ({ recogidaIdUbicacion }: Ends): End => (recogidaIdUbicacion ? 'destino' : 'recogida');
/** The end that is still missing. */
export const missingEnd = (trip: Ends): End | undefined =>
  trip.recogidaIdUbicacion && trip.destinoIdUbicacion ? undefined : nextEnd(trip);

/** An address as it is tried: what it doesn't say itself, its place does. */
export function candidate(given: Direccion): Direccion {
  const direccion = parseDireccion(given);
  const { ubicacion } = direccion;
  direccion.descripcion ||= ubicacion?.descripcion;
  direccion.direccion ||= ubicacion?.direccion;
  return direccion;
}

/** An accepted address, with every field that a trip keeps of it. */
export function accepted(direccion: Direccion, seleccion: number): Direccion {
  const { ubicacion, idUbicacion } = direccion;
  const name = ubicacion?.infraestructura ? ubicacion.descripcion : ubicacion?.poblacion?.locality;
  return {
    ...direccion,
    seleccion,
    descripcion: direccion.descripcion || name,
    direccion: direccion.direccion || ubicacion?.direccion,
    observaciones: direccion.observaciones || '',
    autocomplete: direccion.autocomplete ?? '',
    ubicacion: { ...ubicacion, idreg: idUbicacion },
  };
}

/** Metres as the crow flies to the other end; nothing while there is none. */
export function distanceBetween(trip: Servicio, end: End, { ubicacion }: Direccion): number | undefined {
  const place = trip[`${otherEnd(end)}Ubicacion`];
  if (!trip[`${otherEnd(end)}Direccion`] || !place) return undefined;
  const [lat1, lng1, lat2, lng2] = [ubicacion?.lat, ubicacion?.lng, place.lat, place.lng].map(Number);
  return distance(lat1, lng1, lat2, lng2);
}

export const nearParadas = (paradas: readonly ParadaCercana[] | null | undefined, metres: number) =>
  (paradas ?? []).filter(({ distancia = Infinity }) => distancia < metres);

/** Whose saved addresses are offered: the client's, and those of everybody who travels by name. */
export function direccionesFilter({ idCliente, prestaciones = [] }: Servicio): unknown {
  const persons = prestaciones
    .filter(({ tipoPasajero }) => tipoPasajero === PASAJERO_PERSONA)
    .flatMap((one) => availablePasajeros(one)[0] ?? [])
    .filter(({ idPersona }) => idPersona !== 'new');
  const owners = [
    ...(idCliente ? [['idCliente', '=', idCliente]] : []),
    ...persons.map(({ idPersona }) => ['idPersona', '=', idPersona]),
  ];
  return owners.length ? { OR: owners } : undefined;
}

/** Whether a flight number will do at the end where a passenger is picked up. */
export function isFlightAccepted(trip: Servicio, isRequired?: boolean): boolean {
  if (trip.recogidaSeleccion !== UBICACION_AEROPUERTO) return true;
  const { recogidaTrackingNum: flight } = trip;
  return flight ? patterns.flightNumber.test(flight) : !isRequired;
}

/** What a route is asked by: the words that found a place say best where it is. */
export const routeEnd = (trip: Servicio, end: End): string | null | undefined =>
  trip[`${end}Autocomplete`] || trip[`${end}Direccion`] || trip[`${end}Ubicacion`]?.direccion;
