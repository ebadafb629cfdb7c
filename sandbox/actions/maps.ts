/*
 * Answers map requests from the simulated town and the stored places. Addresses and coordinates
 * lead to an Address or a Point, which becomes either the points of an infrastructure zone or the
 * saved, nearest and stand addresses around it. Routes turn each stop into a point, join the
 * points by road and write distances, times and lines in the shape of a web service. Both halves
 * rely on the same place keys, which site resolves.
 */
import { keyOfTown } from '../data/towns.ts';
import { action, apiError, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { PICKUP } from '../entities/zonas.ts';
import type { Address } from '../town/addresses.ts';
import { distance, toPoint, toPosition, type Point, type Position } from '../town/geometry.ts';
import { placeId } from '../town/ground.ts';
import { encodePolyline } from '../town/polyline.ts';
import type { Route } from '../town/roads.ts';
import { placeOf, theTown } from '../town/town.ts';

type Asked = Call<{ idCliente?: number }>;

/** Closer than this, in metres, a known address is what somebody has clicked on. */
const NEAR = 40;

const positionOf = (row: Row): Position => ({ lat: Number(row['lat']), lng: Number(row['lng']) });

/**
 * The result is marked as new because it is not in ubicaciones yet; a town without a key gives
 * null for both the key and its row.
 */
function found(call: Asked, address: Address): Values {
  const place = placeOf(address);
  const idPoblacion = keyOfTown(address.town.name) || null;
  const poblacion = call.store.table('poblaciones').get(idPoblacion) ?? null;
  return {
    descripcion: address.name || null,
    direccion: place.direccion,
    idUbicacion: 'new',
    ubicacion: { idreg: 'new', ...place, idPoblacion, poblacion, infraestructura: 0, parada: 0 },
    seleccion: 0,
  };
}

/** A stored place as an address to choose. */
function stored({ store, answer }: Asked, idUbicacion: unknown, more: Values = {}): Values {
  // The place must exist: the cast hides a missing row, and reading its fields below would throw.
  const row = store.table('ubicaciones').get(idUbicacion) as Row;
  const ubicacion = answer('ubicaciones', row, 'poblacion{idPoblacion}', '');
  const { descripcion, direccion, infraestructura } = row;
  // The extra values come last, so a client's own descripcion replaces that of the place.
  return { descripcion, direccion, idUbicacion, ubicacion, seleccion: infraestructura, ...more };
}

/** Airports, stations and ports ask at which of their points the taxi is wanted. */
function infrastructureAt(call: Asked, point: Point): Values | null {
  const reaches = (link: Row) => {
    const place = call.store.table('ubicaciones').get(link['idUbicacion']);
    return place?.['infraestructura'] && distance(toPoint(positionOf(place)), point) < 150;
  };
  const links = call.store.table('zonasUbicaciones');
  // The first link in table order with infrastructure within 150 metres decides the zone, not the
  // nearest one.
  const zona = call.store.table('zonas').get(links.all().find(reaches)?.['idZona']);
  if (!zona) return null;
  const points = links.by('idZona', zona.idreg);
  // Points of type PICKUP become recogidas; every other type falls under llegadas.
  const list = (isPickup: boolean) =>
    points
      .filter(({ tipo }) => (tipo === PICKUP) === isPickup)
      .map(({ idUbicacion }) => stored(call, idUbicacion));
  const { tipo: seleccion, descripcion } = zona;
  return { zona: { seleccion, descripcion, recogidas: list(true), llegadas: list(false) } };
}

/** What is known at a point: saved addresses, the nearest door, stands within reach. */
function whatIsAt(call: Asked, point: Point, address = theTown().addresses.at(point)): Values {
  const infrastructure = infrastructureAt(call, point);
  // A zone replaces the whole answer: saved addresses and stands are then not looked up.
  if (infrastructure) return infrastructure;
  const { store, body } = call;
  const places = store.table('ubicaciones');
  const metres = (id: unknown) => Math.round(distance(toPoint(positionOf(places.get(id) as Row)), point));
  // The place is tested before its distance is measured, as metres fails on a missing row. One at
  // exactly 40 metres no longer counts.
  const direcciones = store
    .table('direcciones')
    .by('idCliente', body.idCliente)
    .filter(({ idUbicacion }) => places.get(idUbicacion) && metres(idUbicacion) < NEAR)
    .map((row) =>
      stored(call, row['idUbicacion'], { descripcion: row['descripcion'], idDireccion: row.idreg }),
    );
  const google = [found(call, address)];
  const paradas = places
    .by('parada', 1)
    .map(({ idreg }) => stored(call, idreg, { distancia: metres(idreg) }))
    .sort((a, b) => Number(a['distancia']) - Number(b['distancia']))
    .slice(0, 5);
  // The length counts the saved addresses and the one in google, but not the stands: two saved
  // ones give 3.
  return { direcciones, servicios: [], google, length: direcciones.length + 1, paradas };
}

/**
 * A site's key is made from its position in the list, so it is found by making the keys again and
 * comparing.
 */
const site = (id: unknown) => theTown().addresses.sites.find((_, index) => placeId(index) === id);

export const autocomplete = action<{ input?: string }>('POST maps.autocomplete', ({ body }) =>
  theTown()
    .addresses.find(body.input ?? '')
    .map((address) => ({ description: describe(address) })),
);

const describe = (address: Address) => {
  const { descripcion, direccion } = placeOf(address);
  // The name goes in front unless the address already starts with it: Hotel Sol in Calle Mayor 3
  // gives "Hotel Sol, Calle Mayor 3, España".
  const name = address.name && !direccion.startsWith(descripcion) ? `${descripcion}, ` : '';
  return `${name}${direccion}, España`;
};

export const geocodeAddress = action<{ query?: string; place_id?: string; idCliente?: number }>(
  'POST maps.geocodeAddress',
  (call) => {
    const { query = '', place_id: id } = call.body;
    const { addresses } = theTown();
    const candidates = addresses.find(query, 50);
    const isMeant = (one: Address) => describe(one) === query;
    // A key decides alone. Otherwise a text exactly as autocomplete describes it picks that very
    // address, sites first, and only then does the best candidate count.
    const address = id
      ? site(id)
      : (addresses.sites.find(isMeant) ?? candidates.find(isMeant) ?? candidates[0]);
    if (!address) return {};
    // Zones are tried for named addresses only; a plain street door near a station stays an
    // address.
    return (address.name && infrastructureAt(call, address.at)) || { address: found(call, address) };
  },
);

export const geocodeCoordinates = action<{ location?: Position; idCliente?: number }>(
  'POST maps.geocodeCoordinates',
  (call) => {
    if (!call.body.location) throw apiError(400, 474, "Se requiere un valor para el campo 'location'.");
    return whatIsAt(call, toPoint(call.body.location));
  },
);

export const geocodePlace = action<{ placeId?: string; idCliente?: number }>(
  'POST maps.geocodePlace',
  (call) => {
    const address = site(call.body.placeId);
    if (!address) throw apiError(404, 404, 'No se ha encontrado el lugar.');
    // Handing over the address keeps the chosen place, where the default would look up one at the
    // point.
    return whatIsAt(call, address.at, address);
  },
);

interface DirectionsRequest {
  origin?: string;
  destination?: string;
  waypoints?: string;
  departure_time?: number;
}

/** "lat,lng", a place's key, the address of a place that is known, or words of one. */
function pointOf(store: Store, text = ''): Point | undefined {
  const [lat, lng] = text.split(',').map(Number);
  // "36.7,-4.4" gives two numbers and is a position. "Calle Mayor, 3" gives NaN first and goes on
  // as words, as does an empty text, which has no second part.
  if (Number.isFinite(lat) && Number.isFinite(lng)) return toPoint({ lat, lng });
  const [known] = store.table('ubicaciones').by('direccion', text);
  if (known) return toPoint(positionOf(known));
  const address = text.startsWith('place_id:')
    ? site(text.slice('place_id:'.length))
    : theTown().addresses.find(text, 1)[0];
  return address?.at;
}

/**
 * 820 metres read "820 m" and 1234 read "1,2 km", while value keeps the metres.
 */
const length = (metres: number) => ({
  value: Math.round(metres),
  text: metres < 950 ? `${Math.round(metres)} m` : `${(metres / 1000).toFixed(1).replace('.', ',')} km`,
});
const time = (seconds: number) => {
  // At least one minute is shown: 10 seconds read "1 min" and 3900 read "1 h 5 min". The value
  // stays in seconds.
  const minutes = Math.max(1, Math.round(seconds / 60));
  const hours = Math.floor(minutes / 60);
  return { value: Math.round(seconds), text: `${hours ? `${hours} h ` : ''}${minutes % 60} min` };
};
const points = (line: readonly Point[]) => ({ points: encodePolyline(line.map(toPosition)) });
/**
 * The ampersand goes first; the other way round, the one in &lt; would be escaped again.
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

function legOf(routes: readonly Route[], withTraffic: boolean): Values {
  const { addresses } = theTown();
  const steps = routes.flatMap((route) => route.steps);
  // Needs at least one step, each with a line, for the two ends of the leg.
  const [first, last] = [steps[0].line[0], steps[steps.length - 1].line.at(-1) as Point];
  // The time in traffic is this sum and 8 percent more: 1000 seconds become 1080.
  const seconds = steps.reduce((sum, step) => sum + step.seconds, 0);
  return {
    distance: length(steps.reduce((sum, step) => sum + step.metres, 0)),
    duration: time(seconds),
    ...(withTraffic && { duration_in_traffic: time(seconds * 1.08) }),
    start_address: placeOf(addresses.at(first)).direccion,
    end_address: placeOf(addresses.at(last)).direccion,
    start_location: toPosition(first),
    end_location: toPosition(last),
    steps: steps.map(({ street, metres, seconds: own, line }) => ({
      distance: length(metres),
      duration: time(own),
      html_instructions: `Continúa por <b>${escaped(street.name)}</b>`,
      polyline: points(line),
      start_location: toPosition(line[0]),
      end_location: toPosition(line[line.length - 1]),
      travel_mode: 'DRIVING',
    })),
    via_waypoint: [],
  };
}

/** The web service's answer: one route, a leg for each stop. */
export const directions = action<DirectionsRequest>('POST maps.directions', ({ body, store }) => {
  const stops = [body.origin, ...(body.waypoints ?? '').split('|').filter(Boolean), body.destination];
  const legs: Route[][] = [[]];
  const line: Point[] = [];
  let from: Point | undefined;
  for (const [index, stop] of stops.entries()) {
    const isPassed = stop?.startsWith('via:');
    const to = pointOf(store, stop?.replace(/^via:/, ''));
    const route = from && to && theTown().roads.route(from, to);
    // The first stop has no route because nothing comes before it. Any later stop without one ends
    // the whole request.
    if (!to || (index && !route)) return { status: to ? 'ZERO_RESULTS' : 'NOT_FOUND', routes: [] };
    if (route) {
      legs[legs.length - 1].push(route);
      line.push(...route.line);
      // A via stop does not close its leg, nor does the last stop open one. A, via:B, C, D gives
      // two legs: A-B with B-C, and C-D.
      if (!isPassed && index < stops.length - 1) legs.push([]);
    }
    from = to;
  }
  const positions = line.map(toPosition);
  const [lats, lngs] = [positions.map(({ lat }) => lat), positions.map(({ lng }) => lng)];
  // The longest step gives the route its name; of equal ones the first stays.
  const longest = legs
    .flat()
    .flatMap((route) => route.steps)
    .reduce((best, step) => (step.metres > best.metres ? step : best));
  return {
    status: 'OK',
    geocoded_waypoints: [],
    routes: [
      {
        summary: longest.street.name,
        bounds: {
          northeast: { lat: Math.max(...lats), lng: Math.max(...lngs) },
          southwest: { lat: Math.min(...lats), lng: Math.min(...lngs) },
        },
        overview_polyline: points(line),
        legs: legs.map((routes) => legOf(routes, Boolean(body.departure_time))),
        copyrights: '',
        warnings: [],
        waypoint_order: [],
      },
    ],
  };
});

type Places = string | Position | readonly (string | Position)[];

export const distanceMatrix = action<{ origins?: Places; destinations?: Places }>(
  'POST maps.distanceMatrix',
  ({ body, store }) => {
    // A string may hold several places split by a bar; a single position is wrapped so that it can
    // be mapped like a list.
    const listOf = (places: Places = []) =>
      (typeof places === 'string' ? places.split('|') : [places].flat()).map((place) =>
        typeof place === 'string' ? pointOf(store, place) : toPoint(place),
      );
    const [origins, destinations] = [listOf(body.origins), listOf(body.destinations)];
    return {
      status: 'OK',
      rows: origins.map((from) => ({
        elements: destinations.map((to) => {
          const route = from && to && theTown().roads.route(from, to);
          // A pair that fails carries its own status, and the other pairs are still answered.
          if (!route) return { status: from && to ? 'ZERO_RESULTS' : 'NOT_FOUND' };
          return { status: 'OK', distance: length(route.metres), duration: time(route.seconds) };
        }),
      })),
    };
  },
);
