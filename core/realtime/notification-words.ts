import { ALERTA_TIPO_36 } from '@core/constants/notifications';
import { PRESUPUESTO_ACEPTADO, PRESUPUESTO_CANCELADO, PRESUPUESTO_RECHAZADO } from '@core/constants/quotes';

const QUOTE_STEPS = new Map<unknown, string>([
  [PRESUPUESTO_ACEPTADO, 'ALERTA_PRESUPUESTO_ACEPTADO'],
  [PRESUPUESTO_RECHAZADO, 'ALERTA_PRESUPUESTO_RECHAZADO'],
  [PRESUPUESTO_CANCELADO, 'ALERTA_PRESUPUESTO_CANCELADO'],
]);

/** The text's key under `notification`: all steps of a quote have one type, and its data may say which it was. */
export function textKeyOf(type: number, key: string | undefined, data: unknown): string | undefined {
  const { estadoPresupuesto } = (data ?? {}) as { estadoPresupuesto?: unknown };
  return (type === ALERTA_TIPO_36 && QUOTE_STEPS.get(estadoPresupuesto)) || key;
}
