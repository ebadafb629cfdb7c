import { TestBed } from '@angular/core/testing';
import { ApiService } from '@core/api/api.service';
import { AppConfig } from '@core/config/app-config';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { ALERTS } from '@core/base/overlays';
import { SessionScope } from '@core/base/session-scope';
import { NotificationsService } from '@core/realtime/notifications.service';
import type { RowAction } from '@core/realtime/row-actions';
import { WebsocketService } from '@core/realtime/websocket.service';
import { type OverlayStage, provideCore } from '@core/testing/core-testing';
import { EMPTY, of, Subject } from 'rxjs';
import { CabStatusBridge } from './cab-status/cab-status.bridge';
import type { CabDevicesChangedEvent, CabStatusInfo } from './cab-status/cab-status.model';
import { mergeBluetoothDevices, resolveEstadoDispositivo } from './vehiculo-dispositivos';
import { VehiculosService } from './vehiculos.service';

const UNIT = { name: 'CAB-7', address: 'BB' };

describe('VehiculosService', () => {
  let alerts: OverlayStage;
  let changed: (event: CabDevicesChangedEvent) => void;
  let isConnected: boolean;
  let user: Record<string, unknown>;
  const put = vi.fn(() => of({}));
  const configure = vi.fn(async ({ devices }: { devices: CabStatusInfo[] }) => ({
    devices: devices.map((device) => ({ ...device, connected: isConnected })),
  }));
  let checked: Subject<void>;
  let session: Subject<void>;
  const websocket = {
    configure: vi.fn(),
    start: vi.fn(async () => undefined),
    stop: vi.fn(async () => undefined),
  };
  const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
  const open = () => alerts.open.map(({ options: { message, header } }) => message ?? header);

  async function drive(...dispositivos: object[]) {
    user['proveedor'] = { vehiculo: { dispositivos } };
    checked.next();
    await pass();
  }
  const paired = { idreg: 3, model: 1, address: 'AA' };

  beforeEach(() => {
    vi.useFakeTimers();
    isConnected = false;
    vi.clearAllMocks();
    [checked, session] = [new Subject(), new Subject()];
    user = { isAuthenticated: true, isFlota: true, devicePermissionsChecked: checked };
    const devices = {
      configure,
      stop: vi.fn(async () => ({ devices: [] })),
      addListener: async (name: string, handler: typeof changed) => {
        if (name === 'changed') changed = handler;
        return { remove: () => undefined };
      },
    };
    const bluetooth = {
      initialize: async () => undefined,
      enableBluetooth: () => Promise.reject(new Error('off')),
      scanDevices: async () => ({ devices: [] }),
      discoverDevices: async () => ({ devices: [UNIT] }),
    };
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: UserService, useValue: user },
        { provide: AuthService, useValue: { authenticationChanged: session, admission: EMPTY } },
        { provide: ApiService, useValue: { put } },
        { provide: NotificationsService, useValue: { own: () => undefined } },
        { provide: CabStatusBridge, useValue: { devices, bluetooth, websocket } },
      ],
    });
    alerts = TestBed.inject(ALERTS) as unknown as OverlayStage;
    TestBed.inject(VehiculosService);
  });
  afterEach(() => vi.useRealTimers());

  it('asks about a device that does not answer until it does', async () => {
    await drive(paired);
    expect(open()).toEqual(['vehiculoDispositivo.deviceTextNotFound']);
    await alerts.open[0].press('buttons.reintentar');
    await pass(5_000);
    expect(configure).toHaveBeenCalledTimes(2);
    expect(open()).toHaveLength(1);
    const device = { model: 1, address: 'AA', connected: true };
    changed({ source: 'state', devices: [device], device });
    await pass(5_000);
    expect(open()).toEqual([]);
    expect(TestBed.inject(VehiculosService).dispositivos[0]).toMatchObject(device);
  });

  it('pairs a declared device with a unit that the driver chooses', async () => {
    isConnected = true;
    const declared = { idreg: 4, model: 1, address: null, nombre: null };
    await drive(declared, { ...paired, deleted: '2026-01-01' });
    await alerts.open[0].press('buttons.yes');
    await pass();
    const picker = alerts.open[0];
    await picker.dismiss({ values: 'BB' }, 'accept');
    await pass();
    expect(put).toHaveBeenCalledWith(
      'vehiculosDispositivos?id=4',
      { nombre: 'CAB-7', address: 'BB' },
      { showLoader: true },
    );
    expect(declared).toMatchObject({ nombre: 'CAB-7', address: 'BB' });
    expect(open()).toEqual([]);
  });

  it('asks nobody any more once the session has ended', async () => {
    await drive(paired);
    await alerts.open[0].press('buttons.reintentar');
    await pass(1_000);
    TestBed.inject(SessionScope).end();
    // Somebody else takes the same taxi.
    await pass(60_000);
    expect([open(), configure.mock.calls.length]).toEqual([[], 2]);
  });

  it('lets the telephone speak while the application sleeps, and never after the session', async () => {
    const vehiculos = TestBed.inject(VehiculosService);
    Object.assign(AppConfig, { ws: { url: 'https://ws.test', path: '/ws' } });
    user['get'] = async () => ({ idreg: 9, idAbstractRole: 7, pins: [1] });
    const sleep = () => vehiculos.startBackgroundSicronization({ normal: 30, servicioEnCurso: 5 });
    await sleep();
    await pass(1_000);
    await vehiculos.stopBackgroundSicronization();
    await pass(5_000);
    expect(websocket.start).not.toHaveBeenCalled();
    await sleep();
    await pass(2_000);
    expect(websocket.start).toHaveBeenCalledOnce();
    expect(websocket.configure.mock.lastCall?.[0]).toMatchObject({
      query: 'EIO=4&transport=polling&idreg=9&idAbstractRole=7',
      user: { idreg: 9, idAbstractRole: 7 },
      trackingAvailableIntervalMs: 30_000,
      trackingBusyIntervalMs: 5_000,
    });
    await sleep();
    websocket.stop.mockClear();
    user['isAuthenticated'] = false;
    session.next();
    await pass(5_000);
    expect([websocket.start.mock.calls.length, websocket.stop.mock.calls.length]).toEqual([1, 1]);
  });

  it('leaves those alone who drive nothing', async () => {
    user['isFlota'] = false;
    await drive(paired);
    expect([open(), user['estadoDispositivo']]).toEqual([[], undefined]);
    expect(configure.mock.calls[0][0].devices).toEqual([]);
  });
});

it('a driver keeps what the office has changed of the own record, but not a state that may be older', async () => {
  const rowActionSubject = new Subject<RowAction>();
  const user = {
    devicePermissionsChecked: EMPTY,
    esConductor: true,
    proveedor: { idreg: 3, idVehiculo: 4 },
    storeProveedor: vi.fn(async () => undefined),
    catchUpWithConductor: vi
      .fn()
      .mockRejectedValueOnce({ api_code: 500 })
      .mockResolvedValue({ idVehiculo: null }),
  };
  TestBed.configureTestingModule({
    providers: [
      provideCore(),
      { provide: UserService, useValue: user },
      { provide: AuthService, useValue: { authenticationChanged: EMPTY, admission: of(true) } },
      { provide: NotificationsService, useValue: { own: () => undefined } },
      {
        provide: WebsocketService,
        useValue: {
          rowActionSubject,
          subscribeRowAction: () => undefined,
          unsubscribeRowAction: () => undefined,
        },
      },
    ],
  });
  TestBed.inject(VehiculosService);
  const data = [
    { idreg: 2, alias: 'Ana' },
    { idreg: 3, alias: 'Garbí 14', idVehiculo: 4, fueraServicio: 0 },
  ];
  rowActionSubject.next({ action: 'update', entity: 'proveedores', data });
  await vi.waitFor(() => expect(user.storeProveedor.mock.calls).toEqual([[{ idreg: 3, alias: 'Garbí 14' }]]));

  // After a gap, also where the server fails once.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  rowActionSubject.next({ action: 'auditoria', entity: 'proveedores', data: [], isIncomplete: true });
  await vi.advanceTimersByTimeAsync(5_000);
  expect(user.storeProveedor.mock.lastCall).toEqual([{ idVehiculo: null, vehiculo: null }]);
  vi.useRealTimers();

  // A taxi that was taken away may come as a column that is left out.
  user.storeProveedor.mockClear();
  rowActionSubject.next({ action: 'update', entity: 'proveedores', data: [{ idreg: 3 }] });
  await vi.waitFor(() =>
    expect(user.storeProveedor).toHaveBeenLastCalledWith({ idVehiculo: null, vehiculo: null }),
  );
});

it('units that were listed and found count once, by name', () => {
  const listed = [{ address: 'B', name: null }, { address: ' ' }, { address: 'C', name: 'Ana' }];
  expect(mergeBluetoothDevices(listed, [{ address: ' B', name: 'Zoe' }])).toEqual([
    { name: 'Ana', address: 'C' },
    { name: 'Zoe', address: 'B' },
  ]);
});

it.each([
  [[], undefined],
  [[{ model: 2, connected: true }], undefined],
  [[{ model: 1, connected: true, light: 'off' }], { dispositivoConectado: true, luzEncendida: false }],
])('the state of %j is %j', (devices, state) => {
  expect(resolveEstadoDispositivo(devices as CabStatusInfo[])).toEqual(state);
});
