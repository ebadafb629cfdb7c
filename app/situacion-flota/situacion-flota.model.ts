import type { Conductor, TrackingCurrent } from '@app/conductores/conductor.model';
import { estadoCode } from '@app/conductores/conductor.model';
import type { Zona } from '@app/zonas/zona.model';
import { estadoDisponibilidadColor, estadoIcon } from '@core/auth/driver-state';
import { ZONA_CUSTOM, ZONA_PARADA } from '@core/constants/places';
import type { RedButtonPressedAlert } from '@core/realtime/channel-contract';
import { readJson } from '@core/util/json';
import { MINUTE_MS, timeOf, twoDigits } from '@core/util/timestamp';

/** A zone in which a driver is now. */
export interface EntradaZona {
  idZona: number;
  /** By the wall clock. */
  horaEntrada?: string | null;
  horaActualizacion?: string | null;
  /** Of the catalogue, which may not know it. */
  zona?: Zona;
}

/** A driver as the fleet's live picture has them. */
export interface SituacionFlotaRow extends Conductor {
  trackingCurrent?: TrackingCurrent;
  zonas: EntradaZona[];
  /** The alarm, while it stands. */
  redButtonPressed?: RedButtonPressedAlert | null;
  icon: string;
  /** Name of a theme colour. */
  iconColor: string;
  /** Two letters, the best state first. */
  estado: string;
  zonaActual?: EntradaZona;
  paradaActual?: EntradaZona;
  zonaAgrupacio: string;
}

const NO_ZONE = '—';

const isFinite = (value: unknown) =>
  value !== null && value !== undefined && value !== '' && Number.isFinite(Number(value));

/** The last known position as the back-end sends it, as text or as a record; nothing unless all of it makes sense. */
export function readTracking(value: unknown): TrackingCurrent | undefined {
  const record = readJson(value) as (TrackingCurrent & { idreg?: unknown }) | null | undefined;
  if (!record || typeof record !== 'object') return undefined;
  const { idreg, lat, lng, occurredAt, dispositivoConectado, luzEncendida } = record;
  const hasKey = idreg !== undefined && idreg !== null;
  if (!isFinite(lat) || !isFinite(lng) || !occurredAt || typeof occurredAt !== 'string') return undefined;
  if (hasKey && !isFinite(idreg)) return undefined;
  return {
    ...(hasKey && { idreg: Number(idreg) }),
    lat: Number(lat),
    lng: Number(lng),
    occurredAt,
    dispositivoConectado: !!dispositivoConectado,
    luzEncendida: !!luzEncendida,
  };
}

/** One driver whose zones can't be read is no reason to show nobody. */
function readZonas(value: unknown): EntradaZona[] {
  const zonas = readJson(value);
  if (Array.isArray(zonas)) return zonas as EntradaZona[];
  if (zonas === undefined && value !== undefined) console.warn('SituacionFlota: no zones in', value);
  return [];
}

/** A row as it comes from the back-end; its zones have still to be looked up. */
export function openRow(row: SituacionFlotaRow): SituacionFlotaRow {
  const { user } = row;
  if (user) user.nombre_apellidos = `${user.nombre ?? ''} ${user.apellidos ?? ''}`.trim();
  const tracking = readTracking(row.trackingCurrent);
  row.trackingCurrent = tracking;
  row.missingCoords = !!row.fueraServicio || !tracking;
  if (tracking) {
    row.dispositivoConectado = tracking.dispositivoConectado;
    row.luzEncendida = tracking.luzEncendida;
  }
  row.zonas = readZonas(row.zonas);
  return row;
}

export const resolveZonas = (
  entries: readonly EntradaZona[] | null | undefined,
  zonaOf: (id: number) => Zona | undefined,
): EntradaZona[] =>
  (entries ?? []).map(({ idZona, horaEntrada, horaActualizacion }) => {
    const zona = zonaOf(idZona);
    return { idZona, horaEntrada, horaActualizacion, ...(zona && { zona }) };
  });

const isOf = (tipo: number) => (entry: EntradaZona) => Number(entry.zona?.tipo) === tipo;

/** What follows from the rest of a row, after every change. */
export function refreshDerived(row: SituacionFlotaRow): SituacionFlotaRow {
  const { zonas } = row;
  row.estado = estadoCode(row);
  row.icon = estadoIcon(row, !!row.missingCoords);
  row.iconColor = estadoDisponibilidadColor(row, row);
  row.zonaActual = zonas.find(isOf(ZONA_CUSTOM));
  row.paradaActual = zonas.filter(isOf(ZONA_PARADA)).find(({ horaEntrada }) => !isNaN(timeOf(horaEntrada)));
  row.zonaAgrupacio = zoneName(row.zonaActual) || NO_ZONE;
  return row;
}

export const zoneName = (entry?: EntradaZona): string =>
  entry ? entry.zona?.descripcion || `#${entry.idZona}` : '';

/** How long a driver has been in a zone; a clock that is ahead makes no difference there. */
export function zoneMinutes({ horaEntrada }: EntradaZona, now: number): number {
  return Math.trunc(Math.abs(now - timeOf(horaEntrada)) / MINUTE_MS);
}
/** How long a driver has been waiting at a stand. */
export function standMinutes({ horaEntrada }: EntradaZona, now: number): number {
  return Math.max(0, Math.trunc((now - timeOf(horaEntrada)) / MINUTE_MS));
}

/** "5 min", "1:05 h" */
export function minutesLabel(minutes: number): string {
  if (Number.isNaN(minutes)) return '';
  const [hours, rest] = [Math.trunc(minutes / 60), minutes % 60];
  return hours ? `${hours}:${twoDigits(rest)} h` : `${rest} min`;
}

export function trackingPosition({
  trackingCurrent,
}: SituacionFlotaRow): google.maps.LatLngLiteral | undefined {
  const { lat, lng } = trackingCurrent ?? {};
  return isFinite(lat) && isFinite(lng) ? { lat: Number(lat), lng: Number(lng) } : undefined;
}

export const isAlarmed = ({ redButtonPressed }: SituacionFlotaRow): boolean => !!redButtonPressed?.active;
