/*
 * Plays the back-end by hand: questions about the price collect in a list of open ones, and a test
 * answers them when and in the order it likes. That makes it possible to change the booking while
 * an answer is under way, or to answer the older question last. The first tests follow the asking
 * itself and the coupons. The last group crosses kinds of stored price with kinds of change, and
 * compares what the page shows with what would be saved over the stored trip.
 */
import { TestBed } from '@angular/core/testing';
import { CuponesService } from '@app/cupones/cupones.service';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { inMinutes } from '@app/servicios/testing';
import { pristineCopy } from '@core/pages/detail/pristine';
import { rebase } from '@core/pages/detail/rebase';
import { settle } from '@core/testing/core-testing';
import { Price } from './price';
import { joiningOfReservas } from './reglas/joining';
import { sampleBooking } from './testing';
import { Vehicles } from './vehicles';

/**
 * Both ends are given, so the way counts as complete, but no question goes out before the test
 * calls found(). The vehicle returned is the first one, read after loadPrestaciones.
 */
function samplePrice(more: Partial<Servicio> = {}, ...prestaciones: Partial<Prestacion>[]) {
  const booking = sampleBooking({ recogidaIdUbicacion: 1, destinoIdUbicacion: 2, ...more }, ...prestaciones);
  let found!: () => void;
  // A promise runs its executor at once, so found is assigned before this function goes on.
  const way = new Promise<void>((resolve) => (found = resolve));
  const vehicles = new Vehicles(booking.trip);
  vehicles.loadPrestaciones();
  // Price calls inject() in a field initializer, which works only inside an injection context.
  const price = booking.within(() => new Price(booking.trip, vehicles, () => way));
  return { ...booking, found, price, vehicle: vehicles.availablePrestaciones[0] };
}

describe('The price of a booking', () => {
  it('is asked for once the way is known, and again for what was changed meanwhile', async () => {
    const { found, price, prices, trip, vehicle } = samplePrice();
    void price.validateFechaRecogidaToBackend();
    await settle();
    // The date counts as asked from the start, although the question itself still waits for the
    // way.
    expect([prices.open.length, price.asksFecha]).toEqual([0, true]);
    found();
    await settle();
    trip.set({ destinoIdUbicacion: 3 });
    prices.open[0].answer({ prestaciones: [{ ...vehicle, importe: 10 }] });
    await settle();
    // The 10 was for the old destination, so it is dropped and a second question goes out.
    // Answered questions stay in the list here, which is why it holds two and the next answer goes
    // to index 1.
    expect([prices.open.length, price.validFechaRecogida, vehicle.importe]).toEqual([2, false, 0]);
    prices.open[1].answer({ prestaciones: [{ ...vehicle, importe: 12 }], precioCerradoData: { id: 5 } });
    await settle();
    expect([price.validFechaRecogida, trip.loading, vehicle.importe]).toEqual([true, false, 12]);
    // What is typed next doesn't take the offer away with which the price is saved.
    trip.frm.patchValue({ recogidaObservaciones: 'Timbre roto' });
    expect(trip.row.precioCerradoData).toEqual({ id: 5 });
    // Nor does a newer state of the trip, which is written into the row.
    Object.assign(trip.row.precioCerradoData as object, { id: 4 });
    // The row was given a deep clone, so the 4 written into it doesn't reach the object kept here.
    expect(price.precioCerradoData).toEqual({ id: 5 });
  });

  it('is that of the newest day, whichever answer comes last', async () => {
    const { found, price, prices, vehicle } = samplePrice();
    found();
    // Both questions have to be open before either is answered; settling in between lets the first
    // one leave.
    for (let day = 0; day < 2; day++) {
      price.onFechaRecogidaChange();
      await settle();
    }
    prices.open[1].answer({ prestaciones: [{ ...vehicle, importe: 20 }] });
    // The older question gets no answer, which would refuse the date if it still counted.
    prices.open[0].answer(undefined);
    await settle();
    expect([price.validFechaRecogida, vehicle.importe]).toEqual([true, 20]);
  });

  it.each([
    [1, false],
    [7, true],
  ])('says nothing against a ride that has begun: in state %s it can be: %s', async (estado, canBe) => {
    // An undefined answer refuses the date in state 1. In state 7 the ride has begun, and the date
    // is accepted all the same.
    const { found, price, prices, trip } = samplePrice({ estado });
    trip.page.record().pristine ??= pristineCopy(trip.row);
    found();
    void price.validateFechaRecogidaToBackend();
    await settle();
    prices.open[0].answer(undefined);
    await settle();
    expect(price.validFechaRecogida).toBe(canBe);
  });
});

it('A coupon that is added while the price is being asked for goes with the booking', async () => {
  const { found, price, prices, trip } = samplePrice();
  const coupon = { idreg: 4, idCupon: 1, idServicio: null };
  Object.assign(TestBed.inject(CuponesService), { addCupon: async () => coupon });
  found();
  void price.validateFechaRecogidaToBackend();
  await settle();
  // Adding it while a question is open marks the booking for another one, so the first answer
  // below is discarded.
  await price.asignarCupon();
  // The second question opens only once the first is answered, so each round takes the oldest open
  // one. The second answer names the coupon with idServicio null, and yet the row has to keep it
  // applied to 70.
  for (const cuponesUsers of [[], [coupon]]) {
    prices.open.shift()?.answer({ cuponesUsers });
    await settle();
  }
  expect(trip.row.cuponesUsers).toEqual([{ ...coupon, idServicio: 70 }]);
});

describe('What was agreed for a stored booking', () => {
  const [METER, CLOSED, TARIFF, QUOTE] = [1, 2, 3, 4];
  // Shared objects on purpose: the closed one is later looked up in the bookings by identity, so a
  // copy with equal values wouldn't be found.
  const [closed, byHand] = [
    { tipoImporte: CLOSED, importe: 20 },
    { tipoImporte: TARIFF, importe: 99 },
  ];
  const quoted = (importe: number, estado: number) => ({
    tipoImporte: QUOTE,
    importe,
    idDetallePresupuesto: 3,
    detallePresupuesto: { idPresupuesto: 1, presupuesto: { idreg: 1, estado } },
  });
  const coupon = { idreg: 1, idCupon: 1, idServicio: 70 };
  const today: Record<number, number> = { [METER]: 0, [CLOSED]: 24, [TARIFF]: 24.5, [QUOTE]: 0 };
  /** All kinds of price cost what they cost today, whatever was agreed. */
  const answerTo = ({ idCliente, prestaciones = [] }: Servicio) => ({
    precioCerradoDisponible: true,
    precioCerradoData: { importe: 24 },
    cuponesUsers: idCliente === 500 ? [coupon, { ...coupon, idreg: 2, idServicio: null }] : [],
    prestaciones: prestaciones.map((one) => ({
      ...one,
      precioCerrado: 24,
      importe: today[one.tipoImporte!],
    })),
  });

  // In the booking with two vehicles the closed price comes last, where the check of precioCerrado
  // looks for it.
  const BOOKINGS: Record<string, Partial<Prestacion>[]> = {
    'by meter': [{ tipoImporte: METER }],
    'by tariff': [{ tipoImporte: TARIFF, importe: 24.5 }],
    'at a closed price': [closed],
    'on an accepted quote': [quoted(12.62, 2)],
    'agreed by hand': [byHand],
    'already driven': [{ tipoImporte: METER, importe: 18.3, estado: 8 }],
    'with two vehicles': [byHand, closed],
  };
  type Booking = ReturnType<typeof samplePrice>;
  // The flag tells whether the change makes it another trip as far as the price goes. Such a
  // change brings today's amounts, any other leaves the agreed ones.
  const CHANGES: Record<string, [isOther: boolean, change: (booking: Booking) => void]> = {
    'a remark': [false, ({ trip }) => trip.frm.patchValue({ recogidaObservaciones: 'Timbre 2' })],
    'what the driver speaks': [
      false,
      ({ price, vehicle }) => {
        price.vehicles.setPrestacion(vehicle, { requisitosConductor: { idreg: 'new', frances: true } });
        price.vehicles.atributosChanged('Conductor');
      },
    ],
    'who travels': [false, ({ price, vehicle }) => price.vehicles.paraMi(vehicle)],
    'the client': [true, ({ trip }) => trip.set({ idCliente: 501, cliente: { idreg: 501, idUser: 6 } })],
    'the time': [
      true,
      ({ price, trip }) => {
        trip.frm.patchValue({ recogida: inMinutes(300) });
        price.onFechaRecogidaChange();
      },
    ],
    'the way': [true, ({ trip }) => trip.set({ destinoIdUbicacion: 3 })],
    'the time, and back again': [
      false,
      ({ price, trip }) => {
        const { recogida } = trip.row;
        // Asks for the other time first and then for the original one, so the stored price has to
        // return. The cast will do because that change reads nothing but price and trip.
        CHANGES['the time'][1]({ price, trip } as Booking);
        trip.frm.patchValue({ recogida });
        price.onFechaRecogidaChange();
      },
    ],
  };

  it('gives way to the kind of price that was chosen, also while another one is being asked for', async () => {
    const { found, page, price, prices, trip, vehicle } = samplePrice({}, { tipoImporte: METER });
    const { recogida } = trip.row;
    Object.assign(page.record(), { pristine: pristineCopy(trip.row) });
    found();
    // Chooses while the question is open, then answers twice, since a choice made meanwhile leads
    // to a second question.
    const at = async (time: string, choose = () => {}) => {
      trip.frm.patchValue({ recogida: time });
      price.onFechaRecogidaChange();
      await settle();
      choose();
      for (let times = 0; times < 2; times++) {
        for (const { asked, answer } of prices.open.splice(0)) answer(answerTo(asked as Servicio));
        await settle();
      }
      return [vehicle.tipoImporte, vehicle.importe];
    };
    await at(inMinutes(240));
    const chosen = await at(inMinutes(300), () => price.togglePrecioCerrado(CLOSED, vehicle));
    // The stored price was by meter, so returning to its time doesn't restore it: the closed price
    // chosen here stays, at today's 24.
    expect([chosen, await at(recogida)]).toEqual([
      [CLOSED, 24],
      [CLOSED, 24],
    ]);
  });

  // Seven bookings, seven changes and two speeds make 98 cases.
  describe.each(Object.keys(BOOKINGS))('%s', (kind) =>
    it.each(
      Object.keys(CHANGES).flatMap((change) => [true, false].map((isQuick) => [change, isQuick] as const)),
    )(
      'stands or is asked for anew after a change of %s, with a quick server: %s',
      async (change, isQuick) => {
        const data = { importe: 20 };
        const booking = samplePrice({ precioCerradoData: data, cuponesUsers: [coupon] }, ...BOOKINGS[kind]);
        const { found, page, price, prices, trip, within } = booking;
        // Copied before any question is asked, so no price written into the row later can reach
        // it.
        const stored = structuredClone(trip.row);
        const answerAll = async () => {
          await settle();
          for (const { asked, answer } of prices.open.splice(0)) answer(answerTo(asked as Servicio));
          await settle();
        };
        let note!: () => void;
        const noted = new Promise<void>((resolve) => (note = resolve));
        // Prices are taken over only when both the answer and this promise are there. Holding it
        // back lets a quick server answer before the stored state is known.
        vi.spyOn(page, 'noted').mockReturnValue(noted as Promise<undefined>);
        const settles = () => {
          // The pristine copy has to be in place before note(), as whoever waits reads it next.
          Object.assign(page.record(), { pristine: pristineCopy(trip.row) });
          note();
        };
        found();
        if (!isQuick) settles();
        void price.validateFechaRecogidaToBackend();
        await answerAll();
        if (isQuick) settles();
        await settle();
        const [isOther, make] = CHANGES[change];
        within(() => make(booking));
        // Asks about changes that didn't ask by themselves; while a question is open it does
        // nothing.
        price.slidechangeConfirmar();
        await answerAll();
        await answerAll();

        const { pristine, row } = page.record();
        // Puts the user's changes onto the stored trip, which gives what would be saved.
        const saved = rebase(row, pristine!, stored, joiningOfReservas(row));
        const amounts = (of: Servicio) =>
          of.prestaciones!.map(({ importe, tipoImporte }) => [tipoImporte, importe]);
        expect(amounts(saved)).toEqual(amounts(row));
        // An accepted quote and a driven ride keep their amounts whatever changes. The 99 agreed
        // by hand becomes 24.5 with another time, but stays 99 after a remark.
        const isNew = isOther && !['on an accepted quote', 'already driven'].includes(kind);
        const expected = amounts(stored).map(([tipo, was]) => [tipo, isNew ? today[tipo!] : was]);
        expect(amounts(saved)).toEqual(expected);
        const hasClosed = BOOKINGS[kind].includes(closed);
        if (hasClosed) {
          expect(row.prestaciones!.at(-1)!.precioCerrado).toBe(isNew ? 24 : 20);
          // The price holds nothing of its own while the stored closed price stands, so the saved
          // trip is read instead.
          expect(price.precioCerradoData ?? saved.precioCerradoData).toEqual(isNew ? { importe: 24 } : data);
        }
        // Another client is offered no coupons, and the stored one stays listed with idServicio
        // null. For the same client two are offered, and just the applied one is kept.
        const applied = change === 'the client' ? [null] : [70];
        expect((saved.cuponesUsers as { idServicio: unknown }[]).map(({ idServicio }) => idServicio)).toEqual(
          applied,
        );
      },
    ),
  );
});
