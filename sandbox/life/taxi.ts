import type { Row } from '../engine/entity.ts';
import { isOffShift } from '../shifts.ts';
import { distance, toPoint, toPosition, type Point } from '../town/geometry.ts';
import { placeOn, type Route } from '../town/roads.ts';
import { theTown } from '../town/town.ts';
import { seen, tellOfDriver } from '../tracking.ts';
import type { Life } from './life.ts';

/** Seconds between two positions of a taxi that drives, and of one that stands. */
const [DRIVING, STANDING] = [10, 60];

/** A driver with a taxi, on the town's streets: stands or drives, and tells where it is. */
export class Taxi {
  /** Out of reach it goes on, but nobody knows where. */
  isConnected = true;
  private stood: Point;
  private journey: { route: Route; since: number } | null = null;
  /** Changes whenever something else is to be done than was planned. */
  private task = 0;
  private told = 0;

  constructor(
    private readonly life: Life,
    readonly id: number,
    at: Point,
  ) {
    this.stood = at;
    this.report(life.random.next() * DRIVING);
  }

  get driver(): Row {
    return this.life.store.table('proveedores').get(this.id) as Row;
  }

  get isFree(): boolean {
    const { fueraServicio, disponible, deleted } = this.driver;
    return this.isConnected && !fueraServicio && !deleted && disponible === 1;
  }

  get at(): Point {
    const { journey, life } = this;
    return journey ? placeOn(journey.route, life.clock.seconds - journey.since) : this.stood;
  }

  /** Seconds until it is where it drives to. */
  get left(): number {
    const { journey, life } = this;
    return journey ? Math.max(0, journey.route.seconds - (life.clock.seconds - journey.since)) : 0;
  }

  /** Seconds until no more than this is left of its way. */
  untilLeft(metres: number): number {
    const { journey, life } = this;
    if (!journey) return 0;
    const { line, times } = journey.route;
    let at = line.length - 1;
    for (let left = metres; at > 0; at--) {
      const step = distance(line[at - 1], line[at]);
      if (step >= left) {
        const reached = times[at] - (left / step) * (times[at] - times[at - 1]);
        return Math.max(0, journey.since + reached - life.clock.seconds);
      }
      left -= step;
    }
    return 0;
  }

  /** Does this after a while, unless something else comes in between. */
  then(seconds: number, run: () => void): void {
    const task = ++this.task;
    this.life.clock.after(seconds, () => {
      if (task === this.task) run();
    });
  }

  driveTo(to: Point, arrive: () => void): void {
    this.stood = this.at;
    const route = theTown().roads.route(this.stood, to);
    if (!route) throw new Error(`Taxi ${this.id} can't get there`);
    this.journey = { route, since: this.life.clock.seconds };
    this.then(route.seconds, () => {
      this.stood = this.at;
      this.journey = null;
      this.tell();
      arrive();
    });
  }

  /** The driver's state, as the driver would change it on the phone. */
  become(state: { fueraServicio?: 0 | 1; disponible?: number }): void {
    const { store } = this.life;
    const { fueraServicio } = { ...this.driver, ...state };
    const fueraTurno = isOffShift(store, this.id, fueraServicio);
    store.table('proveedores').change(this.id, { ...state, fueraTurno });
  }

  connect(isConnected: boolean): void {
    this.isConnected = isConnected;
    const event = isConnected ? 'conductorConnected' : 'conductorDisconnected';
    tellOfDriver(this.life.sandbox, this.id, event, Number(this.driver['idUser']));
    if (isConnected) this.tell();
  }

  private report(delay: number): void {
    const { clock } = this.life;
    clock.after(delay, () => {
      if (this.left > 0 || clock.seconds - this.told >= STANDING) this.tell();
      this.report(DRIVING);
    });
  }

  private tell(): void {
    if (!this.isConnected || this.driver['fueraServicio']) return;
    this.told = this.life.clock.seconds;
    seen(this.life.sandbox, this.id, toPosition(this.at));
  }
}

/** Where a stored place lies. */
export const pointOf = (place: Row | undefined): Point | null =>
  place?.['lat'] == null ? null : toPoint({ lat: Number(place['lat']), lng: Number(place['lng']) });
