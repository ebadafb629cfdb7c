import { TestBed } from '@angular/core/testing';
import { EmpresasService } from '@app/empresas/empresas.service';
import { PaymentsService } from '@app/pagos/payments.service';
import { ServiciosService } from '@app/servicios/servicios.service';
import { UserService } from '@core/auth/user.service';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { provideCore } from '@core/testing/core-testing';
import { FacturasService } from './facturas.service';

const OWN = { idreg: 9, razonSocial: 'Taxis Norte' };
const proveedor = { empresa: OWN, flotasOperadas: [{ idFlota: 2 }, { flota: { idreg: 5 } }] };
const operated = {
  OR: [
    ['idreg', '=', 9],
    ['idFlota', 'in', [2, 5]],
  ],
};

it.each([
  ['the platform, any of the fleet', { isSuper: true }, [{ initialize: { idFlota: 2 } }], 4],
  [
    'a supervisor, those of the fleet whose invoices may be changed',
    { isSupervisor: true, proveedor },
    [{ initialize: { idFlota: 2 }, filter: operated }],
    4,
  ],
  ["a fleet's office, its own company", { isAdmin: true, proveedor }, [], 9],
])("an invoice from a fleet's list is issued by whom %s offers", async (_who, user, asked, issuer) => {
  const pickers: PickRowWishes[] = [];
  const empresas = {
    selectEmpresaProveedor: async (wishes: PickRowWishes) => (pickers.push(wishes), { idreg: 4 }),
    selectEmpresaCliente: async () => ({ idreg: 30 }),
  };
  TestBed.configureTestingModule({
    providers: [
      provideCore(),
      { provide: UserService, useValue: user },
      { provide: ServiciosService, useValue: {} },
      { provide: PaymentsService, useValue: {} },
      { provide: EmpresasService, useValue: empresas },
    ],
  });
  const service = TestBed.inject(FacturasService);
  let emisor: FacturasService['emisor'];
  service.navigate = async () => ((emisor = service.emisor), true);
  await service.nuevaFactura(2, { preloading: false, idFlota: 2 });
  expect(pickers).toMatchObject(asked);
  expect([pickers.length, emisor?.idEmpresa]).toEqual([asked.length, issuer]);
});
