/*
 * Generates the sample trips one after another and fills the tables that hang on them. Each turn
 * takes a plan (who, where, when), derives a state, a fare and one or more vehicles from it, and
 * yields the row of the trip itself; vehicles, notifications, shares and commissions go in through
 * seed.add on the way. The draws come from the seed's one random source, so adding or moving one
 * changes what later trips get. Times are minutes from a clock read once at construction, and the
 * invoices are finished after the last trip.
 */
import { SampleInvoices } from '../billing/sample.ts';
import type { Row, Seed, Values } from '../engine/entity.ts';
import { needValues } from '../entities/atributos.ts';
import { FLEETS } from '../entities/flotas.ts';
import { closedPrice, fare } from './prices.ts';
import { clientsByFleet, Drivers, Places } from './demand.ts';
import { driveBetween, positionOf } from './route.ts';
import { owedFor, shareOf } from './shares.ts';
import { isHoliday, tariffPrice } from './terms.ts';
import { cents } from '../billing/numbers.ts';
import {
  ACCEPTED,
  ANNULLED,
  ARRIVING,
  ASSIGNED,
  BOOKING,
  CANCELLED_BY_CLIENT,
  CANCELLED_BY_STAFF,
  CASH,
  CLOSED,
  CONFIRMED,
  DONE,
  GATEWAY,
  METER,
  ON_THE_WAY,
  PENDING,
  QUOTE,
  REQUEST,
  RUNNING,
  STAND,
  STREET,
  TARIFF,
  TERMINAL,
  WAITING,
} from './codes.ts';

const [AIRPORT, SAVED] = [3, 2];
const DAY_MINUTES = 1440;
/** A platform that has been at work for a while. */
const TRIPS_BEFORE = 47_600;
const SAMPLE_CLIENT = 1;

const REMARKS = [
  'Llamar al llegar',
  'Puerta lateral, junto a la farmacia',
  'Lleva dos maletas grandes',
  'Sale de la consulta, puede retrasarse',
  'Timbre 3r 2a',
];
const FOR_DRIVERS = ['Factura a nombre de la empresa', 'Cliente habitual', 'Ayudar con la silla plegable'];

/** One trip in nine went through other hands before it was driven, one in twenty-seven through those of all fleets. */
function handsOf(idServicio: number, fleet: number): number[] {
  // 47,610 divides by 9 but not by 27 and is even, so with fleet 1 the hands are [1, 2]; the odd
  // 47,619 gives [1, 3], and 47,628, which 27 divides, gives [1, 2, 3]. The fleet that took the
  // trip in comes first, the one that drives it last.
  if (idServicio % 9) return [fleet];
  const others = [1, 2, 3].filter((one) => one !== fleet);
  return [fleet, ...(idServicio % 27 ? others.slice(idServicio % 2, (idServicio % 2) + 1) : others)];
}

/** What a trip is before anybody drives it; `minutes` from now. */
interface Plan {
  type: number;
  fleet: number;
  minutes: number;
  client?: Row;
  from: Row;
  to: Row;
  /** The way there, when this is the way back. */
  outward?: number;
}

/**
 * Trips around the present moment for every role: a month behind, what is under way now, and two weeks
 * ahead. Their people, places and prices are the same at every start; their times follow the clock.
 */
export const sampleTrips = (seed: Seed): Iterable<Values> => new SampleTrips(seed).all();

/** A trip as far as its vehicles need to know it. */
interface Made extends Plan {
  idServicio: number;
  state: number;
  recogida: string;
  created: string;
  meter: number;
  /** Minutes from now. */
  end: number;
}

class SampleTrips {
  private readonly random;
  private readonly drivers;
  private readonly places;
  private readonly clients;
  private readonly companies;
  private readonly terms;
  private readonly travellers;
  private readonly workers;
  private readonly staff;
  private readonly invoices;
  private readonly total;
  /** The part of the trips that lies around this moment: no more than there are taxis for. */
  private readonly busy;
  /** Minutes since midnight. */
  private readonly now = fiveMinutes(new Date());

  constructor(private readonly seed: Seed) {
    const { random, rows, count, drivers } = seed;
    this.total = Math.min(6000, Math.round(count * 1.35));
    // With a count of 1000 there are 1350 trips; 100 drivers then make this 135 / 1350 = 0.1, and
    // from 400 drivers on it stays at 0.4.
    this.busy = Math.min(0.4, (1.35 * drivers) / this.total);
    this.random = random;
    this.drivers = new Drivers(seed);
    this.places = new Places(seed);
    this.clients = clientsByFleet(seed);
    this.companies = byKey(rows('empresas'));
    this.terms = byKey(rows('atributosCliente'));
    // Of several people with one client the last is kept, as later entries replace earlier ones.
    this.travellers = new Map(rows('personas').map((row) => [row['idCliente'], row]));
    this.workers = byKey(rows('proveedores'));
    this.staff = rows('proveedores').filter((row) => !row['esConductor']);
    this.invoices = new SampleInvoices(seed);
    rows('preciosTarifa');
  }

  *all(): Iterable<Values> {
    const { total } = this;
    const { random } = this.seed;
    let back: Plan | undefined;
    for (let index = 0; index < total; index++) {
      const idServicio = TRIPS_BEFORE + index + 1;
      const plan = back ?? this.plan(index / total);
      const { type, minutes, client, from, to } = plan;
      // A way back gets none of its own. The plan is turned round, set 90 to 300 minutes later and
      // used by the next turn of the loop, so the way back of trip 47,700 is 47,701.
      const returns = !back && type === BOOKING && minutes > 0 && !!client && random.chance(0.06);
      back = returns
        ? { ...plan, from: to, to: from, minutes: minutes + 5 * random.int(18, 60), outward: idServicio }
        : undefined;
      yield { ...this.trip(idServicio, plan), idServicioSiguiente: returns ? idServicio + 1 : null };
    }
    // Reached only when the caller reads the generator to its end.
    this.invoices.finish();
  }

  private plan(place: number): Plan {
    const { random, rows } = this.seed;
    const fleet = random.chance(0.6) ? 1 : random.int(2, FLEETS.length);
    const type = random.pick([...Array<number>(7).fill(BOOKING), REQUEST, REQUEST, REQUEST, STAND, STREET]);
    const isOwn = fleet === 1 && random.chance(0.1);
    // Fleet numbers start at 1, hence the index. The client is drawn whatever the type, and a
    // hailed trip then goes without one.
    const client = isOwn ? rows('clientes')[SAMPLE_CLIENT - 1] : random.pick(this.clients[fleet - 1]);
    const [from, to] = this.places.ride(fleet);
    return {
      type,
      fleet,
      minutes: this.whenFor(type, place),
      client: isHailed(type) ? undefined : client,
      from,
      to,
    };
  }

  private trip(idServicio: number, plan: Plan): Values {
    const { random, add } = this.seed;
    const { type, minutes, client, from, to, outward } = plan;
    const drive = driveBetween(positionOf(from)!, positionOf(to)!);
    const end = minutes + Math.ceil(drive.duration / 60);
    const isAirport = from['infraestructura'] === AIRPORT;
    const recogida = this.at(minutes);
    const isFestive = isHoliday(this.seed.rows('festivos'), plan.fleet, recogida);
    const meter = fare(drive.distance, recogida, { isAirport, isHoliday: isFestive });
    // A booking was made 90 minutes to five days before its pickup. Without the cap in past, a
    // pickup in 300 minutes booked 120 ahead would be created 180 minutes from now.
    const created = this.past(type === BOOKING ? minutes - random.int(90, 5 * DAY_MINUTES) : minutes - 2);
    const vehicles = isHailed(type) || random.chance(0.92) ? 1 : random.int(2, 3);
    const state = this.stateFor(type, minutes, end);
    // The same types with which savedTrip announces a new trip: 11 for one vehicle, 12 for
    // several.
    add('notifications', {
      idNotificationType: vehicles > 1 ? 12 : 11,
      idServicio,
      data: JSON.stringify({ idServicio }),
      created,
    });

    const made: Made = { ...plan, idServicio, state, recogida, created, meter, end };
    // The vehicles come before the trip's own row, because its estado is worked out from theirs.
    const states = Array.from({ length: vehicles }, (_, index) => this.vehicle(made, index + 1));
    if (state === PENDING && type === BOOKING && random.chance(0.1)) {
      for (const later of [30, 60]) {
        const fecha = this.at(minutes + later);
        add('ofertas', { idServicio, idProveedor: this.staff[0].idreg, enviada: 1, fecha });
      }
    }

    // A running trip with one free driver left can have one vehicle RUNNING and the other DONE;
    // the cap at RUNNING keeps it open until all are done.
    const reached = states.every((one) => one === DONE) ? DONE : Math.min(RUNNING, Math.max(...states));
    // An end at minute 52 gives a llegada at 55, and one at 55 gives 60, as a minute is added
    // before rounding up to five. The routes row goes in empty, so layRoute finds no data on it
    // and works out the way.
    return {
      idreg: idServicio,
      idCliente: client?.idreg,
      idCreador: client && random.chance(0.5) ? null : random.pick(this.staff).idreg,
      tipo: type,
      estado: states[0] === ANNULLED ? random.pick([CANCELLED_BY_CLIENT, CANCELLED_BY_STAFF]) : reached,
      recogida,
      llegada: this.at(Math.ceil((end + 1) / 5) * 5).slice(0, 16),
      recogidaIdUbicacion: from.idreg,
      recogidaSeleccion: isAirport ? AIRPORT : random.pick([0, 0, 0, SAVED]),
      recogidaTrackingNum: isAirport ? `VY${random.int(1000, 8999)}` : null,
      recogidaObservaciones: random.chance(0.12) ? random.pick(REMARKS) : null,
      // Who asks for a taxi at once often says where to only in the car.
      destinoIdUbicacion: type === REQUEST && reached < RUNNING && random.chance(0.4) ? null : to.idreg,
      destinoSeleccion: 0,
      numVehiculos: vehicles,
      idRoute: add('routes', {}).idreg,
      idServicioAnterior: outward,
      created,
      updated: this.past(minutes),
    };
  }

  /** Adds one vehicle with all that hangs on it, and answers its state. */
  private vehicle(trip: Made, numVehiculo: number): number {
    const { random, add } = this.seed;
    const { idServicio, type, fleet, client, minutes, end, recogida, created } = trip;
    // From here on estado counts, not trip.state: whoDrives may have changed it for want of a
    // driver.
    const [estado, chosen] = this.whoDrives(trip.state, fleet);
    // What is on the road stays with whoever took it in.
    const isHandedOn = !!client && !client['idEmpresa'] && (estado === DONE || estado === CONFIRMED);
    const hands = isHandedOn ? handsOf(idServicio, fleet) : [fleet];
    const last = hands.at(-1)!;
    // The last fleet drives a trip that was handed on, so its driver replaces the one chosen from
    // the first. Where none was chosen, the vehicle stays without.
    const driver = hands.length > 1 && chosen ? this.drivers.of(last, idServicio) : chosen;
    const isDone = estado === DONE;
    const company = this.companies.get(Number(client?.['idEmpresa']));
    const tariff = this.tariffOf(trip, company);
    // An undefined tariff means that the company doesn't pay by tariff, and the kind is drawn; 0
    // means that it does but has no price for this way, so the meter counts.
    const tipoImporte = tariff === undefined ? this.priceKind(company, type) : tariff ? TARIFF : METER;
    const price = { [CLOSED]: closedPrice(trip.meter), [TARIFF]: tariff }[tipoImporte] ?? trip.meter;
    // A metered trip costs 0 until it is done, while a closed, tariff or quoted price stands
    // beforehand.
    const importe = estado === ANNULLED || (tipoImporte === METER && !isDone) ? 0 : price;
    const isPaid = isDone && !company?.['pagoDemorado'] && importe > 0 && random.chance(0.9);
    const traveller = random.chance(0.2) ? this.travellers.get(client?.idreg) : undefined;
    // Even trip numbers mark a handed-on vehicle as derivada, odd ones as liberada; passOn reads
    // derivada back to choose its tipo.
    const vehicle = add('prestaciones', {
      idServicio,
      numVehiculo,
      estado,
      idProveedor: driver?.idreg,
      idVehiculo: driver?.['idVehiculo'],
      cobro: isHailed(type) ? 2 : null,
      cargoPasajero: Number(!client),
      tipoPasajero: traveller ? 2 : client?.['idUser'] ? 0 : 1,
      tipoImporte,
      importe,
      pagada: Number(isPaid),
      idPayment: isPaid ? random.pick([CASH, CASH, TERMINAL, GATEWAY]) : null,
      derivada: Number(hands.length > 1 && idServicio % 2 === 0),
      liberada: Number(hands.length > 1 && idServicio % 2 === 1),
      externalApi: tipoImporte === CLOSED ? JSON.stringify({ informat: isDone }) : null,
      valoracionConductor: isDone && random.chance(0.25) ? random.int(3, 5) : null,
      observacionesConductor: random.chance(0.06) ? random.pick(FOR_DRIVERS) : null,
      ...this.needs('Vehiculo', 0.08),
      ...this.needs('Persona', 0.03),
      ...this.needs('Conductor', 0.03),
      created,
      updated: this.past(minutes),
    });
    const idPrestacion = vehicle.idreg;
    add('flotasAsignadas', { idServicio, idPrestacion, idFlota: last });
    const chain = this.passOn(vehicle, client, hands, created);
    if (isDone) this.owe(vehicle, chain, company, this.past(end));
    if (traveller) add('pasajeros', { idPrestacion, idPersona: traveller.idreg });
    // isPaid is false for every company with pagoDemorado; its trips are billed once they lie more
    // than 12 days (17,280 minutes) back. The row is then added again under the same idreg, with
    // what bill answered.
    if (company?.['pagoDemorado'] && isDone && minutes < -12 * DAY_MINUTES) {
      const idDetalleFactura = this.invoices.bill(company, fleet, vehicle, recogida);
      add('prestaciones', { ...vehicle, idDetalleFactura });
    }
    if (estado >= ACCEPTED && estado <= DONE)
      this.tell(9, minutes - (type === BOOKING ? 20 : 1), vehicle, ACCEPTED);
    if (estado === ARRIVING) this.tell(15, -1, vehicle, ARRIVING, { duration: 60 * random.int(3, 14) });
    // A running trip that whoDrives turned into DONE may have its end still ahead; past moves the
    // time to a minute ago.
    if (isDone) this.tell(20, end, vehicle, DONE);
    if (isPaid) this.tell(24, end, vehicle, DONE, { pendiente: true });
    return estado;
  }

  private tell(idNotificationType: number, minute: number, vehicle: Row, estado: number, more?: Values) {
    const { idServicio, idProveedor } = vehicle;
    this.seed.add('notifications', {
      idNotificationType,
      idServicio,
      idPrestacion: vehicle.idreg,
      idConductor: idProveedor,
      data: JSON.stringify({ idServicio, estado, ...more }),
      created: this.past(minute),
    });
  }

  /** So many minutes from now. */
  private at(minutes: number): string {
    // The sum can leave today: at 10:00 (600), -700 gives -100, which is 22:20 of the day before.
    return this.seed.at(0, this.now + minutes);
  }
  /** What has happened has happened before now. */
  private past(minutes: number): string {
    return this.at(Math.min(minutes, -1));
  }

  /** The tables as the rules of shares read them. */
  private readonly tables = (plural: string) => ({
    get: (id: unknown) => this.seed.rows(plural).find(({ idreg }) => idreg === Number(id)),
    by: (column: string, value: unknown) => this.seed.rows(plural).filter((row) => row[column] === value),
  });

  private passOn(vehicle: Row, client: Row | undefined, hands: readonly number[], created: string): Row[] {
    const chain: Row[] = [];
    // Hands [1, 2, 3] give the links 1 to 2 and 2 to 3: slice drops the first, so index points at
    // the giver. Each share is worked out with the link before it, so the order matters. A single
    // hand gives an empty chain.
    for (const [index, idFlotaReceptora] of hands.slice(1).entries()) {
      const tipo = vehicle['derivada'] ? 1 : 2;
      const link = { idPrestacion: vehicle.idreg, tipo, idFlotaEmisora: hands[index], idFlotaReceptora };
      const share = shareOf(this.tables, client, link, chain.at(-1));
      chain.push(this.seed.add('colaboraciones', { ...link, ...share, created }));
    }
    return chain;
  }

  /** What the fleets owe each other, the platform and the clients who bring trips; half of it is invoiced. */
  private owe(vehicle: Row, chain: readonly Row[], company: Row | undefined, created: string): void {
    const importe = Number(vehicle['importe']);
    const driver = this.workers.get(Number(vehicle['idProveedor']));
    const idEmpresaReceptora = this.companies.get(Number(driver?.['idEmpresa']))?.['idFlota'];
    const payer = { idPrestacion: vehicle.idreg, baseImponible: importe, idEmpresaReceptora };
    // Gives no entry where the rate or the price is 0, or where the asker would also be the
    // receiver. A price of 40 at 0.02 asks for 0.80.
    const asked = (tipo: number, idEmpresaEmisora: unknown, comision: number) =>
      comision && importe && idEmpresaEmisora !== payer.idEmpresaReceptora
        ? [{ ...payer, tipo, idEmpresaEmisora, comision, total: cents(importe * comision) }]
        : [];
    const all = [
      ...owedFor(this.tables, vehicle, chain),
      ...(vehicle['idPayment'] === GATEWAY ? asked(2, 1, 0.02) : []),
      ...asked(6, company?.idreg, Number(company?.['comisionVariable'] ?? 0)),
    ];
    for (const one of all) {
      // Of the commissions, those of tipo 4 on vehicles with an even idreg are invoiced; the
      // others keep null.
      const isBilled = one['tipo'] === 4 && vehicle.idreg % 2 === 0;
      this.seed.add('comisiones', {
        ...one,
        created,
        idDetalleFactura: isBilled ? this.invoices.owe(one, created) : null,
      });
    }
  }

  /** Requests and hails are of the moment, bookings spread over the weeks. */
  private whenFor(type: number, place: number): number {
    const { busy } = this;
    // With busy at 0.1, requests and hails below place 0.95 are past, and the rest fall between 14
    // minutes ago and 3 ahead.
    if (type !== BOOKING)
      return place < 1 - busy / 2 ? -this.random.int(30, 20 * DAY_MINUTES) : this.random.int(-14, 3);
    // With busy at 0.4, bookings below place 0.3 lie behind, those up to 0.7 between 180 minutes
    // ago and 600 ahead, and the rest on later days; with 0.1 the bounds are 0.54 and 0.64.
    const before = 0.3 + 0.8 * (0.4 - busy);
    if (place < before) return this.byDay(-this.random.int(1, 28));
    if (place < before + busy) return 5 * this.random.int(-36, 120);
    return this.byDay(this.random.int(1, 14));
  }

  /** A time of that day at which people travel. */
  private byDay(day: number): number {
    // Taking off now turns a time of day into an offset, to which at adds it again. At 10:00, day
    // 1 and a draw of 100 give 1440 - 600 + 500 = 1340 minutes, tomorrow at 08:20.
    return day * DAY_MINUTES - this.now + 5 * this.random.int(66, 270);
  }

  private stateFor(type: number, minutes: number, end: number): number {
    if (isHailed(type)) return end < 0 ? DONE : RUNNING;
    // The first match wins, so the order matters. With a drive of 22 minutes, a pickup 40 minutes
    // ago ended 18 ago and is over; one 20 minutes ago ends in 2 and is running or accepted.
    if (end < -10) return this.random.chance(0.92) ? DONE : ANNULLED;
    if (minutes < -6) return this.random.chance(0.9) ? RUNNING : ACCEPTED;
    if (minutes < 0) return this.random.pick([WAITING, ARRIVING, RUNNING, ACCEPTED, PENDING]);
    if (minutes < 30)
      return this.random.pick([ON_THE_WAY, ARRIVING, ACCEPTED, ACCEPTED, ASSIGNED, CONFIRMED, PENDING]);
    const state = this.random.pick([PENDING, CONFIRMED, CONFIRMED, ASSIGNED, ACCEPTED, ACCEPTED]);
    // An office answers within minutes.
    const isAnswered = state === PENDING && !this.seed.isDense && this.random.chance(0.95);
    return isAnswered ? CONFIRMED : state;
  }

  /** Without anybody free the trip has to wait, or is long over. */
  private whoDrives(state: number, fleet: number): [state: number, driver?: Row] {
    if (state < ASSIGNED || state > DONE) return [state];
    // What is on the road needs a driver who is free. If none is, any driver of the fleet will do
    // to turn RUNNING into DONE, while earlier states drop back to CONFIRMED without a driver.
    if (state >= ON_THE_WAY && state < DONE) {
      const free = this.drivers.free(fleet);
      if (free) return [state, free];
    }
    const driver = this.drivers.any(fleet);
    if (!driver) return [state === DONE ? ANNULLED : CONFIRMED];
    return state < ON_THE_WAY ? [state, driver] : state < RUNNING ? [CONFIRMED] : [DONE, driver];
  }

  /** What the fleet has set for a company that pays by tariff: 0 where it has no price for the way. */
  private tariffOf({ client, from, to, recogida }: Made, company: Row | undefined): number | undefined {
    if (!this.terms.get(Number(company?.['idAtributosCliente']))?.['usaTarifas']) return undefined;
    const ends = { recogidaIdUbicacion: from.idreg, destinoIdUbicacion: to.idreg };
    return tariffPrice(this.seed.store, { ...ends, idCliente: client?.idreg, recogida }) ?? 0;
  }

  private priceKind(company: Row | undefined, type: number): number {
    if (type !== BOOKING) return METER;
    // For a company 15% are quotes and a quarter of the remaining 85% closed, about 21%; without
    // one a quarter are closed. The rest run on the meter.
    return company && this.random.chance(0.15) ? QUOTE : this.random.chance(0.25) ? CLOSED : METER;
  }

  private needs(kind: 'Persona' | 'Vehiculo' | 'Conductor', chance: number): Values {
    return this.random.chance(chance) ? { [`idRequisitos${kind}`]: needValues(this.seed, kind) } : {};
  }
}

/**
 * A Map doesn't convert its keys, hence Number(...) at the lookups by id; a missing id becomes NaN
 * there and finds no row.
 */
const byKey = (rows: readonly Row[]) => new Map(rows.map((row) => [row.idreg, row]));
const isHailed = (type: number) => type === STAND || type === STREET;
/**
 * Rounds down: 10:38 is minute 638 and gives 635.
 */
const fiveMinutes = (clock: Date) => Math.floor((clock.getHours() * 60 + clock.getMinutes()) / 5) * 5;
