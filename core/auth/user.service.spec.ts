/*
 * Exercises `UserService` with the real `AuthService`, while HTTP answers, alerts and navigation
 * are in the hands of the test. Most cases put a user in place with `service.set` or `signIn`,
 * start an action without awaiting it, answer the request or alert it raises, and only then await
 * the result. That order matters: awaiting first would wait for an answer that nobody has given
 * yet. The cases run from roles and referral codes through admission and driver states to device
 * permissions and the permission directive.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AppConfig } from '@core/config/app-config';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { AlertController, NavController } from '@ionic/angular';
import { EMPTY, firstValueFrom } from 'rxjs';
import { NoAnswerError } from '../api/api-error';
import { ApiService } from '../api/api.service';
import { AuthService } from './auth.service';
import { HasPermissionDirective } from './has-permission.directive';
import type { SignedInUser } from './signed-in-user';
import { UserService } from './user.service';

const BASE = 'https://api.test/pro/api';

describe('UserService', () => {
  let service: UserService;
  let auth: AuthService;
  let wire: HttpTestingController;
  let alerts: OverlayStage;
  // Shared by all cases, so `beforeEach` empties it in place; the `go` stub keeps pushing into
  // this same array.
  const visited: string[] = [];

  const person = (fields: Partial<SignedInUser>): SignedInUser => ({
    idreg: 1,
    apiToken: 'A',
    device: { trusted: true, security: {} },
    ...fields,
  });
  // Goes through `AuthService`, so that `isAuthenticated` and the subscribers of the session take
  // part; `service.set` alone is enough where only the user's data matters.
  const signIn = async (fields: Partial<SignedInUser>) => {
    await firstValueFrom(auth.doLogin(person(fields), 'login'));
    await settle();
  };

  beforeEach(() => {
    visited.length = 0;
    // `push` returns the new length, at least 1, so the stub reports every navigation as
    // successful.
    const go = async (url: string) => !!visited.push(url);
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: NavController, useValue: { navigateRoot: go, navigateForward: go } },
      ],
    });
    service = TestBed.inject(UserService);
    auth = TestBed.inject(AuthService);
    wire = TestBed.inject(HttpTestingController);
    // The cast opens up the stage behind the controller: `open` lists the alerts, which the tests
    // answer with `press` or `dismiss`.
    alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
  });

  it.each([
    [2, ['isFlota', 'isAdminOrSuper', 'isSuper', 'isSuperArea']],
    [3, ['isCallCenter', 'isSupervisor']],
    [4, ['isCallCenter', 'isOperador']],
    [5, ['isFlota', 'isAdminOrSuper', 'isAdmin']],
    [6, ['isCliente']],
    [7, ['isFlota', 'isConductor']],
    [8, ['isFlota', 'isColaborador']],
    [undefined, []],
  ])('abstract role %s', async (idAbstractRole, expected) => {
    await service.set(person({ idAbstractRole }));
    const getters = [
      ...['isFlota', 'isCallCenter', 'isAdminOrSuper', 'isSuper', 'isSuperGlobal', 'isSuperArea'],
      ...['isSupervisor', 'isOperador', 'isAdmin', 'isCliente', 'isConductor', 'isColaborador'],
    ] as (keyof UserService)[];
    // Filters all twelve getters, so one that is wrongly true fails the case just like one that is
    // missing. Both sides are sorted because the table doesn't keep the order of `getters`.
    expect(getters.filter((name) => !!service[name]).sort()).toEqual([...expected].sort());
  });

  it('knows a client by the companies that are left', async () => {
    await service.set(
      person({
        idAbstractRole: 6,
        clientes: [
          { idreg: 1, idEmpresa: 4, empresa: { idreg: 4, comisionFija: 2 }, deleted: '2026-01-01' },
          { idreg: 2, idEmpresa: 5, empresa: { idreg: 5 } },
        ],
      }),
    );
    // The deleted company doesn't count. One is left, hence `monoEmpresa`, and the fixed
    // commission went with the deleted one, hence no `esComisionista`.
    expect([service.monoEmpresa, service.esComisionista, service.esParticular]).toEqual([true, false, false]);
    // For this client state 3 is reduced to 1, while 5 passes unchanged.
    expect([3, 5].map((estado) => service.reduceEstadoConfirmado(estado))).toEqual([1, 5]);
  });

  it('finds referral codes in the own fleet, or in the fleets that are operated', async () => {
    // Code 1 hangs on the fleet of the driver's own company, code 2 on a fleet he operates, and 0
    // on neither, so each answer shows which source was searched.
    const flota = (idReferido: number) => ({ idreg: 7, referidosFlotas: [{ idReferido, idFlota: 7 }] });
    const proveedor = {
      idreg: 9,
      fueraServicio: 0,
      fueraTurno: 0,
      disponible: 1,
      empresa: { idreg: 3, flota: flota(1) },
      flotasOperadas: [{ flota: flota(2) }],
    };
    const answers = async (idAbstractRole: number) => {
      await service.set(person({ idAbstractRole, proveedor }));
      return [0, 1, 2].map((id) => service.isReferido(id));
    };
    // Role 5 looks only in the own fleet, role 4 only in the operated ones, and role 2 in both.
    expect(await answers(5)).toEqual([false, true, false]);
    expect(await answers(4)).toEqual([false, false, true]);
    expect(await answers(2)).toEqual([false, true, true]);
  });

  it('lets a proven user in and offers to confirm the e-mail address', async () => {
    const announced: string[] = [];
    auth.validated.subscribe((reason) => announced.push(reason));
    // Mask 1 is a confirmed phone. That is enough for a client on a trusted device, so no PIN is
    // asked for and only the e-mail address remains to be offered.
    await signIn({ idAbstractRole: 6, validated: 1 });
    // Left pending on purpose: the promise settles only after the alert has been answered below.
    const entered = service.validate('login');
    await settle();
    // The home page opens while the alert still stands, but `validated` is announced only after
    // the answer. Declining the offer still counts as being let in.
    expect(visited).toEqual(['/home']);
    expect(announced).toEqual([]);
    await alerts.open[0].press('AlertButtonNo');
    expect(await entered).toBe(true);
    expect(announced).toEqual(['login']);
  });

  it('signs out whoever gives no proof, and remembers the proof of whoever does', async () => {
    await signIn({ idAbstractRole: 5, validated: 1, device: { trusted: false, security: {} } });
    const asked = vi.spyOn(auth, 'showValidation').mockResolvedValue({ status: true, validated: 2 });
    expect(await service.validate('login')).toBe(true);
    // An administrator needs phone and e-mail. Mask 1 has the phone, so just bit 2 is asked for,
    // even though the device isn't trusted yet.
    expect(asked.mock.calls[0][0].required).toEqual([2]);
    // The confirmed bit joins the one already held, 1 | 2 = 3, and the device becomes trusted.
    expect(service.user).toMatchObject({ validated: 3, device: { trusted: true } });

    await signIn({ idAbstractRole: 5, validated: 1 });
    // The same person without proof: `validate` answers false and the session is closed as well.
    asked.mockResolvedValue({ status: false, validated: 0 });
    expect(await service.validate('login')).toBe(false);
    expect(auth.isAuthenticated).toBe(false);
  });

  describe('with a driver record', () => {
    const driver = { idreg: 9, fueraServicio: 0, fueraTurno: 0, disponible: 1 };
    // The request leaves only after some asynchronous steps, so `expectOne` is repeated until it
    // stops throwing.
    const presentState = () =>
      vi.waitFor(() => wire.expectOne(({ url }) => url.includes('search/proveedores')));
    const stateRequest = () => vi.waitFor(() => wire.expectOne(`${BASE}/estadoConductor?id=9`));
    // Each case gets its own copy of `driver`, so a change to the record can't leak into the next
    // one.
    beforeEach(() => service.set(person({ idAbstractRole: 7, proveedor: { ...driver } })));

    it('sends a change of state with what was given, and nothing when nothing changes', async () => {
      const told: unknown[] = [];
      service.estadoConductorChangedSubject.subscribe((event) => told.push(event));
      // The stored 0 and the given false mean the same, and `disponible` is already 1. Were a
      // request sent, this await would hang, since nobody answers it.
      await service.updateProveedor({ fueraServicio: false, disponible: 1 });
      const sent = service.updateProveedor({ disponible: 3 });
      const request = await stateRequest();
      // Only the given field travels, not the whole driver record; the single event below carries
      // the same change.
      expect(request.request.body).toEqual({ disponible: 3 });
      request.flush({});
      await sent;
      expect(told).toEqual([{ idProveedor: 9, estado: { disponible: 3 } }]);
    });

    it.each([
      ['who has no shifts stays on duty by his own choice', [], { fueraServicio: false, disponible: 3 }],
      ['shifts say whether he is on duty', [{ horario: 9 }], { fueraTurno: true, disponible: 3 }],
    ])('is busy with a trip under way: %s', async (_name, turnos, sent) => {
      await service.storeProveedor({ turnos: turnos });
      const done = service.resolveServicioEnCurso();
      (await vi.waitFor(() => wire.expectOne(({ url }) => url.includes('prestaciones')))).flush([
        { idServicio: 1 },
      ]);
      // `flush` needs its `this`, so it is bound before it is taken out of the test request.
      const { request, flush } = await stateRequest().then((test) => ({
        request: test.request,
        flush: test.flush.bind(test),
      }));
      expect(request.body).toMatchObject(sent);
      // `toMatchObject` tolerates extra fields, so a `fueraTurno` sent for a driver without shifts
      // would slip through without this check.
      expect('fueraTurno' in request.body).toBe('fueraTurno' in sent);
      flush(null);
      await done;
    });

    it('takes a refused state back, but not what was chosen since', async () => {
      const refused = service.updateProveedor({ disponible: 3, fueraTurno: true });
      const request = await stateRequest();
      // Chosen while the first request is still open; it has to come before the 500 for the two
      // changes to overlap.
      await service.storeProveedor({ disponible: 2 });
      request.flush({}, { status: 500, statusText: '' });
      (await presentState()).flush([driver]);
      await vi.waitFor(() => expect(alerts.open).toHaveLength(1));
      // After the refusal the server is asked for the present state. `fueraTurno` returns to its
      // 0, but `disponible` stays at the later choice 2, neither the refused 3 nor the server's 1.
      expect(service.proveedor).toMatchObject({ disponible: 2, fueraTurno: 0 });
      await alerts.open[0].dismiss();
      await refused;
    });

    it('keeps a state whose answer got lost', async () => {
      const sent = service.updateProveedor({ disponible: 3 });
      (await stateRequest()).flush({}, { status: 500, statusText: '' });
      // The server already has the 3, so the failed answer doesn't mean a refused change: the
      // state stays and no alert appears.
      (await presentState()).flush([{ ...driver, disponible: 3 }]);
      await sent;
      expect(service.proveedor).toMatchObject({ disponible: 3 });
      expect(alerts.open).toHaveLength(0);
    });

    it('takes no silence for the companies of a client', async () => {
      // `EMPTY` completes without a value. That must end in an error, or the caller would take it
      // for a client without companies.
      vi.spyOn(TestBed.inject(ApiService), 'post').mockReturnValue(EMPTY);
      await expect(service.refreshClientes()).rejects.toBeInstanceOf(NoAnswerError);
    });

    it('offers no state while nobody can say whether he carries a passenger', async () => {
      // So ends a question while the server is away.
      vi.spyOn(TestBed.inject(ApiService), 'post').mockReturnValue(EMPTY);
      const choose = vi.spyOn(service, 'selectEstadoConductor');
      await service.selectUserEstadoConductor(new Event('click'));
      await vi.waitFor(() => expect(alerts.open).toHaveLength(1));
      await alerts.open[0].dismiss();
      // The alert replaces the choice: with the trips unknown, the selection isn't even opened.
      expect(choose).not.toHaveBeenCalled();
    });

    it('names the trips that wait to a driver who goes out of service', async () => {
      const [on, out] = [
        { ...driver, fueraServicio: false, fueraTurno: false },
        { fueraServicio: true, fueraTurno: true, disponible: 0 },
      ];
      const goes = service.mayGoOut(9, on, out);
      const cliente = { user: { nombre: 'Anna', apellidos: 'Puig' } };
      (await vi.waitFor(() => wire.expectOne(({ url }) => url.includes('prestaciones')))).flush([
        { servicio: { recogida: '2026-05-01 12:20:00', cliente } },
      ]);
      await vi.waitFor(() => expect(alerts.open).toHaveLength(1));
      await alerts.open[0].dismiss();
      // Dismissing the alert without a choice counts as a no.
      expect(await goes).toBe(false);
      // The opposite way, back into service, needs neither a request nor an alert.
      expect(await service.mayGoOut(9, out, on)).toBe(true);
    });
  });

  it('never brings back the record of a session that was renewed or left while an answer was on its way', async () => {
    const proveedor = { idreg: 9, idVehiculo: 4, fueraServicio: 0, fueraTurno: 0, disponible: 1 };
    // Saves vehicle 5 and lets `meanwhile` change the session between request and answer. The save
    // itself succeeds in both cases; what differs is the user that is left afterwards.
    const save = async (meanwhile: () => Promise<unknown>) => {
      await service.set(person({ proveedor: { ...proveedor, idVehiculo: 5 } }));
      const saved = service.saveConductor();
      // Not waited for, unlike the driver requests above: `saveConductor` has to send it before it
      // first yields.
      const request = wire.expectOne(`${BASE}/proveedores?id=9`);
      await meanwhile();
      request.flush({});
      expect(await saved).toBe(true);
    };
    await save(() => service.set(person({ apiToken: 'B', proveedor: proveedor })));
    // The new token B stays and the saved vehicle 5 replaces the 4 that came with the renewed
    // session.
    expect(service.user).toMatchObject({ apiToken: 'B', proveedor: { idVehiculo: 5 } });
    await save(() => service.remove());
    // After a sign-out the late answer must not create a user again.
    expect(service.user).toBeUndefined();
  });

  it('ignores driver events for users without a driver record', async () => {
    await signIn({ idAbstractRole: 5, proveedor: null });
    service.receiveEstadoConductor({ disponible: 3 });
    await settle();
    // A null driver record reads as undefined, and the event doesn't create one.
    expect(service.proveedor).toBeUndefined();
  });

  it('asks for device permissions step by step and always reaches the end', () => {
    // Has to precede `checkDevicePermissions`, so that its timers are the fake ones.
    vi.useFakeTimers();
    const steps: string[] = [];
    const callbacks: (() => void)[] = [];
    service.devicePermissionsChecking.subscribe(({ name, callback }) => {
      steps.push(name);
      if (name !== 'geolocation') callbacks.push(callback);
    });
    service.devicePermissionsChecked.subscribe(() => steps.push('end'));
    service.checkDevicePermissions();
    callbacks[0]();
    // A second answer to the same step is ignored; otherwise the sequence would already have moved
    // past geolocation.
    callbacks[0]();
    expect(steps).toEqual(['notifications', 'geolocation']);
    // Geolocation and calendar are never answered here, so only the timers can carry the sequence
    // to its end.
    vi.runAllTimers();
    expect(steps).toEqual(['notifications', 'geolocation', 'calendar', 'end']);
    vi.useRealTimers();
  });

  it('marks developers by the configured addresses', async () => {
    await service.set(person({ email: 'dev@quendra.test' }));
    expect(service.isDeveloper).toBe(false);
    // Set after the user, which shows that the address is compared on each read and not once at
    // sign-in.
    AppConfig.developerEmail = 'dev@quendra.test';
    expect(service.isDeveloper).toBe(true);
    // `AppConfig` is global, so the address is taken back for the cases that follow.
    AppConfig.developerEmail = undefined;
  });

  it('shows and hides elements by permission', async () => {
    @Component({
      imports: [HasPermissionDirective],
      template: `
        <p hasPermission="servicios"></p>
        <p hasPermission="servicios.get"></p>
        <p hasPermission="!servicios.get"></p>
        <p hasPermission="" class="hidden"></p>
      `,
    })
    class Page {}
    const page = TestBed.createComponent(Page);
    const hidden = () => {
      page.detectChanges();
      return Array.from(page.nativeElement.children as HTMLElement[], (p) => p.classList.contains('hidden'));
    };
    // Without a user the plain permissions hide and the negated one shows. The empty permission
    // leaves the element's own `hidden` class alone throughout.
    expect(hidden()).toEqual([true, true, false, true]);
    await service.set(person({ permissions: ['servicios'] }));
    // Names are matched whole: `servicios` doesn't grant `servicios.get`, nor the other way round
    // below.
    expect(hidden()).toEqual([false, true, false, true]);
    await service.set(person({ permissions: ['servicios.get'] }));
    expect(hidden()).toEqual([true, false, true, true]);
    await service.remove();
    expect(hidden()).toEqual([true, true, false, true]);
  });
});
