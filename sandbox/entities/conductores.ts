import { entity, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { attributeValues } from './atributos.ts';
import { notify } from '../notify.ts';
import { FLEETS } from './flotas.ts';
import { fleetOf, managersOf } from './users.ts';

const MODELS = [
  'Seat León',
  'Škoda Octavia',
  'Toyota Prius+',
  'Toyota Corolla',
  'Dacia Lodgy',
  'Mercedes Vito',
  'Volkswagen Caddy',
  'Ford Tourneo',
  'Tesla Model 3',
  'Kia Niro',
  'Hyundai Ioniq',
  'Peugeot Rifter',
];
const PLATE_LETTERS = 'BCDFGHJKLMNPRSTVWXYZ';

const companyFleet = (store: Store, idEmpresa: unknown) =>
  store.table('empresas').get(idEmpresa)?.['idFlota'];

const ofFleet = (store: Store, value: string) => (row: Row) =>
  companyFleet(store, row['idEmpresa']) === Number(value);

/** Roles whose people see only their own fleet. */
const seesOwnFleet = (user: Row) => Number(user['idAbstractRole']) >= 5;

export const vehiculos = entity({
  plural: 'vehiculos',
  singular: 'vehiculo',
  columns: {
    idArea: null,
    idEmpresa: null,
    tipo: null,
    propio: null,
    autonomo: null,
    descripcion: '',
    matricula: '',
    licencia: null,
    suplemento: null,
    idAtributosVehiculo: null,
    idRequisitosCliente: null,
    idRequisitosPersona: null,
    deleted: null,
  },
  relations: [
    'atributosCliente->requisitosCliente{idRequisitosCliente}',
    'atributosPersona->requisitosPersona{idRequisitosPersona}',
  ],
  computed: {
    countDispositivos: (row, store) => store.table('vehiculoDispositivo').by('idVehiculo', row.idreg).length,
  },
  params: { idFlota: ofFleet },
  visible: (user, store) => (seesOwnFleet(user) ? ofFleet(store, String(fleetOf(store, user))) : null),
  rows: (seed) => {
    const { random, rows } = seed;
    const owners = rows('empresas').filter((row) => row['tipo'] === 3 || row['tipo'] === 4);
    const areas = rows('areasFlotas');
    return owners.flatMap((empresa) =>
      Array.from({ length: empresa['tipo'] === 3 ? 1 : Math.max(4, Math.round(seed.count / 60)) }, () => ({
        idArea: areas.find((link) => link['idFlota'] === empresa['idFlota'])?.['idArea'] ?? 1,
        idEmpresa: empresa.idreg,
        descripcion: random.pick(MODELS),
        matricula: `${String(random.int(0, 9999)).padStart(4, '0')} ${['J', 'K', 'L', 'M'][random.int(0, 3)]}${random.pick([...PLATE_LETTERS])}${random.pick([...PLATE_LETTERS])}`,
        licencia: String(random.int(1, 980)),
        suplemento: random.chance(0.1) ? random.int(2, 12) : null,
        idAtributosVehiculo: attributeValues(seed, 'Vehiculo', 0.45, {
          plazas: random.pick([4, 4, 4, 6, 7, 8]),
          aireAcondicionado: true,
        }),
        created: seed.at(-random.int(10, 1400), 600),
      })),
    );
  },
});

export const vehiculoDispositivo = entity({
  plural: 'vehiculoDispositivo',
  singular: 'vehiculoDispositivo',
  names: ['vehiculosDispositivos'],
  columns: { idVehiculo: null, nombre: null, address: null, model: 1, data: null, deleted: null },
  rows: ({ random, rows }) =>
    rows('vehiculos')
      .filter(() => random.chance(0.25))
      .map((vehiculo) => {
        const address = Array.from({ length: 6 }, () => random.int(16, 255).toString(16).toUpperCase()).join(
          ':',
        );
        return { idVehiculo: vehiculo.idreg, nombre: `CAB-${random.int(1000, 9999)}`, address };
      }),
});

/** Everybody who works for a fleet; `esConductor` tells who drives. */
export const proveedores = entity({
  plural: 'proveedores',
  singular: 'proveedor',
  names: ['conductor', 'conductores'],
  columns: {
    idUser: null,
    idEmpresa: null,
    idVehiculo: null,
    esConductor: 1,
    vehiculoPropio: 1,
    alias: '',
    fueraServicio: 1,
    fueraTurno: 1,
    disponible: 0,
    validated: 0,
    idAtributosConductor: null,
    idRequisitosCliente: null,
    idRequisitosPersona: null,
    deleted: null,
  },
  relations: [
    'atributosCliente->requisitosCliente{idRequisitosCliente}',
    'atributosPersona->requisitosPersona{idRequisitosPersona}',
  ],
  owns: ['user'],
  softDelete: true,
  computed: {
    trackingCurrent: (row, store) => store.table('trackings').by('idProveedor', row.idreg)[0] ?? null,
    missingCoords: (row, store) => Number(!store.table('trackings').by('idProveedor', row.idreg).length),
    background: () => 0,
    dispositivoConectado: (row, store) =>
      Number(store.table('trackings').by('idProveedor', row.idreg)[0]?.['dispositivoConectado'] ?? 0),
    luzEncendida: (row, store) =>
      Number(store.table('trackings').by('idProveedor', row.idreg)[0]?.['luzEncendida'] ?? 0),
    lastLogin: (row, store) => store.table('users').get(row['idUser'])?.['lastLogin'] ?? null,
  },
  params: { idFlota: ofFleet },
  visible: (user, store) => {
    if (!seesOwnFleet(user)) return null;
    const own = ofFleet(store, String(fleetOf(store, user)));
    return (row) => row['idUser'] === user.idreg || own(row);
  },
  saved: (row, before, { store }) => {
    const user = store.table('users').get(row['idUser']);
    const data = { idProveedor: row.idreg, nombre: `${user?.['nombre']} ${user?.['apellidos']}` };
    const to = managersOf(store, companyFleet(store, row['idEmpresa']));
    if (!before && row['esConductor']) notify(store, { type: 47, data, to });
    if (before && !before['validated'] && row['validated']) notify(store, { type: 48, data, to });
  },
  rows: (seed) => {
    const { random, rows, add } = seed;
    const selfEmployed = rows('empresas').filter((row) => row['tipo'] === 3);
    const vehicles = new Map<unknown, number[]>();
    for (const { idEmpresa, idreg } of rows('vehiculos') as readonly (Row & { idEmpresa: number })[]) {
      vehicles.set(idEmpresa, [...(vehicles.get(idEmpresa) ?? []), idreg]);
    }
    const companyOf = new Map(selfEmployed.map((row) => [row['email'], row.idreg]));
    return rows('users')
      .filter((user) => user['idAbstractRole'] !== 6)
      .map((user, index) => {
        const drives = user['idAbstractRole'] === 7;
        // The sample accounts work for the first fleet.
        const company = companyOf.get(user['email']) ?? (user.idreg < 9 ? 1 : random.int(1, FLEETS.length));
        const atWork = drives && random.chance(0.6);
        const idVehiculo = drives ? (vehicles.get(company)?.shift() ?? null) : null;
        if (atWork && idVehiculo) {
          const town = rows('poblaciones')[random.int(0, 20)];
          add('trackings', {
            idProveedor: index + 1,
            lat: Number(town['lat']) + (random.next() - 0.5) / 40,
            lng: Number(town['lng']) + (random.next() - 0.5) / 40,
            occurredAt: seed.at(0, 480),
            dispositivoConectado: Number(random.chance(0.3)),
            luzEncendida: Number(random.chance(0.3)),
          });
        }
        return {
          idUser: user.idreg,
          idEmpresa: company,
          idVehiculo,
          esConductor: Number(drives),
          vehiculoPropio: Number(companyOf.has(user['email'])),
          alias: drives ? `T-${String(index + 1).padStart(3, '0')}` : String(user['nombre']),
          fueraServicio: Number(!atWork),
          fueraTurno: Number(!atWork),
          disponible: atWork ? random.pick([1, 1, 1, 3]) : 0,
          validated: Number(random.chance(0.95)),
          idAtributosConductor: drives ? attributeValues(seed, 'Conductor', 0.4) : null,
          created: user['created'],
        };
      });
  },
});

/** Where each driver was seen last. */
export const trackings = entity({
  plural: 'trackings',
  singular: 'tracking',
  internal: true,
  columns: {
    idProveedor: null,
    lat: null,
    lng: null,
    occurredAt: null,
    dispositivoConectado: 0,
    luzEncendida: 0,
  },
});

export const flotasOperadas = entity({
  plural: 'flotasOperadas',
  singular: 'flotaOperada',
  columns: { idProveedor: null, idFlota: null },
  rows: ({ random, rows }) => {
    const roles = new Map(rows('users').map((user) => [user.idreg, user['idAbstractRole']]));
    return rows('proveedores')
      .filter((row) => [3, 4].includes(Number(roles.get(Number(row['idUser'])))))
      .flatMap((row) =>
        random
          .some(rows('flotas').slice(0, FLEETS.length), 2)
          .map((flota) => ({ idProveedor: row.idreg, idFlota: flota.idreg })),
      );
  },
});

const WEEK = ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'];

export const turnos = entity({
  plural: 'turnos',
  singular: 'turno',
  columns: {
    idProveedor: null,
    descripcion: '',
    horario: 0,
    horaInicio: null,
    horaFin: null,
    inicio: null,
    final: null,
    ...Object.fromEntries(WEEK.map((day) => [day, 0])),
  },
  params: {
    idFlota: (store, value) => (row) =>
      companyFleet(store, store.table('proveedores').get(row['idProveedor'])?.['idEmpresa']) ===
      Number(value),
    // Sent for the page's title only.
    userName: () => () => true,
  },
  rows: ({ random, rows, at }) =>
    rows('proveedores')
      .filter((row) => row['esConductor'])
      .flatMap((row) => {
        const early = random.chance(0.5);
        const weekly = {
          idProveedor: row.idreg,
          descripcion: early ? 'Mañanas' : 'Tardes y noches',
          horaInicio: early ? '06:00' : '16:00',
          horaFin: early ? '16:00' : '02:00',
          ...Object.fromEntries(WEEK.map((day, index) => [day, Number(index < 5 || random.chance(0.3))])),
        };
        if (!random.chance(0.1)) return [weekly];
        const day = random.int(1, 20);
        const holiday = { idProveedor: row.idreg, descripcion: 'Guardia', horario: 1 };
        return [
          weekly,
          { ...holiday, inicio: at(day, 480).slice(0, 16), final: at(day + 2, 480).slice(0, 16) },
        ];
      }),
});
