/*
 * Checks the rules behind an invoice's detail page as plain functions, with nothing rendered and
 * no back-end called. Cases start from one draft made by factura(), over which a case spreads only
 * the values it is about. Where a rule also depends on who is looking, of() joins that draft to a
 * staff viewer whose rights can be overridden. The tables then pin what may be edited, which step
 * comes next, how state and amount received follow one another, and what is sent when saving.
 */
import { fieldStates } from '@core/pages/detail/field-rules';
import type { Factura } from '../factura.model';
import {
  addedUp,
  buildAssociateClauses,
  billsVehicle,
  consequences,
  FACTURA,
  type FacturaSituation,
  isForeign,
  isLocked,
  lineRights,
  nextStep,
  numberPrefix,
  paidByState,
  stateByPayment,
  toSave,
} from './factura-rules';

/**
 * The objects here are shared by reference between cases, so a rule that changed its input in
 * place would leak into later ones.
 */
const issuer = { idreg: 5, idFlota: 2, cuentaBancaria: 'ES05', tipoIrpf: 0.15, prefixNumFactura: 'F1-' };
const line = { idreg: 1, idPrestacion: null, total: 10 };
const trip = {
  idreg: 2,
  idPrestacion: 8,
  total: 11,
  prestacion: { idreg: 8, pagada: 1, idPayment: 9, idGatewayCredentials: 3 },
};
/**
 * Values are spread last and only at the top level: passing empresaEmisora: {} drops the whole
 * issuer, not single properties of it. The cast lets a row hold just the properties the rules
 * read.
 */
const factura = (values: object = {}): Factura =>
  ({
    idreg: 7,
    tipo: 2,
    estado: 1,
    importeTotal: 100,
    pagado: 0,
    idPayment: 1,
    emision: '2027-01-05',
    idEmpresaEmisora: 5,
    empresaEmisora: issuer,
    empresaReceptora: { cuentaBancaria: 'ES40' },
    creador: { idreg: 1 },
    detalles: [line],
    ...values,
  }) as unknown as Factura;
/**
 * Leaves out the row so that of() has to supply it. Everything is permitted here, so a case about
 * a missing right must take it away itself.
 */
const STAFF: Omit<FacturaSituation, 'row'> = {
  isCliente: false,
  isStaff: true,
  isManager: true,
  isForeign: false,
  isTypingPagado: false,
  may: () => true,
  formasPago: [],
};
const of = (row: object, viewer: Partial<FacturaSituation> = {}) => ({
  ...STAFF,
  ...viewer,
  row: factura(row),
});

/**
 * Taken from the rule table's own keys, so a field name misspelt in a case fails type checking.
 */
type Field = keyof typeof FACTURA;
// The last two columns list fields that are shown and editable, then fields that are shown but
// fixed. A hidden field satisfies neither, and a field in neither list is not checked.
it.each<[string, object, Partial<FacturaSituation>, Field[], Field[]]>([
  ['a draft', {}, {}, ['numero', 'estado', 'idPayment', 'emision', 'vencimiento', 'tipoIrpf'], ['pagado']],
  ['a draft with trips', { detalles: [trip] }, {}, ['numero'], ['idPayment']],
  [
    'an issued one',
    { estado: 2 },
    {},
    ['estado', 'vencimiento', 'pagado'],
    ['numero', 'emision', 'tipoIrpf'],
  ],
  ['a paid one', { estado: 3, pagado: 100 }, {}, ['estado', 'observaciones'], ['vencimiento', 'pagado']],
  ['a corrected one', { emitida: 1 }, {}, ['estado', 'emision', 'tipoIrpf'], ['numero']],
  ['a paid one, to an operator', { estado: 3, pagado: 100 }, { isManager: false }, [], ['estado']],
  // 120 begins with 12, which would pay an invoice of 10.
  ['one whose payment is being typed', { estado: 3, pagado: 100 }, { isTypingPagado: true }, ['pagado'], []],
  ['a cheque', { idPayment: 4 }, {}, ['vencimientoCheque'], ['cuentaBancariaEmisora']],
])('%s leaves open what can still change', (_name, row, viewer, open, fixed) => {
  const fields = fieldStates(FACTURA, of(row, viewer));
  // Comparing the filtered list with the full one makes a failure name the fields that are
  // missing, where a boolean would not.
  expect(open.filter((name) => fields[name].shown && !fields[name].fixed)).toEqual(open);
  expect(fixed.filter((name) => fields[name].shown && fields[name].fixed)).toEqual(fixed);
});

// A foreign viewer cannot write remarks, so the field appears to them only once it holds text.
it('asks for remarks only whoever can write them', () => {
  const shows = (row: object, viewer = {}) => fieldStates(FACTURA, of(row, viewer)).observaciones.shown;
  const foreign = { isForeign: true };
  expect([shows({}), shows({}, foreign), shows({ observaciones: 'IBAN' }, foreign)]).toEqual([
    ...[true, false, true],
  ]);
});

it.each<[string, object, Partial<FacturaSituation>, object]>([
  ['a draft to a client', {}, {}, { associate: false, add: true, edit: true }],
  ['one that trips are put on', { tipo: 5 }, {}, { associate: true, add: true, edit: true }],
  ['an issued one', { tipo: 5, estado: 2 }, {}, { associate: false, add: false, edit: false }],
  ['other people’s', { tipo: 5 }, { isForeign: true }, { associate: false, add: false, edit: false }],
  ['a client', {}, { isCliente: true }, { associate: false, add: false, edit: false }],
])('the lines of %s', (_name, row, viewer, expected) => {
  const situation = of(row, viewer);
  expect(lineRights(situation)).toEqual(expected);
  // Locking comes from the viewer alone: an issued invoice loses its line rights and still is not
  // locked for staff.
  expect(isLocked(situation)).toBe(!!viewer.isForeign || !!viewer.isCliente);
});

// Unsaved changes come before issuing, so the same draft yields 'save' when touched and 'issue'
// when not. Undefined means there is no step to offer, even for a client who has touched the row.
it.each([
  ['issue', {}, false, {}],
  ['save', {}, true, {}],
  ['save', { idreg: 'new' }, false, {}],
  ['save', { estado: 2 }, false, {}],
  [undefined, {}, false, { may: () => false }],
  [undefined, {}, true, { isCliente: true, isStaff: false }],
])('to be done now: %s', (step, row, isTouched, viewer) => {
  expect(nextStep(of(row, viewer), isTouched)).toBe(step);
});

// The amount must reach the total exactly: 99.99 of 100 stays at 2. A paid invoice falls back to 2
// at 50 but keeps 3 at 0, a draft never moves, and a negative total is met by an equally negative
// amount.
it.each([
  [{ estado: 2, pagado: 100 }, 3],
  [{ estado: 2, pagado: 99.99 }, 2],
  [{ estado: 3, pagado: 50 }, 2],
  [{ estado: 3, pagado: 0 }, 3],
  [{ estado: 1, pagado: 100 }, 1],
  [{ estado: 2, pagado: -100, importeTotal: -100 }, 3],
])('%o comes to state %i', (row, estado) => expect(stateByPayment(factura(row))).toBe(estado));

// The second argument is the stored invoice, which decides cases the row alone cannot. With 100
// already stored, no new money has come and 4 stays; without a stored 4, state 3 with 40 received
// would become 2.
it.each([
  ['is paid once the money has come', { estado: 4, pagado: 100 }, { pagado: 0 }, 3],
  ['is open for a part of it', { estado: 4, pagado: 40 }, { pagado: 0 }, 4],
  ['stays what the bank has sent back', { estado: 4, pagado: 100 }, { estado: 3, pagado: 100 }, 4],
  ['is unpaid again where somebody has mistyped', { estado: 3, pagado: 40 }, { pagado: 0 }, 4],
])('an unpaid invoice %s', (_, row, stored, estado) =>
  expect(stateByPayment(factura(row), factura({ estado: 4, ...stored }))).toBe(estado),
);

// Undefined leaves the amount alone. Moving to 3 fills in the total, 100 over 30; moving back
// restores the 30 that stood before, but only while the amount still equals the total. A typed 50
// or an excess of 100.05 is kept.
it.each([
  [{ estado: 2, pagado: 30 }, { estado: 3, pagado: 30 }, undefined, 100],
  [{ estado: 3, pagado: 100 }, { estado: 2, pagado: 100 }, 30, 30],
  [{ estado: 3, pagado: 100 }, { estado: 2, pagado: 50 }, 30, undefined],
  [{ estado: 2, pagado: 100.05 }, { estado: 3, pagado: 100.05 }, undefined, undefined],
  [{ estado: 3, pagado: 0 }, { estado: 3, pagado: 0 }, undefined, undefined],
  [{ estado: 2, importeTotal: -100 }, { estado: 3, importeTotal: -100 }, undefined, -100],
])('from %o to %o, where %s stood before, has %s received', (before, now, stood, received) => {
  expect(paidByState(factura(before), factura(now), stood)).toBe(received);
});

it('belongs to its issuer, to whoever operates the fleet, and to the platform', () => {
  const by = (proveedor: object | null, isSuper = false) => isForeign(factura(), { isSuper, proveedor });
  expect([by(null, true), by({ idEmpresa: 5 }), by({ flotasOperadas: [{ flota: { idreg: 2 } }] })]).toEqual([
    ...[false, false, false],
  ]);
  expect([by(null), by({ idEmpresa: 6 }), by({ flotasOperadas: [{ idFlota: 3 }] })]).toEqual([
    true,
    true,
    true,
  ]);
});

it('names the accounts that the payment needs, and the day on which it is due', () => {
  const row = factura();
  // Yields only the properties that must change along with the edit; null clears an account,
  // whereas an absent key leaves it untouched.
  const after = (change: object) => consequences(row, factura(change), row);
  expect(after({ idPayment: 6 })).toEqual({ cuentaBancariaEmisora: 'ES05', cuentaBancariaReceptora: 'ES40' });
  expect(after({ idPayment: 7 })).toEqual({ cuentaBancariaEmisora: null, cuentaBancariaReceptora: null });
  expect(after({ emision: '2027-02-01' })).toEqual({ vencimiento: '2027-02-01' });
  expect(after({ observaciones: 'x' })).toEqual({});
  // Payment 3 needs no issuer account, so the one still on the row is cleared. The lines come from
  // the second argument, and each keeps idPrestacion while losing the nested trip.
  const saved = toSave(factura({ idPayment: 3, cuentaBancariaEmisora: 'ES05' }), [trip] as never);
  expect(saved).toMatchObject({ cuentaBancariaEmisora: null, detalles: [{ idPrestacion: 8 }] });
  expect(saved.detalles![0]).not.toHaveProperty('prestacion');
  // Year of issue first, then the issuer's own prefix, or the issuer's id where it has none.
  expect([numberPrefix(row), numberPrefix(factura({ empresaEmisora: {} }))]).toEqual(['2027-F1-', '2027-5-']);
});

it('offers only trips that fit beside those on it', () => {
  const clauses = buildAssociateClauses(
    factura({ idEmpresaReceptora: 9, detalles: [line, trip] }),
    '2026-08-01',
  );
  expect(clauses).toEqual([
    ['servicio.cliente.idEmpresa', '=', 9],
    ['idDetalleFactura', 'is', null],
    ['servicio.recogida', '>=', '2026-08-01'],
    ['idreg', 'not in', [8]],
    ['pagada', '=', 1],
    ['idPayment', '=', 9],
    ['idGatewayCredentials', '=', 3],
  ]);
  expect(buildAssociateClauses(factura(), '2026-08-01')).toHaveLength(3);
  // Null needs 'is', since equality with null matches no row in SQL. The trip still carries
  // gateway credentials 3, yet no clause for them follows.
  const unpaid = { ...trip, prestacion: { ...trip.prestacion, pagada: null, idPayment: null } };
  expect(buildAssociateClauses(factura({ detalles: [unpaid] as never }), '2026-08-01').slice(-2)).toEqual([
    ['pagada', 'is', null],
    ['idPayment', 'is', null],
  ]);
});

it.each([
  ['a trip that has just been put on it', 'new', null, true],
  ['a trip on it', 4, 4, true],
  ["what is owed for a trip on its client's invoice", 4, 9, false],
  ['what is owed for a trip without one', 4, null, false],
])('knows whose money came in by %s', (_case, idreg, idDetalleFactura, isBilled) => {
  // A saved line counts when the trip points back to it, 4 to 4. A new line has no id to be
  // pointed at yet, so it counts with null.
  expect(billsVehicle({ ...trip, idreg, prestacion: { idDetalleFactura } } as never)).toBe(isBilled);
});

it.each([
  ['adds up what two people have stored at once', 10, { importeTotal: 10 }, 21],
  ['is left as it is where it comes to its lines', 21, { importeTotal: 21 }, undefined],
  ['is left to a back-end that adds up itself', 10, { importeTotal: 21 }, undefined],
  ['is left as it went out', 10, { importeTotal: 10, estado: 2 }, undefined],
])('%s', (_what, importeTotal, stored, expected) => {
  const both = factura({ ...stored, empresaEmisora: undefined, detalles: [line, trip] });
  // The lines add up to 10 + 11 = 21. A correction comes only for a draft whose stored total is
  // still the 10 that was sent.
  const again = addedUp(factura({ importeTotal }), both);
  expect(again?.importeTotal).toBe(expected);
  expect(again?.detalles?.map(({ prestacion }) => prestacion) ?? []).toEqual(
    again ? [undefined, undefined] : [],
  );
});
