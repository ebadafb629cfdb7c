import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { NotificationsService } from '@core/realtime/notifications.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { type OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { ActionSheetController, AlertController } from '@ionic/angular';
import { Subject } from 'rxjs';
import { EmpresasService } from './empresas.service';

/**
 * `entidad` decides the icon in the sheet: 2 shows `business`, 1 shows `person`.
 */
const HOTEL = { idreg: 7, entidad: 2, razonSocial: 'Hotel' };
const OWN = { idreg: 8, entidad: 1, razonSocial: 'Clara' };

describe('companies', () => {
  let service: EmpresasService;
  let user: Record<string, unknown>;
  const empresaAppChanged = new Subject<object>();

  beforeEach(() => {
    // Tests change this object in place: the service keeps the one it was given, so assigning a
    // new one later would have no effect.
    user = {};
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: AuthService, useValue: { authenticationChanged: new Subject() } },
        { provide: NotificationsService, useValue: { own: (rule: unknown) => rule } },
        { provide: UserService, useValue: user },
        { provide: WebsocketService, useValue: { empresaAppChanged } },
      ],
    });
    service = TestBed.inject(EmpresasService);
  });
  // Fails a test that leaves a request unanswered, which also shows that the choices above the
  // HTTP test send none.
  afterEach(() => TestBed.inject(HttpTestingController).verify());

  it('are chosen by clients among their own', async () => {
    Object.assign(user, { isCliente: true, empresas: [HOTEL] });
    // A single company is returned at once, without a sheet.
    expect(await service.selectEmpresaCliente()).toBe(HOTEL);
    Object.assign(user, { empresas: [HOTEL, OWN] });
    const chosen = service.selectEmpresaCliente();
    await settle();
    const [sheet] = (TestBed.inject(ActionSheetController) as unknown as OverlayStage).open;
    const buttons = sheet.options.buttons as { text: string; icon?: string }[];
    expect(buttons.map(({ text, icon }) => [text, icon])).toEqual([
      ['Hotel', 'business'],
      ['Clara', 'person'],
      ['buttons.cancel', undefined],
    ]);
    // Closing without a choice has to give undefined, not the first company.
    await sheet.dismiss();
    expect(await chosen).toBeUndefined();
  });

  it.each<[string, object, unknown[]]>([
    ['staff', {}, []],
    ['administrators, of their fleet', { isAdmin: true, idFlota: 3 }, [['idFlota', '=', 3]]],
  ])('that supply are chosen by %s', async (_who, who, more) => {
    Object.assign(user, who);
    const asked: PickRowWishes[] = [];
    // `void` drops the new length that `push` returns, so the picker answers undefined.
    service.pickRow = async (options) => void asked.push(options);
    await service.selectEmpresaProveedor({ filter: ['codigo', '=', 'A'] });
    // Order matters: `toMatchObject` compares arrays item by item and wants equal lengths, so the
    // caller's filter comes first and the fleet's clause last.
    const kinds = [3, 4].map((tipo) => ['tipo', '=', tipo]);
    expect(asked[0]).toMatchObject({
      title: 'proveedores.proveedores',
      filter: { AND: [['codigo', '=', 'A'], ['deleted', 'is', null], { OR: kinds }, ...more] },
    });
  });

  it('that run the platform are told by the channel, and drivers have their own', async () => {
    // Told before `empresaApp` is read, so the getter finds the company and asks for nothing.
    empresaAppChanged.next(HOTEL);
    expect(await service.empresaApp).toBe(HOTEL);
    Object.assign(user, { isConductor: true, proveedor: { empresa: OWN } });
    expect(await service.selectEmpresaProveedor()).toBe(OWN);
  });

  it('that can’t be opened say why; one in front is read again', async () => {
    const http = TestBed.inject(HttpTestingController);
    // Ends only after the alert is dismissed; awaiting it here would block the test.
    const opening = service.navegarEmpresa(7);
    await settle();
    http
      .expectOne(({ url }) => url.includes('/empresa?id=7'))
      .flush({ http_code: 404, api_code: 404, message: 'No existe' }, { status: 404, statusText: 'x' });
    await settle();
    const [alert] = (TestBed.inject(AlertController) as unknown as OverlayStage).open;
    expect(alert.options.message).toBe('No existe');
    await alert.dismiss();
    await opening;

    const read: unknown[] = [];
    service.refreshDetail.subscribe((id) => read.push(id));
    // The query is cut off before comparing, so this counts as company 7 being in front.
    vi.spyOn(TestBed.inject(Router), 'url', 'get').mockReturnValue('/cliente/7?idFlota=1');
    await service.navegarEmpresa(7, { refresh: false });
    await service.navegarEmpresa(7);
    // Two calls but one reading: `refresh: false` leaves the open page as it is.
    expect(read).toEqual([7]);
  });
});
