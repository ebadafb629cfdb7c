import { phone } from '../data/people.ts';
import { entity, type Row, type Seed, type Values } from '../engine/entity.ts';
import type { Random } from '../engine/random.ts';
import type { Store } from '../engine/store.ts';
import { attributeValues } from './atributos.ts';
import { placeOf, theTown } from '../town/town.ts';
import { ALONE, FLEETS } from './flotas.ts';
import { notify } from '../notify.ts';
import { managersOf, usersOfFleet } from './users.ts';

const [CLIENT, SELF_EMPLOYED, SUPPLIER] = [1, 3, 4];

const TRADES = [
  'Hotel',
  'Clínica',
  'Transportes',
  'Talleres',
  'Viajes',
  'Construcciones',
  'Asesoría',
  'Bodegas',
  'Residencia',
  'Escuela',
];
const NAMES = [
  'Montseny',
  'Empordà',
  'Mediterráneo',
  'La Plana',
  'Cap de Creus',
  'Sant Jordi',
  'del Ter',
  'Llevant',
  'Ebro',
  'Les Corts',
  'Miramar',
  'Canigó',
];

function taxNumber(random: Random, letter: string): string {
  const digits = String(random.int(10_000_000, 99_999_999));
  return letter ? `${letter}${digits}` : `${digits}${'TRWAGMYFPDXBNJZSQVHLCKE'[Number(digits) % 23]}`;
}

const common = (seed: Seed, idFlota: number | null): Values => ({
  idFlota,
  direccionFiscal: placeOf(theTown().addresses.any(seed.random, (FLEETS[Number(idFlota) - 1] ?? ALONE).towns))
    .direccion,
  telefono: phone(seed.random),
  created: seed.at(-seed.random.int(30, 1500), 540),
});

function* sampleCompanies(seed: Seed): Iterable<Values> {
  const { random, rows, count } = seed;
  for (const [index, { name }] of FLEETS.entries()) {
    yield {
      ...common(seed, index + 1),
      tipo: SUPPLIER,
      entidad: 2,
      codigo: `F${String(index + 1).padStart(3, '0')}`,
      nif: taxNumber(random, 'B'),
      razonSocial: `${name}, S.L.`,
      email: `oficina${index + 1}@quendra.test`,
      periodoFacturacion: 3,
      cuentaBancaria: 'ES7921000813610123456789',
      prefixNumFactura: `F${index + 1}-`,
    };
  }
  const drivers = rows('users').filter((user) => user['idRole'] === 20);
  for (const [index, user] of drivers.entries()) {
    yield {
      // One of them is a fleet alone.
      ...common(seed, index === 3 ? FLEETS.length + 1 : 1 + (index % FLEETS.length)),
      tipo: SELF_EMPLOYED,
      entidad: 1,
      codigo: `A${String(index + 1).padStart(4, '0')}`,
      nif: taxNumber(random, ''),
      razonSocial: `${user['nombre']} ${user['apellidos']}`,
      telefono: user['telefono'],
      email: user['email'],
      periodoFacturacion: 3,
    };
  }
  for (let index = 0; index < Math.max(12, Math.round(count / 10)); index++) {
    const isSubscriber = random.chance(0.35);
    yield {
      ...common(seed, random.int(1, FLEETS.length)),
      tipo: CLIENT,
      entidad: 2,
      codigo: `C${String(index + 1).padStart(4, '0')}`,
      nif: taxNumber(random, random.pick(['A', 'B', 'G'])),
      razonSocial: `${random.pick(TRADES)} ${random.pick(NAMES)}, ${random.pick(['S.L.', 'S.A.', 'S.C.P.'])}`,
      email: `administracion${index + 1}@empresa.test`,
      pagoDemorado: Number(isSubscriber),
      periodoFacturacion: isSubscriber ? random.int(1, 3) : null,
      comisionVariable: random.chance(0.1) ? 0.05 : null,
      idAtributosCliente: attributeValues(seed, 'Cliente', 0.1, { usaTarifas: isSubscriber }),
    };
  }
}

export const empresas = entity({
  plural: 'empresas',
  singular: 'empresa',
  columns: {
    idFlota: null,
    idCallCenter: null,
    tipo: CLIENT,
    entidad: 2,
    codigo: null,
    nif: '',
    razonSocial: '',
    direccionFiscal: '',
    registroMercantil: null,
    prefixNumFactura: null,
    telefono: '',
    telefono2: '',
    email: '',
    tipoIva: 0.1,
    tipoIrpf: 0,
    descuento: 0,
    comisionFija: null,
    comisionVariable: null,
    facturarComisiones: 0,
    idCobroComisiones: null,
    cuotaFijaApp: 0,
    cuotaFijaFlota: 0,
    variableApp: 0,
    variableFlota: 0,
    repartoComision: null,
    pagoDemorado: 0,
    idPagoDemorado: null,
    anticiparPagoDemorado: 0,
    facturarAutomaticamente: 0,
    enviarEmailAutomaticamente: 0,
    periodoFacturacion: null,
    diaPago: 0,
    diasGiro: 0,
    cuentaBancaria: null,
    trazabilidad: null,
    observaciones: null,
    idAtributosCliente: null,
    idRequisitosVehiculo: null,
    idRequisitosConductor: null,
    deleted: null,
  },
  relations: [
    'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
    'atributosConductor->requisitosConductor{idRequisitosConductor}',
  ],
  softDelete: true,
  rooms: (row) => ['empresas', row['tipo'] === CLIENT ? 'empresasCliente' : 'empresasProveedor'],
  visible: (user, store) => {
    if (user['idAbstractRole'] !== 6) return null;
    const own = companiesOf(store, user);
    return (row) => own.has(row.idreg);
  },
  saved: (row, before, { store }) => {
    if (before || row['tipo'] !== CLIENT) return;
    const data = { idEmpresa: row.idreg, empresa: row['razonSocial'] };
    notify(store, { type: 44, data, to: managersOf(store, row['idFlota']) });
  },
  rows: (seed) => sampleCompanies(seed),
});

/** Ties a person to a company, or alone makes somebody a client in their own name. */
export const clientes = entity({
  plural: 'clientes',
  singular: 'cliente',
  columns: { idUser: null, idEmpresa: null, esAdminEmpresa: 0, idReferido: null, deleted: null },
  softDelete: true,
  visible: (user, store) => {
    if (user['idAbstractRole'] !== 6) return null;
    const own = companiesOf(store, user);
    return (row) => row['idUser'] === user.idreg || (row['idEmpresa'] !== null && own.has(row['idEmpresa']));
  },
  computed: {
    flotas: (row, store) =>
      fleetsOf(row, store)
        .map((id) => store.table('flotas').get(id)?.['nombre'])
        .join(', ') || null,
    flotasIds: (row, store) => JSON.stringify(fleetsOf(row, store)),
  },
  params: {
    idFlota: (store, value) => {
      const known = usersOfFleet(store, value);
      return (row) =>
        known.has(row['idUser']) ||
        store.table('empresas').get(row['idEmpresa'])?.['idFlota'] === Number(value);
    },
  },
  rows: ({ random, rows }) => {
    const companies = rows('empresas').filter((row) => row['tipo'] === CLIENT);
    const codes = rows('referidos').length;
    const people = rows('users')
      .filter((user) => user['idAbstractRole'] === 6)
      .map((user) => {
        const company = user['idRole'] === 17 ? null : random.pick(companies);
        return {
          idUser: user.idreg,
          idEmpresa: company?.idreg ?? null,
          esAdminEmpresa: Number(company !== null && user['idRole'] === 19),
          // The sample client belongs to the first fleet, like the sample administrator.
          idReferido: user.idreg < 9 ? 1 : random.chance(0.7) ? random.int(1, codes) : null,
          created: user['created'],
          ...(user['email'] === 'secretaria@quendra.test' && { idReferido: 1 }),
        };
      });
    return [
      ...people,
      ...companies.map((company) => ({ idEmpresa: company.idreg, created: company['created'] })),
    ];
  },
});

/** Clients see themselves and their companies. */
const companiesOf = (store: Store, user: Row) =>
  new Set(
    store
      .table('clientes')
      .by('idUser', user.idreg)
      .map((link) => link['idEmpresa']),
  );

/** The fleets that the client's referral code leads to. */
const fleetsOf = (client: Row, store: Store) =>
  store
    .table('referidosFlotas')
    .by('idReferido', client['idReferido'])
    .map((link) => link['idFlota']);
