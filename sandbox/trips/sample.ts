import { SampleInvoices } from '../billing/sample.ts';
import type { Row, Seed, Values } from '../engine/entity.ts';
import { needValues } from '../entities/atributos.ts';
import { FLEETS } from '../entities/flotas.ts';
import { fare } from './prices.ts';
import { driveBetween, positionOf } from './route.ts';
import { owedFor, shareOf } from './shares.ts';
import { cents } from '../billing/numbers.ts';

const [BOOKING, REQUEST, STAND, STREET] = [1, 2, 3, 4];
const [PENDING, CONFIRMED, ASSIGNED, ACCEPTED, ON_THE_WAY, ARRIVING, WAITING, RUNNING, DONE, ANNULLED] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8, 9,
];
const [METER, CLOSED, TARIFF, QUOTE] = [1, 2, 3, 4];
const [CASH, TERMINAL, GATEWAY] = [1, 7, 9];
const [AIRPORT, SAVED] = [3, 2];
const DAY = 1440;
/** A platform that has been at work for a while. */
const TRIPS_BEFORE = 47_600;
const SAMPLE_CLIENT = 1;
const SAMPLE_DRIVER = 'conductor@quendra.test';
const SAMPLE_COLLABORATOR = 'colaborador@quendra.test';

const REMARKS = [
  'Llamar al llegar',
  'Puerta lateral, junto a la farmacia',
  'Lleva dos maletas grandes',
  'Sale de la consulta, puede retrasarse',
  'Timbre 3r 2a',
];
const FOR_DRIVERS = ['Factura a nombre de la empresa', 'Cliente habitual', 'Ayudar con la silla plegable'];

/** Who drives for a fleet. */
class Drivers {
  private readonly byFleet = new Map<number, Row[]>();
  private readonly busy = new Set<number>();
  private readonly collaborator?: Row;

  constructor(private readonly seed: Seed) {
    const companies = new Map(seed.rows('empresas').map((row) => [row.idreg, Number(row['idFlota'])]));
    const emails = new Map(seed.rows('users').map((user) => [user.idreg, user['email']]));
    for (const driver of seed.rows('proveedores')) {
      const email = emails.get(Number(driver['idUser']));
      if (email === SAMPLE_COLLABORATOR) this.collaborator = driver;
      // Tests sign in as this one: nothing may be under way.
      if (email === SAMPLE_DRIVER) this.busy.add(driver.idreg);
      if (!driver['esConductor'] || !driver['idVehiculo']) continue;
      const fleet = companies.get(Number(driver['idEmpresa'])) ?? 0;
      this.byFleet.set(fleet, [...(this.byFleet.get(fleet) ?? []), driver]);
    }
  }

  /** Somebody at work who carries nobody yet, and is busy from now on. */
  free(fleet: number): Row | undefined {
    const all = this.byFleet.get(fleet) ?? [];
    const driver = all.find((one) => !one['fueraServicio'] && !this.busy.has(one.idreg));
    if (!driver) return undefined;
    this.busy.add(driver.idreg);
    return this.seed.add('proveedores', { ...driver, disponible: 3 });
  }

  /** The same one for the same trip. */
  of(fleet: number, idServicio: number): Row | undefined {
    return this.byFleet.get(fleet)?.at(idServicio % 7);
  }

  any(fleet: number): Row | undefined {
    const { random } = this.seed;
    if (fleet === 1 && random.chance(0.06)) return this.collaborator;
    const all = this.byFleet.get(fleet) ?? [];
    return all.length ? random.pick(all) : undefined;
  }
}

/** The places of each fleet's towns, and those to which people travel from there. */
export class Places {
  private readonly served: readonly Row[][];

  constructor(private readonly seed: Pick<Seed, 'random' | 'rows'>) {
    const towns = new Map(seed.rows('poblaciones').map((town) => [town.idreg, String(town['locality'])]));
    const places = seed.rows('ubicaciones');
    this.served = FLEETS.map((fleet) =>
      places.filter((place) => fleet.towns.includes(towns.get(Number(place['idPoblacion'])) ?? '')),
    );
  }

  ride(fleet: number): [from: Row, to: Row] {
    const { random, rows } = this.seed;
    const own = this.served[fleet - 1];
    const from = random.pick(own);
    const others = random.chance(0.6) ? own : rows('ubicaciones');
    let to = from;
    while (to === from) to = random.pick(others);
    return random.chance(0.7) ? [from, to] : [to, from];
  }
}

/** One trip in nine went through other hands before it was driven, one in twenty-seven through those of all fleets. */
function handsOf(idServicio: number, fleet: number): number[] {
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
export function* sampleTrips(seed: Seed): Iterable<Values> {
  const { random, rows, add, count, at } = seed;
  const drivers = new Drivers(seed);
  const places = new Places(seed);
  const clients = clientsByFleet(seed);
  const companies = new Map(rows('empresas').map((row) => [row.idreg, row]));
  const terms = new Map(rows('atributosCliente').map((row) => [row.idreg, row]));
  const travellers = new Map(rows('personas').map((row) => [row['idCliente'], row]));
  const staff = rows('proveedores').filter((row) => !row['esConductor']);
  const workers = new Map(rows('proveedores').map((row) => [row.idreg, row]));
  const invoices = new SampleInvoices(seed);
  const tables = (plural: string) => ({
    get: (id: unknown) => rows(plural).find(({ idreg }) => idreg === Number(id)),
    by: (column: string, value: unknown) => rows(plural).filter((row) => row[column] === value),
  });
  const clock = new Date();
  const now = Math.floor((clock.getHours() * 60 + clock.getMinutes()) / 5) * 5;
  /** What has happened has happened before now. */
  const past = (minutes: number) => at(0, now + Math.min(minutes, -1));
  const total = Math.min(6000, Math.round(count * 1.35));
  let back: Plan | undefined;

  for (let index = 0; index < total; index++) {
    const plan = back ?? planTrip(index / total);
    const { type, fleet, minutes, client, from, to, outward } = plan;
    const idServicio = TRIPS_BEFORE + index + 1;
    const isHailed = type === STAND || type === STREET;
    const returns = !back && type === BOOKING && minutes > 0 && !!client && random.chance(0.06);
    back = returns
      ? { ...plan, from: to, to: from, minutes: minutes + 5 * random.int(18, 60), outward: idServicio }
      : undefined;

    const drive = driveBetween(positionOf(from)!, positionOf(to)!);
    const end = minutes + Math.ceil(drive.duration / 60);
    const isAirport = from['infraestructura'] === AIRPORT;
    const recogida = at(0, now + minutes);
    const price = fare(drive.distance, recogida, isAirport);
    const created = past(type === BOOKING ? minutes - random.int(90, 5 * DAY) : minutes - 2);
    const vehicles = isHailed || random.chance(0.92) ? 1 : random.int(2, 3);
    const state = stateFor(type, minutes, end);
    const told = (idNotificationType: number, minute: number, vehicle: Row, estado: number, more?: Values) =>
      add('notifications', {
        ...{
          idNotificationType,
          idServicio,
          idPrestacion: vehicle.idreg,
          idConductor: vehicle['idProveedor'],
        },
        data: JSON.stringify({ idServicio, estado, ...more }),
        created: past(minute),
      });
    add('notifications', {
      idNotificationType: vehicles > 1 ? 12 : 11,
      idServicio,
      data: JSON.stringify({ idServicio }),
      created,
    });

    const states = Array.from({ length: vehicles }, (_, number) => {
      const [estado, chosen] = whoDrives(state, fleet);
      // What is on the road stays with whoever took it in.
      const isHandedOn = !!client && !client['idEmpresa'] && (estado === DONE || estado === CONFIRMED);
      const hands = isHandedOn ? handsOf(idServicio, fleet) : [fleet];
      const last = hands.at(-1)!;
      const driver = hands.length > 1 && chosen ? drivers.of(last, idServicio) : chosen;
      const isDone = estado === DONE;
      const company = companies.get(Number(client?.['idEmpresa']));
      const tipoImporte = priceKind(company, type);
      const importe = estado === ANNULLED || (tipoImporte === METER && !isDone) ? 0 : price;
      const isPaid = isDone && !company?.['pagoDemorado'] && importe > 0 && random.chance(0.9);
      const traveller = random.chance(0.2) ? travellers.get(client?.idreg) : undefined;
      const vehicle = add('prestaciones', {
        idServicio,
        numVehiculo: number + 1,
        estado,
        idProveedor: driver?.idreg,
        idVehiculo: driver?.['idVehiculo'],
        cobro: isHailed ? 2 : null,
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
        ...needs('Vehiculo', 0.08),
        ...needs('Persona', 0.03),
        ...needs('Conductor', 0.03),
        created,
        updated: past(minutes),
      });
      const idPrestacion = vehicle.idreg;
      add('flotasAsignadas', { idServicio, idPrestacion, idFlota: last });
      const chain = passOn(vehicle, client, hands, created);
      if (isDone) owe(vehicle, chain, company, past(end));
      if (traveller) add('pasajeros', { idPrestacion, idPersona: traveller.idreg });
      if (company?.['pagoDemorado'] && isDone && minutes < -12 * DAY) {
        const idDetalleFactura = invoices.bill(company, fleet, vehicle, recogida);
        add('prestaciones', { ...vehicle, idDetalleFactura });
      }
      if (estado >= ACCEPTED && estado <= DONE)
        told(9, minutes - (type === BOOKING ? 20 : 1), vehicle, ACCEPTED);
      if (estado === ARRIVING) told(15, -1, vehicle, ARRIVING, { duration: 60 * random.int(3, 14) });
      if (isDone) told(20, end, vehicle, DONE);
      if (isPaid) told(24, end, vehicle, DONE, { pendiente: true });
      return estado;
    });
    if (state === PENDING && type === BOOKING && random.chance(0.1)) {
      for (const later of [30, 60]) {
        add('ofertas', {
          ...{ idServicio, idProveedor: staff[0].idreg, enviada: 1 },
          fecha: at(0, now + minutes + later),
        });
      }
    }

    const reached = states.every((one) => one === DONE) ? DONE : Math.min(RUNNING, Math.max(...states));
    yield {
      idreg: idServicio,
      idCliente: client?.idreg,
      idCreador: client && random.chance(0.5) ? null : random.pick(staff).idreg,
      tipo: type,
      estado: states[0] === ANNULLED ? random.pick([9, 10]) : reached,
      recogida,
      llegada: at(0, now + Math.ceil((end + 1) / 5) * 5).slice(0, 16),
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
      idServicioSiguiente: returns ? idServicio + 1 : null,
      created,
      updated: past(minutes),
    };
  }
  invoices.finish();

  function planTrip(place: number): Plan {
    const fleet = random.chance(0.6) ? 1 : random.int(2, FLEETS.length);
    const type = random.pick([...Array<number>(7).fill(BOOKING), REQUEST, REQUEST, REQUEST, STAND, STREET]);
    const isOwn = fleet === 1 && random.chance(0.1);
    const client = isOwn ? rows('clientes')[SAMPLE_CLIENT - 1] : random.pick(clients[fleet - 1]);
    const [from, to] = places.ride(fleet);
    const minutes = whenFor(type, place);
    return { type, fleet, minutes, client: type === STAND || type === STREET ? undefined : client, from, to };
  }

  function passOn(vehicle: Row, client: Row | undefined, hands: readonly number[], created: string): Row[] {
    const chain: Row[] = [];
    for (const [index, idFlotaReceptora] of hands.slice(1).entries()) {
      const tipo = vehicle['derivada'] ? 1 : 2;
      const link = { idPrestacion: vehicle.idreg, tipo, idFlotaEmisora: hands[index], idFlotaReceptora };
      const share = shareOf(tables, client, link, chain.at(-1));
      chain.push(add('colaboraciones', { ...link, ...share, created }));
    }
    return chain;
  }

  /** What the fleets owe each other, the platform and the clients who bring trips; half of it is invoiced. */
  function owe(vehicle: Row, chain: readonly Row[], company: Row | undefined, created: string): void {
    const importe = Number(vehicle['importe']);
    const driver = workers.get(Number(vehicle['idProveedor']));
    const idEmpresaReceptora = companies.get(Number(driver?.['idEmpresa']))?.['idFlota'];
    const payer = { idPrestacion: vehicle.idreg, baseImponible: importe, idEmpresaReceptora };
    const asked = (tipo: number, idEmpresaEmisora: unknown, comision: number) =>
      comision && importe && idEmpresaEmisora !== payer.idEmpresaReceptora
        ? [{ ...payer, tipo, idEmpresaEmisora, comision, total: cents(importe * comision) }]
        : [];
    const all = [
      ...owedFor(tables, vehicle, chain),
      ...(vehicle['idPayment'] === GATEWAY ? asked(2, 1, 0.02) : []),
      ...asked(6, company?.idreg, Number(company?.['comisionVariable'] ?? 0)),
    ];
    for (const one of all) {
      const isBilled = one['tipo'] === 4 && vehicle.idreg % 2 === 0;
      add('comisiones', { ...one, created, idDetalleFactura: isBilled ? invoices.owe(one, created) : null });
    }
  }

  /** Requests and hails are of the moment, bookings spread over the weeks. */
  function whenFor(type: number, place: number): number {
    if (type !== BOOKING) return place < 0.8 ? -random.int(30, 20 * DAY) : random.int(-14, 3);
    if (place < 0.3) return byDay(-random.int(1, 28));
    if (place < 0.7) return 5 * random.int(-36, 120);
    return byDay(random.int(1, 14));
  }

  /** A time of that day at which people travel. */
  function byDay(day: number): number {
    return day * DAY - now + 5 * random.int(66, 270);
  }

  function stateFor(type: number, minutes: number, end: number): number {
    if (type === STAND || type === STREET) return end < 0 ? DONE : RUNNING;
    if (end < -10) return random.chance(0.92) ? DONE : ANNULLED;
    if (minutes < -6) return random.chance(0.9) ? RUNNING : ACCEPTED;
    if (minutes < 0) return random.pick([WAITING, ARRIVING, RUNNING, ACCEPTED, PENDING]);
    if (minutes < 30)
      return random.pick([ON_THE_WAY, ARRIVING, ACCEPTED, ACCEPTED, ASSIGNED, CONFIRMED, PENDING]);
    return random.pick([PENDING, CONFIRMED, CONFIRMED, ASSIGNED, ACCEPTED, ACCEPTED]);
  }

  /** Without anybody free the trip has to wait, or is long over. */
  function whoDrives(state: number, fleet: number): [state: number, driver?: Row] {
    if (state < ASSIGNED || state > DONE) return [state];
    if (state >= ON_THE_WAY && state < DONE) {
      const free = drivers.free(fleet);
      if (free) return [state, free];
    }
    const driver = drivers.any(fleet);
    if (!driver) return [state === DONE ? ANNULLED : CONFIRMED];
    return state < ON_THE_WAY ? [state, driver] : state < RUNNING ? [CONFIRMED] : [DONE, driver];
  }

  function priceKind(company: Row | undefined, type: number): number {
    if (terms.get(Number(company?.['idAtributosCliente']))?.['usaTarifas']) return TARIFF;
    if (type !== BOOKING) return METER;
    return company && random.chance(0.15) ? QUOTE : random.chance(0.25) ? CLOSED : METER;
  }

  function needs(kind: 'Persona' | 'Vehiculo' | 'Conductor', chance: number): Values {
    return random.chance(chance) ? { [`idRequisitos${kind}`]: needValues(seed, kind) } : {};
  }
}

/** Clients by the fleet that their referral code leads to, or that took their company in. */
export function clientsByFleet({ rows }: Pick<Seed, 'rows'>): Row[][] {
  const codes = new Map(rows('referidosFlotas').map((link) => [link['idReferido'], Number(link['idFlota'])]));
  const companies = new Map(rows('empresas').map((row) => [row.idreg, Number(row['idFlota'])]));
  const fleets: Row[][] = FLEETS.map(() => []);
  for (const client of rows('clientes')) {
    const fleet = codes.get(client['idReferido']) ?? companies.get(Number(client['idEmpresa'])) ?? 1;
    // Companies send for a taxi more often than people do.
    for (let times = client['idEmpresa'] ? 4 : 1; times > 0; times--) fleets[fleet - 1]?.push(client);
  }
  return fleets.map((own) => (own.length ? own : fleets[0]));
}
