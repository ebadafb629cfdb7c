/*
 * Declares what a fleet configures: its tariffs, the prices under them, its holidays and the times
 * when it is blocked. Each kind of row is visible by the user's own fleet, and prices also by a
 * client's companies. The seed starts from the fleets: each gets three tariffs, and each priced
 * way is then repeated for all three. The names of the days double as column names, here and in
 * the drivers' shifts.
 */
import { keyOfTown, TOWNS } from '../data/towns.ts';
import { entity, type Row, type Values } from '../engine/entity.ts';
import { driveBetween } from '../trips/route.ts';
import { companiesOf } from './empresas.ts';
import { ALONE, FLEETS } from './flotas.ts';
import { ofOwnFleet, visibleTo } from './own-fleet.ts';

/**
 * The order matters: the first five are taken as working days and the rest as the weekend, and the
 * shifts count their days off by position.
 */
export const DAYS = ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'];
/**
 * Gives all seven columns, so week(['lunes']) has lunes at 1 and the others at 0. With an empty
 * list it serves as the default.
 */
const week = (days: readonly string[]) =>
  Object.fromEntries(DAYS.map((day) => [day, Number(days.includes(day))]));
/**
 * The two values of horario. With WHOLE_DAY the hours can stay at their defaults, as in the
 * weekend tariff below.
 */
const [HOURS, WHOLE_DAY] = [0, 1];

/** When a fleet's prices hold. */
export const tarifas = entity({
  plural: 'tarifas',
  singular: 'tarifa',
  writers: 'app.configuracion.tarifas',
  visible: visibleTo({ fleet: ofOwnFleet }),
  columns: {
    idFlota: null,
    descripcion: '',
    usarEnFestivos: 0,
    horario: WHOLE_DAY,
    horaInicio: '00:00',
    horaFin: '00:00',
    ...week([]),
  },
  required: ['descripcion'],
  // The daytime tariff has to come first: the prices take the first one as the base and raise the
  // others.
  rows: ({ rows }) =>
    rows('flotas').flatMap(({ idreg }) => [
      {
        idFlota: idreg,
        descripcion: 'Diurna laborable',
        horario: HOURS,
        horaInicio: '07:00',
        horaFin: '21:00',
        ...week(DAYS.slice(0, 5)),
      },
      {
        idFlota: idreg,
        descripcion: 'Nocturna',
        horario: HOURS,
        usarEnFestivos: 1,
        horaInicio: '21:00',
        horaFin: '07:00',
        ...week(DAYS),
      },
      { idFlota: idreg, descripcion: 'Fin de semana y festivos', usarEnFestivos: 1, ...week(DAYS.slice(5)) },
    ]),
});

/**
 * Prefixes for the columns and relations of both ends of a trip, such as recogidaIdZona and
 * destinoIdZona.
 */
const ends = ['recogida', 'destino'];

/** What a trip between two places costs at a tariff, for everybody or for one company. */
export const preciosTarifa = entity({
  plural: 'preciosTarifa',
  singular: 'precioTarifa',
  writers: 'app.configuracion.tarifas',
  visible: visibleTo({
    fleet: ofOwnFleet,
    // Clients see the prices agreed for their own companies. General prices, with null as company,
    // are kept from them.
    client: (user, store) => {
      const own = companiesOf(store, user);
      return (row) => row['idEmpresa'] !== null && own.has(row['idEmpresa']);
    },
  }),
  columns: {
    idTarifa: null,
    idFlota: null,
    idEmpresa: null,
    ...Object.fromEntries(
      ends.flatMap((end) => ['Poblacion', 'Zona', 'Ubicacion'].map((place) => [`${end}Id${place}`, null])),
    ),
    precio: 0,
    comisionCliente: 0,
  },
  required: ['idTarifa'],
  relations: ends.flatMap((end) => [
    `poblaciones->${end}Poblacion{${end}IdPoblacion}`,
    `zonas->${end}Zona{${end}IdZona}`,
    `ubicaciones->${end}Ubicacion{${end}IdUbicacion}`,
  ]),
  owns: ends.map((end) => `${end}Ubicacion`),
  params: {
    // Without a company the general prices are meant.
    idEmpresa: (_store, value) => (row) => (row['idEmpresa'] ?? null) === (Number(value) || null),
  },
  rows: ({ rows, random }) =>
    rows('flotas').flatMap((flota) => {
      // Only zones that belong to no fleet, so the same ones are on offer to each.
      const zones = rows('zonas').filter((zona) => zona['idFlota'] === null && Number(zona['tipo']) < 7);
      const tariffs = rows('tarifas').filter((tarifa) => tarifa['idFlota'] === flota.idreg);
      // Pairs each zone with those after it, so no pair comes twice or in reverse: four zones give
      // 3 + 2 + 1 = 6.
      const pairs = random
        .some(zones, 4)
        .flatMap((from, at, some) => some.slice(at + 1).map((to) => [from, to]));
      // Rounds to the nearest half. A price of 10.3 becomes 10.5 at the first tariff, and 10.3 *
      // 1.2 = 12.36 becomes 12.5 at the others.
      const priced = (way: Values, precio: number) =>
        tariffs.map((tarifa: Row, at) => ({
          idTarifa: tarifa.idreg,
          idFlota: flota.idreg,
          ...way,
          precio: Math.round(precio * (at ? 1.2 : 1) * 2) / 2,
        }));
      return [
        ...pairs.flatMap(([from, to]) =>
          priced({ recogidaIdZona: from.idreg, destinoIdZona: to.idreg }, random.int(9, 60)),
        ),
        ...waysOf(flota.idreg).flatMap(({ from, to, price }) =>
          priced({ recogidaIdPoblacion: from, destinoIdPoblacion: to }, price),
        ),
      ];
    }),
});

/** Where the airports are. */
const AIRPORTS = ["Vilobí d'Onyar", 'Barcelona'];

/** What a fleet's subscribers pay: within and between its own towns, and to the airports and back. */
function waysOf(idFlota: number): { from: number; to: number; price: number }[] {
  const { towns } = FLEETS[idFlota - 1] ?? ALONE;
  // Starting from TOWNS lists a town once even if it is named twice, and drops names that aren't
  // in it.
  const known = TOWNS.filter(({ locality }) => [...towns, ...AIRPORTS].includes(locality));
  const isAway = ({ locality }: { locality: string }) => AIRPORTS.includes(locality);
  // Goes through both directions and trips within one town, but never from airport to airport. A
  // distance of 20 costs 7 + 22 = 29 before rounding.
  return known.flatMap((from) =>
    known
      .filter((to) => !isAway(from) || !isAway(to))
      .map((to) => ({
        from: keyOfTown(from.locality),
        to: keyOfTown(to.locality),
        price: 7 + driveBetween(from, to).distance * 1.1,
      })),
  );
}

/**
 * Day first, then month: [6, 1] is the sixth of January. The seed below unpacks them in that
 * order.
 */
const FESTIVOS: readonly (readonly [number, number])[] = [
  ...([
    [1, 1],
    [6, 1],
    [1, 5],
    [24, 6],
    [15, 8],
    [11, 9],
  ] as const),
  ...([
    [12, 10],
    [1, 11],
    [6, 12],
    [8, 12],
    [25, 12],
    [26, 12],
  ] as const),
];

export const festivos = entity({
  plural: 'festivos',
  singular: 'festivo',
  writers: 'app.configuracion.festivos',
  visible: visibleTo({ fleet: ofOwnFleet }),
  columns: { idFlota: null, dia: 1, mes: 1, horario: WHOLE_DAY, horaInicio: '00:00', horaFin: '00:00' },
  rows: ({ rows }) =>
    rows('flotas').flatMap(({ idreg }) => FESTIVOS.map(([dia, mes]) => ({ idFlota: idreg, dia, mes }))),
});

/**
 * The same five columns under a prefix, as in reservasActivo, so that bookings and immediate
 * requests are blocked independently.
 */
const half = (name: string) => ({
  [`${name}Activo`]: 0,
  [`${name}TipoBloqueo`]: 1,
  [`${name}Inicio`]: '00:00',
  [`${name}Final`]: '00:00',
  [`${name}MensajeDiario`]: '',
});

/** When a fleet takes no bookings, or no immediate requests. */
export const bloqueosDiarios = entity({
  plural: 'bloqueosDiarios',
  singular: 'bloqueoDiario',
  writers: 'app.configuracion.bloqueos',
  visible: visibleTo({ fleet: ofOwnFleet }),
  columns: { idFlota: null, ...half('reservas'), ...half('solicitudes') },
  relations: ['bloqueosPeriodos->periodos{idBloqueo}'],
  cascade: ['bloqueosPeriodos'],
  // One row for each fleet with nothing but defaults, so both halves start switched off.
  rows: ({ rows }) => rows('flotas').map(({ idreg }) => ({ idFlota: idreg })),
});

/**
 * Periods hang on a row of bloqueosDiarios through idBloqueo and are removed along with it. They
 * repeat idFlota because visibility is decided by it.
 */
export const bloqueosPeriodos = entity({
  plural: 'bloqueosPeriodos',
  singular: 'bloqueoPeriodo',
  writers: 'app.configuracion.bloqueos',
  visible: visibleTo({ fleet: ofOwnFleet }),
  columns: { idBloqueo: null, idFlota: null, tipo: 1, inicio: null, final: null },
});
