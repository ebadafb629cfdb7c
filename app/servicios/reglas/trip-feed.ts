import { isOutdated } from '@core/util/rows';
import type { Prestacion, Servicio } from '../servicio.model';

interface KnownTrip {
  updated?: string | null;
  prestaciones?: readonly Pick<Prestacion, 'idreg' | 'updated'>[] | null;
}

/** Something newer of the trip, or of one of its vehicles, is there already. */
export const isToldLate = (told: Servicio, known: KnownTrip | null | undefined): boolean =>
  isOutdated(told, known) ||
  !!told.prestaciones?.some((vehicle) =>
    isOutdated(
      vehicle,
      known?.prestaciones?.find(({ idreg }) => idreg === vehicle.idreg),
    ),
  );

interface Reader {
  /** The trip as it is shown. */
  known: (idServicio: number) => KnownTrip | undefined;
  read: (idServicio: number) => Promise<Servicio | undefined>;
  take: (trips: readonly Servicio[]) => void;
}

/**
 * Hands on what the channel tells of trips. One that is told late is read again: it isn't simply dropped, since a night
 * in October has an hour twice.
 */
export class TripFeed {
  private readonly gone = new Set<number>();
  /** Also of trips that are shown no more, such as a cancelled one. */
  private readonly told = new Map<number, KnownTrip>();
  private readonly readings = new Map<number, object>();

  constructor(private readonly reader: Reader) {}

  hear(trips: readonly Servicio[]): void {
    const inTime = trips.filter((trip) => this.isInTime(trip));
    if (inTime.length) this.take(inTime);
  }

  private isInTime(trip: Servicio): boolean {
    const id = Math.abs(Number(trip.idreg));
    const isGone = Number(trip.idreg) < 0;
    const isLate = () => [this.reader.known(id), this.told.get(id)].some((known) => isToldLate(trip, known));
    if (!isGone && (this.gone.has(id) || isLate())) {
      void this.readAgain(id);
      return false;
    }
    if (isGone) this.gone.add(id);
    this.readings.delete(id);
    return true;
  }

  private async readAgain(id: number) {
    const reading = {};
    this.readings.set(id, reading);
    const trip = await this.reader.read(id);
    // Meanwhile something newer was told, or asked for.
    if (this.readings.get(id) !== reading) return;
    this.readings.delete(id);
    if (!trip) return;
    this.gone.delete(id);
    this.take([trip]);
  }

  private take(trips: readonly Servicio[]) {
    for (const { idreg, updated, prestaciones = [] } of trips) {
      const vehicles = prestaciones.map((vehicle) => ({ idreg: vehicle.idreg, updated: vehicle.updated }));
      this.told.set(Math.abs(Number(idreg)), { updated, prestaciones: vehicles });
    }
    this.reader.take(trips);
  }
}
