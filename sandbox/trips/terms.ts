import { keyOfTown } from '../data/towns.ts';
import type { Row, Values } from '../engine/entity.ts';
import { timestamp, type Store } from '../engine/store.ts';
import { staysAt } from '../life/zones.ts';
import { toPoint } from '../town/geometry.ts';
import { theTown } from '../town/town.ts';
import { positionOf } from './route.ts';
import { fleetsFor } from './people.ts';
import { BOOKING, REQUEST, RUNNING } from './codes.ts';

/** What a fleet has set in its configuration, as bookings have to obey it. */

const HOURS = 0;
/** A daily block by when a trip is asked for, not by its pickup alone. */
const RELATIVE = 2;
const DAYS = ['domingo', 'lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado'];

type Trip = Row | Values;

/** From ten at night to six in the morning is a window too, and from midnight to midnight the whole day. */
const isWithin = (time: string, from: string, to: string) =>
  from < to ? time >= from && time < to : time >= from || time < to;

const momentOf = (trip: Trip) => String(trip['recogida'] ?? '').replace('T', ' ');

const ownersOf = (store: Store, trip: Trip) => fleetsFor(store, trip as Row);

const placeOf = (store: Store, trip: Trip, end: string): Values | undefined =>
  store.table('ubicaciones').get(trip[`${end}IdUbicacion`]) ??
  (trip[`${end}Ubicacion`] as Values | undefined);

const dayOf = (moment: string) => new Date(`${moment.slice(0, 10)}T12:00`);

const isOpen = (row: Row, moment: string) =>
  row['horario'] !== HOURS ||
  isWithin(moment.slice(11, 16), String(row['horaInicio']), String(row['horaFin']));

export function isHoliday(holidays: readonly Row[], idFlota: unknown, moment: string): boolean {
  const day = dayOf(moment);
  return holidays.some(
    (one) =>
      one['idFlota'] === idFlota &&
      one['dia'] === day.getDate() &&
      one['mes'] === day.getMonth() + 1 &&
      isOpen(one, moment),
  );
}

/** The tariffs by which a fleet drives at a moment: on a holiday those for holidays, the weekday's where it has none. */
function tariffsAt(store: Store, idFlota: unknown, moment: string): Set<unknown> {
  const open = store
    .table('tarifas')
    .by('idFlota', idFlota)
    .filter((one) => isOpen(one, moment));
  const festive = isHoliday(store.table('festivos').all(), idFlota, moment)
    ? open.filter((one) => one['usarEnFestivos'])
    : [];
  const holding = festive.length ? festive : open.filter((one) => one[DAYS[dayOf(moment).getDay()]]);
  return new Set(holding.map(({ idreg }) => idreg));
}

/** What the fleet's tariffs ask for the trip; nothing where none applies. A company's own prices come first. */
export function tariffPrice(store: Store, trip: Trip): number | undefined {
  const moment = momentOf(trip);
  const idEmpresa = store.table('clientes').get(trip['idCliente'])?.['idEmpresa'] ?? null;
  const [idFlota] = ownersOf(store, trip);
  const reaches = (end: string) => {
    const place = placeOf(store, trip, end);
    const position = positionOf(place);
    const zones = position ? staysAt(store.table('zonas').all(), toPoint(position), idFlota, moment) : [];
    const inside = new Set(zones.map(({ idZona }) => idZona));
    // A price's address is stored with it, also where the same place is known already.
    const isAt = (idUbicacion: unknown) => {
      const own = positionOf(store.table('ubicaciones').get(idUbicacion));
      return !!own && own.lat === position?.lat && own.lng === position.lng;
    };
    return (price: Row) =>
      isAt(price[`${end}IdUbicacion`]) ||
      (price[`${end}IdPoblacion`] && price[`${end}IdPoblacion`] === place?.['idPoblacion']) ||
      inside.has(Number(price[`${end}IdZona`]));
  };
  const [from, to] = [reaches('recogida'), reaches('destino')];
  const holding = tariffsAt(store, idFlota, moment);
  const prices = store
    .table('preciosTarifa')
    .by('idFlota', idFlota)
    .filter((price) => holding.has(price['idTarifa']) && from(price) && to(price));
  const price =
    prices.find((one) => idEmpresa && one['idEmpresa'] === idEmpresa) ??
    prices.find((one) => !one['idEmpresa']);
  return price && Number(price['precio']);
}

const bookingSettings = (store: Store): Values =>
  store.table('blobs').by('key', 'bookingSettings')[0]?.['value'] as Values;

/** The client gives notice early enough to pay nothing. */
export function cancelsInTime(store: Store, trip: Trip): boolean {
  const minutes = Number(bookingSettings(store)['minutosUmbralCancelacion'] ?? 60);
  return new Date(momentOf(trip).replace(' ', 'T')).getTime() - Date.now() > minutes * 60_000;
}

/** Minutes from now that a client's booking has to lie ahead. */
export const minutesAhead = (store: Store): number =>
  Number(bookingSettings(store)['minutosUmbralCreacion']) || 60;

/** What the fleets have set about the prices of companies with tariffs. */
export function priceRules(store: Store): { closedForSubscribers: boolean; tariffForPassengers: boolean } {
  const settings = bookingSettings(store);
  return {
    closedForSubscribers: !!settings['usarPrecioCerradoParaAbonado'],
    tariffForPassengers: !!settings['usarTarifaParaCargoPasajero'],
  };
}

/** Prices are fixed beforehand within and between areas that have such prices. */
export function hasClosedPrice(store: Store, trip: Trip): boolean {
  return ['recogida', 'destino'].every((end) => {
    const links = store
      .table('areasPoblaciones')
      .by('idPoblacion', Number(placeOf(store, trip, end)?.['idPoblacion']));
    return links.some((link) => store.table('areas').get(link['idArea'])?.['precioCerrado']);
  });
}

interface Town {
  id: number;
  poblacion: string;
}

/** Why none of the fleets that could take the trip does so. Without a date it is asked for its places alone. */
export function refusalOf(store: Store, trip: Trip): string | undefined {
  // A ride that has begun ends wherever it does.
  if (Number(store.table('servicios').get(trip['idreg'])?.['estado']) >= RUNNING) return undefined;
  const reasons = ownersOf(store, trip).map(
    (idFlota) =>
      (trip['recogida'] ? blockOf(store, trip, idFlota) : undefined) ??
      townRuleOf(store, trip) ??
      placeRuleOf(store, trip, idFlota),
  );
  return reasons.every(Boolean) ? reasons[0] : undefined;
}

/** A fleet picks up in its areas, and keeps to its zone rules: what they permit it does in any case. */
function placeRuleOf(store: Store, trip: Trip, idFlota: number): string | undefined {
  const moment = timestamp();
  const [from, to] = ['recogida', 'destino'].map((end) => {
    const place = placeOf(store, trip, end);
    const position = positionOf(place);
    const zones = position ? staysAt(store.table('zonas').all(), toPoint(position), idFlota, moment) : [];
    return { town: townOf(place), zones: new Set<unknown>(zones.map(({ idZona }) => idZona)) };
  });
  const isAt = (place: typeof from, town: unknown, zone: unknown) =>
    (!town || town === place.town) && (!zone || place.zones.has(zone));
  const rules = store
    .table('zonasReglas')
    .by('idFlota', idFlota)
    .filter(
      (rule) =>
        rule['activa'] &&
        (!rule['tipoServicio'] || rule['tipoServicio'] === trip['tipo']) &&
        isAt(from, rule['idPoblacionRecogida'], rule['idZonaRecogida']) &&
        isAt(to, rule['idPoblacionDestino'], rule['idZonaDestino']),
    );
  if (rules.some((rule) => rule['efecto'])) return undefined;
  if (rules.length) return 'La flota no acepta servicios en esta zona. Elija otra recogida u otro destino.';
  const areas = store.table('areasFlotas').by('idFlota', idFlota);
  const isServed = areas.some((link) =>
    store
      .table('areasPoblaciones')
      .by('idArea', link['idArea'])
      .some((one) => one['idPoblacion'] === from.town),
  );
  return !from.town || isServed
    ? undefined
    : 'La flota no recoge en esta población. Elija otro punto de recogida.';
}

/** Somebody may have pointed at the map. */
function townOf(place: Values | undefined): number | undefined {
  const position = positionOf(place);
  if (place?.['idPoblacion'] || !position) return Number(place?.['idPoblacion']) || undefined;
  return keyOfTown(theTown().addresses.at(toPoint(position)).town.name);
}

function blockOf(store: Store, trip: Trip, idFlota: number): string | undefined {
  const tipo = Number(trip['tipo']);
  const half = { [BOOKING]: 'reservas', [REQUEST]: 'solicitudes' }[tipo];
  if (!half) return undefined;
  const moment = momentOf(trip).slice(0, 16);
  const [block] = store.table('bloqueosDiarios').by('idFlota', idFlota);
  if (!block) return undefined;
  const noun = tipo === BOOKING ? 'reservas' : 'solicitudes';
  const period = store
    .table('bloqueosPeriodos')
    .by('idBloqueo', block.idreg)
    .find((one) => one['tipo'] === tipo && moment >= String(one['inicio']) && moment < String(one['final']));
  if (period) return `La flota no acepta ${noun} hasta el ${day(String(period['final']))}.`;
  const [from, to] = [String(block[`${half}Inicio`]), String(block[`${half}Final`])];
  const isRelative = block[`${half}TipoBloqueo`] === RELATIVE;
  const isBlocked = isRelative
    ? isBeforeOpening(moment, timestamp().slice(0, 16), from, to)
    : isWithin(moment.slice(11), from, to);
  if (!block[`${half}Activo`] || !isBlocked) return undefined;
  return String(block[`${half}MensajeDiario`] || `La flota no acepta ${noun} de ${from} a ${to}.`);
}

/** While nobody is in the office, it takes nothing that would begin before somebody is there again. */
function isBeforeOpening(pickup: string, now: string, from: string, to: string): boolean {
  if (!isWithin(now.slice(11), from, to)) return false;
  const opening = new Date(`${now.slice(0, 10)}T${to}`);
  if (now.slice(11) >= to) opening.setDate(opening.getDate() + 1);
  return pickup < timestamp(opening).slice(0, 16);
}

const day = (moment: string) => moment.replace(/^(\d+)-(\d+)-(\d+) (\d+:\d+).*/, '$3/$2/$1 a las $4');

function townRuleOf(store: Store, trip: Trip): string | undefined {
  const settings = bookingSettings(store);
  const [from, to] = ['recogida', 'destino'].map(
    (end) => Number(placeOf(store, trip, end)?.['idPoblacion']) || 0,
  );
  const allowed = settings[
    trip['tipo'] === BOOKING ? 'reservas_permitidas' : 'solicitudes_permitidas'
  ] as Town[];
  if (from && allowed?.length && !allowed.some(({ id }) => id === from)) {
    return 'No se aceptan servicios con recogida en esta población. Elija otro punto de recogida.';
  }
  const pairs = (settings['entre_poblaciones_restringidas'] ?? []) as Town[][];
  const isClosed = pairs.some(
    (pair) => pair.some(({ id }) => id === from) && pair.some(({ id }) => id === to),
  );
  return isClosed && from !== to && trip['tipo'] === BOOKING
    ? 'No se aceptan reservas entre estas dos poblaciones.'
    : undefined;
}
