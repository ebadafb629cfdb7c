/*
 * Checks the finished town from outside: its land, the search for addresses, the routes and the
 * encoding of lines. The tests read one shared town, and the first of them builds the land a
 * second time to compare. Most limits are ranges, because the streets are drawn at random from a
 * seed and not placed by hand.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildLand } from './build.ts';
import { distance, nearestOn, toPoint } from './geometry.ts';
import { encodePolyline } from './polyline.ts';
import { placeOn } from './roads.ts';
import { placeOf, theTown } from './town.ts';

const { land, roads, addresses } = theTown();
const at = (lat: number, lng: number) => toPoint({ lat, lng });
const PALAMOS = at(41.8505, 3.121);

test('the land is the same at every start, dry, and every town can be driven to', () => {
  assert.deepEqual(buildLand().nodes, land.nodes);
  for (const { plan, nodes } of land.settlements) {
    const isWet = nodes.some((node) => {
      // Land lies to the left of the coast line; a crossing may be up to 1 on the other side
      // before it counts as wet.
      const { away, isLeft } = nearestOn(land.coast, land.nodes[node]);
      return !isLeft && away > 1;
    });
    assert.ok(!isWet && nodes.length > 20, plan.name);
    assert.ok(roads.route(PALAMOS, land.nodes[nodes[0]]), plan.name);
  }
});

test('what people type finds the address that they mean', () => {
  const cases = {
    'passeig mar 9 palamos': 'Passeig del Mar, 9, Palamós',
    'Paseo del Mar 9, Sant Feliu': 'Passeig del Mar, 9, Sant Feliu de Guíxols',
    'c/ Mayor 23': 'Carrer Major, 23, Palamós',
    palafrugell: 'Palafrugell',
    madrid: 'Madrid',
    'aeropuerto girona': "Aeropuerto de Girona (GRO), Vilobí d'Onyar",
    'no such street': undefined,
  };
  for (const [typed, address] of Object.entries(cases)) {
    // Only the best match counts. When nothing is found, `found` is undefined and so is the
    // expected address.
    const [found] = addresses.find(typed);
    assert.equal(found && placeOf(found).direccion, address, typed);
  }
});

test('a door is found again where it stands', () => {
  const streets = land.streets.filter(({ kind }) => kind === 'street').slice(0, 400);
  const lost = streets.filter((street) => {
    // Goes from a street to its house number 7 and from that house's place back to a street, which
    // should be the same one.
    const house = addresses.house(street, 7);
    return addresses.at(house.at).street !== house.street;
  });
  // Some first houses stand on a corner and belong to the other street as well.
  assert.ok(lost.length < 20, lost.map(({ name }) => name).join(', '));
});

test('routes follow the streets, take their time and lead there', () => {
  const goal = at(41.9174, 3.1631);
  const route = roads.route(PALAMOS, goal);
  assert.ok(route);
  const straight = distance(PALAMOS, goal);
  // A route can't be shorter than the straight line, and one above 1.6 times its length would mean
  // a detour or a gap in the net.
  assert.ok(route.metres > straight && route.metres < 1.6 * straight);
  assert.ok(route.seconds > 480 && route.seconds < 1200);
  assert.ok(distance(placeOn(route, route.seconds), goal) < 150);
  // Half of the time must lead to a place well away from both ends, so a position that jumps
  // straight to the goal fails here.
  const half = placeOn(route, route.seconds / 2);
  assert.ok(distance(half, PALAMOS) > 1000 && distance(half, goal) > 1000);
  assert.equal(
    Math.round(route.steps.reduce((sum, step) => sum + step.seconds, 0)),
    Math.round(route.seconds),
  );
  const madrid = roads.route(PALAMOS, at(40.4168, -3.7038));
  assert.ok(madrid && madrid.metres > 550_000 && madrid.metres < 800_000);
});

test('lines are written as map providers write them', () => {
  const line = [
    { lat: 38.5, lng: -120.2 },
    { lat: 40.7, lng: -120.95 },
    { lat: 43.252, lng: -126.453 },
  ];
  // Three points are needed, as later ones are written as differences from the one before: the
  // second is 2.2 and -0.75 away from the first.
  assert.equal(encodePolyline(line), '_p~iF~ps|U_ulLnnqC_mqNvxq`@');
});
