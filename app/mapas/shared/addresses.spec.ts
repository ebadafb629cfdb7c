/*
 * Checks how addresses move in and out of trip rows and how a point is chosen in a zone. The
 * address tests make a round trip through prefixed field names; the zone tests replace the action
 * sheet with a fake that answers at once and records the buttons it was offered.
 */
import type { Direccion, ZonaPuntos } from '../direccion.model';
import {
  extractDireccion,
  parseDireccion,
  prefixDireccion,
  prefixedProperty,
  sanitizeDireccion,
  sanitizedProperty,
} from './address-fields';
import { chooseZonePoint, type ZonePointAsker, zonePoints } from './zone-point';

describe('an address', () => {
  const casa = { direccion: 'Major, 1', idUbicacion: 7, ubicacion: { idreg: 7, lat: 41, lng: 2 } };

  it('goes into a trip and comes out again', () => {
    // The bare destino and recogida fields are decoys: a name equal to the prefix, or without it,
    // must not be extracted as part of the address.
    const trip = { idreg: 3, destino: 'x', recogida: '2026-01-01', ...prefixDireccion(casa, 'destino') };
    expect(Object.keys(extractDireccion(trip, 'destino'))).toEqual([
      'destinoDireccion',
      'destinoIdUbicacion',
      'destinoUbicacion',
    ]);
    const out = sanitizeDireccion(extractDireccion(trip, 'destino'), 'destino');
    expect(out).toEqual(casa);
    // Equal but not the same object, so changing the extracted place cannot alter the original.
    expect(out.ubicacion).not.toBe(casa.ubicacion);
    expect(sanitizedProperty('recogidaIdUbicacion', 'recogida')).toBe('idUbicacion');
    // A name without the prefix is not cut, yet its first letter is still lowered.
    expect(sanitizedProperty('Direccion', 'recogida')).toBe('direccion');
    expect(prefixedProperty('idUbicacion')).toBe('idUbicacion');
  });

  it('is handed on without what belongs to others', () => {
    // One foreign field on each level, distancia and url, shows that both the address and its
    // place are filtered.
    const given = { ...casa, distancia: 4, ubicacion: { ...casa.ubicacion, url: 'https://x' } };
    expect(parseDireccion(given)).toEqual(casa);
  });
});

describe('a zone with points of its own', () => {
  const [t1, t2]: Direccion[] = [{ descripcion: 'T1' }, { descripcion: 'T2' }];
  const airport = (more: Partial<ZonaPuntos>) => ({ seleccion: 3, descripcion: 'Aeropuerto', ...more });
  /** Takes the button with this text, or cancels. */
  const asker = (wanted?: string): ZonePointAsker & { asked: string[] } => ({
    asked: [],
    async showActionSheet(buttons, options) {
      this.asked.push(...buttons.map(({ text }) => text ?? ''));
      // With no wanted text no labelled button matches, so the fake cancels.
      const chosen = buttons.find(({ text }) => text === wanted);
      return (chosen ? chosen.handler!() : options!.cancelHandler!()) as never;
    },
  });

  // Missing llegadas fall back to recogidas, whereas an empty list is taken at its word and gives
  // no points.
  it.each<[string, Partial<ZonaPuntos>, string, Direccion[]]>([
    ['picks up', { recogidas: [t1], llegadas: [t2] }, 'recogida', [t1]],
    ['lets out', { recogidas: [t1], llegadas: [t2] }, 'destino', [t2]],
    ['lets out where it picks up, when it knows no other', { recogidas: [t1] }, 'destino', [t1]],
    ['lets out nowhere, when it says so', { recogidas: [t1], llegadas: [] }, 'destino', []],
  ])('%s', (_name, points, end, expected) => {
    expect(zonePoints(airport(points), end)).toEqual(expected);
  });

  it('asks only when there is something to choose', async () => {
    const nobody = asker();
    expect(await chooseZonePoint(nobody, airport({}), [t1])).toEqual({ point: t1, asked: false });
    // Has to stand before the later calls with nobody, since the one with two points fills this
    // list.
    expect(nobody.asked).toEqual([]);
    expect(await chooseZonePoint(asker('T2'), airport({}), [t1, t2])).toEqual({ point: t2, asked: true });
    expect(await chooseZonePoint(nobody, airport({}), [t1, t2])).toBeUndefined();
    expect(await chooseZonePoint(nobody, airport({}), [])).toBeUndefined();
  });
});
