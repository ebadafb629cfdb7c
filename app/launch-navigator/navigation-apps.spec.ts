import { launchAddress, navigationAppsCatalog, type Platform, type Recorrido } from './navigation-apps';

const recogida = { direccion: 'Carrer Major, 3 & 5', lat: 41.85, lng: 3.12 };
const destino = { direccion: 'Plaça Nova', lat: 41.91, lng: 3.16 };
const google = 'https://www.google.com/maps/dir/?destination=Pla%C3%A7a%20Nova';
const extras = '&api=1&travelmode=driving&views=traffic';

it.each<[string, Platform, Recorrido, string | undefined]>([
  ['google_maps', 'web', { destino }, google + extras],
  ['google_maps', 'ios', { recogida, destino }, `${google}&origin=Carrer%20Major%2C%203%20%26%205${extras}`],
  ['apple_maps', 'web', { destino }, 'http://maps.apple.com/?daddr=Pla%C3%A7a%20Nova&dirflg=d'],
  ['waze', 'android', { destino }, 'waze://?ll=41.91,3.16&navigate=yes'],
  ['waze', 'web', { recogida }, undefined],
  ['google_maps', 'web', {}, undefined],
])('%s on %s is told where to lead', (id, platform, places, address) => {
  const app = navigationAppsCatalog.find((one) => one.id === id)!;
  expect(launchAddress(app, places, platform)).toBe(address);
});
