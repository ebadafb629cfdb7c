/** Indexes of the `audit` record in the data of a dispatch notification. */
export const AUDIT_CANDIDATAS = 0;
export const AUDIT_CREATED_BY_ADMIN = 1;
export const AUDIT_SERVICIO_CALLE = 2;
export const AUDIT_SERVICIO_PARADA = 3;
export const AUDIT_DISTANCIA_MINIMA = 6;
export const AUDIT_DISTANCIA_PARADA = 7;
export const AUDIT_POBLACIONES_RESTRINGIDAS = 8;
export const AUDIT_FLOTAS_REFERIDAS = 9;
export const AUDIT_BLOQUEO_DIARIO = 10;
export const AUDIT_BLOQUEO_PERIODO = 11;
export const AUDIT_UMBRAL_CREACION = 12;
export const AUDIT_UMBRAL_CANCELACION = 13;
export const AUDIT_ACEPTADAS = 20;
