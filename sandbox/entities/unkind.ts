/*
 * Adds people, clients and trips that are easy to mistake for one another, and yields their keys
 * under a name for each case. The seed is shared with the other sample tables, so the constructor
 * first calls for those that have to be there already. Each case then goes through the same three
 * steps, person, client and booking, and book counts on so that no two taxis leave at the same
 * minute. Notifications come last, because they are picked from those that the bookings left
 * behind.
 */
import { entity, type Row, type Seed, type Values } from '../engine/entity.ts';
import { needOf } from '../notify.ts';
import { BOOKING, CONFIRMED, METER, PENDING, QUOTE } from '../trips/codes.ts';
import { Places } from '../trips/demand.ts';
import { numberOf } from '../trips/quotes.ts';
import { driveBetween, positionOf } from '../trips/route.ts';

/** What one easily takes for something else: the keys of its people, clients and trips. */
interface Case extends Values {
  name: string;
  /**
   * The lists keep the order in which rows were made, so a position says which person is meant, as
   * with clientes[1] and clientes[4] among the namesakes. They are optional, as the columns below
   * have empty lists.
   */
  users?: readonly number[];
  clientes?: readonly number[];
  servicios?: readonly number[];
}

const FLEET = 1;
/**
 * Keys of sample roles, which follow from their position in roles.ts: 'Cliente particular' and
 * 'Cliente de empresa'.
 */
const [PRIVATE, EMPLOYEE] = [17, 18];
/**
 * The key of the second sample account, `supervisor`; it shifts if the accounts in users.ts are
 * put in another order.
 */
const SUPERVISOR = 2;
/** More than one answer holds. */
const UNATTENDED = 240;
const [BOOKED, BOOKED_SEVERAL] = [11, 12];
const ACCEPTED = 2;

/**
 * The cases draw on one random source and one counter. A case put between two others therefore
 * moves the times of the later bookings and may change their rides.
 */
class Cases {
  private readonly places;
  private readonly company;
  /**
   * Bookings made so far, over all cases together.
   */
  private booked = 0;

  constructor(private readonly seed: Seed) {
    const { random, rows } = seed;
    // Everything else stands already, and stays as it is.
    for (const name of ['servicios', 'presupuestos', 'cuponesUsers', 'notifiedUsers']) rows(name);
    this.places = new Places({ random, rows });
    // A company of fleet 1 has to be among the sample rows. Without one this is undefined, and the
    // first company client, in household, fails on reading its idreg.
    this.company = rows('empresas').find(
      (one) => one['idFlota'] === FLEET && one['tipo'] === 1 && one['entidad'] === 2,
    )!;
  }

  *all(): Iterable<Case> {
    yield this.namesakes();
    yield this.household();
    yield this.twoClients();
    yield* this.agreedPrices();
    // Has to follow the cases, since it reads the notifications that book adds. As this is a
    // generator, it runs once the reader asks for more after the last case.
    this.unattended();
  }

  /** Five people of one name, two of them with a taxi to come. */
  private namesakes(): Case {
    // The numbers run from 633000101 to 633000105, so they differ in the last digit alone.
    const users = [1, 2, 3, 4, 5].map((one) => this.person('Maria', 'García Puig', `63300010${one}`));
    const clientes = users.map((user) => this.client(user));
    return {
      name: 'namesakes',
      users,
      clientes,
      servicios: [this.book(clientes[1]), this.book(clientes[4])],
    };
  }

  /** Three accounts with one telephone; the third one's trips are paid by a company. */
  private household(): Case {
    const people = ['Jordi Roura Vila', 'Neus Vila Camps', 'Pau Roura Vila'];
    const users = people.map((whole, index) => {
      // The first word is the name and the rest the surnames: 'Jordi Roura Vila' becomes 'Jordi'
      // and 'Roura Vila'.
      const [nombre, ...apellidos] = whole.split(' ');
      return this.person(nombre, apellidos.join(' '), '972600100', index === 2 ? EMPLOYEE : PRIVATE);
    });
    const clientes = users.map((user, index) => this.client(user, index === 2));
    return { name: 'household', users, clientes, servicios: clientes.map((one) => this.book(one)) };
  }

  /** Two people who travel at their own expense and at their company's, with a taxi to come for each. */
  private twoClients(): Case {
    const users = [
      this.person('Remei', 'Ferrer Costa', '633000201', EMPLOYEE),
      this.person('Oriol', 'Pla Sants', '633000202', EMPLOYEE),
    ];
    // Each person's own client comes first, then the company's: positions 0 and 1 are the first
    // person's, 2 and 3 the second's. That makes four trips for two people.
    const clientes = users.flatMap((user) => [this.client(user), this.client(user, true)]);
    return { name: 'twoClients', users, clientes, servicios: clientes.map((one) => this.book(one)) };
  }

  /** Bookings whose price nobody may work out anew: a quote that was accepted, an amount of the office's, a coupon. */
  private *agreedPrices(): Iterable<Case> {
    const { add, at, rows } = this.seed;
    const user = this.person('Glòria', 'Sala Benet', '633000301');
    const idCliente = this.client(user);
    const about = { users: [user], clientes: [idCliente] };

    // The amount of 118 is repeated as the quote's total and as the line's unit price and total;
    // these have to stay equal for the case to hold together.
    const quoted = this.book(idCliente, { estado: CONFIRMED, tipoImporte: QUOTE, importe: 118 });
    const vehicle = rows('prestaciones').find((one) => one['idServicio'] === quoted)!;
    // The next number after the quotes that are there: with 30 of them this one gets numberOf(31).
    const { idreg: idPresupuesto } = add('presupuestos', {
      idCliente,
      numero: numberOf(rows('presupuestos').length + 1),
      estado: ACCEPTED,
      emision: at(-3, 600),
      vencimiento: at(27, 600),
      importeTotal: 118,
      created: at(-4, 600),
    });
    const idDetallePresupuesto = add('detallesPresupuesto', {
      idPresupuesto,
      idPrestacion: vehicle.idreg,
      concepto: 'Traslado de invitados',
      importeUnitario: 118,
      total: 118,
      fecha: at(1, 600),
    }).idreg;
    // Vehicle and line point at each other, so the vehicle is booked first, the line is made with
    // its key, and the vehicle is then added again under the same idreg with the link filled in.
    add('prestaciones', { ...vehicle, idDetallePresupuesto });
    yield { name: 'acceptedQuote', ...about, servicios: [quoted] };

    // Without a tipoImporte of its own it keeps METER from book, so an amount of 45 stands on a
    // metered trip.
    const byHand = this.book(idCliente, { estado: CONFIRMED, importe: 45 });
    yield { name: 'priceByHand', ...about, servicios: [byHand] };

    const reduced = this.book(idCliente);
    // Minute 1439 is 23:59, so the coupon holds to the end of the twentieth day from now.
    add('cuponesUsers', { idCupon: 1, idUser: user, idServicio: reduced, expira: at(20, 1439) });
    yield { name: 'coupon', ...about, servicios: [reduced] };
  }

  /** Whoever looks after all fleets hears of each booking, and can't see to them all. */
  private unattended(): void {
    const { add, rows } = this.seed;
    const told = rows('notifications').filter(({ idNotificationType: type }) =>
      [BOOKED, BOOKED_SEVERAL].includes(Number(type)),
    );
    // Takes the last 240, or all of them if there are fewer. The bookings of the cases were added
    // last and are therefore among them. Two rows are needed for each: what has to be solved, and
    // who was told.
    for (const { idreg, idNotificationType } of told.slice(-UNATTENDED)) {
      const needToSolve = needOf(Number(idNotificationType));
      const idNotified = add('notified', { idNotification: idreg, action: 'notify', needToSolve }).idreg;
      add('notifiedUsers', { idUser: SUPERVISOR, idNotified });
    }
  }

  private person(nombre: string, apellidos: string, telefono: string, idRole = PRIVATE): number {
    const { add, at, rows } = this.seed;
    // The stored hash of the first user is taken over, so these people sign in with the same
    // password and nothing is hashed again.
    const [{ password }] = rows('users');
    // Counts the users that are there, so each new address gets a number of its own. The abstract
    // role below is fixed at 6, hence idRole has to be one of the client roles, 17 to 19.
    const number = rows('users').length + 1;
    return add('users', {
      nombre,
      apellidos,
      telefono,
      idRole,
      idAbstractRole: 6,
      validated: 3,
      acceptedPolicy: 1,
      password,
      email: `vecino${number}@correo.test`,
      created: at(-200),
      lastLogin: at(-2, 600),
    }).idreg;
  }

  private client(idUser: number, isForCompany = false): number {
    // Null stands for somebody who travels at their own expense.
    const idEmpresa = isForCompany ? this.company.idreg : null;
    return this.seed.add('clientes', { idUser, idEmpresa, idReferido: FLEET }).idreg;
  }

  /** A taxi for tomorrow, half an hour after the one before. */
  private book(idCliente: number, price: Values = {}): number {
    const { add, at } = this.seed;
    const [from, to] = this.places.ride(FLEET);
    // The counter moves after it is read: the first taxi leaves at minute 480, 08:00, the second
    // at 510, 08:30, and the twelfth at 810, 13:30.
    const minute = 480 + 30 * this.booked++;
    const drive = driveBetween(positionOf(from)!, positionOf(to)!);
    // The state is taken out because trip and vehicle both need it, and they have to agree. The
    // remaining price fields go to the vehicle alone.
    const { estado = PENDING } = price;
    const created = at(-1, minute);
    const { idreg: idServicio } = add('servicios', {
      idCliente,
      tipo: BOOKING,
      estado,
      numVehiculos: 1,
      idRoute: add('routes', {}).idreg,
      created,
      recogida: at(1, minute),
      llegada: at(1, minute + Math.ceil(drive.duration / 60)).slice(0, 16),
      recogidaIdUbicacion: from.idreg,
      recogidaSeleccion: 0,
      destinoIdUbicacion: to.idreg,
      destinoSeleccion: 0,
    });
    // The price is spread last so that it wins over METER and 0.
    const { idreg: idPrestacion }: Row = add('prestaciones', {
      idServicio,
      numVehiculo: 1,
      estado,
      tipoPasajero: 0,
      tipoImporte: METER,
      importe: 0,
      created,
      ...price,
    });
    add('flotasAsignadas', { idServicio, idPrestacion, idFlota: FLEET });
    const data = JSON.stringify({ idServicio });
    // These are the rows that unattended later looks for by type.
    add('notifications', { idNotificationType: BOOKED, idServicio, data, created });
    return idServicio;
  }
}

/** Tests find by name what is hard to tell apart. */
export const cases = entity({
  plural: 'cases',
  singular: 'case',
  internal: true,
  columns: { name: '', users: [], clientes: [], servicios: [] },
  rows: (seed) => new Cases(seed).all(),
});
