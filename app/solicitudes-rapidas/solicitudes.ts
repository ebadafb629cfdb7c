import type { PrestacionRow, Servicio } from '@app/servicios/servicio.model';
import { PRESTACION_ESPERANDO, SERVICIO_EN_CURSO, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';

/** The requests for which no driver waits yet: they can be called off here. The newest comes last. */
export const cancellable = (rows: readonly PrestacionRow[]): PrestacionRow[] =>
  rows
    .filter(({ estado, servicio }) => {
      return servicio.tipo === TIPO_SERVICIO_SOLICITUD && estado < PRESTACION_ESPERANDO;
    })
    .sort((a, b) => Number(a.servicio.idreg) - Number(b.servicio.idreg));

/** Which of several requests it is: its number and hour, what was written for the driver, and where it goes. */
export function aboutRequest({ servicio }: PrestacionRow, hour: string): string {
  const { idreg, recogidaObservaciones, destinoDireccion, destinoUbicacion } = servicio;
  const to = destinoDireccion || destinoUbicacion?.direccion;
  return [idreg, hour, recogidaObservaciones, to].filter(Boolean).join(' · ');
}

/**
 * The open trips after some of them have changed. Each comes whole: a vehicle that it no longer has is gone, as are all
 * of a trip that has begun, ended, or was never this user's.
 */
export function mergeTrips(
  rows: readonly PrestacionRow[],
  trips: readonly Servicio[],
  rowsOf: (trip: Servicio) => PrestacionRow[],
): PrestacionRow[] {
  const merged = new Map(rows.map((row) => [row.idreg, row]));
  for (const trip of trips) {
    const id = Math.abs(Number(trip.idreg));
    const isOpen = Number(trip.idreg) > 0 && !trip.deleted && trip.estado < SERVICIO_EN_CURSO;
    const open = isOpen ? rowsOf(trip).filter(({ idreg, deleted }) => Number(idreg) > 0 && !deleted) : [];
    const kept = new Set(open.map(({ idreg }) => idreg));
    for (const [key, { servicio }] of merged) {
      if (servicio.idreg === id && !kept.has(key)) merged.delete(key);
    }
    for (const row of open) merged.set(row.idreg, row);
  }
  return [...merged.values()];
}
