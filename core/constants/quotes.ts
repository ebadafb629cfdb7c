/*
 * Numbers the states of a quote and pairs each with a translation key and a colour for display.
 */
import type { CodeOption } from './option';

/** `estado` of a quote. */
export const PRESUPUESTO_PENDIENTE = 0;
export const PRESUPUESTO_EMITIDO = 1;
export const PRESUPUESTO_ACEPTADO = 2;
export const PRESUPUESTO_RECHAZADO = 3;
export const PRESUPUESTO_CANCELADO = 4;

/**
 * Rejected and cancelled share one red, so only the text tells them apart. A new state needs its
 * own row here.
 */
export const estadosPresupuesto: (CodeOption & { color: string })[] = [
  { value: PRESUPUESTO_PENDIENTE, display: 'presupuesto.estado.pendiente', color: '#ffce00' },
  { value: PRESUPUESTO_EMITIDO, display: 'presupuesto.estado.emitido', color: '#10dc60' },
  { value: PRESUPUESTO_ACEPTADO, display: 'presupuesto.estado.aceptado', color: '#3880ff' },
  { value: PRESUPUESTO_RECHAZADO, display: 'presupuesto.estado.rechazado', color: '#f04141' },
  { value: PRESUPUESTO_CANCELADO, display: 'presupuesto.estado.cancelado', color: '#f04141' },
];
