import type { Poblacion } from '@app/poblaciones/poblacion.model';
import type { Flag } from '@core/auth/driver-state';
import { NEW } from '@core/entity/entity-schema';

/** A geocoded place. */
export interface Ubicacion {
  idreg?: number | typeof NEW | null;
  descripcion?: string | null;
  direccion?: string | null;
  codigoPostal?: string | null;
  idPoblacion?: number | typeof NEW | null;
  poblacion?: Partial<Poblacion> | null;
  /** Degrees, which the back-end may send as text. */
  lat?: number | string | null;
  lng?: number | string | null;
  /** For points of an infrastructure its kind, such as `UBICACION_AEROPUERTO`. */
  infraestructura?: number | null;
  /** A taxi stand. */
  parada?: Flag | null;
  url?: string | null;
}

/** An address as pickers, saved addresses and bookings hand it on: a place, and what somebody calls it. */
export interface Direccion {
  descripcion?: string | null;
  direccion?: string | null;
  /** The saved address that it comes from. */
  idDireccion?: number | null;
  idUbicacion?: number | typeof NEW | null;
  ubicacion?: Ubicacion | null;
  /** The searched text that it was found by, when the caller asked for it. */
  autocomplete?: string | null;
  observaciones?: string | null;
  /** How it was chosen, one of the `UBICACION_` codes. */
  seleccion?: number | null;
}

/** An airport, a station or a port, where only certain points may be used. */
export interface ZonaPuntos {
  seleccion: number;
  descripcion: string;
  recogidas?: Direccion[] | null;
  llegadas?: Direccion[] | null;
}

/** What a text was found to be; neither when it was not found. */
export interface GeocodeAnswer {
  address?: Direccion | null;
  zona?: ZonaPuntos | null;
}

/** A taxi stand near a point. */
export interface ParadaCercana extends Direccion {
  /** Metres. */
  distancia?: number;
}

/** What lies at a point of the map. */
export interface MapClickAnswer {
  zona?: ZonaPuntos | null;
  direcciones?: Direccion[] | null;
  /** Addresses that the client's trips have used. */
  servicios?: Direccion[] | null;
  google?: Direccion[] | null;
  /** How many addresses the three lists hold. */
  length?: number;
  paradas?: ParadaCercana[] | null;
}

export interface Prediction {
  description: string;
}
