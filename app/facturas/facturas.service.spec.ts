/*
 * Checks two habits of the invoice service: whom it offers as issuer of a new invoice, depending
 * on the user, and how long it remembers the options of the last VAT list. The services around it
 * are replaced by plain objects, so only its own decisions are tested.
 */
import { TestBed } from '@angular/core/testing';
import { EmpresasService } from '@app/empresas/empresas.service';
import { PaymentsService } from '@app/pagos/payments.service';
import { ServiciosService } from '@app/servicios/servicios.service';
import { UserService } from '@core/auth/user.service';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { provideCore } from '@core/testing/core-testing';
import { FacturasService, type PrintIvaOptions } from './facturas.service';

const OWN = { idreg: 9, razonSocial: 'Taxis Norte' };
/**
 * The two fleets are written in the two shapes that occur, a plain key and a joined fleet. Both
 * must end up in the filter below, as 2 and 5.
 */
const proveedor = { empresa: OWN, flotasOperadas: [{ idFlota: 2 }, { flota: { idreg: 5 } }] };
const operated = {
  OR: [
    ['idreg', '=', 9],
    ['idFlota', 'in', [2, 5]],
  ],
};

function facturas(user: object, empresas: object = {}): FacturasService {
  TestBed.configureTestingModule({
    providers: [
      provideCore(),
      { provide: UserService, useValue: user },
      { provide: ServiciosService, useValue: {} },
      { provide: PaymentsService, useValue: {} },
      { provide: EmpresasService, useValue: empresas },
    ],
  });
  return TestBed.inject(FacturasService);
}

const initialize = { idFlota: 2 };

// An empty list of wishes means that no picker may open: the issuer is then the user's own
// company, 9. Otherwise it is 4, which the replaced picker returns.
it.each([
  ['the platform, any of the fleet', { isSuper: true }, [{ initialize }], 4],
  [
    'a supervisor, those of the fleet whose invoices may be changed',
    { isSupervisor: true, proveedor },
    [{ initialize, filter: operated }],
    4,
  ],
  ["a fleet's office, its own company", { isAdmin: true, proveedor }, [], 9],
])("an invoice from a fleet's list is issued by whom %s offers", async (_who, user, asked, issuer) => {
  const issuers: PickRowWishes[] = [];
  const clients: PickRowWishes[] = [];
  const service = facturas(user, {
    selectEmpresaProveedor: async (wishes: PickRowWishes) => (issuers.push(wishes), { idreg: 4 }),
    selectEmpresaCliente: async (wishes: PickRowWishes) => (clients.push(wishes), { idreg: 30 }),
  });
  let emisor: FacturasService['emisor'];
  // Stands in for the router and notes the issuer at the moment of navigation, which is when the
  // detail page would need it.
  service.navigate = async () => ((emisor = service.emisor), true);
  await service.nuevaFactura(2, { preloading: false, idFlota: 2 });
  expect(issuers).toMatchObject(asked);
  expect([issuers.length, emisor?.idEmpresa]).toEqual([asked.length, issuer]);
  // It goes to one of that fleet's clients.
  expect(clients).toMatchObject([{ initialize }]);
});

it('offers the period of the last VAT list while the month lasts, and to nobody else', async () => {
  // Only the date is faked; timers and promises go on as usual, so awaiting still works.
  vi.useFakeTimers({ now: new Date('2027-04-08T10:00'), toFake: ['Date'] });
  try {
    const service = facturas({});
    // Printing fails on purpose: the options must be remembered all the same.
    vi.spyOn(service, 'act').mockRejectedValue(new Error('no paper'));
    vi.spyOn(service, 'showAlert').mockResolvedValue(true);
    const accept = () => service.printIva(1, { periodo: 'trimestre' } as PrintIvaOptions).catch(() => null);
    await accept();
    expect(service.printIvaOptions).toEqual({ periodo: 'trimestre' });
    // Three months on, the options are gone without anybody clearing them.
    vi.setSystemTime(new Date('2027-07-08T10:00'));
    expect(service.printIvaOptions).toBeUndefined();
    // Remembers them again in the new month, so that it is clearCache that makes them go this
    // time.
    await accept();
    await service.clearCache();
    expect(service.printIvaOptions).toBeUndefined();
  } finally {
    // Also runs when an expectation fails, or the faked date would leak into later tests.
    vi.useRealTimers();
  }
});
