import { settle } from '@core/testing/core-testing';
import { sampleBooking } from './testing';
import { Vehicles } from './vehicles';

describe('The vehicles of a booking', () => {
  it('have forms that write into the row, until they are replaced', () => {
    const { trip, within } = sampleBooking({}, { cargoPasajero: false });
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    const [vehicle] = vehicles.availablePrestaciones;
    const { form } = vehicles.prestacionUI(vehicle)!;
    form.patchValue({ importe: 12 });
    expect([vehicle.importe, trip.validationRequired]).toEqual([12, false]);
    vehicles.loadPrestaciones();
    form.patchValue({ importe: 99 });
    expect(vehicle.importe).toBe(12);
  });

  it('are numbered anew when one goes; a stored one is only marked', () => {
    const { trip, within } = sampleBooking({}, {}, {}, {});
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    vehicles.removePrestacion(vehicles.availablePrestaciones[1]);
    expect(trip.row.prestaciones?.map(({ idreg }) => idreg)).toEqual([7, -8, 9]);
    expect(vehicles.availablePrestaciones.map(({ numVehiculo }) => numVehiculo)).toEqual([1, 2]);
    expect(trip.row.numVehiculos).toBe(2);
  });

  it('keep their client when another one can not be read', async () => {
    const { dialogs, service, trip, within } = sampleBooking({ cliente: { idreg: 8 }, idCliente: 8 });
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    vi.spyOn(service, 'pickRow').mockResolvedValue({ idreg: 9 });
    const said = vi.spyOn(dialogs, 'showAlert');
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.spyOn(trip, 'definitionsFor').mockRejectedValue(new Error('500'));
    await vehicles.changeCliente();
    await settle();
    expect([trip.row.idCliente, trip.cliente?.idreg, trip.loading]).toEqual([8, 8, false]);
    expect(said).toHaveBeenCalledWith({ message: 'servicio.noPuedeCambiarCliente' });
  });
});
