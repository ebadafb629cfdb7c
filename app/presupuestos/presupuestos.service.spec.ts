/*
 * Runs the quotes service against a fake HTTP backend and staged alerts. Calls that need an answer
 * are started without awaiting them; the test then catches the request, answers it and only
 * afterwards awaits the result. The list mapping of the schema is tried directly, with no request.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';
import { NotificationsService } from '@core/realtime/notifications.service';
import { type OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import dayjs from 'dayjs';
import { AlertController } from '@ionic/angular';
import { Subject } from 'rxjs';
import type { PresupuestoRow } from './presupuesto.model';
import { presupuestosSchema } from './presupuestos.schema';
import { PresupuestosService } from './presupuestos.service';

describe('quotes', () => {
  let service: PresupuestosService;
  let http: HttpTestingController;
  let alerts: OverlayStage;

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: AuthService, useValue: { authenticationChanged: new Subject() } },
        { provide: NotificationsService, useValue: { own: (rule: unknown) => rule } },
      ],
    });
    service = TestBed.inject(PresupuestosService);
    http = TestBed.inject(HttpTestingController);
    alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
  });
  // Fails a test that leaves a request nobody expected or answered.
  afterEach(() => http.verify());

  // The request leaves only after some asynchronous steps, so `settle` has to run before looking
  // for it.
  const asked = async (path: string) => {
    await settle();
    return http.expectOne(({ url }) => url.includes(`/${path}`));
  };

  it.each([
    ['2', '#3880ff', 'presupuesto.estado.aceptado'],
    [7, '#666666', ''],
    ['x', '#666666', ''],
  ])('in state %s have a colour and a title', (estado, color, title) => {
    // States are compared as text, so '2' finds state 2; 7 and 'x' match none and get the grey and
    // an empty title.
    expect(service.estadoColorPresupuesto(estado)).toBe(color);
    expect(service.getTitleEstadoPresupuesto(estado)).toBe(title);
  });

  it('that are gone are not opened', async () => {
    // Awaiting here would hang: the promise waits for the answer and then for the alert to close.
    const opening = service.navegarPresupuesto(15);
    const error = { http_code: 404, api_code: 404, message: 'x' };
    (await asked('presupuesto?id=15')).flush(error, { status: 404, statusText: 'x' });
    await settle();
    expect(alerts.open[0].options.message).toBe('presupuesto.noExiste');
    await alerts.open[0].dismiss();
    // Null tells a quote that is gone from false, which stands for one that was read but not
    // shown.
    expect(await opening).toBeNull();
  });

  it('that are slow to open fetch nobody back', async () => {
    const router = TestBed.inject(Router);
    const navigate = vi.spyOn(router, 'navigate');
    const opening = service.navegarPresupuesto(15);
    const question = await asked('presupuesto?id=15');
    // The user has moved to another page while the answer is on its way.
    vi.spyOn(router, 'url', 'get').mockReturnValue('/vehiculo/new');
    question.flush({ idreg: 15 });
    // The late answer gives false and navigates nowhere, so the form now open is left alone.
    expect([await opening, navigate.mock.calls.length]).toEqual([false, 0]);
  });

  it('issued from a trip answer that trip', async () => {
    const issued = service.doPresupuestoAction('emitir', 15, { idServicio: 70 });
    // `flush` needs its own object as `this`, so it is bound before being taken off the test
    // request.
    const { request, ...answer } = await asked('presupuestos.emitir?id=15').then((test) => ({
      request: test.request,
      flush: test.flush.bind(test),
    }));
    // The extra parameters go into the address, `{ idServicio: 70 }` as `idServicio=70` after the
    // id, while the body stays empty.
    expect([request.body, request.url]).toEqual([{}, expect.stringMatching(/emitir\?id=15&idServicio=70$/)]);
    answer.flush({ idreg: 70, serviciosCount: 2 });
    expect(await issued).toEqual({ idreg: 70, serviciosCount: 2 });
  });

  it('are listed by client and month', () => {
    // The month text follows the global dayjs locale, so it is fixed before 'July 2026' is
    // expected.
    dayjs.locale('en');
    const map = presupuestosSchema.list!.map as (row: PresupuestoRow) => PresupuestoRow;
    const row = { idCliente: 1, numero: '1', estado: 0, importeTotal: 0, emision: '2026-07-25 10:00:00' };
    // With no company the name is put together from the user; the missing expiry gives a null
    // month.
    const named = map({ ...row, cliente: { user: { nombre: 'Clara', apellidos: 'Núñez Rey' } } });
    expect([named.clienteNombre, named.mesEmision, named.mesVencimiento]).toEqual([
      'Clara Núñez Rey',
      'July 2026',
      null,
    ]);
  });
});
