import type { Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { saveRow } from '../engine/save.ts';
import { timestamp } from '../engine/store.ts';
import { FLEETS } from '../entities/flotas.ts';
import { fleetOfDriver } from '../entities/own-fleet.ts';
import { parseRelations } from '../query/relations.ts';
import { distance, type Point } from '../town/geometry.ts';
import { driveBetween, positionOf } from '../trips/route.ts';
import { clientsByFleet, Places } from '../trips/demand.ts';
import { takeStep } from '../trips/steps.ts';
import { rest } from './drivers.ts';
import { minutes, mover, type Life } from './life.ts';
import { pointOf, type Taxi } from './taxi.ts';
import {
  ACCEPTED,
  ARRIVING,
  ASSIGNED,
  BOOKING,
  CONFIRMED,
  DONE,
  ON_THE_WAY,
  PENDING,
  REQUEST,
  RUNNING,
  STAND,
  WAITING,
} from '../trips/codes.ts';

/** Seconds between two looks at the open trips. */
const LOOK_EVERY_S = 15;
/** Seconds that a request waits for an operator before the sandbox gives it to somebody itself. */
const OPERATOR_WITHIN_S = 120;
/** Seconds before the pickup at which a booking must have a driver, and at which the driver sets out. */
const [ASSIGNED_BEFORE_S, SETS_OUT_BEFORE_S] = [1200, 720];
/** Seconds before the pickup by which a person must have set out who has signed in nowhere. */
const MISSED_BEFORE_S = 600;

/** What comes next for a vehicle of a trip, unless somebody changes it until then. */
interface Plan {
  about: string;
  due: number;
  act: () => void;
}

interface Near {
  minutos: number;
  km: number;
  op: 'OR' | 'AND';
}

/** Pickups are asked for at full five minutes, and so the same day comes whenever it begins. */
const FIVE_MINUTES_MS = 300_000;
const thisMoment = () => Math.floor(Date.now() / FIVE_MINUTES_MS) * FIVE_MINUTES_MS;
/** Seconds from now to a moment of the wall clock. */
const until = (moment: unknown) =>
  (new Date(String(moment).replace(' ', 'T')).getTime() - thisMoment()) / 1000;
const NEVER = Infinity;
/** How often in an hour somebody gets into each taxi where it stands. */
const HAILS = 0.9;

class Dispatch {
  private readonly plans = new Map<number, Plan>();
  /** When each pickup is due in seconds lived, which may pass faster than those of the wall. */
  private readonly pickups = new Map<string, number>();
  private readonly step: (name: string, vehicle: Row, sent?: Values) => void;

  constructor(private readonly life: Life) {
    this.step = (name, vehicle, sent) =>
      void takeStep(life.store, `servicios.${name}`, vehicle.idreg, { sent });
  }

  /** Sees to every open vehicle whose time has come. */
  look(): void {
    const { store, clock } = this.life;
    const vehicles = store.table('prestaciones');
    const open = [PENDING, CONFIRMED, ASSIGNED, ACCEPTED, ON_THE_WAY, ARRIVING, WAITING, RUNNING].flatMap(
      (state) => vehicles.by('estado', state),
    );
    for (const { idreg } of open) {
      const vehicle = vehicles.get(idreg) as Row;
      const trip = store.table('servicios').get(vehicle['idServicio']);
      if (!trip || trip['deleted'] || Number(vehicle['estado']) >= DONE) continue;
      const about = [vehicle['estado'], vehicle['idProveedor'], trip['recogida']].join();
      if (trip['tipo'] === BOOKING) this.untilPickup(trip);
      let plan = this.plans.get(idreg);
      if (plan?.about !== about) {
        const [seconds, act] = this.next(trip, vehicle);
        plan = { about, due: clock.seconds + seconds, act };
        this.plans.set(idreg, plan);
      }
      if (plan.due <= clock.seconds) plan.act();
    }
  }

  /** What comes next for this vehicle, and in how many seconds. */
  private next(trip: Row, vehicle: Row): [seconds: number, act: () => void] {
    const { clock, random, store, taxis } = this.life;
    const nothing: [number, () => void] = [NEVER, () => {}];
    const place = (end: string) => store.table('ubicaciones').get(trip[`${end}IdUbicacion`]);
    const pickup = pointOf(place('recogida'));
    const state = Number(vehicle['estado']);
    if (!pickup) return nothing;
    if (state <= CONFIRMED) {
      const wait = trip['tipo'] === BOOKING ? this.untilPickup(trip) - ASSIGNED_BEFORE_S : OPERATOR_WITHIN_S;
      return [wait, () => this.assign(trip, vehicle)];
    }
    const taxi = taxis.get(Number(vehicle['idProveedor']));
    if (!taxi) {
      if (state > ACCEPTED) return nothing;
      return [this.untilPickup(trip) - MISSED_BEFORE_S, () => this.miss(vehicle)];
    }
    switch (state) {
      case ASSIGNED:
        return [
          // Those who were asked before life began have not all waited for this moment.
          Math.min(
            minutes(random, 0.5, clock.seconds > LOOK_EVERY_S ? 2 : 80),
            this.untilPickup(trip) - SETS_OUT_BEFORE_S,
          ),
          () => this.step(random.chance(0.94) ? 'aceptar' : 'rechazar', vehicle),
        ];
      case ACCEPTED:
        return [
          trip['tipo'] === REQUEST ? 5 : this.untilPickup(trip) - SETS_OUT_BEFORE_S,
          () => this.setOut(taxi, vehicle),
        ];
      case ON_THE_WAY:
        taxi.driveTo(pickup, () => this.arrived(vehicle));
        return [this.untilNear(taxi), () => this.step('llegando', vehicle)];
      case ARRIVING:
        // Somebody may have pressed the button in the driver's place.
        if (!taxi.left) taxi.driveTo(pickup, () => this.arrived(vehicle));
        return nothing;
      case WAITING:
        return [minutes(random, 0.5, 3), () => this.step('iniciar', vehicle)];
      default: {
        // Who hasn't said where to says so in the taxi.
        const goal = place('destino') ?? this.somewhere(taxi);
        taxi.driveTo(pointOf(goal)!, () => this.finish(taxi, vehicle, goal));
        return nothing;
      }
    }
  }

  /** When the client is told that the taxi is near: so many minutes or kilometres before, as the settings say. */
  private untilNear(taxi: Taxi): number {
    const [settings] = this.life.store.table('blobs').by('key', 'trackingSettings');
    const { llegando } = (settings['value'] as { preTracking: { llegando: Near } }).preTracking;
    const moments = [taxi.left - llegando.minutos * 60, taxi.untilLeft(llegando.km * 1000)];
    return Math.max(10, llegando.op === 'OR' ? Math.min(...moments) : Math.max(...moments));
  }

  private somewhere(taxi: Taxi): Row {
    const { store, random } = this.life;
    const fleet = Math.min(Number(fleetOfDriver(store, taxi.driver) ?? 1), FLEETS.length);
    return new Places({ random, rows: (name) => store.table(name).all() }).ride(fleet)[1];
  }

  private untilPickup({ idreg, recogida }: Row): number {
    const { seconds } = this.life.clock;
    const key = `${idreg} ${recogida}`;
    const due = this.pickups.get(key) ?? seconds + until(recogida);
    this.pickups.set(key, due);
    return due - seconds;
  }

  /** The operators had their chance. */
  private assign(trip: Row, vehicle: Row): void {
    const { store, taxis } = this.life;
    const fleets = store.table('flotasAsignadas').by('idPrestacion', vehicle.idreg);
    const pickup = pointOf(store.table('ubicaciones').get(trip['recogidaIdUbicacion']));
    let nearest: Taxi | undefined;
    let least = Infinity;
    for (const taxi of taxis.values()) {
      if (!taxi.isFree || !pickup || this.isAwaited(taxi)) continue;
      const fleet = fleetOfDriver(store, taxi.driver);
      const away = distance(taxi.at, pickup);
      if (away < least && fleets.some((link) => link['idFlota'] === fleet)) [nearest, least] = [taxi, away];
    }
    if (nearest) this.step('asignar', vehicle, { idProveedor: nearest.id });
  }

  /** Somebody else counts on this taxi already, though it hasn't set out. */
  private isAwaited({ id }: Taxi): boolean {
    const { store } = this.life;
    return store
      .table('prestaciones')
      .by('idProveedor', id)
      .some((vehicle) => {
        if (vehicle['estado'] !== ASSIGNED && vehicle['estado'] !== ACCEPTED) return false;
        const trip = store.table('servicios').get(vehicle['idServicio']);
        return (
          !!trip &&
          (trip['tipo'] === REQUEST || this.untilPickup(trip) < ASSIGNED_BEFORE_S + SETS_OUT_BEFORE_S)
        );
      });
  }

  /** Drivers of the sample accounts act themselves; others take over from whoever isn't there. */
  private miss(vehicle: Row): void {
    const { store, sandbox } = this.life;
    const driver = store.table('proveedores').get(vehicle['idProveedor']);
    if (!sandbox.channel.isThere(Number(driver?.['idUser']))) this.step('desasignar', vehicle);
  }

  private setOut(taxi: Taxi, vehicle: Row): void {
    const { fueraServicio, disponible } = taxi.driver;
    if (fueraServicio) taxi.become({ fueraServicio: 0, disponible: 1 });
    // Whoever still carries somebody comes as soon as that is done.
    if (disponible !== 3) this.step('enCamino', vehicle);
  }

  private arrived({ idreg }: Row): void {
    const vehicle = this.life.store.table('prestaciones').get(idreg);
    if (vehicle && [ON_THE_WAY, ARRIVING].includes(Number(vehicle['estado'])))
      this.step('esperando', vehicle);
  }

  private finish(taxi: Taxi, { idreg, idServicio }: Row, goal: Row): void {
    const { life } = this;
    const vehicles = life.store.table('prestaciones');
    const isRunning = vehicles.get(idreg)?.['estado'] === RUNNING;
    const trips = life.store.table('servicios');
    if (isRunning && !trips.get(idServicio)?.['destinoIdUbicacion'])
      trips.change(Number(idServicio), { destinoIdUbicacion: goal.idreg, destinoSeleccion: 0 });
    if (isRunning) this.step('finalizar', vehicles.get(idreg) as Row);
    rest(life, taxi);
    if (!isRunning) return;
    life.clock.after(minutes(life.random, 0.5, 2), () => {
      const vehicle = vehicles.get(idreg);
      const isOwed = vehicle?.['estado'] === DONE && !vehicle['pagada'] && !this.paysLater(vehicle);
      if (isOwed) this.step(life.random.chance(0.6) ? 'payment.efectivo' : 'payment.tpv', vehicle);
    });
  }

  private paysLater({ idServicio }: Row): boolean {
    const { store } = this.life;
    const client = store.table('clientes').get(store.table('servicios').get(idServicio)?.['idCliente']);
    return Boolean(store.table('empresas').get(client?.['idEmpresa'])?.['pagoDemorado']);
  }
}

/** A trip between two places, as it is stored. */
function tripFrom({ store }: Life, from: Row, to: Row, tipo: number, ahead = 0): Values {
  const drive = driveBetween(positionOf(from)!, positionOf(to)!);
  const at = (seconds: number) =>
    timestamp(new Date((tipo === BOOKING ? thisMoment() : Date.now()) + seconds * 1000));
  return {
    tipo,
    numVehiculos: 1,
    recogida: at(ahead),
    llegada: at(ahead + drive.duration),
    recogidaIdUbicacion: from.idreg,
    recogidaSeleccion: from['infraestructura'],
    destinoIdUbicacion: to.idreg,
    destinoSeleccion: to['infraestructura'],
    idRoute: store.table('routes').add({ ...drive }).idreg,
  };
}

/** Somebody calls a taxi, or books one for later. */
function ask(life: Life): void {
  const { store, random, sandbox } = life;
  const rows = (name: string) => store.table(name).all();
  const fleet = random.int(1, FLEETS.length);
  const [from, to] = new Places({ random, rows }).ride(fleet);
  const client = random.pick(clientsByFleet({ rows })[fleet - 1]);
  const isBooking = random.chance(0.4);
  const ahead = isBooking ? 300 * random.int(8, 90) : 0;
  const vehicle = { idreg: 'new', numVehiculo: 1, tipoImporte: 1, tipoPasajero: client['idUser'] ? 0 : 1 };
  const trip = {
    ...tripFrom(life, from, to, isBooking ? BOOKING : REQUEST, ahead),
    idCliente: client.idreg,
    prestaciones: [vehicle],
  };
  const call = { store, sandbox, user: null, query: {}, body: {} } as unknown as Call;
  saveRow(call, store.table('servicios'), trip, parseRelations('prestaciones{idServicio}'));
}

/** Somebody gets into a taxi at a stand, and nobody needs to be told. */
function hail(life: Life): void {
  const { store, random, taxis } = life;
  const free = [...taxis.values()].filter((one) => one.isFree);
  if (!free.length) return;
  const taxi = random.pick(free);
  const away = (place: Row) => distance(pointOf(place) as Point, taxi.at);
  const stands = store.table('ubicaciones').by('parada', 1);
  const from = stands.reduce((best, one) => (away(one) < away(best) ? one : best));
  const idFlota = Number(fleetOfDriver(store, taxi.driver));
  const rows = (name: string) => store.table(name).all();
  const [to] = new Places({ random, rows }).ride(Math.min(idFlota, FLEETS.length));
  const trip = store
    .table('servicios')
    .add({ ...tripFrom(life, from, to, STAND), estado: RUNNING, idCreador: taxi.id });
  const vehicle = store.table('prestaciones').add({
    idServicio: trip.idreg,
    estado: RUNNING,
    cobro: 2,
    cargoPasajero: 1,
    tipoPasajero: 1,
    idProveedor: taxi.id,
    idVehiculo: taxi.driver['idVehiculo'],
  });
  store.table('flotasAsignadas').add({ idServicio: trip.idreg, idPrestacion: vehicle.idreg, idFlota });
  taxi.become({ disponible: 3 });
}

export const dispatch = mover((life) => {
  const { clock, random, sandbox } = life;
  const office = new Dispatch(life);
  const look = () => {
    office.look();
    clock.after(LOOK_EVERY_S, look);
  };
  /** About so many times an hour, and never quite when expected. */
  const often = (times: number, run: () => void): void => {
    if (!times) return;
    clock.after(minutes(random, 0.4, 1.6) * (60 / times), () => {
      run();
      often(times, run);
    });
  };
  clock.after(1, () => {
    look();
    often(sandbox.trips, () => ask(life));
    often(HAILS * life.taxis.size, () => hail(life));
  });
});
