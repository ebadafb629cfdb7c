/*
 * Follows a driver's positions from the device to the channel, with the service real and its main
 * partners replaced by plain objects. Tests change the user or the channel state, push an event
 * into a subject, let the fake clock run and compare the latitudes sent. Tracking begins once the
 * device permissions have been checked. Order matters: a change to the user has to be in place
 * before the event that makes the service look at it.
 */
import { TestBed } from '@angular/core/testing';
import { VehiculosService } from '@app/vehiculos/vehiculos.service';
import { ApiUserStore } from '@core/api/api-user-store';
import { BlobService } from '@core/api/blob.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { AppPlugin } from '@core/plugins/app.plugin';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { TrackingBuffer } from '@core/realtime/tracking-buffer';
import { WebsocketService } from '@core/realtime/websocket.service';
import { Subject } from 'rxjs';
import { TrackingService } from './tracking.service';

/**
 * Seconds between samples, handed to the service as its settings: the longer for a free driver,
 * the shorter for disponible 2 in the cases below.
 */
const NORMAL = 60;
const BUSY = 20;
const fix = (latitude: number, longitude = 3.1) => ({ coords: { latitude, longitude } });

describe('TrackingService', () => {
  // Moves the fake clock and lets waiting promises settle. Without an argument no time passes, but
  // asynchronous steps under way can finish.
  const pass = (seconds = 0) => vi.advanceTimersByTimeAsync(seconds * 1000);
  let user: Record<string, unknown> & { proveedor: Record<string, unknown>; trackingAllowed: boolean };
  let ws: Record<string, unknown>;
  const emitTrackingData = vi.fn();
  const emitRedButtonPressed = vi.fn();
  const storeProveedor = vi.fn();
  let moved: Subject<unknown>;
  let stateChanged: Subject<unknown>;
  let authenticationChanged: Subject<{ isAuthenticated: boolean }>;
  let joined: Subject<void>;
  let heard: Subject<unknown>;
  let redButton: Subject<unknown>;
  let tracking: TrackingService;
  // The latitude serves as the name of a position, so a list of them shows what was sent and in
  // which order.
  const lats = () => emitTrackingData.mock.calls.map(([sample]) => sample.location.lat);

  beforeEach(async () => {
    vi.useFakeTimers();
    // New subjects for each test, so that a service from an earlier one hears nothing.
    [moved, stateChanged, authenticationChanged] = [new Subject(), new Subject(), new Subject()];
    [joined, heard, redButton] = [new Subject(), new Subject(), new Subject()];
    for (const mock of [emitTrackingData, emitRedButtonPressed, storeProveedor]) mock.mockReset();
    const proveedor = {
      idreg: 5,
      idVehiculo: 8,
      esConductor: 1,
      fueraServicio: 0,
      fueraTurno: 0,
      disponible: 1,
    };
    // Holds the proveedor object itself. Tests change it in place, and the service finds the new
    // values at its next look.
    user = {
      proveedor,
      trackingAllowed: true,
      isAuthenticated: true,
      isFlota: true,
      esConductor: true,
      checkLocationPermissions: () => Promise.resolve(true),
      storeProveedor,
      devicePermissionsChecking: new Subject(),
      devicePermissionsChecked: new Subject<void>(),
      estadoConductorChangedSubject: stateChanged,
    };
    // Has two signs of a connection. The test of the buffer changes status, the one of the red
    // button wsConnected.
    ws = {
      status: 'connected',
      wsConnected: true,
      emitTrackingData,
      emitRedButtonPressed,
      conductorCambioEstadoSubject: new Subject(),
      roomsJoinedSubject: joined,
      trackingNotifiedSubject: heard,
    };
    const intervalo = { normal: NORMAL, servicioEnCurso: BUSY };
    const geolocation = {
      backgroundGeolocationSubject: moved,
      // Answers 41 each time. A 41 in the lists below is therefore a position that the service
      // asked for, while the others were pushed through moved.
      getCurrentPosition: () => Promise.resolve(fix(41)),
      startBackgroundGeolocation: () => Promise.resolve(),
      stopBackgroundGeolocation: () => Promise.resolve(),
    };
    const vehiculos = { CabStatusInfoChangedSubject: new Subject(), redButtonPressedSubject: redButton };
    TestBed.configureTestingModule({
      providers: [
        { provide: UserService, useValue: user },
        { provide: VehiculosService, useValue: vehiculos },
        { provide: WebsocketService, useValue: ws },
        {
          provide: BlobService,
          useValue: { follow: async (_key: string, tell: (value: object) => void) => tell({ intervalo }) },
        },
        { provide: AuthService, useValue: { authenticationChanged } },
        {
          provide: AppPlugin,
          useValue: { isActive: Promise.resolve(true), stateChangedSubject: new Subject() },
        },
        { provide: DevicePlugin, useValue: { isAndroid: Promise.resolve(false) } },
        { provide: GeolocationPlugin, useValue: geolocation },
      ],
    });
    // The service subscribes when it is created, so it has to exist before a test sends an event.
    // The pass lets its first asynchronous steps finish.
    tracking = TestBed.inject(TrackingService);
    await pass();
  });
  afterEach(() => {
    // Stopped while the fake clock is still in place, so that no timer of this service is left for
    // the next test.
    tracking.stop();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  // The end of the permission check is what starts tracking. Tests that leave this out show what
  // happens before it.
  const begin = async () => {
    (user['devicePermissionsChecked'] as Subject<void>).next();
    await pass();
  };

  it('tells a fresh position at once, every move, and after a while without one the last again', async () => {
    await begin();
    moved.next(fix(42));
    // One second short of the interval. Since 43 then starts the wait anew, another 59 seconds
    // bring no repetition; the one second after that sends 43 again.
    await pass(NORMAL - 1);
    moved.next(fix(43));
    await pass(NORMAL - 1);
    expect(lats()).toEqual([41, 42, 43]);
    await pass(1);
    expect(lats()).toEqual([41, 42, 43, 43]);
    // Latitude beyond 90, longitude beyond 180, not a number, and no position at all: none
    // replaces the last good one.
    for (const wrong of [fix(91), fix(44, 181), fix(NaN), undefined]) moved.next(wrong);
    await pass();
    expect(tracking.lastLocation).toEqual({ lat: 43, lng: 3.1 });
  });

  // The first sample comes at once, the others with the interval. With disponible 2 that is 1 + 60
  // / 20 = 4 in a minute, with disponible 1 it is 1 + 1 = 2. Without permission to track, or out
  // of service, there is none.
  it.each([
    [{ trackingAllowed: false }, {}, 0],
    [{}, { fueraServicio: 1 }, 0],
    [{}, { disponible: 2 }, 1 + NORMAL / BUSY],
    [{}, { disponible: 1 }, 2],
  ])('with %j and a driver with %j, a minute has %i samples', async (own, driver, count) => {
    Object.assign(user, own);
    Object.assign(user.proveedor, driver);
    await begin();
    await pass(NORMAL);
    expect(emitTrackingData).toHaveBeenCalledTimes(count);
  });

  it('tells at once where whoever gets a taxi is, and nothing without one', async () => {
    const store = TestBed.inject(ApiUserStore);
    // Changes the vehicle and the permission together, then announces the user. The announcement
    // comes last, because the service reads the values when it hears of it.
    const drives = async (idVehiculo: number | null) => {
      Object.assign(user, { trackingAllowed: !!idVehiculo });
      user.proveedor['idVehiculo'] = idVehiculo;
      store.userUpdated.next({} as never);
      await pass();
    };
    // A taxi alone is not enough: before the permission check nothing is sent.
    await drives(8);
    expect(lats()).toEqual([]);
    await drives(null);
    await begin();
    expect(lats()).toEqual([]);
    await drives(8);
    // The same vehicle announced again is no change and sends no second position.
    await drives(8);
    expect(lats()).toEqual([41]);
    await drives(null);
    // A whole interval without a taxi: the repetition has ended too.
    await pass(NORMAL);
    expect(lats()).toEqual([41]);
  });

  it('follows the driver out of service and back, and ends with the session', async () => {
    await begin();
    user.proveedor['fueraServicio'] = 1;
    stateChanged.next({});
    // A move while out of service is not sent, nor is anything repeated in the minute after it.
    moved.next(fix(42));
    await pass(NORMAL);
    expect(lats()).toEqual([41]);
    user.proveedor['fueraServicio'] = 0;
    stateChanged.next({});
    await pass();
    // Coming back asks for a fresh position, hence a second 41 and not the 42 that was passed
    // over.
    expect(lats()).toEqual([41, 41]);
    authenticationChanged.next({ isAuthenticated: false });
    // After the session has ended, a change of state must not start tracking again.
    stateChanged.next({});
    await pass(NORMAL);
    expect(lats()).toEqual([41, 41]);
  });

  it('keeps the newest hundred positions while the channel is down', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    await begin();
    ws['status'] = 'reconnecting';
    // 101 positions from 0 to 10 for a buffer of 100. The oldest, 0, falls out, so the first one
    // left is 0.1, and the loss is warned of once.
    for (let place = 0; place <= 100; place++) {
      moved.next(fix(place / 10));
      await pass();
    }
    const { data } = TestBed.inject(TrackingBuffer);
    expect([data.length, data[0].lat, data.at(-1)?.lat, warn.mock.calls.length]).toEqual([100, 0.1, 10, 1]);
    // Buffered positions carry driver, vehicle and state, so they can be understood without the
    // user of a later moment.
    expect(data[0]).toMatchObject({ idProveedor: 5, idVehiculo: 8, disponible: 1, luzEncendida: false });
    expect(lats()).toEqual([41]);
    ws['status'] = 'connected';
    joined.next();
    await pass();
    // When the channel is back, only the newest position goes out as a live sample, not all one
    // hundred.
    expect(lats()).toEqual([41, 10]);
  });

  it('sends a pressed red button as soon as there is a channel, once, and where one is now', async () => {
    ws['wsConnected'] = false;
    // Out of service and without begin(), yet the press sends a position: an emergency does not
    // depend on tracking being on.
    user.proveedor['fueraServicio'] = 1;
    const press = { eventId: 'a', occurredAt: '2026-05-01T10:00:00.000Z' };
    redButton.next({ ...press, model: 1 });
    await pass();
    // The press itself waits for wsConnected, whereas the position goes out already, as status
    // still says connected.
    expect([emitRedButtonPressed.mock.calls, lats()]).toEqual([[], [41]]);
    ws['wsConnected'] = true;
    joined.next();
    // Rooms may be joined more than once; the waiting press must go out with the first and not
    // again.
    joined.next();
    // The event keeps its id and time from the press, and driver and vehicle are added. The model
    // is not passed on.
    const told = { ...press, idProveedor: 5, idVehiculo: 8, background: false, source: 'autocab' };
    expect(emitRedButtonPressed.mock.calls).toEqual([[told]]);
  });

  it('takes over what the server says of the own state', () => {
    const estado = { fueraServicio: false, fueraTurno: false, disponible: 1 };
    // Says the same as the stored state, though with false where the user has 0. Such a difference
    // in form must not cause a write.
    heard.next({ idProveedor: 5, estado });
    // Another driver's state is ignored, even though it differs.
    heard.next({ idProveedor: 6, estado: { ...estado, disponible: 3 } });
    expect(storeProveedor).not.toHaveBeenCalled();
    // One differing value is enough, and then the whole state is stored.
    heard.next({ idProveedor: 5, estado: { ...estado, disponible: 3 } });
    expect(storeProveedor).toHaveBeenCalledWith({ ...estado, disponible: 3 });
  });
});
