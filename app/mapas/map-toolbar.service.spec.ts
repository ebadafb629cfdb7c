/*
 * Checks how the toolbar's preferences are mended when they are read, and how early choices and
 * odd opacities are treated. Each test starts the service on a fake storage that already holds a
 * record.
 */
import { TestBed } from '@angular/core/testing';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { ThemeService } from '@core/themes/theme.service';
import { MapToolbarService } from './map-toolbar.service';

async function start(stored?: unknown) {
  const storage = { get: vi.fn().mockResolvedValue(stored), set: vi.fn().mockResolvedValue(undefined) };
  TestBed.configureTestingModule({
    providers: [
      { provide: StoragePlugin, useValue: storage },
      { provide: ThemeService, useValue: { matchMediaAvailable: false } },
    ],
  });
  const service = TestBed.inject(MapToolbarService);
  // Loading ends by writing the record back, so the first write shows that it has been read,
  // unless a setter wrote before.
  return { service, storage, loaded: () => vi.waitFor(() => expect(storage.set).toHaveBeenCalled()) };
}

it('what was stored and makes no sense gives way to its default', async () => {
  const { service, storage, loaded } = await start({
    mapTypeId: 'satellite',
    themeMode: 'pink',
    zoneVisibility: { stands: true, business: 'true' },
    zoneLabelsVisible: 1,
    zoneFillOpacity: 0.8,
  });
  await loaded();
  // The text 'true' and the number 1 aren't `true`, and 0.8 lies above the maximum of 0.7, so
  // these fall back.
  const mended = {
    mapTypeId: 'satellite',
    themeMode: 'system',
    zoneVisibility: { infrastructures: false, stands: true, business: false },
    zoneLabelsVisible: false,
    zoneFillOpacity: 0.12,
  };
  expect(service.preferences).toEqual(mended);
  expect(storage.set).toHaveBeenCalledWith('mapToolbarPreferences', mended);
  // A system that can't be asked is dark.
  expect(service.effectiveMapThemeMode).toBe('dark');
});

it('a choice made before the stored ones were read holds, and an opacity leaves room for active zones', async () => {
  const { service, loaded } = await start({ mapTypeId: 'roadmap', zoneFillOpacity: 0.3 });
  await service.setMapTypeId('satellite');
  await loaded();
  // The write awaited above may be that of `setMapTypeId`, so the stored opacity is awaited
  // separately.
  await vi.waitFor(() => expect(service.preferences.zoneFillOpacity).toBe(0.3));
  expect(service.preferences.mapTypeId).toBe('satellite');
  await service.setMapZoneFillOpacity(5);
  expect(service.preferences.zoneFillOpacity).toBe(0.7);
  // NaN can't be brought into the range and changes nothing.
  await service.setMapZoneFillOpacity(NaN);
  expect(service.preferences.zoneFillOpacity).toBe(0.7);
});
