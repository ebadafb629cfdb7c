/*
 * Follows addresses from the moment they are chosen until they are an end of the trip or refused.
 * The tests that check addresses start from a booking without ends and answer the validations
 * waiting in addresses.open by hand, which lets them look at the state in between. Choosing goes
 * on in promises after the call returns, so a settle has to come before such a look.
 */
import type { Direccion } from '@app/mapas/direccion.model';
import { settle } from '@core/testing/core-testing';
import type { End } from './reglas/ends';
import { sampleBooking } from './testing';
import { Way } from './way';

const NOWHERE = { recogidaIdUbicacion: null, destinoIdUbicacion: null, tipo: 4 };
/**
 * Ids one apart lie 0.001 degrees of latitude apart, about 111 m: id 1 is at 41.001, id 2 at
 * 41.002.
 */
const address = (idUbicacion: number): Direccion => ({
  direccion: `Carrer ${idUbicacion}`,
  idUbicacion,
  ubicacion: { idreg: idUbicacion, lat: 41 + idUbicacion / 1000, lng: 3 },
});

function sampleWay() {
  const booking = sampleBooking(NOWHERE);
  const events = { drawn: vi.fn(), complete: vi.fn() };
  // The fields of Way call inject(), so it has to be constructed inside an injection context.
  return { ...booking, events, way: booking.within(() => new Way(booking.trip, events)) };
}

describe('The way of a booking', () => {
  it('takes the newest of two addresses for one end, and settles when both ends were checked', async () => {
    const { addresses, events, trip, way } = sampleWay();
    const choose = (end: End, id: number) => {
      way.pick = end;
      return way.geocodeResultSelected(address(id));
    };
    // Both calls are made before either goes on, so the first is outdated by then and gives false
    // without being validated.
    const [old, newest] = [choose('recogida', 1), choose('recogida', 2)];
    void choose('destino', 3);
    await settle();
    const settled = vi.fn();
    // Before the settle above no end counted as sought, and this would have resolved at once.
    void way.settled().then(settled);
    for (const at of [0, 1]) {
      await settle();
      // Validations run one by one: id 2 is open first, and id 3 joins only when that is answered.
      expect([addresses.open.length, settled.mock.calls.length]).toEqual([at + 1, 0]);
      addresses.open[at].answer({ valid: true });
    }
    await settle();
    expect([await old, await newest, settled.mock.calls.length]).toEqual([false, true, 1]);
    expect([trip.row.recogidaIdUbicacion, trip.row.destinoIdUbicacion]).toEqual([2, 3]);
    expect(events.complete).toHaveBeenCalledTimes(1);
  });

  it.each([
    ['stand', {}, 1],
    ['change', { direccion: 'Carrer Nou, 7' }, 2],
  ])(
    'is asked for while the addresses are checked, and is there where they %s',
    async (_, direccion, times) => {
      const { addresses, maps, trip, way } = sampleWay();
      const route = { distance: 900, duration: 600, legs: [] };
      const directions = vi.fn(async () => ({ routes: [route] }));
      Object.assign(maps, { directionsService: directions });
      for (const [end, id] of [['recogida', 1] as const, ['destino', 2] as const]) {
        way.pick = end;
        void way.geocodeResultSelected(address(id));
      }
      await settle();
      // The route is asked for as soon as both ends are found, though only the first validation
      // has begun.
      expect([addresses.open.length, directions.mock.calls.length]).toEqual([1, 1]);
      for (const at of [0, 1]) {
        // Only the destination's answer can bring other words. The request then differs from the
        // early one, whose route is dropped, which makes two calls instead of one.
        addresses.open[at].answer({ valid: true, direccion: at ? direccion : {} });
        await settle();
      }
      expect([directions.mock.calls.length, trip.row.route?.distance]).toEqual([times, 900]);
    },
  );

  it('is as before when an address is refused, and asks for it once more', async () => {
    const { addresses, trip, way } = sampleWay();
    const chosen = way.geocodeResultSelected(address(1));
    await settle();
    // An end being checked counts as answered, so the destination is next and the text shown is
    // the sought one.
    expect([way.openEnd, way.placeText('recogida')]).toEqual(['destino', 'Carrer 1']);
    addresses.open[0].answer({ valid: false });
    expect(await chosen).toBe(false);
    expect([way.pick, way.placeText('recogida'), trip.row.recogidaIdUbicacion, trip.loading]).toEqual([
      'recogida',
      '',
      null,
      false,
    ]);
  });

  it.each([
    ['an office that asks for a taxi elsewhere', 2, 0],
    ['whoever stops a taxi in the street', 4, 1],
  ])('begins for %s in its own place', async (_, tipo, times) => {
    const { maps, trip, way } = sampleWay();
    // The device is located only for a new trip with neither end set.
    trip.write({ idreg: 'new', tipo });
    const geocodeHere = Object.assign(maps, { geocodeHere: vi.fn(async () => ({ length: 0 })) }).geocodeHere;
    way.slidechangeRecorrido();
    await settle();
    expect(geocodeHere).toHaveBeenCalledTimes(times);
  });
});
