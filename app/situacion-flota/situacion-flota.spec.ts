/*
 * Pins down how raw fleet rows become what the list displays. A position arrives as JSON text or
 * as an object and is either read completely or refused, and a row notes whether its coordinates
 * are missing. Zone entries are joined with the known zones by id, and from these come the current
 * zone, the stand and the group label. The last cases measure minutes since an entry against a
 * fixed clock and write them as text.
 */
import { ZONA_CUSTOM, ZONA_PARADA } from '@core/constants/places';
import type { Zona } from '@app/zonas/zona.model';
import {
  minutesLabel,
  openRow,
  readTracking,
  refreshDerived,
  resolveZonas,
  type SituacionFlotaRow,
  standMinutes,
  zoneMinutes,
} from './situacion-flota.model';

const occurredAt = '2026-05-01T10:00:00.000Z';
/**
 * What a full read gives. The first case below leaves out dispositivoConectado and still expects
 * false, so an absent flag counts as off.
 */
const at = { lat: 41.8, lng: 3.1, occurredAt, dispositivoConectado: false, luzEncendida: false };
/**
 * The given values are spread last and so override disponible. The cast allows rows with just the
 * fields that a case needs.
 */
const row = (values: object) => openRow({ disponible: 1, ...values } as unknown as SituacionFlotaRow);

describe('a last position', () => {
  // Numbers may come as text, and a null idreg is dropped. One unreadable field refuses the whole
  // position: a bad idreg costs the coordinates too.
  it.each<[unknown, unknown]>([
    [JSON.stringify({ lat: '41.8', lng: 3.1, occurredAt, luzEncendida: 1 }), { ...at, luzEncendida: true }],
    [{ ...at, idreg: null }, at],
    [
      { ...at, idreg: '7' },
      { ...at, idreg: 7 },
    ],
    [{ ...at, idreg: 'x' }, undefined],
    [{ ...at, lat: 'north' }, undefined],
    [{ ...at, lat: null }, undefined],
    [{ ...at, occurredAt: '' }, undefined],
    ['{}', undefined],
    ['{', undefined],
    [null, undefined],
  ])('%j is read as %j', (value, expected) => expect(readTracking(value)).toEqual(expected));
});

it.each([
  [{ trackingCurrent: at }, false],
  [{ trackingCurrent: at, fueraServicio: 1 }, true],
  [{ trackingCurrent: '{}' }, true],
])('of %j coordinates are missing: %s', (values, isMissing) =>
  expect(row(values).missingCoords).toBe(isMissing),
);

it('one row whose zones cannot be read has none', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Both give an empty list, but only the broken JSON warns. Null is an ordinary value here, hence
  // one warning for two rows.
  expect([row({ zonas: '[{' }).zonas, row({ zonas: null }).zonas]).toEqual([[], []]);
  expect(warn).toHaveBeenCalledOnce();
});

describe('zones', () => {
  const zonas = new Map<number, Partial<Zona>>([
    [1, { tipo: ZONA_PARADA, descripcion: 'Port' }],
    [2, { tipo: ZONA_CUSTOM, descripcion: 'Nucli Antic' }],
    [3, { tipo: ZONA_CUSTOM, descripcion: '' }],
  ]);
  const horaEntrada = '2026-05-01 10:00:00';
  // A bare number is an entry at the usual time; a pair sets its own time, or null for none. Id 9
  // is not in the map and stands for an unknown zone.
  const derived = (...ids: (number | [number, string | null])[]) => {
    const entries = ids.map((id) =>
      Array.isArray(id) ? { idZona: id[0], horaEntrada: id[1] } : { idZona: id, horaEntrada },
    );
    return refreshDerived({
      ...row({}),
      zonas: resolveZonas(entries, (id) => zonas.get(id) as Zona | undefined),
    });
  };

  // Expected are the current zone, the stand and the group. Of 1, 2, 3 the first custom zone, 2,
  // is current although the stand comes before it. Zone 3 has no description and is shown by its
  // number. Without an entry time, stand 1 no longer counts as a stand, while zone 2 stays
  // current.
  it.each<[Parameters<typeof derived>, number | undefined, number | undefined, string]>([
    [[1, 2, 3], 2, 1, 'Nucli Antic'],
    [[3, 2], 3, undefined, '#3'],
    [[9], undefined, undefined, '—'],
    [
      [
        [1, null],
        [2, null],
      ],
      2,
      undefined,
      'Nucli Antic',
    ],
  ])('of %j', (ids, zone, stand, group) => {
    const { zonaActual, paradaActual, zonaAgrupacio } = derived(...ids);
    expect([zonaActual?.idZona, paradaActual?.idZona, zonaAgrupacio]).toEqual([zone, stand, group]);
  });

  // There is no Z, so this is local time. From 10:00:00 to 12:05:59 are 125 full minutes, shown as
  // 2:05 h.
  const now = new Date('2026-05-01T12:05:59').getTime();
  // Exactly 60 minutes already change to hours. An entry ten minutes ahead of the clock gives 10
  // min in the zone but 0 min at the stand, which does not go below zero. No entry time gives no
  // text.
  it.each([
    ['2026-05-01 10:00:00', '2:05 h', '2:05 h'],
    ['2026-05-01 11:58:59', '7 min', '7 min'],
    ['2026-05-01 11:05:59', '1:00 h', '1:00 h'],
    ['2026-05-01 02:00:59', '10:05 h', '10:05 h'],
    ['2026-05-01 12:15:59', '10 min', '0 min'],
    [null, '', ''],
  ])('entered at %s', (entered, inZone, atStand) => {
    const entry = { idZona: 1, horaEntrada: entered };
    expect([minutesLabel(zoneMinutes(entry, now)), minutesLabel(standMinutes(entry, now))]).toEqual([
      inZone,
      atStand,
    ]);
  });
});
