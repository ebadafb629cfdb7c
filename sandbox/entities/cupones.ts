/*
 * Declares the catalogue of coupons and the coupons that users hold. The seed turns a fixed list
 * of offers into the catalogue and then hands some out, referring to them by their position in
 * that list. A held coupon counts as spent once it names a trip.
 */
import { entity, isStaff, isSuper, type Seed, type Values } from '../engine/entity.ts';
import { allRows, ownRows, seenWith, visibleTo } from './own-fleet.ts';

/**
 * The value is then a fraction: 0.1 takes off ten percent.
 */
const PERCENT = 1;
/**
 * The value is then a sum of money, such as 3 or 1.5.
 */
const AMOUNT = 2;
/** With which others a coupon can be used: none, of another kind, of its own kind, any. */
const [ALONE, OTHERS, SAME, ANY] = [1, 2, 3, 4];

/**
 * Any other column of a coupon may be added to an offer and is carried into its row.
 */
interface Offer extends Values {
  nombre: string;
  /** Its texts: `cupones.<text>` and `cupones.<text>Desc`. */
  text: string;
}

/**
 * Positions matter: the holdings below name coupons by number, counted from 1, and the dated offer
 * is found by its index. New offers belong at the end.
 */
const OFFERS: readonly Offer[] = [
  {
    nombre: 'Bienvenida',
    codigo: 'HOLA10',
    text: 'nuevoUsuario',
    valor: 0.1,
    acumulable: ALONE,
    validoDias: 30,
  },
  {
    nombre: 'Fidelidad',
    codigo: 'FIEL5',
    text: 'fidelidad',
    valor: 0.05,
    acumulable: ANY,
    cantidadUsuario: 0,
  },
  {
    nombre: 'Aeropuerto',
    codigo: 'VUELO3',
    text: 'aeropuerto',
    tipoValor: AMOUNT,
    valor: 3,
    acumulable: OTHERS,
    cantidadUsuario: 2,
  },
  { nombre: 'Noche', codigo: 'NOCHE', text: 'noche', tipoValor: AMOUNT, valor: 1.5, acumulable: SAME },
  { nombre: 'Fiesta mayor', codigo: 'FIESTA', text: 'fiesta', valor: 0.15, acumulable: ALONE, cantidad: 1 },
  { nombre: 'Verano', codigo: 'VERANO', text: 'verano', valor: 0.2, acumulable: OTHERS, disponible: 0 },
];

export const cupones = entity({
  plural: 'cupones',
  singular: 'cupon',
  writers: isSuper,
  // The catalogue names every code; the others see the coupons that they hold.
  visible: visibleTo({ fleet: allRows }),
  brings: 'all',
  required: ['nombre', 'idLocalizeTitle', 'idLocalizeDescription', 'valor', 'acumulable'],
  columns: {
    nombre: '',
    codigo: '',
    idLocalizeTitle: null,
    idLocalizeDescription: null,
    interpolateParams: null,
    validoTipo: 1,
    validoDias: 0,
    validoDesde: null,
    validoHasta: null,
    cantidad: 1,
    cantidadUsuario: 1,
    tipoValor: PERCENT,
    valor: null,
    activado: 0,
    desactivable: 1,
    disponible: 0,
    acumulable: null,
    accion: null,
    fichero: null,
  },
  relations: ['localize->title{idLocalizeTitle}', 'localize->description{idLocalizeDescription}'],
  rows: ({ rows, at }) => {
    const texts = new Map(rows('localize').map((row) => [`${row['path']}.${row['key']}`, row.idreg]));
    // Later spreads win. An offer's own disponible: 0 or cantidad: 1 therefore replaces the
    // general value, and the fifth offer, FIESTA, swaps its days of validity for fixed dates.
    return OFFERS.map(({ text, ...offer }, index) => ({
      cantidad: 0,
      disponible: 1,
      activado: 1,
      ...offer,
      ...(index === 4 && { validoTipo: 2, validoDias: null }),
      ...(index === 4 && { validoDesde: at(-10).slice(0, 10), validoHasta: at(20).slice(0, 10) }),
      idLocalizeTitle: texts.get(`cupones.${text}`),
      idLocalizeDescription: texts.get(`cupones.${text}Desc`),
    }));
  },
});

/** The sample client has a bit of everything; a third of the others came with the code for newcomers. */
function* sampleHoldings({ random, rows, at }: Seed): Iterable<Values> {
  // The first user with this role is the sample client, and the seed needs at least one.
  const [sample, ...others] = rows('users').filter((user) => user['idAbstractRole'] === 6);
  const clientes = new Set(
    rows('clientes')
      .filter((link) => link['idUser'] === sample.idreg)
      .map((link) => link.idreg),
  );
  // A trip of the sample client with estado 8, to show a spent coupon. If there is none, that
  // coupon stays unspent with null.
  const trip = rows('servicios').find((one) => clientes.has(Number(one['idCliente'])) && one['estado'] === 8);
  yield { idCupon: 1, expira: at(18, 1439) };
  // A repeated number means holding the same coupon twice. These have no expiry.
  yield* [2, 2, 3, 4, 4, 6].map((idCupon) => ({ idCupon }));
  yield { idCupon: 3, idServicio: trip?.idreg ?? null };
  yield { idCupon: 1, expira: at(-40, 1439) };
  for (const user of others) {
    // The range reaches from 60 days back to 29 ahead, so some have already expired.
    if (random.chance(0.3)) yield { idCupon: 1, idUser: user.idreg, expira: at(random.int(-60, 29), 1439) };
  }
}

/** A coupon that a user holds, and the trip it was spent on. */
export const cuponesUsers = entity({
  plural: 'cuponesUsers',
  singular: 'cuponUser',
  columns: { idCupon: null, idUser: null, idServicio: null, expira: null },
  visible: visibleTo({ fleet: seenWith('users', 'idUser'), client: ownRows }),
  // Holders may write to their own rows, but saving then takes nothing except idServicio from what
  // they send.
  writers: (user, row) => isStaff(user) || row?.['idUser'] === user.idreg,
  // One's own can be spent, not changed.
  saving: (values, before, { user }) =>
    !user || isStaff(user) ? values : { ...before, idServicio: values['idServicio'] },
  // The sample client is the default holder. Spreading the row afterwards lets those that name
  // their own idUser keep it.
  rows: (seed) => {
    const sample = seed.rows('users').find((user) => user['idAbstractRole'] === 6);
    return [...sampleHoldings(seed)].map((row) => ({ idUser: sample?.idreg, ...row }));
  },
});
