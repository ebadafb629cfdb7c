/*
 * Sets up the fleets with their settings, the areas they serve and the referral codes that bring
 * clients to them. The sample rows are tied together by position: a fleet's place in the list,
 * counted from 1, is the number that companies, areas and codes use for it, so the order of the
 * lists matters. Reading and writing mostly come down to whether the user's own fleet is
 * concerned; a code may belong to several fleets, and then visibility and writing are decided
 * through the table that links codes to fleets.
 */
import { TOWNS } from '../data/towns.ts';
import { entity, isStaff, isSuper, type Row, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { apiError } from '../engine/action.ts';
import { offerAttributes } from './atributos.ts';
import { allRows, fleetOf, ownsFleet, seenWith, type Sight, visibleTo } from './own-fleet.ts';
import { normalizeText } from '../../core/util/text.ts';
import { toPosition } from '../town/geometry.ts';
import { theTown } from '../town/town.ts';

/** Fleets and the towns that they serve; the company that owns a fleet has the fleet's own number. */
export const FLEETS: readonly { name: string; towns: readonly string[] }[] = [
  { name: 'Taxis Palamós', towns: ['Palamós', 'Sant Antoni de Calonge', 'Calonge'] },
  {
    name: 'Taxis Palafrugell',
    towns: ['Palafrugell', 'Calella de Palafrugell', 'Llafranc', 'Tamariu', 'Mont-ras', 'Begur'],
  },
  { name: 'Taxis Sant Feliu', towns: ['Sant Feliu de Guíxols', "S'Agaró", "Platja d'Aro"] },
];
/** One taxi that is a fleet of its own. */
export const ALONE = { name: 'Taxi Tossa', towns: ['Tossa de Mar'] };

/** What a map must show to hold these towns. */
function boundsOf(towns: readonly string[]) {
  // Towns without a known settlement are left out, and the box is drawn around the outlines of the
  // rest. At least one must be known: Math.max of nothing is -Infinity, which JSON.stringify would
  // write as null.
  const known = theTown().land.settlements.filter(({ plan }) => towns.includes(plan.name));
  const corners = known.flatMap(({ outline }) => outline.map(toPosition));
  const [lats, lngs] = [corners.map(({ lat }) => lat), corners.map(({ lng }) => lng)];
  return {
    north: Math.max(...lats),
    south: Math.min(...lats),
    east: Math.max(...lngs),
    west: Math.min(...lngs),
  };
}

/**
 * Values of idAbstractRole: the first may link areas to fleets, the second doesn't get to read a
 * chat account's keys.
 */
const [SUPERVISOR, OPERATOR] = [3, 4];

const SAMPLE_APP = { apiId: '123456', apiHash: '0123456789abcdef0123456789abcdef' };

/** The keys of a fleet's chat account are for those who look after it, on the platform or in the fleet. */
const keepsAccounts = (user: Row | null | undefined, { idreg }: Row, store: Store): boolean =>
  !!user && Number(user['idAbstractRole']) !== OPERATOR && ownsFleet(user, idreg, store);

/**
 * Takes the account as JSON text or as an object and gives back text in both cases; an empty value
 * comes back as it is. Only auth is taken out, so enabled and aiEnabled stay readable.
 */
function withoutKeys(account: unknown): unknown {
  if (!account) return account;
  const { auth: _keys, ...settings } = (
    typeof account === 'string' ? JSON.parse(account) : account
  ) as Values;
  return JSON.stringify(settings);
}

export const flotas = entity({
  plural: 'flotas',
  singular: 'flota',
  // Creating a fleet, where there is no row yet, is for isSuper alone; others can change only a
  // fleet that ownsFleet grants them.
  writers: (user, row, store) => isSuper(user) || (!!row && ownsFleet(user, row.idreg, store)),
  required: ['nombre'],
  relations: ['flotasConfig->config{idFlotaConfig}'],
  cascade: [
    ...['areasFlotas', 'referidosFlotas', 'flotasAtributos', 'flotasOperadas', 'derivados', 'zonasReglas'],
    ...['bloqueosDiarios', 'bloqueosPeriodos', 'festivos'],
  ],
  flags: {
    // To whom trips can be handed on.
    onlyDerivados: (user, store) => {
      // The direction counts: fleets that hand trips to this one are not included unless it also
      // hands trips to them.
      const own = store.table('derivados').by('idFlotaEmisora', fleetOf(store, user));
      const receivers = new Set(own.map((one) => one['idFlotaReceptora']));
      return ({ idreg }) => receivers.has(idreg);
    },
  },
  shown: {
    // Goes together with saving below. Somebody who got the account without its keys and sent the
    // whole record back would otherwise overwrite the stored keys with nothing, so there telegram
    // is dropped from the values and the stored one stays.
    telegram: (row, store, user) =>
      keepsAccounts(user, row, store) ? row['telegram'] : withoutKeys(row['telegram']),
  },
  // Whoever doesn't read all of an account doesn't store it either.
  saving: ({ telegram, ...values }, before, { store, user }) =>
    telegram === undefined || (before && !keepsAccounts(user, before, store))
      ? values
      : { ...values, telegram },
  saved: (row, before, { store }) => {
    // Done once, at creation, and after the row is stored, because the attributes are attached to
    // the fleet's number.
    if (!before) offerAttributes(store, row.idreg);
  },
  params: {
    // Who has a vehicle, or may take it.
    idPrestacion: (store, value) => {
      const links = store.table('flotasAsignadas').by('idPrestacion', Number(value));
      const fleets = new Set(links.map((link) => link['idFlota']));
      return ({ idreg }) => fleets.has(idreg);
    },
  },
  columns: {
    nombre: '',
    idEmpresa: null,
    singular: 0,
    comisionDerivacion: 0,
    comisionLiberacion: 0,
    mapBounds: null,
    logo: null,
    idFlotaConfig: null,
    whatsApp: null,
    telegram: null,
    voiceIp: null,
  },
  // ALONE comes last and so becomes fleet 4, the number that the sample companies reach with
  // FLEETS.length + 1. The others store their own position as idEmpresa, which holds because the
  // fleets' companies are the first ones made.
  rows: ({ random, add }) =>
    [...FLEETS, ALONE].map((fleet, index) => {
      const singular = fleet === ALONE;
      // Added before the fleet's row is returned, since that row has to carry the number of its
      // settings.
      const config = add('flotasConfig', { minutosUmbralMostrarEnCamino: random.pick([30, 45, 60]) });
      return {
        nombre: fleet.name,
        idEmpresa: singular ? null : index + 1,
        singular: Number(singular),
        comisionDerivacion: random.pick([0.05, 0.1, 0.15]),
        comisionLiberacion: random.pick([0.05, 0.08, 0.1]),
        mapBounds: JSON.stringify(boundsOf(fleet.towns)),
        idFlotaConfig: config.idreg,
        // The first fleets answer on WhatsApp, one of them on Telegram as well.
        whatsApp: index < 2 ? JSON.stringify({ enabled: true, aiEnabled: index === 1 }) : null,
        telegram: index === 0 ? JSON.stringify({ enabled: true, aiEnabled: false, auth: SAMPLE_APP }) : null,
        voiceIp: JSON.stringify({ enabled: !singular }),
      };
    }),
});

export const flotasConfig = entity({
  plural: 'flotasConfig',
  singular: 'flotasConfig',
  part: true,
  columns: {
    canPagarPorApp: 1,
    propinas: '[0,0.05,0.1,0.15]',
    minutosUmbralMostrarEnCamino: 45,
    precioMinimoTaximetro: 5,
    metrosDistanciaGeolocalizacion: 200,
  },
});

const ofFleets = visibleTo({ fleet: allRows });

export const areas = entity({
  plural: 'areas',
  singular: 'area',
  visible: ofFleets,
  writers: isSuper,
  required: ['nombre'],
  cascade: ['areasFlotas', 'areasPoblaciones', 'areasUsers'],
  columns: { nombre: '', precioCerrado: 0 },
  params: {
    // A value of zero, or one that isn't a number, filters nothing and lets every area through.
    idFlota: (store, value) => {
      const links = store.table('areasFlotas').by('idFlota', Number(value));
      const own = new Set(links.map((link) => link['idArea']));
      return (row) => !Number(value) || own.has(row.idreg);
    },
  },
  // Each distinct area becomes one row, in the order in which TOWNS first mentions it. The links
  // are written with positions plus one, so they hold only while areas, towns and fleets are
  // numbered from 1 in the order of their lists.
  rows: ({ add }) =>
    [...new Set(TOWNS.map(({ area }) => area))].map((nombre, index) => {
      for (const [town, { area }] of TOWNS.entries()) {
        if (area === nombre) add('areasPoblaciones', { idArea: index + 1, idPoblacion: town + 1 });
      }
      for (const [fleet, { towns }] of [...FLEETS, ALONE].entries()) {
        // One town in the area is enough, and several still make a single link: a fleet with three
        // towns in the same area is added to it once.
        const isServed = TOWNS.some(({ locality, area }) => area === nombre && towns.includes(locality));
        if (isServed) add('areasFlotas', { idArea: index + 1, idFlota: fleet + 1 });
      }
      return { nombre, precioCerrado: Number(index % 3 === 0) };
    }),
});

export const areasFlotas = entity({
  plural: 'areasFlotas',
  singular: 'areaFlota',
  visible: ofFleets,
  // Wider than for the areas themselves: a supervisor may decide which fleets serve an area, but
  // not change the area.
  writers: (user) => isSuper(user) || user['idAbstractRole'] === SUPERVISOR,
  columns: { idArea: null, idFlota: null },
});

export const areasPoblaciones = entity({
  plural: 'areasPoblaciones',
  singular: 'areaPoblacion',
  visible: ofFleets,
  writers: isSuper,
  columns: { idArea: null, idPoblacion: null },
});

export const areasUsers = entity({
  plural: 'areasUsers',
  singular: 'areaUser',
  visible: seenWith('users', 'idUser'),
  writers: isSuper,
  columns: { idUser: null, idArea: null },
  rows: () => [{ idUser: 1, idArea: 1 }],
});

/** The codes that lead to somebody's own fleet, with whomever it shares them, and the one that a client came with. */
function knownCodes(column: 'idreg' | 'idReferido'): Sight {
  // The column is where a row keeps the code's number: idreg in the table of codes, idReferido in
  // the one that links them to fleets. One set of codes thus serves both tables.
  const known = (codes: ReadonlySet<unknown>) => (row: Row) => codes.has(row[column]);
  const ofFleet: Sight = (user, store) => {
    const links = store.table('referidosFlotas').by('idFlota', fleetOf(store, user));
    // Matching by code rather than by fleet lets a fleet also see the links of the others that
    // share its code.
    return known(new Set(links.map((link) => link['idReferido'])));
  };
  const ofClient: Sight = (user, store) => {
    const links = store.table('clientes').by('idUser', user.idreg);
    return known(new Set(links.map((link) => link['idReferido'])));
  };
  return visibleTo({ fleet: ofFleet, client: ofClient, driver: ofFleet, hotel: ofFleet });
}

/**
 * Staff must own every fleet that the code leads to in order to change it. A code without any link
 * passes this check as well, since every holds for an empty list.
 */
export const referidos = entity({
  plural: 'referidos',
  singular: 'referido',
  // A code that several fleets share is nobody's alone.
  writers: (user, row, store) =>
    isStaff(user) &&
    (!row ||
      store
        .table('referidosFlotas')
        .by('idReferido', row.idreg)
        .every((link) => ownsFleet(user, link['idFlota'], store))),
  required: ['codigoReferido'],
  saving: (values, before, { store }) => {
    // An update that doesn't send the code is checked with the stored one. Spaces around it are
    // cut off and case is ignored in the comparison, so " costabrava " collides with COSTABRAVA;
    // what is saved keeps the case as typed.
    const typed = String(values['codigoReferido'] ?? before?.['codigoReferido']).trim();
    const isSame = (one: string) => one.toUpperCase() === typed.toUpperCase();
    // Goes through the whole table because the comparison ignores case. The row being saved is
    // skipped, or saving it again would collide with itself.
    const twin = store
      .table('referidos')
      .all()
      .find((one) => one.idreg !== before?.idreg && isSame(String(one['codigoReferido'])));
    if (twin) throw apiError(409, 409, 'referido.codigoRepetido');
    return { ...values, codigoReferido: typed };
  },
  cascade: ['referidosFlotas'],
  visible: knownCodes('idreg'),
  brings: ['codigoReferido', 'exclusivo'],
  seenLater: true,
  columns: {
    codigoReferido: '',
    comisionDerivacion: 0,
    comisionLiberacion: 0,
    exclusivo: 1,
    autoDerivar: 1,
    autoLiberar: 1,
  },
  rows: ({ random, rows, add }) => {
    const fleets = rows('flotas');
    // Code n leads to fleet n, which the sample clients rely on when they use a fleet's number as
    // their code. The name loses its Taxi or Taxis and a following Sant: Taxis Sant Feliu gives
    // FELIU and two random digits.
    const own = fleets.map((flota, index) => {
      add('referidosFlotas', { idReferido: index + 1, idFlota: flota.idreg });
      const code = normalizeText(flota['nombre']).replace(/^Taxis? (Sant )?/, '');
      return {
        codigoReferido: `${code.replace(/[^A-Za-z]/g, '').toUpperCase()}${random.int(10, 99)}`,
        comisionDerivacion: 0.05,
        comisionLiberacion: 0.05,
      };
    });
    // A code that several fleets share.
    for (const { idreg: idFlota } of fleets) add('referidosFlotas', { idReferido: own.length + 1, idFlota });
    // The shared code must stay last, since its links were already written with the number
    // own.length + 1.
    return [
      ...own,
      { codigoReferido: 'COSTABRAVA', exclusivo: 0, comisionDerivacion: 0.1, comisionLiberacion: 0.08 },
    ];
  },
});

export const referidosFlotas = entity({
  plural: 'referidosFlotas',
  singular: 'referidoFlota',
  // At creation there is no row to tell the fleet from, so any staff passes here, and saving
  // checks the fleet that was sent.
  writers: (user, row, store) => isStaff(user) && (!row || ownsFleet(user, row['idFlota'], store)),
  columns: { idReferido: null, idFlota: null },
  visible: knownCodes('idReferido'),
  saving: (values, before, { store, user }) => {
    const idFlota = values['idFlota'] ?? before?.['idFlota'];
    // Covers the creation that writers can't judge. A call without a user isn't stopped here.
    if (!before && user && !ownsFleet(user, idFlota, store))
      throw apiError(400, 482, "No tiene permisos para crear filas en la entidad 'referidosFlotas'.");
    return values;
  },
});
