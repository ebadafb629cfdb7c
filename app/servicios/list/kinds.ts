import {
  PRESTACION_ASIGNADA,
  PRESTACION_CONFIRMADA,
  SERVICIO_PENDIENTE,
  tiposServicio,
} from '@core/constants/trips';
import { isOfStaff, isStaff, type TripUser } from '../reglas/context';
import { isAnnulled } from '../reglas/payments';
import { isLate } from '../reglas/times';
import type { PrestacionRow } from '../servicio.model';

/** Which kinds of trips show, by name. */
export type Tipos = Record<string, boolean>;

/** Bookings and requests; stands and hails are over before anybody else need know. */
export const tiposByDefault = (): Tipos => ({ reserva: true, solicitud: true, parada: false, calle: false });

export const tipoName = (value: number): string | undefined =>
  tiposServicio.find((tipo) => tipo.value === value)?.display;
export const tipoValue = (name: string): number | undefined =>
  tiposServicio.find(({ display }) => display === name.toLowerCase())?.value;

export const validTipos = (tipos: Tipos): string[] =>
  tiposServicio.map(({ display }) => display).filter((name) => tipos[name]);

/** The last kind that shows stays. */
export const toggleTipo = (tipos: Tipos, name: string): Tipos =>
  tipos[name] && validTipos(tipos).length < 2 ? tipos : { ...tipos, [name]: !tipos[name] };

/** The kinds as ticks of a form. */
export type TipoChoices = { tipo?: boolean | null; tipos?: { value: number; selected?: boolean | null }[] };

/** Those that a search asks for; nothing where it takes them as they show. */
export function searchedTipos({ tipo, tipos = [] }: TipoChoices = {}): Tipos | undefined {
  const ticked = new Set(tipos.filter(({ selected }) => selected).map(({ value }) => value));
  if (!tipo || !ticked.size) return undefined;
  return Object.fromEntries(tiposServicio.map(({ display, value }) => [display, ticked.has(value)]));
}

export const withTipos = <Search extends TipoChoices>(search: Search, shown: Tipos): Search => ({
  ...search,
  tipos: tiposServicio.map(({ display, value }) => ({ value, selected: !!shown[display] })),
});

/** Only who has the buttons is shown less for them. */
export function tipoFilter(user: TripUser, tipos: Tipos): (row: PrestacionRow) => boolean {
  if (!isOfStaff(user)) return () => true;
  const shown = new Set(validTipos(tipos).map(tipoValue));
  return ({ servicio }) => shown.has(servicio.tipo);
}

export interface PendingTrips {
  /**
   * Vehicles that somebody has to see to: staff to new trips and to those that nobody drives though their hour has come, a
   * driver to those he is offered.
   */
  prestacionesPendientesConfirmar: readonly PrestacionRow[];
  /** How many trips they belong to; nobody counts them for clients. */
  totalPendientesConfirmar: number;
  /** How many vehicles of each kind of trip. */
  badges: ReadonlyMap<number, number>;
}

export function pendingTrips(cached: readonly PrestacionRow[], user: TripUser, now: Date): PendingTrips {
  const own = user.proveedor?.idreg;
  const looksAfterAll = isStaff(user);
  const isUndriven = ({ servicio, estado, idProveedor }: PrestacionRow) =>
    estado <= PRESTACION_CONFIRMADA && !idProveedor && isLate(servicio, now);
  const prestacionesPendientesConfirmar = cached.filter(
    (row) =>
      (looksAfterAll &&
        !isAnnulled(row) &&
        (row.servicio.estado === SERVICIO_PENDIENTE || isUndriven(row))) ||
      (!!own && row.estado === PRESTACION_ASIGNADA && row.idProveedor === own),
  );
  const badges = new Map<number, number>();
  for (const { servicio } of prestacionesPendientesConfirmar)
    badges.set(servicio.tipo, (badges.get(servicio.tipo) ?? 0) + 1);
  const trips = new Set(prestacionesPendientesConfirmar.map(({ servicio }) => servicio.idreg));
  const totalPendientesConfirmar = isOfStaff(user) ? trips.size : 0;
  return { prestacionesPendientesConfirmar, totalPendientesConfirmar, badges };
}

/** Writes the counts where every screen that shows the kinds reads them. */
export function updateBageConfirmados(user: TripUser, { badges }: PendingTrips): void {
  if (!isOfStaff(user)) return;
  for (const tipo of tiposServicio) tipo.badge = badges.get(tipo.value) ?? 0;
}
