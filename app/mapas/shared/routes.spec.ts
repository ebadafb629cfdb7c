/*
 * Checks which route is taken from several, and how a request's departure and its fields are
 * written for the web service.
 */
import { provideMapValues } from '../../../maps/testing';
import { directionsBody, ensureFutureDepartureTime, findTheBestRoute } from './routes';

beforeAll(provideMapValues);

/**
 * Kilometres and seconds. Without a traffic value there is no leg at all, which makes the choice
 * fall back on the plain duration.
 */
const route = (distance: number, duration: number, inTraffic?: number) => ({
  distance,
  duration,
  legs: inTraffic ? [{ duration_in_traffic: { value: inTraffic } }] : [],
});

describe('the best route', () => {
  // The last column is the index of the expected route. In the second case 12.5 - 11 = 1.5
  // kilometres outweighs 40 seconds; in the first, half a kilometre doesn't. In traffic, 710 beats
  // 900.
  it.each([
    ['is the fastest', [route(12, 700), route(12.5, 660)], false, 1],
    ['isn’t, when another saves more than a kilometre', [route(11, 700), route(12.5, 660)], false, 0],
    ['is the fastest in today’s traffic', [route(12, 700, 710), route(12.5, 660, 900)], true, 0],
    ['is found where nobody knows the traffic', [route(12, 700), route(12.5, 660)], true, 1],
  ])('%s', (_, routes, useTraffic, best) => {
    expect(findTheBestRoute(routes as never[], useTraffic)).toBe(routes[best]);
  });
});

describe('a request for a route', () => {
  it('never departs in the past', () => {
    const now = new Date('2026-05-04T10:00:00Z');
    const later = new Date('2026-05-04T12:00:00Z');
    expect(ensureFutureDepartureTime(later, now)).toBe(later);
    // A time equal to now counts as past, and moves on by a minute.
    expect(ensureFutureDepartureTime(now, now).toISOString()).toBe('2026-05-04T10:01:00.000Z');
  });

  it('is written as the web service reads it', () => {
    // The second waypoint has no stopover, hence its "via:" below.
    const request = {
      origin: { lat: 41.85, lng: 3.12 },
      destination: { placeId: 'abc' },
      travelMode: 'DRIVING',
      avoidTolls: true,
      avoidFerries: true,
      provideRouteAlternatives: true,
      waypoints: [{ location: 'Palamós', stopover: true }, { location: 'Begur' }],
      drivingOptions: { departureTime: new Date(1_700_000_000_500), trafficModel: 'BESTGUESS' },
    } as unknown as google.maps.DirectionsRequest;
    // The half second of the departure is cut off, and unset options leave no key, except for the
    // region.
    expect(directionsBody(request, 'es')).toEqual({
      origin: '41.85,3.12',
      destination: 'place_id:abc',
      region: '',
      language: 'es',
      avoid: 'ferries|tolls',
      mode: 'driving',
      waypoints: 'Palamós|via:Begur',
      alternatives: 'true',
      traffic_model: 'bestguess',
      departure_time: 1_700_000_000,
    });
  });
});
