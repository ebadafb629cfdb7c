import { person } from '../data/people.ts';
import { entity } from '../engine/entity.ts';
import { attributeValues } from './atributos.ts';

/** Who travels on behalf of a client. */
export const personas = entity({
  plural: 'personas',
  singular: 'persona',
  writers: 'everybody',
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
    if (user['idAbstractRole'] !== 6) return null;
    const own = new Set(
      store
        .table('clientes')
        .by('idUser', user.idreg)
        .map((link) => link.idreg),
    );
    return (row) => own.has(Number(row['idCliente']));
  },
  rows: (seed) => {
    const { random, rows } = seed;
    const clients = rows('clientes');
    return Array.from({ length: Math.round(clients.length * 0.8) }, (_, index) => ({
      ...person(random, 5000 + index),
      // The sample client has companions.
      idCliente: index < 3 ? 1 : random.pick(clients).idreg,
      cargoPasajero: Number(random.chance(0.3)),
      observaciones: random.chance(0.1) ? 'Espera en la puerta principal' : null,
      ...(random.chance(0.08) && { idAtributosPersona: attributeValues(seed, 'Persona', 0.5) }),
    }));
  },
});
