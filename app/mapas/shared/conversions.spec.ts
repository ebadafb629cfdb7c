/*
 * Checks how positions, boxes and routes in their many shapes are read into plain values and
 * turned back into objects of the maps library. The first group feeds one place in several forms
 * to the same readers; the second takes a web service route through keeping, JSON and drawing.
 * Library objects are built inside functions, because test tables are evaluated before the
 * `beforeAll` hook runs.
 */
import { provideMapValues } from '../../../maps/testing';
import {
  addressable,
  boundsAroundPosition,
  distance,
  latLngToString,
  toBoundsLiteral,
  toGoogleBounds,
  toGoogleLatLng,
  toLatLngLiteral,
} from './lat-lng';
import {
  type AnyRoute,
  decodeRoutePath,
  routeTotals,
  summarizeRoute,
  toDirectionsRoute,
  toPlainLeg,
  toPlainRoute,
  toPlainStep,
} from './route-converters';
import { apiRouteToPlainRoute, boundsOf } from './spare';

beforeAll(provideMapValues);

/**
 * Also a flag: the table of positions compares with this very object to know that no library
 * position may come out.
 */
const NOTHING = { lat: undefined, lng: undefined };
const [sagrera, port] = [
  { lat: 41.3948817, lng: 2.1755601 },
  { lat: 41.37, lng: 2.18 },
];
it('A device that knows only roughly where it is has no address', () => {
  // The limit is 100 metres: 20 passes, 25,000 does not, and a missing fix has no coordinates to
  // read.
  const fix = (accuracy: number) => ({ timestamp: 1, coords: { latitude: 41, longitude: 2, accuracy } });
  expect([fix(20), fix(25_000), null].map(addressable)).toEqual([{ lat: 41, lng: 2 }, undefined, undefined]);
});

const library = () => new google.maps.LatLng(sagrera);

describe('positions', () => {
  it.each<[string, () => Parameters<typeof toLatLngLiteral>[0], object, string | undefined]>([
    ['a text', () => '41.3948817,2.1755601', sagrera, '41.3948817,2.1755601'],
    ['a literal', () => sagrera, sagrera, '41.3948817,2.1755601'],
    ['texts of the back-end', () => ({ lat: '41.37', lng: '2.18' }), port, '41.37,2.18'],
    ['a position of the library', library, sagrera, '41.3948817,2.1755601'],
    ['a place', () => ({ location: library() }), sagrera, '41.3948817,2.1755601'],
    ['a place on the equator', () => ({ lat: 0, lng: 0 }), { lat: 0, lng: 0 }, '0,0'],
    ['nothing', () => undefined, NOTHING, undefined],
    ['an empty place', () => ({ lat: null, lng: '' }), NOTHING, undefined],
  ])('are read from %s', (_name, position, literal, text) => {
    // Zero is a real coordinate, while null and an empty text must not become 0, as `Number` alone
    // would make them.
    expect(toLatLngLiteral(position())).toEqual(literal);
    expect(latLngToString(position())).toBe(text);
    expect(toGoogleLatLng(position())?.toJSON()).toEqual(literal === NOTHING ? undefined : literal);
  });

  it('span boxes, whole or not at all', () => {
    const box = { south: 41, west: 1, north: 42, east: 3 };
    const bounds = toGoogleBounds(box)!;
    // Bounds of the library come back as the same object, not a copy.
    expect(toGoogleBounds(bounds)).toBe(bounds);
    expect(toBoundsLiteral(bounds)).toEqual(box);
    // One missing edge empties the other three too.
    expect(toBoundsLiteral({ ...box, east: undefined }).south).toBeUndefined();
    expect(boundsOf()).toBeUndefined();
    // The first two points set the edges; the third lies inside and moves none.
    expect(boundsOf('41,1', { lat: 42, lng: 3 }, '41.5,2')).toEqual(box);
  });

  it('are so many metres apart', () => {
    // Rounding can push the cosine just above 1 for equal points; without the cap in `distance`
    // this would be NaN.
    expect(distance(41.4, 2.1, 41.4, 2.1)).toBe(0);
    // One degree of latitude.
    expect(distance(41, 2, 42, 2)).toBe(111_190);
    // A degree of longitude is shorter here, so 150 metres are about 0.0013 degrees north but
    // 0.0018 east.
    const { north, east } = boundsAroundPosition(port, 150);
    expect(distance(port.lat, port.lng, north, port.lng)).toBe(150);
    expect(distance(port.lat, port.lng, port.lat, east)).toBe(150);
  });
});

describe('routes', () => {
  // Encoding keeps five decimals, so 41.3948817 comes back as 41.39488.
  const points = () => google.maps.geometry.encoding.encodePath([port, sagrera]);
  const leg = (metres: number, seconds: number) => ({
    distance: { value: metres },
    duration: { value: seconds },
  });
  const written = (): AnyRoute => ({
    bounds: { southwest: port, northeast: sagrera },
    overview_polyline: { points: points() },
    summary: 'Gran Via',
    legs: [
      {
        ...leg(1500, 120),
        duration_in_traffic: { value: 300 },
        steps: [{ polyline: { points: points() }, html_instructions: 'Gira' }],
      },
      leg(2500, 200),
    ],
  });

  // Legs count in metres and totals in kilometres: 1500 + 2500 gives 4, and 120 + 200 seconds give
  // 320. Without either source there are no totals, rather than zeros.
  it.each<[string, AnyRoute, ReturnType<typeof routeTotals>]>([
    ['its legs', { legs: [leg(1500, 120), leg(2500, 200)] }, { distance: 4, duration: 320 }],
    ['itself', { distance: 7, duration: 60 }, { distance: 7, duration: 60 }],
    ['nothing', {}, undefined],
  ])('have the length and duration of %s', (_name, route, totals) => {
    expect(routeTotals(route)).toEqual(totals);
  });

  it('of the web service can be kept and drawn again', () => {
    const plain = toPlainRoute(written());
    // Its own totals never count the traffic; a leg says what it really takes.
    expect(plain).toMatchObject({
      distance: 4,
      duration: 320,
      bounds: { south: port.lat, east: sagrera.lng },
    });
    // The 300 seconds in traffic replace the leg's 120, yet the total above stays 120 + 200.
    expect(plain.legs[0].duration).toEqual({ value: 300 });
    expect(plain.legs[0].steps[0]).toMatchObject({
      instructions: 'Gira',
      travel_mode: 'DRIVING',
      maneuver: '',
    });

    const stored = summarizeRoute(plain);
    // The legs are gone, so the totals must be stored on their own. The order of the keys counts
    // here as well.
    expect(Object.keys(stored)).toEqual(['bounds', 'overview_polyline', 'summary', 'distance', 'duration']);
    const again = apiRouteToPlainRoute(JSON.parse(JSON.stringify(stored)));
    expect(again).toMatchObject({ legs: [], distance: 4, duration: 320 });
    // Only the encoded line was stored, so both points must come from it.
    expect(again.overview_path).toHaveLength(2);
    const drawn = toDirectionsRoute(stored);
    // Read from the encoded line, hence only close; the bounds are kept as numbers and match
    // exactly.
    expect(drawn.end_location!.lat()).toBeCloseTo(sagrera.lat, 4);
    expect(drawn.bounds!.getSouthWest().lat()).toBe(port.lat);
  });

  it('are decoded from every field that holds their line', () => {
    const whole = [port.lat, 41.39488];
    const lats = (route: AnyRoute) => decodeRoutePath(route).map((point) => point.lat());
    expect(lats({ overview_polyline: points() })).toEqual(whole);
    expect(lats({ overview_polyline: { points: points() } })).toEqual(whole);
    expect(lats({ overview_path: [port] })).toEqual([port.lat]);
    expect(lats({})).toEqual([]);
    expect(toDirectionsRoute({ path: points(), distance: 1, duration: 9 }).overview_path).toHaveLength(2);
  });

  it('of a distance of 0 take what their legs say', () => {
    // A distance of 0 counts as unknown, and the duration of 99 is dropped along with it.
    expect(toPlainRoute({ distance: 0, duration: 99, legs: [leg(1000, 60)] })).toMatchObject({
      distance: 1,
      duration: 60,
    });
    expect(toPlainLeg(leg(1, 2)).duration).toEqual({ value: 2 });
    // An empty text still counts as given and is not replaced.
    expect(toPlainStep({ instructions: '', html_instructions: 'x' }).instructions).toBe('');
  });
});
