/*
 * Checks the money rules of a trip by tables: who sees a price, what is charged, what a late
 * cancellation costs, which icon and colour a payment gets, and what may still be billed or
 * corrected. Rows put the expected answer first or near it, then the role, the trip or vehicle
 * fields and the settings that lead to it. The sample helpers build a trip, a user and a context,
 * a row overrides only what it is about, and the rule is called directly. Vehicles are numbered
 * from 7 in the order they are passed, which several expectations rely on.
 */
import {
  drivenBy,
  inMinutes,
  type RoleName,
  sampleContext,
  sampleTrip,
  sampleUser,
  type UserOptions,
} from '../testing';
import type { Prestacion, PrestacionRow, Servicio } from '../servicio.model';
import { extractFacturas, fechaLimiteFacturacion, isFacturable, tripMayChangeCliente } from './billing';
import type { BookingSettings } from './context';
import {
  canEditEstadoConductor,
  canEditImporte,
  canEditObservacionesConductor,
  canEditRecogida,
} from './edits';
import {
  findEmpresaAndFlotaInequivocaPagoPorApp,
  importeColor,
  passengerPays,
  paymentColor,
  paymentIcon,
  precioCerradoColor,
} from './payments';
import {
  asksPenalizacion,
  choosePrice,
  importePendiente,
  costeCancelacion,
  linkedTripToCancel,
  mostrarPrecio,
  mostrarPrecioTarjeta,
  mostrarTotalServicio,
  offersPrecioCerrado,
  penalizar,
  priceTerms,
  totalPrestacion,
  totalServicio,
} from './prices';

/**
 * The extra fields land inside `empresa`, where the rules look for `pagoDemorado` and
 * `atributosCliente`. There is no `idreg` here, so `passengerPays` would take this client for none
 * at all.
 */
const company = (more: object = {}) => ({ idEmpresa: 9, idUser: 5, empresa: { ...more } });
const tariffs = { atributosCliente: { usaTarifas: true } };
/**
 * The switches alone do not open a price to a client: `priceTerms` also asks for the permission of
 * the same name. Staff pass that second check, unless the server's offer brings permissions of its
 * own.
 */
const ALL_ON: BookingSettings = {
  usarPrecioCerradoParaAbonado: true,
  usarTarifaParaCargoPasajero: true,
  mostrarImportesAbonado: true,
};

// The tip is a fraction of the net amount: (20 - 2) * 1.1 = 19.8. A missing discount or tip counts
// as 0, and a missing amount gives NaN, which the rule turns into 0 so that it cannot spoil a sum.
it.each([
  [19.8, { importe: 20, descuento: 2, propina: 0.1 }],
  [12.35, { importe: 12.345, descuento: null, propina: undefined }],
  [0, {}],
])('charges %s for %j', (total, amounts) => expect(totalPrestacion(amounts)).toBe(total));

it('adds up what is not to be removed', () => {
  const vehicle = { importe: 10, descuento: 2, propina: 0.1 };
  // Two vehicles of (10 - 2) * 1.1 = 8.8 make 17.6. The third is dropped by `isKept` because of
  // its idreg -9; counted, it would bring the total to 26.4.
  const trip = sampleTrip({}, vehicle, vehicle, { ...vehicle, idreg: -9 });
  expect(totalServicio(trip)).toBeCloseTo(17.6);
});

// The extra brackets are needed: `it.each` spreads a row into arguments, and the single argument
// here is itself a list.
it.each([[[]], [['servicios.mostrarPrecio']]])('tells a client without %j what a trip costs', (denied) => {
  const context = sampleContext(sampleUser('cliente', { denied }));
  // Two vehicles with an amount, because `mostrarTotalServicio` also refuses a total of 0 and a
  // trip with a single vehicle. That leaves the permission as the only thing that differs between
  // the rows.
  const trip = sampleTrip({}, { importe: 10 }, { importe: 10 });
  const row = { ...trip.prestaciones![0], servicio: trip } as PrestacionRow;
  const may = !denied.length;
  expect([mostrarTotalServicio(context, trip), mostrarPrecioTarjeta(context, row)]).toEqual([may, may]);
});

it('without a client whoever travels pays; else it follows from how the passenger was chosen', () => {
  const [client, anonymous, person] = [0, 1, 2];
  // Hides the outer `company` on purpose of its `idreg`: without one, `passengerPays` answers true
  // before it looks at how the passenger was chosen.
  const company = (usaTarifas?: boolean) => ({ idreg: 8, empresa: { atributosCliente: { usaTarifas } } });
  // With no client even an explicit `cargoPasajero: false` is ignored. With one, an anonymous
  // passenger pays unless the company uses tariffs, and a person pays only if marked so, where 1
  // counts as true and a missing mark as false.
  expect([
    ...[client, anonymous, person].map((kind) => passengerPays(null, kind, { cargoPasajero: false })),
    passengerPays(company(), client),
    passengerPays(company(), anonymous),
    passengerPays(company(true), anonymous),
    passengerPays(company(), person, { cargoPasajero: 1 }),
    passengerPays(company(), person),
  ]).toEqual([true, true, true, false, true, false, true, false]);
});

describe('who sees a price', () => {
  // A hole in a row arrives as undefined, so the defaults of the test's parameters fill it in. For
  // kind 2 under tariffs, an operador needs only `usarPrecioCerradoParaAbonado`, as staff see the
  // client's amounts anyway, while a client also needs `mostrarImportesAbonado`, both as a switch
  // and as a permission.
  const cases: [
    boolean,
    RoleName,
    tipoImporte: number,
    cliente: object,
    BookingSettings?,
    Partial<Prestacion>?,
    UserOptions?,
  ][] = [
    [true, 'cliente', 1, {}],
    [false, 'cliente', 1, {}, , , { denied: ['servicios.mostrarPrecio'] }],
    [true, 'cliente', 2, {}],
    [false, 'operador', 2, tariffs],
    [true, 'operador', 2, tariffs, { usarPrecioCerradoParaAbonado: true }],
    [false, 'cliente', 2, tariffs, { usarPrecioCerradoParaAbonado: true }],
    [true, 'cliente', 2, tariffs, ALL_ON],
    [false, 'cliente', 2, tariffs, ALL_ON, {}, { denied: ['preciosTarifa.mostrarImportesAbonado'] }],
    [true, 'cliente', 3, tariffs],
    [false, 'cliente', 3, { ...tariffs, pagoDemorado: 1 }],
    [true, 'admin', 3, { ...tariffs, pagoDemorado: 1 }],
    [false, 'admin', 3, tariffs, {}, { cargoPasajero: 1 }],
    [true, 'admin', 3, tariffs, ALL_ON, { cargoPasajero: 1 }],
    [false, 'admin', 3, {}],
    [true, 'conductor', 4, tariffs],
  ];
  it.each(cases)(
    '%s for %s, kind %s, %j %j %j %j',
    (sees, role, tipoImporte, empresa, booking = {}, vehicle = {}, user = {}) => {
      const context = sampleContext(sampleUser(role, user), { booking });
      // The tariff attributes go into the client's company, since `mostrarPrecio` reads them there
      // and not in the trip's requirements, as the card does.
      const trip = sampleTrip({ cliente: company(empresa) }, { tipoImporte, importe: 9, ...vehicle });
      expect(mostrarPrecio(context, trip, trip.prestaciones![0])).toBe(sees);
    },
  );

  // The amount is checked before role and settings, so 0 stays hidden even with all switches on.
  // An operador loses a kind 1 price once the requirements say `usaTarifas`, and gets it back with
  // `usarPrecioCerradoParaAbonado`.
  it.each([
    [true, 'conductor', 3, { importe: 9 }, {}],
    [false, 'conductor', 3, { importe: 0 }, ALL_ON],
    [false, 'cliente', 3, { importe: 9 }, {}],
    [true, 'operador', 3, { importe: 9 }, {}],
    [true, 'cliente', 1, { importe: 9 }, {}],
    [false, 'operador', 1, { importe: 9, usaTarifas: true }, {}],
    [true, 'operador', 1, { importe: 9, usaTarifas: true }, ALL_ON],
  ] as const)(
    '%s on the card of %s, kind %s, %j %j',
    (sees, role, tipoImporte, { importe, ...requisitosCliente }, booking) => {
      // What is left of the row after `importe` becomes the trip's requirements, the only place
      // where the card's last check looks for `usaTarifas`.
      const trip = sampleTrip({ requisitosCliente }, { tipoImporte, importe });
      const row = { ...trip.prestaciones![0], servicio: trip } as PrestacionRow;
      expect(mostrarPrecioTarjeta(sampleContext(sampleUser(role), { booking }), row)).toBe(sees);
    },
  );
});

describe('prices while booking', () => {
  const offer = { precioCerradoDisponible: true, tarifaDisponible: true };
  // A fixed price of 0 is not offered. Under tariffs an available tariff goes first, except for a
  // passenger who pays and may not use it. In the last row the server's permissions leave out
  // `usarTarifaParaCargoPasajero`, which counts as denied although the switch is on, so the fixed
  // price comes back.
  it.each([
    [true, {}, offer, {}],
    [false, {}, { ...offer, precioCerradoDisponible: false }, {}],
    [false, {}, offer, { precioCerrado: 0 }],
    [false, tariffs, offer, {}],
    [true, tariffs, { ...offer, tarifaDisponible: false }, {}],
    [false, tariffs, offer, { cargoPasajero: true }],
    // The server may say by itself what the user may do.
    [
      true,
      tariffs,
      { ...offer, permissions: { usarPrecioCerradoParaAbonado: true, mostrarImportesAbonado: true } },
      { cargoPasajero: true },
    ],
  ] as const)('a fixed price is offered: %s %j %j %j', (offered, empresa, said, vehicle) => {
    const { cliente, prestaciones } = sampleTrip(
      { cliente: company(empresa) },
      { precioCerrado: 12, ...vehicle },
    );
    const terms = priceTerms(sampleContext(sampleUser('operador'), { booking: ALL_ON }), { cliente }, said);
    expect(offersPrecioCerrado(terms, said, prestaciones![0])).toBe(offered);
  });

  it('a quote is for all vehicles, any other kind for one', () => {
    const { prestaciones: [first, second, gone] = [] } = sampleTrip(
      {},
      { precioCerrado: 5 },
      { precioCerrado: 6 },
      { idreg: -9 },
    );
    const all = [first, second, gone];
    // The map is keyed by the vehicle objects themselves and keeps the order of insertion, so the
    // result shows which vehicles were repriced and in what order.
    const prices = (chosen: Prestacion, kind: number) =>
      [...choosePrice(all, chosen, kind)].map(([one, price]) => [
        one.idreg,
        price.tipoImporte,
        price.importe,
      ]);
    expect(prices(first, 2)).toEqual([[7, 2, 5]]);
    // Going to kind 4 from another kind reprices the whole trip, at 0 until a quote gives the
    // amounts. The vehicle with idreg -9 is left out.
    expect(prices(first, 4)).toEqual([
      [7, 4, 0],
      [8, 4, 0],
    ]);
    // Leaving a quote also reaches both vehicles. The copy is read only for its old kind; the keys
    // come from `all`, so vehicle 8 appears as the original object.
    expect(prices({ ...second, tipoImporte: 4 }, 1)).toEqual([
      [7, 1, 0],
      [8, 1, 0],
    ]);
  });
});

describe('cancelling late', () => {
  // Only the first two are pending, 20 + 15.5 = 35.5: the third is paid and the fourth is in state
  // 8, already over.
  const due = [{ importe: 20 }, { importe: 15.5 }, { importe: 8, pagada: 1 }, { importe: 9, estado: 8 }];
  it('keeps a share of what is pending, in a copy', () => {
    const trip = sampleTrip({ recogida: inMinutes(59), estado: 3 }, ...due);
    expect(importePendiente(trip)).toBe(35.5);
    // Half of each pending amount stays and is charged to the client, hence the explicit false.
    // Vehicles that are not pending pass through untouched, so their `cargoPasajero` remains
    // undefined.
    expect(penalizar(trip, 50).map(({ importe, cargoPasajero }) => [importe, cargoPasajero])).toEqual([
      [10, false],
      [7.75, false],
      [8, undefined],
      [9, undefined],
    ]);
    // At 0 per cent the amount becomes 0 and `cargoPasajero` is not overwritten, because spreading
    // the number 0 adds nothing.
    expect(penalizar(trip, 0)[0]).toMatchObject({ importe: 0 });
    expect(trip.prestaciones![0].importe).toBe(20);
  });
  // 59 and 61 minutes lie on either side of the threshold. A setting of 0 does not switch it off:
  // 59 minutes still counts as late. A client is never asked, whatever the time.
  it.each([
    [true, 'admin', 59, {}],
    [false, 'admin', 61, {}],
    [false, 'cliente', 59, {}],
    [true, 'admin', 59, { minutosUmbralCancelacion: 0 }],
  ] as const)('asks for the share: %s, %s %s minutes before %j', (asks, role, minutes, booking) => {
    const trip = sampleTrip({ recogida: inMinutes(minutes), estado: 3 }, ...due);
    expect(asksPenalizacion(sampleContext(sampleUser(role), { booking }), trip)).toBe(asks);
  });

  // Assigned to fleet 1, which must be the sample admin's own for the admin row to find it.
  const linked = (minutes: number, estado = 1) => ({
    idreg: 71,
    estado,
    recogida: inMinutes(minutes),
    flotasAsignadas: [{ idFlota: 1 }],
  });
  // A client may take the linked trip along only in time, an admin also late if it belongs to the
  // fleet, an operador not at all. The next trip is looked at first, but one in state 10 is
  // skipped, so the last row falls back to the previous trip and `isReturn` is false.
  it.each([
    [{ isReturn: true, inTime: true }, 'cliente', { servicioSiguiente: linked(90) }],
    [undefined, 'cliente', { servicioSiguiente: linked(30) }],
    [{ isReturn: false, inTime: false }, 'admin', { servicioAnterior: linked(30) }],
    [undefined, 'operador', { servicioAnterior: linked(90) }],
    [undefined, 'super', { servicioAnterior: linked(90, 9) }],
    [undefined, 'super', { servicioAnterior: linked(-900, 8) }],
    [
      { isReturn: false, inTime: true },
      'super',
      { servicioAnterior: linked(90), servicioSiguiente: linked(90, 10) },
    ],
  ] as const)('the linked trip is %j for %s %j', (answer, role, trip) => {
    const found = linkedTripToCancel(sampleContext(sampleUser(role)), sampleTrip(trip));
    expect(found).toEqual(answer && { idreg: 71, ...answer });
  });
});

// The three answers are independent. An unpaid vehicle charged to the passenger has an empty icon;
// a client who pays later turns a due amount from danger to warning and its payment from danger to
// success; once paid, the amount is success whatever the method.
it.each([
  ['', undefined, 'dark', { cargoPasajero: 1, idPayment: 1, importe: 0 }, {}],
  ['pago-demorado', 'success', 'dark', { idPayment: null, importe: 9 }, { pagoDemorado: 1 }],
  ['cash-outline', 'danger', 'danger', { estado: 8, idPayment: 1, importe: 9 }, {}],
  ['pago-demorado', 'success', 'warning', { estado: 8, idPayment: 1, importe: 9 }, { pagoDemorado: 1 }],
  ['cash-outline', 'efectivo', 'success', { estado: 8, idPayment: 1, importe: 9, pagada: 1 }, {}],
  [
    'visa-card',
    'visa',
    'success',
    {
      estado: 8,
      idPayment: 9,
      importe: 9,
      pagada: 1,
      idGatewayCredentials: 1,
      gatewayCredentials: { idreg: 1, gatewayId: 20 },
      paymentCardId: 1,
    },
    {},
  ],
  ['cash-card', 'dark', 'success', { estado: 8, idPayment: 9, importe: 9, pagada: 1 }, {}],
  ['ticket-outline', 'highlighted', 'success', { estado: 8, idPayment: 10, importe: 9, pagada: 1 }, {}],
  ['unknown-payment', 'danger', 'dark', {}, {}],
] as [string, string | undefined, string, Partial<Prestacion>, object][])(
  '%s in %s, amount %s: %j %j',
  (icon, color, amount, vehicle, empresa) => {
    const { prestaciones: [one] = [], cliente } = sampleTrip({ cliente: company(empresa) }, vehicle);
    // The `&&` lets an empty text through as it is, since '' means that nothing is shown, unlike
    // the icon for an unknown payment.
    expect(paymentIcon(one, cliente)).toBe(icon && `assets/icon/${icon}.svg`);
    // A row without a colour leaves it unchecked.
    if (color) expect(paymentColor(one, cliente)).toBe(color);
    expect(importeColor(one, cliente)).toBe(amount);
  },
);

// `externalApi` may come as JSON text or as an object. Text that cannot be parsed counts as no
// data and gives the neutral colour, as does a ride that is over, even if it was reported.
it.each([
  ['warning', 3, '{"informat":false}'],
  ['success', 3, { informat: 1 }],
  ['step-950', 8, { informat: 1 }],
  ['step-950', 3, null],
  ['step-950', 3, '{broken'],
])('a fixed price shows in %s: state %s, %j', (color, estado, externalApi) => {
  expect(precioCerradoColor(sampleTrip({ estado }, { externalApi }).prestaciones![0])).toBe(
    `--color-${color}`,
  );
});

describe('one company collects a done trip', () => {
  // With an owner, the fleet's company collects in place of the vehicle's own; without one, the
  // vehicle's company does.
  const car = (idreg: number, owner?: number) => ({
    vehiculo: { empresa: { idreg, flota: owner ? { idreg: owner, empresa: { idreg: owner } } : null } },
  });
  // Companies 1 and 2 both lead to owner 4, so there is one collector. Owners 4 and 5 make two,
  // and the answer is empty rather than the first of them. State 7 is not done yet, so nobody
  // collects.
  it.each([
    [4, 8, [car(1, 4), car(2, 4)]],
    [undefined, 8, [car(1, 4), car(2, 5)]],
    [3, 8, [car(3)]],
    [undefined, 7, [car(3)]],
  ])('company %s in state %s', (idreg, estado, cars) => {
    expect(findEmpresaAndFlotaInequivocaPagoPorApp(sampleTrip({ estado }, ...cars)).empresa?.idreg).toBe(
      idreg,
    );
  });
});

describe('billing', () => {
  // The limit is the first day of a month. The expected days are fixed, so they hold only while
  // the sample context's `now` is fixed, too.
  it.each([
    ['2026-02-01', undefined],
    ['2025-07-01', { mesesFacturables: 12 }],
  ])('reaches back to %s with %j', (day, settings) => {
    expect(fechaLimiteFacturacion(settings, sampleContext(sampleUser('super')).now)).toBe(day);
  });

  // Ten minutes into the first billable day; a row below moves the pickup to ten minutes before
  // that midnight and must fail. Shifting the times by a time zone would break one of the two.
  const done = { estado: 8, recogida: '2026-02-01 00:10', cliente: company() };
  const paid = { importe: 9, pagada: 1 };
  // One unpaid vehicle blocks the trip, unless the client pays later or the passenger pays for it.
  // A vehicle that is already on an invoice blocks it even when paid.
  it.each([
    [true, done, [paid]],
    [false, { ...done, recogida: '2026-01-31 23:50' }, [paid]],
    [false, { ...done, cliente: { idUser: 5 } }, [paid]],
    [false, { ...done, estado: 7 }, [paid]],
    [false, done, [paid, { importe: 9 }]],
    [true, { ...done, cliente: company({ pagoDemorado: 1 }) }, [paid, { importe: 9 }]],
    [true, done, [paid, { importe: 9, cargoPasajero: 1 }]],
    [false, done, [{ ...paid, idDetalleFactura: 3 }]],
  ] as [boolean, Partial<Servicio>, Partial<Prestacion>[]][])('%s for %j %j', (billable, trip, vehicles) => {
    expect(isFacturable(sampleContext(sampleUser('admin')), sampleTrip(trip, ...vehicles))).toBe(billable);
  });

  // An anonymous passenger, `tipoPasajero` 1, stands in the way only of a user who is denied that
  // kind of passenger. An invoice line blocks the change by itself.
  it.each([
    [true, {}, {}, []],
    [false, { tipo: 3 }, {}, []],
    [false, {}, { pagada: 2 }, []],
    [false, {}, { idDetalleFactura: 1 }, []],
    [true, {}, { tipoPasajero: 1 }, []],
    [false, {}, { tipoPasajero: 1 }, ['servicios.permitirPasajeroAnonimo']],
  ])('the client can be another one: %s %j %j', (may, trip, vehicle, denied) => {
    const context = sampleContext(sampleUser('admin', { denied }));
    expect(tripMayChangeCliente(context, sampleTrip(trip, vehicle))).toBe(may);
  });

  it.each([
    ['super', [1, 2, 3]],
    ['cliente', [1, 2]],
    ['admin', [2, 3]],
    ['conductor', [3]],
    ['supervisor', []],
  ] as [RoleName, number[]][])('%s sees the invoices %j', (role, kinds) => {
    const factura = (tipo: number, idEmpresaEmisora: number) => ({
      factura: { idreg: tipo, tipo, idEmpresaEmisora },
    });
    // Invoice 1 hangs on both vehicles but is expected once, so the lines have to be merged by
    // invoice and not just collected.
    const trip = sampleTrip(
      {},
      { detallesFactura: [factura(1, 1), factura(2, 1)] },
      { detallesFactura: [factura(1, 1), factura(3, 10)] },
    );
    expect(extractFacturas(sampleUser(role), trip).map(({ tipo }) => tipo)).toEqual(kinds);
  });
});

describe('corrections', () => {
  // An invoice stops even a super, while a payment stops only the admin. A driver may correct his
  // own vehicle in state 3, not yet in state 2, and not when the amount is of kind 2. The third
  // argument of `drivenBy` takes the vehicle out of the admin's fleet.
  it.each([
    [true, 'super', { estado: 8, pagada: 1 }],
    [false, 'super', { idDetalleFactura: 1 }],
    [true, 'admin', {}],
    [true, 'admin', { estado: 9 }],
    [false, 'admin', { pagada: 1 }],
    [false, 'admin', { estado: 8, idDetalleFactura: 1 }],
    [false, 'admin', drivenBy(51, 6, 2)],
    [true, 'conductor', { ...drivenBy(), estado: 3 }],
    [false, 'conductor', { ...drivenBy(), estado: 2 }],
    [false, 'conductor', { ...drivenBy(), estado: 3, tipoImporte: 2 }],
    [false, 'conductor', { ...drivenBy(51, 6), estado: 3 }],
  ] as [boolean, RoleName, Partial<Prestacion>][])('an amount: %s for %s %j', (may, role, vehicle) => {
    const trip = sampleTrip({ estado: 3 }, vehicle);
    expect(canEditImporte(sampleContext(sampleUser(role)), trip, trip.prestaciones![0])).toBe(may);
  });

  it.each([
    [true, {}],
    [true, drivenBy()],
    [false, drivenBy(51, 6, 2)],
    [false, { idDetalleFactura: 1 }],
  ])('the pickup: %s %j', (may, vehicle) => {
    expect(canEditRecogida(sampleContext(sampleUser('admin')), sampleTrip({}, vehicle))).toBe(may);
  });
});

describe('the pickup can be moved', () => {
  const handed = { flotasAsignadas: [{ idFlota: 2, idPrestacion: 7 }] };
  // The user belongs to fleet 1 but also operates fleet 2, so a vehicle driven by fleet 2 is
  // within reach and one of fleet 3 is not.
  const operates = {
    proveedor: { idreg: 50, empresa: { idreg: 10, idFlota: 1 }, flotasOperadas: [{ idFlota: 2 }] },
  };
  // State 8 still lets the admin move the pickup, whereas 9 and 10 do not.
  it.each<[boolean, RoleName, Partial<Servicio>, Partial<Prestacion>, UserOptions?]>([
    [true, 'operador', handed, drivenBy(51, 6, 2), operates],
    [false, 'operador', handed, drivenBy(51, 6, 3), operates],
    [true, 'super', handed, drivenBy(51, 6, 2)],
    [true, 'admin', { estado: 8 }, drivenBy()],
    [false, 'admin', { estado: 9 }, {}],
    [false, 'admin', { estado: 10 }, {}],
  ])('%s: %s %j %j', (may, role, trip, vehicle, user) => {
    expect(canEditRecogida(sampleContext(sampleUser(role, user)), sampleTrip(trip, vehicle))).toBe(may);
  });
});

it('remarks for the driver of a vehicle that was handed on are its new fleet’s to write', () => {
  const context = sampleContext(sampleUser('admin'));
  const colaboraciones = [{ tipo: 1, idFlotaEmisora: 1 }];
  // The assignment names vehicle 7, the number the only vehicle of this trip gets; with another
  // number it would not concern the vehicle that is checked.
  const handed = sampleTrip(
    { flotasAsignadas: [{ idFlota: 2, idPrestacion: 7 }] },
    { ...drivenBy(51, 6, 2), colaboraciones },
  );
  const own = sampleTrip({}, drivenBy(51, 6));
  // Both rules run on the same trip, since they are expected to agree: fleet 1 loses the two
  // fields together when it hands the vehicle on.
  const may = (trip: Servicio) =>
    [canEditObservacionesConductor, canEditEstadoConductor].map((rule) =>
      rule(context, trip, trip.prestaciones![0]),
    );
  expect([may(handed), may(own)]).toEqual([
    [false, false],
    [true, true],
  ]);
});

// Owed is the pending amount of the vehicles whose price the user may see, so a denied
// `servicios.mostrarPrecio` brings 24.5 down to 0. An open offer of other hours waives it, and an
// admin reads 0 because staff are asked for a percentage instead.
it.each<[number, RoleName, number, Partial<Servicio>, string[]?]>([
  [24.5, 'cliente', 20, {}],
  [0, 'cliente', 90, {}],
  [24.5, 'colaborador', 20, {}],
  [0, 'cliente', 20, { ofertas: [{ idreg: 1, idServicio: 70, fecha: '' }] }],
  [0, 'cliente', 20, {}, ['servicios.mostrarPrecio']],
  [0, 'admin', 20, {}],
])('cancelling costs %s as %s reads it, %s minutes before, with %j', (owed, role, minutes, trip, denied) => {
  const context = sampleContext(sampleUser(role, { denied }));
  const servicio = sampleTrip({ recogida: inMinutes(minutes), ...trip }, { importe: 24.5 });
  expect(costeCancelacion(context, servicio)).toBe(owed);
});
