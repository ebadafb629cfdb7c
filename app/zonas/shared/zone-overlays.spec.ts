/*
 * Checks how a zone row becomes an overlay, which overlays are kept for a given view, and how
 * names are coloured, broken and measured. The rows come from one factory whose defaults describe
 * a fleet's own zone, and each test overrides only what it is about. Expected colours and sizes
 * are literal results, so changing a constant of the label code shows up here.
 */
import { ZONA_AEROPUERTO, ZONA_CUSTOM, ZONA_PARADA } from '@core/constants/places';
import { provideMapValues } from '../../../maps/testing';
import type { Zona } from '../zona.model';
import { breakLabel, buildZoneLabelMarker, zoneLabelColor } from './zone-label';
import { buildZoneOverlay, filterVisibleZoneOverlays, zoneOverlayZIndex } from './zone-overlays';

// Building overlays and markers calls constructors of `google.maps`, so these have to exist before
// the first test runs.
beforeAll(provideMapValues);

/**
 * WKT puts longitude before latitude: the label point (2.5 41.5) is expected below as lat 41.5,
 * lng 2.5.
 */
const zona = (more: Partial<Zona> = {}): Zona => ({
  idreg: 1,
  tipo: ZONA_CUSTOM,
  descripcion: 'Port Vell',
  polygon: 'POLYGON((2 41,3 41,3 42))',
  labelPoint: 'POINT(2.5 41.5)',
  ...more,
});

describe('the drawing of a zone', () => {
  it('has a name for a fleet’s own, a pin for a stand, and neither for an airport', () => {
    const own = buildZoneOverlay(zona({ color: 'red' }), { themeMode: 'dark', fillOpacity: 0.3 })!;
    expect(own.options).toMatchObject({
      fillColor: 'red',
      strokeColor: 'red',
      fillOpacity: 0.3,
      zIndex: 10_000,
    });
    expect(own.labelPosition).toEqual({ lat: 41.5, lng: 2.5 });
    // A name of a colour is no colour for a name.
    expect(own.labelOptions!.label).toMatchObject({ className: 'zone-map-label-dark', color: '#7FCBBC' });
    expect(own.markerOptions).toBeUndefined();

    // The stand keeps the factory's description and still gets no label: the category decides, not
    // the presence of a name.
    const stand = buildZoneOverlay(zona({ tipo: ZONA_PARADA }))!;
    expect([stand.category, stand.markerOptions!.zIndex, stand.labelOptions]).toEqual([
      'stands',
      30_000,
      undefined,
    ]);
    const airport = buildZoneOverlay(zona({ tipo: ZONA_AEROPUERTO }))!;
    expect([airport.options.zIndex, airport.labelOptions, airport.markerOptions]).toEqual([
      100,
      undefined,
      undefined,
    ]);
  });

  it('is left out where there is nothing to draw, unless somebody is to mend it', () => {
    // The edge from (0 0) to (4 4) meets the one from (4 0) to (0 4) at (2 2), so the ring crosses
    // itself.
    const crossed = zona({ polygon: 'POLYGON((0 0,4 4,4 0,0 4))' });
    // Three different ways to nothing: a kind without a category, a shape without bounds, and one
    // that fails validation.
    for (const row of [zona({ tipo: 8 }), zona({ polygon: '' }), crossed])
      expect(buildZoneOverlay(row)).toBeUndefined();
    expect(buildZoneOverlay(crossed, { allowInvalidGeometry: true })!.paths[0]).toHaveLength(4);
    expect(buildZoneOverlay(zona({ descripcion: '' }))!.labelOptions).toBeUndefined();
  });

  // The order is added to 10,000, or to 20,000 when active; null and negative orders count as 0,
  // so a zone never sinks below its band.
  it.each([
    [3, false, 10_003],
    [7, true, 20_007],
    [null, false, 10_000],
    [-4, true, 20_000],
  ])('lies at its height: %s, active %s', (zIndex, active, height) => {
    expect(zoneOverlayZIndex({ tipo: ZONA_CUSTOM, zIndex }, active)).toBe(height);
  });

  it('is shown near what the map shows, by its category', () => {
    const overlays = [
      zona(),
      zona({ tipo: ZONA_PARADA }),
      zona({ polygon: 'POLYGON((9 41,10 41,10 42))' }),
    ].map((row) => buildZoneOverlay(row)!);
    // The view starts at longitude 3.2 and the first zone ends at 3. With a margin of 0.35 of the
    // view's width of 1, the searched area begins at 2.85, so that zone is kept, while the one
    // from 9 to 10 stays out.
    const view = new google.maps.LatLngBounds({ lat: 41, lng: 3.2 }, { lat: 42, lng: 4.2 });
    const seen = (visibility: object, zoom = 13, least?: number) =>
      filterVisibleZoneOverlays(overlays, visibility, view, zoom, 0.35, true, least);
    expect(seen({ business: true }).overlays).toEqual([overlays[0]]);
    expect(seen({ business: true, stands: true }).overlays).toHaveLength(2);
    // Labels depend on zoom alone, even with no category on: 13 is below the default minimum of 14
    // but above a minimum of 12.
    expect([seen({}).overlays, seen({}).showLabels, seen({}, 13, 12).showLabels]).toEqual([[], false, true]);
  });
});

describe('the name of a zone', () => {
  // Width is 9 per character of the longest line plus 16, height 18 per line plus 10: "Zona
  // Centro" has 11 characters, so 115 by 46. The last name would need 331 and is held at 320; a
  // single word is never split.
  it.each([
    ['Aeropuerto', ['Aeropuerto'], 106, 28],
    ['Estación de Sants', ['Estación', 'de Sants'], 88, 46],
    ['Zona  Centro Histórico ', ['Zona Centro', 'Histórico'], 115, 46],
    ['Aeroport de Girona Costa Brava', ['Aeroport de', 'Girona Costa Brava'], 178, 46],
    ['Supercalifragilisticoespialidosoxyz', ['Supercalifragilisticoespialidosoxyz'], 320, 28],
  ])('%s is broken into lines', (text, lines, width, height) => {
    expect(breakLabel(text)).toEqual(lines);
    const { icon } = buildZoneLabelMarker(text, '#000', '', 1)!;
    expect((icon as google.maps.Icon).scaledSize).toMatchObject({ width, height });
  });

  // White has to darken to #767676 to be read on white, "red" takes the default colour's result,
  // and #123456 is dark enough to stay unchanged.
  it.each([
    ['#16A085', 'light', '#12866F'],
    ['#16A085', 'dark', '#7FCBBC'],
    [' #fff ', 'light', '#767676'],
    ['red', 'light', '#12866F'],
    ['#123456', 'light', '#123456'],
  ] as const)('of %s can be read on a %s map', (color, theme, expected) => {
    expect(zoneLabelColor(color, theme)).toBe(expected);
  });
});
