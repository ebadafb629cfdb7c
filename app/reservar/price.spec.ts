import { settle } from '@core/testing/core-testing';
import { Price } from './price';
import { sampleBooking } from './testing';
import { Vehicles } from './vehicles';

function samplePrice() {
  const booking = sampleBooking({ recogidaIdUbicacion: 1, destinoIdUbicacion: 2 });
  let found!: () => void;
  const way = new Promise<void>((resolve) => (found = resolve));
  const vehicles = new Vehicles(booking.trip);
  vehicles.loadPrestaciones();
  const price = booking.within(() => new Price(booking.trip, vehicles, () => way));
  return { ...booking, found, price, vehicle: vehicles.availablePrestaciones[0] };
}

describe('The price of a booking', () => {
  it('is asked for once the way is known, and again for what was changed meanwhile', async () => {
    const { found, price, prices, trip, vehicle } = samplePrice();
    void price.validateFechaRecogidaToBackend();
    await settle();
    expect([prices.open.length, price.asksFecha]).toEqual([0, true]);
    found();
    await settle();
    trip.set({ destinoIdUbicacion: 3 });
    prices.open[0].answer({ prestaciones: [{ ...vehicle, importe: 10 }] });
    await settle();
    expect([prices.open.length, price.validFechaRecogida, vehicle.importe]).toEqual([2, false, 0]);
    prices.open[1].answer({ prestaciones: [{ ...vehicle, importe: 12 }], precioCerradoData: { id: 5 } });
    await settle();
    expect([price.validFechaRecogida, trip.loading, vehicle.importe]).toEqual([true, false, 12]);
    // What is typed next doesn't take the offer away with which the price is saved.
    trip.frm.patchValue({ recogidaObservaciones: 'Timbre roto' });
    expect(trip.row.precioCerradoData).toEqual({ id: 5 });
  });

  it('is that of the newest day, whichever answer comes last', async () => {
    const { found, price, prices, vehicle } = samplePrice();
    found();
    for (let day = 0; day < 2; day++) {
      price.onFechaRecogidaChange();
      await settle();
    }
    prices.open[1].answer({ prestaciones: [{ ...vehicle, importe: 20 }] });
    prices.open[0].answer(undefined);
    await settle();
    expect([price.validFechaRecogida, vehicle.importe]).toEqual([true, 20]);
  });
});
