import { CapacitorCabStatusWeb } from './cab-status-web';

type Operation = keyof CapacitorCabStatusWeb;

describe('outside a telephone', () => {
  const web = new CapacitorCabStatusWeb();
  const call = (name: Operation, ...args: unknown[]) =>
    (web[name] as (...args: unknown[]) => Promise<unknown>)(...args);

  it.each([
    ['enableBluetooth', 'Bluetooth no esta disponible en web.'],
    ['sendData', 'Bluetooth no esta disponible en web.'],
    ['pairDevice', 'Emparejar Bluetooth no esta disponible en web.'],
    ['startForegroundService', 'Foreground service no aplica en web.'],
    ['autocabStart', 'AutoCab no esta disponible en web.'],
  ] as const)('%s is unavailable', async (name, message) => {
    await expect(call(name)).rejects.toMatchObject({ code: 'UNAVAILABLE', message });
  });

  it('no unit is found and no light is lit', async () => {
    expect(await call('discoverDevices')).toEqual({ devices: [] });
    expect(await call('autocabStop')).toMatchObject({ running: false, address: '', powerState: 'unknown' });
  });

  it('a position is kept until it is cleared', async () => {
    const time = Date.now() - 500;
    const kept = await call('gpsSetLastKnownLocation', { latitude: 41, time });
    expect(kept).toMatchObject({
      hasLocation: true,
      source: 'manual',
      location: { latitude: 41, speed: null, time },
    });
    expect(await call('gpsGetLastKnownLocation')).toBe(kept);
    await call('gpsClearLastKnownLocation');
    expect(await call('gpsGetLastKnownLocation')).toEqual({ hasLocation: false, source: 'cache' });
  });

  it.each([
    [{}, 30_000],
    [{ trackingIntervalMs: 10 }, 1_000],
    [{ trackingIntervalMs: 9_000, trackingAvailableIntervalMs: 5_000 }, 9_000],
    [{ trackingAvailableIntervalMs: 5_000, user: { proveedor: { disponible: 1 } } }, 5_000],
  ])('the channel asked for with %j would speak every %i ms', async (options, trackingIntervalMs) => {
    const state = { connected: false, connecting: true, autoTracking: true, trackingIntervalMs };
    expect(await call('websocketConnect', options)).toMatchObject(state);
  });

  it('the channel ends, and changes its pace', async () => {
    expect(await call('websocketSetTracking', { enabled: false, intervalMs: 1 })).toEqual({
      enabled: false,
      intervalMs: 1_000,
    });
    expect(await call('websocketDisconnect')).toMatchObject({ connecting: false, autoTracking: false });
  });
});
