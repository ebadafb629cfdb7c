/*
 * Pure helpers for showing a trip's notification history: one decides whether a client gets to see
 * an entry, the others turn raw values into text or coordinates. None of them keeps state or reads
 * anything but its argument and the constants, so they can be called in any order.
 */
import * as audit from '@core/constants/dispatch-audit';
import * as tipo from '@core/constants/notifications';
import { twoDigits } from '@core/util/timestamp';
import type { HistoryNotification } from '../historial.schema';

/** What goes on between drivers, fleets and the office is not told to clients. */
const INTERNAL = [
  ...[tipo.ALERTA_TIPO_9, tipo.ALERTA_TIPO_10, tipo.ALERTA_TIPO_11, tipo.ALERTA_TIPO_12, tipo.ALERTA_TIPO_13],
  ...[tipo.ALERTA_TIPO_14, tipo.ALERTA_TIPO_18, tipo.ALERTA_TIPO_20, tipo.ALERTA_TIPO_41],
  ...[tipo.ALERTA_TIPO_55, tipo.ALERTA_TIPO_56],
];

export function isForClient({ idNotificationType, data = {} }: HistoryNotification): boolean {
  const { field, mostraImporteAbonado: showsAmount } = data;
  // A missing flag leaves the amount visible; only one that is present and falsy hides it. So
  // mostraImporteAbonado: 0 hides the entry, and no such field shows it.
  const hidesAmount = field === 'generic.importe' && showsAmount !== undefined && !showsAmount;
  return !INTERNAL.includes(idNotificationType) && !hidesAmount;
}

/** "mm:ss", from an hour on "hh:mm:ss". */
export function durationText(duration: number): string {
  // Rounding down comes last, on all three parts: 754 gives 12.57 minutes and 34 seconds, hence
  // "12:34".
  const [hours, minutes, seconds] = [duration / 3600, (duration / 60) % 60, duration % 60].map(Math.floor);
  return [...(hours ? [hours % 12 || 12] : []), minutes, seconds].map(twoDigits).join(':');
}

/**
 * Keyed by number, whereas Object.entries hands out text keys; auditText therefore converts each
 * index before looking it up.
 */
const AUDITED = new Map<number, string>([
  [audit.AUDIT_CANDIDATAS, 'candidatas'],
  [audit.AUDIT_CREATED_BY_ADMIN, 'created_by_admin'],
  [audit.AUDIT_SERVICIO_CALLE, 'servicio_calle'],
  [audit.AUDIT_SERVICIO_PARADA, 'servicio_parada'],
  [audit.AUDIT_DISTANCIA_MINIMA, 'distancia_minima'],
  [audit.AUDIT_DISTANCIA_PARADA, 'distancia_parada'],
  [audit.AUDIT_POBLACIONES_RESTRINGIDAS, 'poblaciones_restringidas'],
  [audit.AUDIT_FLOTAS_REFERIDAS, 'flotas_referidas'],
  [audit.AUDIT_BLOQUEO_DIARIO, 'bloqueo_diario'],
  [audit.AUDIT_BLOQUEO_PERIODO, 'bloqueo_periodo'],
  [audit.AUDIT_UMBRAL_CREACION, 'umbral_creacion'],
  [audit.AUDIT_UMBRAL_CANCELACION, 'umbral_cancelacion'],
  [audit.AUDIT_ACEPTADAS, 'aceptadas'],
]);

/** How the drivers were chosen, for developers; an index without a name stays a number. */
export const auditText = (values: object): string =>
  JSON.stringify(
    Object.fromEntries(Object.entries(values).map(([index, value]) => [AUDITED.get(+index) ?? index, value])),
  );

/** "latitude,longitude" */
export function positionOf(pos: unknown): { lat: number; lng: number } | undefined {
  // Anything but text gives an empty array, so both parts are undefined and fail the check below.
  // "x" gives NaN and no second part, and fails as well.
  const [lat, lng] = typeof pos === 'string' ? pos.split(',').map(Number) : [];
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat, lng } : undefined;
}
