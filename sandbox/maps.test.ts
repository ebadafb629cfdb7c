/*
 * Tests the map and zone endpoints over HTTP against one sandbox, comparing answers with rows read
 * straight from its store. The tests share that store, so rows that one of them saves are there
 * for those after it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Loose, sandboxWith } from './testing.ts';

const { store, url, send } = await sandboxWith(['dev', 'flota'], { rows: 60 });
const post = (path: string, body: unknown) => send('dev', 'POST', path, body);

test('a prediction leads to its address, an airport to its points', async () => {
  // Typed without accents or the full street name, yet it has to lead to the accented address
  // below.
  const [prediction] = await post('maps.autocomplete', { input: 'passeig mar 9, palamos' });
  const { address } = await post('maps.geocodeAddress', { query: prediction.description });
  assert.equal(address.direccion, 'Passeig del Mar, 9, Palamós');
  assert.equal(address.ubicacion.poblacion.locality, 'Palamós');
  // The way back: the point just found must give the same address again.
  const clicked = await post('maps.geocodeCoordinates', { location: address.ubicacion });
  assert.deepEqual([clicked.length, clicked.google[0].direccion], [1, address.direccion]);
  // Stands come with the nearest first.
  assert.ok(clicked.paradas[0].distancia <= clicked.paradas[1].distancia);

  const { zona } = await post('maps.geocodeAddress', { query: 'aeropuerto de girona' });
  assert.deepEqual([zona.seleccion, zona.recogidas.length, zona.llegadas.length], [3, 2, 1]);
  const { lat, lng } = zona.llegadas[0].ubicacion;
  // A click on an arrival point inside the airport has to give the same zone as the search by
  // name.
  assert.deepEqual((await post('maps.geocodeCoordinates', { location: { lat, lng } })).zona, zona);
  // A search that finds nothing answers an empty object, not an error.
  assert.deepEqual(await post('maps.geocodeAddress', { query: 'nowhere at all' }), {});

  const ground = await (await fetch(`${url}/maps/ground.json`)).json();
  // The id is taken from the map's own labels, so both sources must agree on it.
  const { placeId, name } = ground.labels.find((label: Loose) => label.name === 'Hospital');
  const [place] = (await post('maps.geocodePlace', { placeId })).google;
  assert.equal(place.ubicacion.descripcion, name);
});

test('a saved address near the click is offered first', async () => {
  const saved = store.table('direcciones').by('idCliente', 1)[0];
  const place = store.table('ubicaciones').get(saved['idUbicacion']);
  const answer = await post('maps.geocodeCoordinates', {
    location: { lat: place?.['lat'], lng: place?.['lng'] },
    idCliente: 1,
  });
  // The length is 2 here, where the first test, without `idCliente`, got 1.
  assert.deepEqual(
    [answer.length, answer.direcciones[0].idDireccion, answer.direcciones[0].descripcion],
    [2, saved.idreg, saved['descripcion']],
  );
});

test('directions have a leg for each stop and come as the web service sends them', async () => {
  // A `via:` point only bends the way and ends no leg: of the two waypoints one is a stop, which
  // makes two legs.
  const request = {
    origin: '41.8505,3.121',
    destination: 'Begur',
    waypoints: 'via:41.9,3.15|41.9174,3.1631',
  };
  // `departure_time` is what asks for `duration_in_traffic`, checked below.
  const { status, routes } = await post('maps.directions', { ...request, departure_time: 1 });
  const [{ legs, bounds, overview_polyline: overview }] = routes;
  assert.deepEqual([status, routes.length, legs.length], ['OK', 1, 2]);
  assert.ok(bounds.northeast.lat > 41.95 && overview.points.length > 100);
  assert.ok(legs[0].distance.value > 7000 && legs[0].duration_in_traffic.value > legs[0].duration.value);
  assert.ok(legs[0].steps.every((step: Loose) => step.polyline.points && step.end_location.lat));
  const lost = await post('maps.directions', { origin: 'nowhere at all', destination: 'Begur' });
  assert.deepEqual(lost, { status: 'NOT_FOUND', routes: [] });
  // One row for each origin and one element for each destination, given as text or as a point.
  const { rows } = await post('maps.distanceMatrix', {
    origins: ['41.8505,3.121'],
    destinations: [{ lat: 41.9174, lng: 3.1631 }, 'Girona'],
  });
  assert.ok(rows[0].elements[0].distance.value < rows[0].elements[1].distance.value);
});

test('zones are saved together in their order, and only the fleets that drew them see them', async () => {
  const polygon = 'POLYGON((3.1 41.8,3.2 41.8,3.2 41.9,3.1 41.8))';
  const [own] = store.table('zonas').by('idFlota', 2);
  // The zone without an `idreg` is added, while the one that brings its own is changed and keeps
  // it.
  const saved = await post('zonas?idFlota=2', [
    { descripcion: 'Nueva', polygon, labelPoint: 'POINT(3.15 41.85)' },
    { ...own, descripcion: 'Otra' },
  ]);
  assert.deepEqual(
    saved.map((zona: Loose) => [zona.descripcion, zona.idFlota, zona.tipo, zona.idreg === own.idreg]),
    [
      ['Nueva', 2, 10, false],
      ['Otra', 2, 10, true],
    ],
  );
  // The zone named first gets the highest `zIndex`.
  const order = await post('zonas.reorder?idFlota=2', { zoneIds: [own.idreg, saved[0].idreg] });
  assert.ok(order[0].zIndex > order[1].zIndex);
  const seen = await send('flota', 'POST', 'search/zonas', null);
  // `every` is true of an empty list, so the length is checked as well. Zones without a fleet are
  // seen too, but none of fleet 2.
  assert.ok(seen.length && seen.every((zona: Loose) => zona.idFlota === null || zona.idFlota === 1));
});
