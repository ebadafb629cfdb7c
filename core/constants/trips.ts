import type { CodeOption } from './option';

/** `estado` of a trip. */
export const SERVICIO_PENDIENTE = 0;
export const SERVICIO_CONFIRMADO = 1;
export const SERVICIO_ASIGNADO = 2;
export const SERVICIO_ACEPTADO = 3;
export const SERVICIO_EN_CAMINO = 4;
export const SERVICIO_ESPERANDO = 6;
export const SERVICIO_EN_CURSO = 7;
export const SERVICIO_REALIZADO = 8;
export const SERVICIO_CANCELADO_USUARIO = 9;
export const SERVICIO_CANCELADO_ADMIN = 10;

/** The blanks belong to the keys: member "En camino" of the section `estado`. */
export const estadosServicio: (CodeOption & { icon: string })[] = [
  { value: SERVICIO_PENDIENTE, display: 'estado.Pendiente', icon: 'time-outline' },
  { value: SERVICIO_CONFIRMADO, display: 'estado.Confirmado', icon: 'checkmark-circle-outline' },
  { value: SERVICIO_ASIGNADO, display: 'estado.Asignado', icon: 'person-add-outline' },
  { value: SERVICIO_ACEPTADO, display: 'estado.Aceptado', icon: 'thumbs-up-outline' },
  { value: SERVICIO_EN_CAMINO, display: 'estado.En camino', icon: 'car-outline' },
  { value: 5, display: 'estado.Llegando', icon: 'navigate-outline' },
  { value: SERVICIO_ESPERANDO, display: 'estado.Esperando', icon: 'hourglass-outline' },
  { value: SERVICIO_EN_CURSO, display: 'estado.En curso', icon: 'play-outline' },
  { value: SERVICIO_REALIZADO, display: 'estado.Realizado', icon: 'checkmark-done-outline' },
  { value: SERVICIO_CANCELADO_USUARIO, display: 'estado.Cancelado usuario', icon: 'close-circle-outline' },
  { value: SERVICIO_CANCELADO_ADMIN, display: 'estado.Cancelado admin', icon: 'ban-outline' },
];

/** `tipo` of a trip: a booking, an immediate request, one taken at a stand, a street hail. */
export const TIPO_SERVICIO_RESERVA = 1;
export const TIPO_SERVICIO_SOLICITUD = 2;
export const TIPO_SERVICIO_PARADA = 3;
export const TIPO_SERVICIO_CALLE = 4;

/**
 * `display` is a word of the section `servicio.tipo`. The trips list writes its counts into `badge`, and
 * every screen that shows the kinds shows them.
 */
export const tiposServicio: (CodeOption & { badge: number })[] = [
  { value: TIPO_SERVICIO_RESERVA, display: 'reserva', badge: 0 },
  { value: TIPO_SERVICIO_SOLICITUD, display: 'solicitud', badge: 0 },
  { value: TIPO_SERVICIO_PARADA, display: 'parada', badge: 0 },
  { value: TIPO_SERVICIO_CALLE, display: 'calle', badge: 0 },
];

/** `estado` of a rendered service, one vehicle's part of a trip. */
export const PRESTACION_PENDIENTE = 0;
export const PRESTACION_CONFIRMADA = 1;
export const PRESTACION_ASIGNADA = 2;
export const PRESTACION_ACEPTADA = 3;
export const PRESTACION_EN_CAMINO = 4;
export const PRESTACION_LLEGANDO = 5;
export const PRESTACION_ESPERANDO = 6;
export const PRESTACION_EN_CURSO = 7;
export const PRESTACION_REALIZADA = 8;
export const PRESTACION_ANULADA = 9;

/** `tipoPasajero`: the client, someone unnamed, or a named person. */
export const PASAJERO_CLIENTE = 0;
export const PASAJERO_ANONIMO = 1;
export const PASAJERO_PERSONA = 2;

/** `tipoImporte`: how the amount of a trip comes about. */
export const IMPORTE_TAXIMETRO = 1;
export const IMPORTE_PRECIO_CERRADO = 2;
export const IMPORTE_TARIFA = 3;
export const IMPORTE_PRESUPUESTO = 4;
