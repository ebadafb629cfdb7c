/*
 * Runs `selectVehiculo` against a stub that exchanges the user's record while the picker is open,
 * once with a save that succeeds and once with one that is refused.
 */
import { TestBed } from '@angular/core/testing';
import { VehiculosService } from '@app/vehiculos/vehiculos.service';
import { VehicleCard } from './vehicle-card.component';

it.each([
  ['is stored', true, 9],
  ['is taken back where that is refused', false, 8],
])('the taxi that a driver chooses while the session is renewed %s', async (_name, isSaved, drives) => {
  // A new object per call, so that the old and the new record can be told apart.
  const record = () => ({ idreg: 5, idEmpresa: 3, idVehiculo: 8 });
  const former = record();
  const user = { proveedor: former, saveConductor: vi.fn(async () => isSaved) };
  const vehiculos = {
    user,
    pickRow: async () => {
      user.proveedor = record();
      return { idreg: 9 };
    },
    requestDispositivosVehiculo: async () => [],
    emparejarDispositivos: async () => undefined,
  };
  TestBed.configureTestingModule({ providers: [{ provide: VehiculosService, useValue: vehiculos }] });
  await TestBed.runInInjectionContext(() => new VehicleCard()).selectVehiculo();
  // The old record must still say 8 in both cases.
  expect([user.proveedor.idVehiculo, former.idVehiculo]).toEqual([drives, 8]);
  // Without this the refused case would also pass if the method gave up early, as 8 is the
  // starting value.
  expect(user.saveConductor).toHaveBeenCalled();
});
