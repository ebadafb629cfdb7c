/** Bits of `tipo` of a saved address; a home address picked on the map carries both. */
export const DIRECCION_GUARDADA = 2;
export const DIRECCION_DOMICILIO = 8;

/** Where a picked location comes from. */
export const UBICACION_MAPA = 0;
export const UBICACION_GEOLOCALIZADA = 1;
export const UBICACION_MI_DIRECCION = 2;
export const UBICACION_AEROPUERTO = 3;
export const UBICACION_TREN = 4;
export const UBICACION_PUERTO = 5;
export const UBICACION_BUS = 6;

/** What the places of tariffs and rules are, such as `recogidaTipo`. */
export const TIPO_UBICACION_POBLACION = 1;
export const TIPO_UBICACION_ZONA = 2;
export const TIPO_UBICACION_DIRECCION = 3;

/** `tipo` of a zone. */
export const ZONA_AEROPUERTO = 3;
export const ZONA_TREN = 4;
export const ZONA_PUERTO = 5;
export const ZONA_BUS = 6;
export const ZONA_PARADA = 7;
export const ZONA_CUSTOM = 10;

const ZONE_LABELS = new Map<unknown, string>([
  [ZONA_AEROPUERTO, 'zona.tipoAeropuerto'],
  [ZONA_TREN, 'zona.tipoTren'],
  [ZONA_PUERTO, 'zona.tipoPuerto'],
  [ZONA_BUS, 'zona.tipoBus'],
  [ZONA_PARADA, 'zona.tipoParada'],
  [ZONA_CUSTOM, 'zona.tipoCustom'],
]);

/** The translation key of a kind of zone. */
export function zonaTipoLabel(tipo: number): string {
  const label = ZONE_LABELS.get(tipo);
  if (!label) throw new Error(`Zona '${tipo}' desconeguda.`);
  return label;
}

/** `efecto` of a zone's rule. */
export const REGLA_ZONA_DENY = 0;
export const REGLA_ZONA_ALLOW = 1;
