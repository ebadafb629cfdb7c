import { person } from '../data/people.ts';
import { entity, isOutside, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { attributeValues } from './atributos.ts';
import { fleetOf, ofOwnFleet } from './own-fleet.ts';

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
    deleted: null,
  },
  relations: [
    'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
    'atributosConductor->requisitosConductor{idRequisitosConductor}',
  ],
  visible: (user, store) => {
    if (!isOutside(user)) return null;
    const own = ownClients(store, user);
    if (user['idAbstractRole'] === 6) return (row) => own.has(row['idCliente']);
    const ofFleet = ofOwnFleet(user, store)!;
    const clients = store.table('clientes');
    const isKnown = clients.declaration.params!['idFlota'](store, String(fleetOf(store, user)), user);
    return (row) => {
      const client = clients.get(row['idCliente']);
      return row['idFlota'] === null || ofFleet(row) || (!!client && isKnown(client));
    };
  },
  rows: (seed) => {
    const { random, rows } = seed;
    const clients = rows('clientes');
    // Companies send their guests, patients and pupils.
    const companies = clients.filter((link) => link['idEmpresa'] && !link['idUser']);
    const fleetOfCompany = new Map(rows('empresas').map((row) => [row.idreg, row['idFlota']]));
    const fleetOfCode = new Map(rows('referidosFlotas').map((row) => [row['idReferido'], row['idFlota']]));
    const travelsWith = ({ idreg, idEmpresa, idReferido }: Row) => ({
      idCliente: idreg,
      idFlota: fleetOfCompany.get(Number(idEmpresa)) ?? fleetOfCode.get(idReferido) ?? null,
    });
    const companions = Array.from({ length: Math.round(clients.length * 0.8) }, (_, index) => ({
      ...person(random, 5000 + index),
      // The sample client has companions.
      ...travelsWith(index < 3 ? clients[0] : random.pick(random.chance(0.4) ? companies : clients)),
      cargoPasajero: Number(random.chance(0.3)),
      observaciones: random.chance(0.1) ? 'Espera en la puerta principal' : null,
      ...(random.chance(0.08) && { idAtributosPersona: attributeValues(seed, 'Persona', 0.5) }),
    }));
    const fleets = rows('flotas').length;
    // People who call and travel for nobody, each known to one fleet.
    const callers = Array.from({ length: Math.round(clients.length * 0.3) }, (_, index) => ({
      ...person(random, 50_000 + index),
      idFlota: 1 + (index % fleets),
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
