/*
 * Tests how the trips service and the actions behind its buttons behave towards the back-end, the
 * user and the router, with the neighbouring services faked. Each test starts with `signIn`, which
 * builds the injector and fills the shared variables. An action that asks something is started
 * without awaiting it; the test then answers its requests and alerts in the order they come up,
 * and only afterwards awaits the result. Awaiting sooner would hang, as nobody would answer.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AtributosService } from '@app/atributos/atributos.service';
import { MapsService } from '@app/mapas/maps.service';
import { PresupuestosService } from '@app/presupuestos/presupuestos.service';
import { NoAnswerError } from '@core/api/api-error';
import { BlobService } from '@core/api/blob.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { NotificationsService } from '@core/realtime/notifications.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { type OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { pause } from '@core/util/pause';
import { AlertController, LoadingController } from '@ionic/angular';
import { BehaviorSubject, EMPTY, Subject } from 'rxjs';
import { runTripAction, runVehicleAction } from './actions/run';
import type { TripDialogs } from './actions/steps';
import { serviciosSchema } from './servicios.schema';
import { ServiciosService } from './servicios.service';
import { drivenBy, type RoleName, sampleTrip, sampleUser, type UserOptions } from './testing';

/**
 * Its text comes back as `recogidaDireccion` when a taxi is sent for at once, since that request
 * starts from the user's own address.
 */
const DIRECCION = { idreg: 9, idUbicacion: 90, direccion: 'Calle Mayor, 1', ubicacion: { idreg: 90 } };

describe('the trips service', () => {
  // Settings by key. A test puts its subject here before `signIn`; for a key that is absent
  // `follow` subscribes to nothing, as if the settings had not come.
  const blobs = new Map<string, BehaviorSubject<unknown>>();
  const rowActionSubject = new Subject<unknown>();
  const serviciosSubject = new Subject<{ idreg: number }>();
  // Bare, it returns undefined, on which the `.catch` in `calculateRoute` would throw, so a test
  // that looks for a route has to queue an answer first.
  const directionsService = vi.fn();
  // Answers at once, so it wins the race against the three seconds that `calculateRoute` grants
  // the maps library.
  const googleApiReady = vi.fn(async () => true);
  let servicios: ServiciosService;
  let http: HttpTestingController;
  let alerts: OverlayStage;
  let navigate: ReturnType<typeof vi.spyOn>;

  function signIn(role: RoleName, options: UserOptions = {}) {
    const own = sampleUser(role, options);
    // The id 5 is what the tests meet again as `idModifier`. For a client, state 3 is reduced to
    // 1; other roles see the states as they are.
    const user = Object.assign(own, {
      user: { idreg: 5, idDireccion: 9, direccion: DIRECCION },
      reduceEstadoConfirmado: (estado: number) => (role === 'cliente' && estado === 3 ? 1 : estado),
    });
    const atributos = {
      requestAtributosJsonFields: async () => [],
      getDefaultAtributos: () => ({ wifi: false }),
    };
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: UserService, useValue: user },
        { provide: AuthService, useValue: { authenticationChanged: new Subject() } },
        { provide: AtributosService, useValue: atributos },
        { provide: MapsService, useValue: { directionsService, googleApiReady } },
        { provide: WebsocketService, useValue: { rowActionSubject, serviciosSubject } },
        {
          provide: NotificationsService,
          useValue: { own: (rule: unknown) => rule, notificationReceivedSubject: new Subject() },
        },
        {
          provide: GeolocationPlugin,
          useValue: { getCurrentPosition: async () => ({ coords: { latitude: 41.5, longitude: 2 } }) },
        },
        {
          provide: BlobService,
          useValue: { follow: async (key: string, tell: () => void) => blobs.get(key)?.subscribe(tell) },
        },
      ],
    });
    servicios = TestBed.inject(ServiciosService);
    http = TestBed.inject(HttpTestingController);
    alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
    // Stops real navigation and reports success; a test that wants the page not to open overrides
    // the result with false.
    navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
  }
  // Settles first, because the request may come only after several promises. `expectOne` throws
  // unless exactly one open request matches, and takes it off the list, so the same path can be
  // asked for again later in a test.
  const asked = async (path: string) => {
    await settle();
    return http.expectOne(({ url }) => url.includes(`/${path}`));
  };
  // Settles before the press so that the alert is there, and after it so that what the button sets
  // off has begun.
  const answerAlert = async (button: string) => {
    await settle();
    await alerts.open[0].press(button);
    await settle();
  };
  // Fails a test that leaves a request nobody expected. That is how the tests below prove that an
  // action sent nothing more.
  afterEach(() => http.verify());

  describe('colours states', () => {
    it('as the settings say once they are here, and as the reader may know them', async () => {
      const booking = new BehaviorSubject<unknown>(undefined);
      blobs.set('bookingSettings', booking);
      signIn('cliente');
      await settle();
      // No settings have come yet, so the default grey is shown.
      expect(servicios.estadoColorServicio(3)).toBe('#666666');
      booking.next({ estados: { servicio: [{ value: 1, color: '#00ff00' }] } });
      // These later settings carry no states, yet the colours learnt before must stay.
      booking.next({ maxVehiculos: 4 });
      // The client sees state 3 as 1, which has the green; state 8 has no colour of its own and
      // falls back to grey.
      expect([servicios.estadoColorServicio(3), servicios.estadoColorServicio(8)]).toEqual([
        '#00ff00',
        '#666666',
      ]);
      expect(servicios.bookingSettings?.maxVehiculos).toBe(4);
    });
  });

  describe('acts on one vehicle', () => {
    it('sends it alone, and notes where its driver was when he need not be asked', async () => {
      signIn('conductor');
      const trip = sampleTrip({ estado: 1 }, {}, {}, {});
      const done = servicios.prestacionDoAction('servicios.asignar', trip, trip.prestaciones![1]);
      const request = await asked('servicios.asignar?id=70&rel=');
      expect(request.request.body).toMatchObject({ idreg: 70, idModifier: 5, prestaciones: [{ idreg: 8 }] });
      expect(request.request.body.prestaciones).toHaveLength(1);
      // The answer holds all three vehicles although one was sent, and the caller must get the
      // whole trip back.
      request.flush(sampleTrip({}, {}, { estado: 3, ...drivenBy() }, {}));
      expect((await done).prestaciones).toHaveLength(3);
      // The position goes out separately, some time after the action is done, so real time has to
      // pass before looking for it.
      await pause(320);
      const position = await asked('servicios.saveConductorPosition?id=70');
      // Latitude and longitude are joined by a comma, 41.5 and 2 giving `41.5,2`. The action noted
      // is the acceptance, though the request was to assign.
      expect(position.request.body).toEqual({
        coords: '41.5,2',
        action: 'servicios.aceptar',
        idPrestacion: 8,
      });
      position.flush(null);
    });
  });

  describe('tells whoever edits a trip', () => {
    it('what others have changed, not what he did himself', () => {
      signIn('operador');
      const heard: number[] = [];
      serviciosSubject.subscribe(({ idreg }) => heard.push(idreg));
      // Row 1 was changed by user 5, who is signed in, so it is left out. Row 2 comes from user 6
      // and is told. Row -3 names no modifier and is told without its sign, as 3.
      const data = [{ idreg: 1, idModifier: 5 }, { idreg: 2, idModifier: 6 }, { idreg: -3 }];
      rowActionSubject.next({ entity: 'servicios', data });
      // The same rows under another entity must add nothing, or the list would hold 2 and 3 twice.
      rowActionSubject.next({ entity: 'flotas', data });
      expect(heard).toEqual([2, 3]);
    });
  });

  describe('begins a trip', () => {
    it('on the booking page, with the client who was chosen and no other', async () => {
      signIn('cliente');
      const host = { preloading: '' as unknown };
      // A leftover from an earlier booking, which the client found now (500) has to replace.
      servicios.cliente = { idreg: 1 };
      // Without this permission `reservar` takes the booking page instead of sending the request
      // at once.
      const denied = sampleUser('cliente', { denied: ['servicios.solicitudesSinDestino'] });
      Object.assign(servicios.user, { hasPermission: denied.hasPermission });
      await servicios.reservar(2, { host, forcePasajeroAnonimo: true });
      expect(navigate).toHaveBeenCalledWith(['/reservar/new', 500], {
        queryParams: expect.objectContaining({
          tipo: 2,
          forcePasajeroAnonimo: true,
          forceCargoPasajero: false,
        }),
      });
      expect([servicios.cliente?.idreg, host.preloading]).toEqual([500, false]);

      // The page must not open: nothing stays in the way.
      navigate.mockResolvedValue(false);
      // A telephone without a client id goes straight to the page, with no client looked up.
      await servicios.reservar(1, { host, telefono: '600' });
      const loaders = TestBed.inject(LoadingController) as unknown as OverlayStage;
      // The one loader still open belongs to the first booking, whose page never came to close it
      // here. The second closed its own when navigation failed.
      expect([servicios.cliente, servicios.reservarLoader, loaders.open.length]).toEqual([
        undefined,
        undefined,
        1,
      ]);
    });

    it('at once for a client who needs to say no more', async () => {
      signIn('cliente');
      const before = Date.now();
      const done = servicios.reservar(2);
      // `flush` is bound because a method taken out of its object would lose its `this`.
      const { request, flush } = await asked('servicio?rel=').then((test) => ({
        request: test.request,
        flush: test.flush.bind(test),
      }));
      const { recogida, recogidaDireccion, prestaciones } = request.body;
      // The pickup lies almost two minutes or more ahead of the moment the taxi was asked for:
      // 118,000 ms are 118 seconds.
      expect(new Date(recogida).getTime() - before).toBeGreaterThan(118_000);
      expect([recogidaDireccion, prestaciones[0].requisitosVehiculo]).toEqual([
        'Calle Mayor, 1',
        { wifi: false, idreg: 'new' },
      ]);
      flush({ idreg: 71 });
      await done;
      expect(navigate).not.toHaveBeenCalled();
    });

    it('that is never taken for missing, and made twice, while nobody can say', async () => {
      signIn('cliente');
      // Completes without a value, as when no answer arrives. `findCreated` must reject then,
      // because undefined would mean that the trip was looked for and is not there.
      vi.spyOn(servicios.api, 'request').mockReturnValue(EMPTY);
      const { model } = servicios.registerQuery(serviciosSchema);
      await expect(servicios.findCreated(model, sampleTrip())).rejects.toBeInstanceOf(NoAnswerError);
    });

    it('with the way and the time that it takes', async () => {
      signIn('operador');
      const trip = sampleTrip({
        recogida: '2026-07-25 10:00',
        recogidaDireccion: 'A',
        destinoDireccion: 'B',
      });
      // 1500 seconds are 25 minutes, yet the arrival expected below is 10:30 and not 10:25: it
      // isn't the plain sum.
      directionsService.mockResolvedValueOnce({ routes: [{ distance: 12, duration: 1500, legs: [] }] });
      await servicios.calculateRoute(trip);
      expect([trip.llegada, trip.route?.distance]).toEqual(['2026-07-25 10:30', 12]);
      // With no route found the trip keeps the arrival it had.
      directionsService.mockResolvedValueOnce(false);
      expect((await servicios.calculateRoute(trip)).llegada).toBe('2026-07-25 10:30');
    });
  });

  describe('runs the action of a button', () => {
    // The cancelling dialog answers 50, the percentage that the late cancellation below charges.
    const dialogs = { cancelar: async () => 50 } as unknown as TripDialogs;
    const refusal = { status: 409, statusText: 'x' };

    it('insists on a payment that a gateway still holds', async () => {
      signIn('admin');
      const trip = sampleTrip({ estado: 8 }, { importe: 20 });
      const host = { servicios, dialogs };
      const paid = runVehicleAction(host, 'servicios.payment.efectivo', trip, trip.prestaciones![0]);
      await answerAlert('AlertButtonYes');
      // The trip is read again before any money is booked; as it is unchanged, the payment goes
      // on.
      (await asked('servicio?id=70')).flush(trip);
      const held = { http_code: 409, api_code: 4402, message: 'Pago en curso' };
      // This refusal leads to a second question, and a yes sends the same payment again.
      // `numGrupo` in the next answer shows that the result comes from that second attempt.
      (await asked('servicios.payment.efectivo')).flush(held, refusal);
      await answerAlert('AlertButtonYes');
      (await asked('servicios.payment.efectivo')).flush({ ...trip, estado: 8, numGrupo: 1 });
      expect(await paid).toMatchObject({ numGrupo: 1 });
    });

    it('shows a trip that it finds changed as old as its reading is: what was heard since then counts', async () => {
      signIn('admin');
      const trip = sampleTrip({ estado: 8 }, { importe: 20 });
      const ages: unknown[] = [];
      // Looks up the age while the row is being announced, so it must be recorded before
      // `modified` emits.
      servicios.modified.subscribe(({ row }) => ages.push(servicios.askedAt.get(row)));
      const paid = runVehicleAction(
        { servicios, dialogs },
        'servicios.payment.efectivo',
        trip,
        trip.prestaciones![0],
      );
      await answerAlert('AlertButtonYes');
      // The fresh reading says the vehicle is already paid, so the action ends with a notice,
      // gives undefined and sends no payment.
      (await asked('servicio?id=70')).flush(sampleTrip({ estado: 8 }, { importe: 20, pagada: 1 }));
      await answerAlert('AlertButtonAceptar');
      expect([await paid, ages]).toEqual([undefined, [expect.any(Number)]]);
    });

    it('leaves a price alone that somebody has paid while another one was typed', async () => {
      signIn('admin');
      const trip = sampleTrip({ estado: 8 }, { importe: 20, ...drivenBy(51, 6) });
      const importe = async () => ({ importe: 30 });
      const host = { servicios, dialogs: { ...dialogs, importe } };
      const edited = runVehicleAction(host, 'servicios.edit.importe', trip, trip.prestaciones![0]);
      const paid = sampleTrip({ estado: 8 }, { importe: 20, pagada: 1, ...drivenBy(51, 6) });
      // The payment shows up only in this reading, after 30 was typed; the new price must not be
      // sent.
      (await asked('servicio?id=70')).flush(paid);
      await answerAlert('AlertButtonAceptar');
      expect(await edited).toBeUndefined();
    });

    it('shows the trip as it is once its quote is sent', async () => {
      signIn('admin');
      const trip = sampleTrip({}, { importe: 20, detallePresupuesto: { idPresupuesto: 4 } });
      const shown: unknown[] = [];
      // Listens before the action starts, since the announcement is compared with the back-end's
      // last answer, recognisable by `numGrupo`.
      servicios.modified.subscribe(({ row }) => shown.push(row));
      const sent = runTripAction({ servicios, dialogs }, 'presupuestos.emitir', trip);
      // Another trip of the quote has no price yet.
      (await asked('presupuesto?')).flush({
        idreg: 4,
        detalles: [
          { idreg: 1, total: 20 },
          { idreg: 2, total: 0 },
        ],
      });
      await answerAlert('AlertButtonYes');
      (await asked('presupuestos.emitir')).flush({ ...trip, numGrupo: 1 });
      await sent;
      expect(shown).toMatchObject([{ idreg: 70, numGrupo: 1 }]);
    });

    it('sends no quote at another price than the trip shows', async () => {
      signIn('admin');
      const trip = sampleTrip({}, { importe: 20, detallePresupuesto: { idPresupuesto: 4 } });
      const sent = runTripAction({ servicios, dialogs }, 'presupuestos.emitir', trip);
      // Still in time although the action has begun: the quote is opened only after its request
      // below is answered.
      const open = vi
        .spyOn(TestBed.inject(PresupuestosService), 'navegarPresupuesto')
        .mockResolvedValue(null);
      // The quote says 60 for vehicle 7 where the trip shows 20, so the quote is opened and
      // nothing is sent.
      (await asked('presupuesto?')).flush({ idreg: 4, detalles: [{ idreg: 1, idPrestacion: 7, total: 60 }] });
      await answerAlert('AlertButtonAceptar');
      await sent;
      expect(open).toHaveBeenCalledWith(4);
      http.expectNone(({ url }) => url.includes('presupuestos.emitir'));
    });

    it('cancels late at half the price, and shows no other price when that is refused', async () => {
      signIn('operador');
      // A pickup in 2020 is long past, which makes the cancellation late.
      const trip = sampleTrip(
        { estado: 1, recogida: '2020-01-01 10:00' },
        { importe: 20 },
        { importe: 15.5 },
      );
      const cancelled = runTripAction({ servicios, dialogs }, 'servicios.cancelar', trip);
      (await asked('servicio?id=70')).flush(trip);
      const request = await asked('servicios.cancelar');
      const amounts = (vehicles: { importe: number }[]) => vehicles.map(({ importe }) => importe);
      // Half of 20 is 10 and half of 15.5 is 7.75; cents are kept.
      expect(amounts(request.request.body.prestaciones)).toEqual([10, 7.75]);
      request.flush({ http_code: 409, api_code: 409, message: 'Ya ha empezado' }, refusal);
      await settle();
      expect(alerts.open[0].options.message).toBe('Ya ha empezado');
      await alerts.open[0].dismiss();
      // The halved prices were only in what was sent. After the refusal the trip on screen still
      // has 20 and 15.5.
      expect([await cancelled, amounts(trip.prestaciones as never)]).toEqual([undefined, [20, 15.5]]);
    });
  });
});
