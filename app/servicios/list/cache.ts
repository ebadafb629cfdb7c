import { SERVICIO_REALIZADO } from '@core/constants/trips';
import { serverClock } from '@core/util/server-clock';
import { dayText, HOUR_MS, minuteText } from '@core/util/timestamp';
import { normalizePhoneNumber } from '@core/util/phone';
import type { PrestacionRow } from '../servicio.model';

export interface MergeOptions {
  /** The rows are all that their trips have: a vehicle that is not among them is gone. */
  isWhole?: boolean;
}

/** What a merge did, for lists that show rows of their own. */
export interface Merged {
  /** Rows as they are now, by key; the cache has only those of today and later. */
  readonly changed: ReadonlyMap<unknown, PrestacionRow>;
  readonly gone: ReadonlySet<unknown>;
}

type Change = [rows: readonly PrestacionRow[], options: MergeOptions];

/** A trip was deleted with all its vehicles, or the vehicle alone; the channel marks it by a negative key, too. */
const isDeleted = ({ deleted, servicio }: PrestacionRow) =>
  !!deleted || !!servicio.deleted || Number(servicio.idreg) < 0;

/** How long a trip may go on into the next day, in milliseconds. */
const NIGHT_MS = 6 * HOUR_MS;

/** Of today or later; or of last night and not over yet: at midnight somebody sits in a taxi, or waits for one. */
function currentTrips(now: Date): (row: PrestacionRow) => boolean {
  const today = dayText(now);
  const lastNight = minuteText(new Date(now.getTime() - NIGHT_MS));
  return ({ servicio: { recogida, estado } }) =>
    recogida.slice(0, 10) >= today || (recogida >= lastNight && estado < SERVICIO_REALIZADO);
}

/**
 * The trips of today and later, one row for each vehicle, kept true by what the channel and audits bring. Rows are
 * found by their key and by their trip, so that thousands of them cost a change nothing.
 */
export class TripsCache {
  /** In order of arrival. */
  private readonly byId = new Map<unknown, PrestacionRow>();
  private readonly byTrip = new Map<number, Set<unknown>>();
  private all: PrestacionRow[] | undefined;
  /** The hour for which it was last looked through. */
  private hour?: string;
  /** What came while an answer was on its way: it may have been written before. */
  private meanwhile?: Change[];
  private turn = 0;

  constructor(private readonly now: () => Date = () => serverClock.now()) {}

  /** The same list until something changes. */
  get rows(): readonly PrestacionRow[] {
    this.forgetYesterday();
    return (this.all ??= [...this.byId.values()]);
  }

  get(id: unknown): PrestacionRow | undefined {
    return this.byId.get(id);
  }

  /** The vehicles of one trip. */
  ofTrip(idServicio: number): PrestacionRow[] {
    return [...(this.byTrip.get(idServicio) ?? [])].map((id) => this.byId.get(id)!);
  }

  /** The search that fills the cache. */
  get search(): { AND: [string, '>=', string][] } {
    const lastNight = new Date(this.now().getTime() - NIGHT_MS);
    return { AND: [['DATE(servicio.recogida)', '>=', dayText(lastNight)]] };
  }

  /**
   * Takes the rows of an answer in place of its own. Without an answer, and when the question fails, it keeps what
   * it has; of two questions the later one counts. Answers whether the rows are new.
   */
  async load(ask: () => Promise<readonly PrestacionRow[] | undefined>): Promise<boolean> {
    const turn = ++this.turn;
    const changes: Change[] = (this.meanwhile = []);
    try {
      const rows = await ask();
      if (!rows || turn !== this.turn) return false;
      this.clear();
      for (const row of rows.filter(currentTrips(this.now()))) this.put(row);
      for (const [changed, options] of changes) this.apply(changed, options);
      return true;
    } finally {
      if (turn === this.turn) this.meanwhile = undefined;
    }
  }

  merge(rows: readonly PrestacionRow[], options: MergeOptions = {}): Merged {
    this.meanwhile?.push([rows, options]);
    return this.apply(rows, options);
  }

  clear(): void {
    this.byId.clear();
    this.byTrip.clear();
    this.all = undefined;
  }

  private apply(rows: readonly PrestacionRow[], { isWhole }: MergeOptions): Merged {
    const isCurrent = currentTrips(this.now());
    const changed = new Map<unknown, PrestacionRow>();
    const gone = new Set<unknown>();
    const trips = new Map<number, Set<unknown>>();
    for (const row of rows) {
      const trip = Math.abs(Number(row.servicio.idreg));
      const kept = trips.get(trip) ?? new Set();
      trips.set(trip, kept);
      if (isDeleted(row)) {
        gone.add(row.idreg);
        this.remove(row.idreg);
        continue;
      }
      kept.add(row.idreg);
      changed.set(row.idreg, row);
      if (isCurrent(row)) this.put(row);
      else this.remove(row.idreg);
    }
    for (const [trip, kept] of isWhole ? trips : []) {
      for (const id of [...(this.byTrip.get(trip) ?? [])]) {
        if (kept.has(id)) continue;
        gone.add(id);
        this.remove(id);
      }
    }
    return { changed, gone };
  }

  /** Midnight has passed: what was today's is no longer. */
  private forgetYesterday() {
    const now = this.now();
    const hour = minuteText(now).slice(0, 13);
    if (hour === this.hour) return;
    this.hour = hour;
    const isCurrent = currentTrips(now);
    for (const row of [...this.byId.values()]) if (!isCurrent(row)) this.remove(row.idreg);
  }

  private put(row: PrestacionRow): void {
    const trip = Number(row.servicio.idreg);
    this.byId.set(row.idreg, row);
    const others = this.byTrip.get(trip);
    if (others) others.add(row.idreg);
    else this.byTrip.set(trip, new Set([row.idreg]));
    this.all = undefined;
  }

  private remove(id: unknown): void {
    const row = this.byId.get(id);
    if (!row) return;
    this.byId.delete(id);
    const trip = Number(row.servicio.idreg);
    const others = this.byTrip.get(trip);
    others?.delete(id);
    if (!others?.size) this.byTrip.delete(trip);
    this.all = undefined;
  }
}

/** Somebody of the trip, whoever booked it or travels, has this number. */
const hasPhone = ({ servicio, pasajeros }: PrestacionRow, telefono: string): boolean =>
  [servicio.cliente?.user, ...(pasajeros ?? []).map(({ persona }) => persona)].some(
    (one) => normalizePhoneNumber(one?.telefono) === telefono,
  );

/**
 * The cached rows that show: of these clients if there are any, and of whoever shares the number from which one of them
 * calls; without cancelled trips.
 */
export const filterCacheRow =
  (clientes: readonly number[] = [], telefono = '') =>
  (row: PrestacionRow): boolean =>
    (!clientes.length ||
      clientes.includes(Number(row.servicio.idCliente)) ||
      (!!telefono && hasPhone(row, telefono))) &&
    row.servicio.estado <= SERVICIO_REALIZADO;

/** A server search gains no rows from a merge and loses only what is gone; the same list when nothing changed. */
export function mergeFound(found: PrestacionRow[], { changed, gone }: Merged): PrestacionRow[] {
  const isTouched = found.some(({ idreg }) => changed.has(idreg) || gone.has(idreg));
  if (!isTouched) return found;
  return found.filter(({ idreg }) => !gone.has(idreg)).map((row) => changed.get(row.idreg) ?? row);
}
