/*
 * Sets up two linked tables: companies, and the links that make a person a client alone or through
 * a company. Sample companies come in a fixed sequence, the fleets' own first, because other code
 * takes such a company's number to equal its fleet's; the sample links are then built from those
 * companies and the users. Saving a new client company also adds a link for its founder and tells
 * the fleet's managers. What a client sees or may change follows from the links that aren't marked
 * as deleted, while fleets go by the company's fleet and the referral codes.
 */
import { phone } from '../data/people.ts';
import type { Call } from '../engine/action.ts';
import { entity, isStaff, type Row, type Seed, type Values } from '../engine/entity.ts';
import type { Random } from '../engine/random.ts';
import type { Store } from '../engine/store.ts';
import { attributeValues } from './atributos.ts';
import { placeOf, theTown } from '../town/town.ts';
import { ALONE, FLEETS } from './flotas.ts';
import { notify } from '../notify.ts';
import {
  fleetOf,
  managersOf,
  ownsFleet,
  type Sight,
  usersOfFleet,
  visibleTo,
  workplaceOf,
} from './own-fleet.ts';
import { normalizeText } from '../../core/util/text.ts';

/** An account number of this country, with the check digits that fit. */
function account(digits: string): string {
  // The IBAN rule: the country letters and two zeros go behind the digits as numbers (E is 14, S
  // is 28), and the check is 98 minus the remainder by 97. A remainder of 7 gives 91; the result
  // lies between 2 and 98, hence the padding. BigInt is needed because 26 digits are beyond what a
  // Number holds exactly.
  const check = 98n - (BigInt(`${digits}142800`) % 97n);
  return `ES${String(check).padStart(2, '0')}${digits}`;
}

/**
 * Values of tipo. The rooms below treat whatever isn't CLIENT as a supplier, so SELF_EMPLOYED
 * falls on that side too.
 */
const [CLIENT, SELF_EMPLOYED, SUPPLIER] = [1, 3, 4];
/**
 * Values of entidad. The sample links depend on them: a NATURAL client company is matched to its
 * person by email, while LEGAL ones get employees.
 */
const [NATURAL, LEGAL] = [1, 2];
const [TRANSFER, DIRECT_DEBIT, BILL] = [2, 3, 6];
const [WEEKLY, MONTHLY] = [1, 3];

/** What a company does says how it travels: hotels send their guests, clinics their patients. */
const TRADES: readonly { name: string; commission?: number; needs?: Values; subscribes: number }[] = [
  { name: 'Hotel', commission: 0.05, subscribes: 0.2 },
  { name: 'Clínica', needs: { adaptado: true }, subscribes: 0.9 },
  { name: 'Transportes', subscribes: 0.5 },
  { name: 'Talleres', subscribes: 0.3 },
  { name: 'Viajes', commission: 0.1, needs: { maleteroGrande: true }, subscribes: 0.4 },
  { name: 'Construcciones', subscribes: 0.5 },
  { name: 'Asesoría', subscribes: 0.4 },
  { name: 'Bodegas', subscribes: 0.2 },
  { name: 'Residencia', needs: { adaptado: true }, subscribes: 0.9 },
  { name: 'Escuela', subscribes: 0.7 },
];
/**
 * The number of places matters together with the number of trades: clientCompany gives each pair
 * once per cycle only while the count of trades plus one shares no factor with the count of
 * places, as 11 and 12 do now. An eleventh trade would give 12 and 12, and each trade would keep
 * repeating a single place.
 */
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
const NOTES = [
  'Confirmar siempre con recepción.',
  'Los vales van firmados por el pasajero.',
  'Facturar por centro de coste.',
];

/**
 * With a letter, the eight digits simply follow it. Without one, the number is a person's and ends
 * in the check letter found at its remainder by 23: 10000000 leaves 14, which is Z.
 */
function taxNumber(random: Random, letter: string): string {
  const digits = String(random.int(10_000_000, 99_999_999));
  return letter ? `${letter}${digits}` : `${digits}${'TRWAGMYFPDXBNJZSQVHLCKE'[Number(digits) % 23]}`;
}

/**
 * Callers spread this first, so that their own telefono, direccionFiscal or created replaces the
 * one drawn here. idFlota counts from 1; null, or a number past the end of FLEETS, finds no entry
 * and takes its address from the towns of ALONE.
 */
const common = (seed: Seed, idFlota: number | null): Values => ({
  idFlota,
  direccionFiscal: placeOf(theTown().addresses.any(seed.random, (FLEETS[Number(idFlota) - 1] ?? ALONE).towns))
    .direccion,
  telefono: phone(seed.random),
  created: seed.at(-seed.random.int(30, 1500), 540),
});

/**
 * The order of the yields is part of the data. The fleets' companies come first, so that company 1
 * belongs to fleet 1 and so on: ownsItsFleet compares the two numbers, and the sample fleets store
 * their idEmpresa by the same count. Anything yielded before them would shift those numbers.
 */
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
  // Drivers are dealt out to the fleets in turn, except the fourth: indexes 0, 1 and 2 go to
  // fleets 1, 2 and 3, index 3 to fleet 4, which is ALONE, and index 4 to fleet 2.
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
      cuentaBancaria: account(`210004184502${random.int(10_000_000, 99_999_999)}`),
    };
  }
  // There are at least 40 client companies, and more only for a large sample: a count of 1,000
  // still gives 40, one of 6,000 gives 60.
  for (let index = 0; index < Math.max(40, Math.round(count / 100)); index++) {
    yield clientCompany(seed, index);
  }
  // Some private clients are billed under their own name.
  const people = rows('users').filter((user) => user['idRole'] === 17 && user.idreg > 8);
  // Takes one in ten, beginning with the first. The company must keep the user's email as it is,
  // because the sample links find its owner by that email alone.
  for (const user of people.filter((_user, index) => index % 10 === 0)) {
    yield {
      ...common(seed, random.int(1, FLEETS.length)),
      tipo: CLIENT,
      entidad: NATURAL,
      nif: taxNumber(random, ''),
      razonSocial: `${user['nombre']} ${user['apellidos']}`,
      telefono: user['telefono'],
      email: user['email'],
      facturarAutomaticamente: 1,
      enviarEmailAutomaticamente: 1,
      periodoFacturacion: 0,
      idPagoDemorado: TRANSFER,
      idAtributosCliente: attributeValues(seed, 'Cliente', 0),
      created: user['created'],
    };
  }
  yield hotel(seed);
}

/** The company that owns a fleet has the fleet's own number; other suppliers work for one. */
export const ownsItsFleet = ({ idreg, idFlota }: Row): boolean => idreg === idFlota;

/** The house whose reception asks for taxis with the collaborator's account. */
export const HOTEL = 'Hotel Garbí';

/**
 * The fiscal address is that of the site called HOTEL in the first town of the first fleet, and
 * replaces the random one from common. The lookup is asserted to succeed, so renaming the hotel or
 * reordering that fleet's towns needs a matching site in the town.
 */
function hotel(seed: Seed): Values {
  const { addresses } = theTown();
  const site = addresses.sites.find(({ name, town }) => name === HOTEL && town.name === FLEETS[0].towns[0])!;
  return {
    ...common(seed, 1),
    tipo: SUPPLIER,
    entidad: LEGAL,
    codigo: 'H001',
    nif: taxNumber(seed.random, 'B'),
    razonSocial: `${HOTEL}, S.L.`,
    email: 'colaborador@quendra.test',
    periodoFacturacion: MONTHLY,
    comisionVariable: 0.05,
    idCobroComisiones: TRANSFER,
    facturarComisiones: 1,
    cuentaBancaria: account('21000418450200051332'),
    direccionFiscal: placeOf({ ...site, name: '' }).direccion,
  };
}

/** Each name once: the trades in turn, and beyond them with a number. */
function clientCompany(seed: Seed, index: number): Values {
  const { random } = seed;
  const { name, commission, needs, subscribes } = TRADES[index % TRADES.length];
  // Counts the full passes through the trades; adding it to the index shifts the places by one on
  // each pass. Without it, ten trades against twelve places would repeat a pair after 60 companies
  // instead of 120.
  const round = Math.floor(index / TRADES.length);
  // Index 0 gives Hotel Montseny; index 10 is a hotel again, but with place (10 + 1) % 12 = 11,
  // Hotel Canigó.
  const place = NAMES[(index + round) % NAMES.length];
  // Goes up once all 120 pairs are used: index 120 comes back to Hotel Montseny and is called
  // Hotel Montseny 2.
  const again = Math.floor(index / (TRADES.length * NAMES.length));
  const title = `${name} ${place}${again ? ` ${again + 1}` : ''}`;
  const isSubscriber = random.chance(subscribes);
  // DIRECT_DEBIT stands twice in the list to make it more frequent. Whoever doesn't subscribe has
  // no deferred payment, hence null.
  const idPagoDemorado = isSubscriber ? random.pick([TRANSFER, DIRECT_DEBIT, DIRECT_DEBIT, BILL]) : null;
  // Direct debits and bills need an account to charge. A company that earns commission gets one
  // below as well, since its commission is paid by transfer.
  const paysByAccount = idPagoDemorado === DIRECT_DEBIT || idPagoDemorado === BILL;
  // Drops spaces and punctuation but keeps digits, so that a repeated name has an address of its
  // own: Hotel Montseny 2 becomes hotelmontseny2.
  const domain = normalizeText(title)
    .replace(/[^a-z\d]/gi, '')
    .toLowerCase();
  // Spreading false or undefined adds no keys, so a company without subscription, commission or
  // vehicle needs leaves those columns out of its row. diasGiro is above zero for bills alone.
  return {
    ...common(seed, 1 + (index % FLEETS.length)),
    tipo: CLIENT,
    entidad: LEGAL,
    codigo: `C${String(index + 1).padStart(4, '0')}`,
    nif: taxNumber(random, random.pick(['A', 'B'])),
    razonSocial: `${title}, ${random.pick(['S.L.', 'S.L.', 'S.A.', 'S.C.P.'])}`,
    telefono: `972${String(random.int(300_000, 399_999))}`,
    email: `info@${domain}.test`,
    ...(isSubscriber && {
      pagoDemorado: 1,
      idPagoDemorado,
      anticiparPagoDemorado: Number(random.chance(0.4)),
      periodoFacturacion: random.pick([WEEKLY, MONTHLY, MONTHLY, MONTHLY]),
      diaPago: random.pick([0, 5, 15]),
      diasGiro: idPagoDemorado === BILL ? random.pick([30, 60, 90]) : 0,
      enviarEmailAutomaticamente: 1,
      trazabilidad: random.chance(0.4) ? 'Centro de coste#Nº de pedido' : null,
    }),
    ...(commission && {
      comisionVariable: commission,
      idCobroComisiones: TRANSFER,
      facturarComisiones: 1,
    }),
    cuentaBancaria:
      paysByAccount || commission ? account(`210004184502${random.int(10_000_000, 99_999_999)}`) : null,
    observaciones: random.chance(0.2) ? random.pick(NOTES) : null,
    idAtributosCliente: attributeValues(seed, 'Cliente', 0.1, { usaTarifas: isSubscriber }),
    ...(needs && { idRequisitosVehiculo: attributeValues(seed, 'Vehiculo', 0, { plazas: null, ...needs }) }),
  };
}

/** Set by the staff alone; clients send their whole record all the same. */
const TERMS = [
  ...['tipo', 'codigo', 'tipoIva', 'descuento', 'comisionFija', 'comisionVariable', 'facturarComisiones'],
  ...['idCobroComisiones', 'pagoDemorado', 'anticiparPagoDemorado', 'diaPago', 'diasGiro', 'observaciones'],
];

/** What clients send of a company changes nothing of its terms. */
function keepTerms(values: Values, before: Row | undefined, { store, user }: Call): Values {
  // Role 5 creates companies in its own fleet, whatever idFlota was sent. For role 6 a change to
  // an existing company has each of TERMS put back from the stored row: a descuento of 0.5 sent
  // over a stored 0 is saved as 0. tipo is set last, so it ends as CLIENT even over the value put
  // back.
  if (user?.['idAbstractRole'] === 5 && !before) return { ...values, idFlota: fleetOf(store, user) };
  if (user?.['idAbstractRole'] !== 6) return values;
  const kept = TERMS.map((name) => [name, before?.[name]]);
  return { ...values, ...(before && Object.fromEntries(kept)), tipo: CLIENT };
}

/** A new client company is tied to whoever founds it, or whom the staff found it for; else it stands alone. */
function tieToFounder(row: Row, { store, user, query, body }: Call): void {
  // A client founds a company for itself, and an idUser in its query is ignored. For others the
  // query names the person; a missing, zero or non-numeric value becomes null.
  const idUser = user?.['idAbstractRole'] === 6 ? user.idreg : Number(query['idUser']) || null;
  const own = store.table('clientes').by('idUser', idUser);
  // The code sent with the request comes first, then the first one found among the links read
  // above, which is why they are read before the new link is added.
  const idReferido = body?.['idReferido'] ?? own.find((link) => link['idReferido'])?.['idReferido'] ?? null;
  // The founder has to be an administrator of the company: companiesRunBy counts only such links,
  // and the founder's right to change the company later rests on it.
  store.table('clientes').add({ idUser, idEmpresa: row.idreg, esAdminEmpresa: 1, idReferido });
}

/** Where somebody works, and their fleet's own company, which writes the invoices of its trips. */
const ofWorkplace: Sight = (user, store) => {
  // Both numbers are looked up once, when the sight is made, and not for each row. A fleet without
  // a company of its own adds nothing here, since no row has an empty number.
  const own = [workplaceOf(store, user), store.table('flotas').get(fleetOf(store, user))?.['idEmpresa']];
  return (row) => own.includes(row.idreg);
};

/**
 * A client may create a company without any link to it, but change only those in companiesRunBy.
 * Staff may create one too, and change those that ownsFleet grants them by the stored idFlota.
 */
export const empresas = entity({
  plural: 'empresas',
  singular: 'empresa',
  seenLater: true,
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
  cascade: ['clientes'],
  heldBy: ['proveedores', 'vehiculos', 'flotas', 'facturas'],
  // Clients found companies, and look after those that they administer.
  writers: (user, row, store) =>
    user['idAbstractRole'] === 6
      ? !row || companiesRunBy(store, user).has(row.idreg)
      : isStaff(user) && (!row || ownsFleet(user, row['idFlota'], store)),
  saving: keepTerms,
  rooms: (row) => ['empresas', row['tipo'] === CLIENT ? 'empresasCliente' : 'empresasProveedor'],
  visible: visibleTo({
    // And the one that runs the platform.
    fleet: (user, store) => {
      const fleet = fleetOf(store, user);
      return (row) => row['idFlota'] === fleet || row.idreg === 1;
    },
    // Sees more than it may change: a plain employee's link is enough to see the company, while
    // writers asks for an administrator's.
    client: (user, store) => {
      const own = companiesOf(store, user);
      return (row) => own.has(row.idreg);
    },
    driver: ofWorkplace,
    hotel: ofWorkplace,
  }),
  // Who it is and how it pays: whoever drives for it writes its invoice.
  brings: [
    ...['idFlota', 'tipo', 'entidad', 'codigo', 'nif', 'razonSocial', 'direccionFiscal', 'registroMercantil'],
    ...['telefono', 'email', 'prefixNumFactura', 'tipoIva', 'tipoIrpf', 'trazabilidad', 'idAtributosCliente'],
    ...[
      'pagoDemorado',
      'idPagoDemorado',
      'anticiparPagoDemorado',
      'periodoFacturacion',
      'diaPago',
      'diasGiro',
    ],
    ...['facturarAutomaticamente', 'enviarEmailAutomaticamente', 'cuentaBancaria'],
  ],
  // Runs its steps for new client companies only; an update or a supplier ends at the first check.
  // The link is added before the managers are told, and whoever made the company isn't notified of
  // their own doing.
  saved: (row, before, call) => {
    const { store } = call;
    if (before || row['tipo'] !== CLIENT) return;
    tieToFounder(row, call);
    const data = { idEmpresa: row.idreg, empresa: row['razonSocial'] };
    const to = managersOf(store, row['idFlota']).filter((id) => id !== call.user?.idreg);
    notify(store, { type: 44, data, to });
  },
  rows: (seed) => sampleCompanies(seed),
});

/** Ties a person to a company, or alone makes somebody a client in their own name. */
export const clientes = entity({
  plural: 'clientes',
  singular: 'cliente',
  columns: { idUser: null, idEmpresa: null, esAdminEmpresa: 0, idReferido: null, deleted: null },
  softDelete: true,
  heldBy: ['servicios', 'presupuestos'],
  visible: visibleTo({
    // Those whose trips come to its fleet: it could do nothing with a trip of the others.
    fleet: (user, store) => {
      // fleetsServing returns numbers and includes compares without converting, so the fleet has
      // to be a number too.
      const fleet = Number(fleetOf(store, user));
      return (row) => {
        const serving = fleetsServing(store, row);
        return !serving.length || serving.includes(fleet);
      };
    },
    client: (user, store) => {
      // companiesRunBy leaves out links without a company, and that matters here: a null in the
      // set would match the companyless link of every other person. An administrator sees the
      // links of the whole company, a plain employee just their own.
      const own = companiesRunBy(store, user);
      return (row) => row['idUser'] === user.idreg || own.has(row['idEmpresa']);
    },
    hotel: (user, store) => {
      // Starts from the user's supplier record, because a trip's idCreador is matched against that
      // record's number and not the user's. The trips are gone through once, and each row is then
      // a lookup in the set.
      const [own] = store.table('proveedores').by('idUser', user.idreg);
      const booked = new Set(
        store
          .table('servicios')
          .by('idCreador', own?.idreg)
          .map((trip) => trip['idCliente']),
      );
      return (row) => booked.has(row.idreg);
    },
  }),
  brings: ['idUser', 'idEmpresa', 'esAdminEmpresa', 'idReferido'],
  computed: {
    // Names only the fleets that the referral code leads to, unlike fleetsServing: a client
    // without a code whose company belongs to fleet 2 has null here and [] in flotasIds, though
    // fleet 2 serves it.
    flotas: (row, store) =>
      fleetsOf(row, store)
        .map((id) => store.table('flotas').get(id)?.['nombre'])
        .join(', ') || null,
    flotasIds: (row, store) => JSON.stringify(fleetsOf(row, store)),
  },
  params: {
    // Matches by the person or by the company's fleet; the referral code plays no part.
    idFlota: (store, value) => {
      const known = usersOfFleet(store, value);
      return (row) =>
        known.has(row['idUser']) ||
        store.table('empresas').get(row['idEmpresa'])?.['idFlota'] === Number(value);
    },
  },
  rows: ({ random, rows }) => {
    const companies = rows('empresas').filter((row) => row['tipo'] === CLIENT);
    const legal = companies.filter((row) => row['entidad'] === LEGAL);
    // Keyed by email, the one value that a private client's company shares with its user.
    const founders = new Map(
      companies.filter((row) => row['entidad'] === NATURAL).map((row) => [row['email'], row]),
    );
    const codes = rows('referidos').length;
    const users = rows('users').filter((user) => user['idAbstractRole'] === 6);
    // Every company that has people has one who looks after it.
    const employed = users.filter((user) => user['idRole'] !== 17).length;
    // One company for every twelve employees, but no fewer than 16 as long as there are that many:
    // 100 employees give 16 companies, 240 give 20.
    const staffed = legal.slice(0, Math.max(16, Math.ceil(employed / 12)));
    let employees = 0;
    const people = users.map((user) => {
      const role = user['idRole'];
      const created = user['created'];
      if (role === 17) {
        // The sample client belongs to the first fleet, like the sample administrator.
        const idReferido = user.idreg < 9 ? 1 : random.chance(0.7) ? random.int(1, codes) : null;
        return { idUser: user.idreg, idReferido, created };
      }
      // The secretary whose account is there to be tried out looks after a hotel of the first fleet.
      const isTried = user['email'] === 'secretaria@quendra.test';
      // Employees go round the staffed companies. With 16 of them, employees 0 to 15 get one each
      // and administer it; number 16 starts again at the first, as an administrator only with role
      // 19. The account to be tried out is placed by hand but still takes up a turn.
      const company = isTried ? legal[0] : staffed[employees % staffed.length];
      const isFirst = employees++ < staffed.length;
      return {
        idUser: user.idreg,
        idEmpresa: company.idreg,
        created,
        esAdminEmpresa: Number(isFirst || role === 19),
        idReferido: company['idFlota'],
      };
    });
    const own = users.flatMap((user) => {
      const company = founders.get(user['email']);
      return company ? [{ company, idUser: user.idreg }] : [];
    });
    // A company's idFlota also serves as its idReferido, because the sample codes begin with one
    // per fleet, in the order of the fleets. Legal companies get a further link without a person,
    // and whoever is billed under their own name has two links, one without the company and one
    // with it.
    return [
      ...people,
      ...[...legal.map((company) => ({ company, idUser: null })), ...own].map(({ company, idUser }) => ({
        idUser,
        idEmpresa: company.idreg,
        esAdminEmpresa: 1,
        idReferido: company['idFlota'],
        created: company['created'],
      })),
    ];
  },
});

/** Clients see themselves and their companies. */
export const companiesOf = (store: Store, user: Row) =>
  new Set(linksOf(store, user).map((link) => link['idEmpresa']));

/** The companies whose people and trips somebody looks after. */
export const companiesRunBy = (store: Store, user: Row) =>
  new Set<unknown>(
    linksOf(store, user).flatMap((link) =>
      link['esAdminEmpresa'] && link['idEmpresa'] ? [link['idEmpresa']] : [],
    ),
  );

/**
 * Soft deletion leaves the row in place with a mark, so it has to be filtered out here; otherwise
 * a removed link would still open the company to its former member.
 */
export const linksOf = (store: Store, user: Row): readonly Row[] =>
  store
    .table('clientes')
    .by('idUser', user.idreg)
    .filter((link) => !link['deleted']);

/** The fleets that a client's trips go to: those of the referral code, else the company's. Without any, all may. */
export function fleetsServing(store: Store, client: Row): number[] {
  // The referral code wins over the company, and the two aren't joined: a code leading to fleets 1
  // and 2 on a client whose company is in fleet 3 gives [1, 2]. Callers must read an empty list as
  // no restriction, not as no fleet.
  const referred = store.table('referidosFlotas').by('idReferido', client['idReferido']);
  const owner = store.table('empresas').get(client['idEmpresa'])?.['idFlota'];
  return referred.length ? referred.map((link) => Number(link['idFlota'])) : owner ? [Number(owner)] : [];
}

/** The fleets that the client's referral code leads to. */
const fleetsOf = (client: Row, store: Store) =>
  store
    .table('referidosFlotas')
    .by('idReferido', client['idReferido'])
    .map((link) => link['idFlota']);
