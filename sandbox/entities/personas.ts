/*
 * Keeps the people who travel and decides who may see them. A client sees those tied to one of its
 * own `clientes` rows, drivers and hotels see those they entered themselves, and a fleet's view
 * depends on who entered the person. That is why `saving` records `enteredBy` itself: the
 * visibility rules read it later. Seeding makes companions, who belong to a client, and callers,
 * who belong only to a fleet.
 */
import { person } from '../data/people.ts';
import { entity, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { attributeValues } from './atributos.ts';
import { fleetOf, ofOwnFleet, seenWith, type Sight, visibleTo } from './own-fleet.ts';

/**
 * Must stay equal to the role that `visibleTo` maps to `hotel`, as `isGuest` recognises a hotel's
 * guests by it.
 */
const HOTEL = 8;

/** Whom a hotel has entered, only the fleet reads that drives them. */
const isGuest = (store: Store, { enteredBy }: Row) =>
  store.table('users').get(enteredBy)?.['idAbstractRole'] === HOTEL;

/**
 * Goes from the person through `pasajeros` to the `prestaciones` they ride in, and from there to
 * the fleets assigned. One match is enough; a person without any ride matches no fleet.
 */
const isDrivenBy = (store: Store, { idreg }: Row, idFlota: unknown) =>
  store
    .table('pasajeros')
    .by('idPersona', idreg)
    .flatMap(({ idPrestacion }) => store.table('flotasAsignadas').by('idPrestacion', idPrestacion))
    .some((link) => link['idFlota'] === idFlota);

/** A new one isn't anybody's yet. */
const enteredByOneself: Sight = (user) => (row) =>
  row['enteredBy'] === user.idreg || (!row.idreg && !row['idCliente']);

/** Who travels on behalf of a client. */
export const personas = entity({
  plural: 'personas',
  singular: 'persona',
  writers: 'everybody',
  softDelete: true,
  heldBy: ['pasajeros'],
  required: ['nombre', 'apellidos', 'telefono'],
  columns: {
    idCliente: null,
    idFlota: null,
    nombre: '',
    apellidos: '',
    telefono: '',
    email: '',
    cargoPasajero: 1,
    observaciones: null,
    idAtributosPersona: null,
    idRequisitosVehiculo: null,
    idRequisitosConductor: null,
    enteredBy: null,
    deleted: null,
  },
  relations: [
    'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
    'atributosConductor->requisitosConductor{idRequisitosConductor}',
  ],
  visible: visibleTo({
    // Guests are tested first and by assignment alone. A guest without client or fleet would
    // otherwise pass `ofNobody` and show up for every fleet.
    fleet: (user, store) => {
      const ofFleet = ofOwnFleet(user, store);
      const ofClient = seenWith('clientes', 'idCliente')(user, store);
      // Both must be null: a person with a client but no fleet is left to the client's own
      // visibility.
      const ofNobody = ({ idFlota, idCliente }: Row) => idFlota === null && idCliente === null;
      return (row) =>
        isGuest(store, row)
          ? isDrivenBy(store, row, fleetOf(store, user))
          : ofNobody(row) || !!ofFleet?.(row) || !!ofClient?.(row);
    },
    client: (user, store) => {
      const own = ownClients(store, user);
      return (row) => own.has(row['idCliente']);
    },
    driver: enteredByOneself,
    hotel: enteredByOneself,
  }),
  brings: [
    ...['nombre', 'apellidos', 'telefono', 'cargoPasajero', 'observaciones', 'idCliente', 'idFlota'],
    ...['idAtributosPersona', 'idRequisitosVehiculo', 'idRequisitosConductor'],
  ],
  hidden: ['enteredBy'],
  // `enteredBy` comes after the spread, so a value sent along is overridden. It is set once, at
  // creation, and null when no user is at hand; later saves keep what was there.
  saving: (values, before, { user }) => ({
    ...values,
    enteredBy: before ? before['enteredBy'] : (user?.idreg ?? null),
  }),
  rows: (seed) => {
    const { random, rows } = seed;
    const clients = rows('clientes');
    // Companies send their guests, patients and pupils.
    const companies = clients.filter((link) => link['idEmpresa'] && !link['idUser']);
    const fleetOfCompany = new Map(rows('empresas').map((row) => [row.idreg, row['idFlota']]));
    const fleetOfCode = new Map(rows('referidosFlotas').map((row) => [row['idReferido'], row['idFlota']]));
    // The company's fleet comes before that of the referral code. A client with neither gives a
    // null `idFlota`.
    const travelsWith = ({ idreg, idEmpresa, idReferido }: Row) => ({
      idCliente: idreg,
      idFlota: fleetOfCompany.get(Number(idEmpresa)) ?? fleetOfCode.get(idReferido) ?? null,
    });
    // With 50 clients this makes 40 companions and, below, 15 callers. The first three go to the
    // first client; each later one has a 40% chance of being drawn from the companies alone. The
    // numbers passed to `person` start at 5000 here and at 50,000 for the callers, so the two
    // ranges stay apart up to 45,000 companions.
    const companions = Array.from({ length: Math.round(clients.length * 0.8) }, (_, index) => ({
      ...person(random, 5000 + index),
      // The sample client has companions.
      ...travelsWith(index < 3 ? clients[0] : random.pick(random.chance(0.4) ? companies : clients)),
      cargoPasajero: Number(random.chance(0.3)),
      observaciones: random.chance(0.1) ? 'Espera en la puerta principal' : null,
      ...(random.chance(0.08) && { idAtributosPersona: attributeValues(seed, 'Persona', 0.5) }),
    }));
    // Callers are dealt out in turn: with three fleets, indexes 0 to 3 get fleets 1, 2, 3 and 1.
    // This counts on the fleets being numbered from 1 without gaps.
    const fleets = rows('flotas').length;
    // People who call and travel for nobody, each known to one fleet.
    const callers = Array.from({ length: Math.round(clients.length * 0.3) }, (_, index) => ({
      ...person(random, 50_000 + index),
      idFlota: 1 + (index % fleets),
      cargoPasajero: Number(index % 5 < 3),
      ...(random.chance(0.1) && {
        idRequisitosVehiculo: attributeValues(seed, 'Vehiculo', 0.2, { plazas: null }),
      }),
    }));
    return [...companions, ...callers];
  },
});

/** The clients that somebody is: in person, and for each company. */
export const ownClients = (store: Store, user: Row) =>
  new Set<unknown>(
    store
      .table('clientes')
      .by('idUser', user.idreg)
      .map((link) => link.idreg),
  );
