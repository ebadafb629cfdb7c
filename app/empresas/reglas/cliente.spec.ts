/*
 * Checks the rules of the client company's record without rendering a page. Viewers and a sample
 * company are combined into situations, and the resulting field states are compared with what each
 * viewer should see, write and fill in. Further tests follow a change into other fields, a row
 * into the form and back to what is sent, and links to the fleet they lead to. The shared samples
 * are spread into new objects for each case, so a change to LINK, STAFF or FORMAS reaches many
 * tests at once.
 */
import type { Empresa, EmpresaCliente } from '../empresa.model';
import { resolveFlotaReferida } from '../empresa.model';
import { fieldStates } from '@core/pages/detail/field-rules';
import {
  CLIENTE,
  type ClienteSituation,
  consequences,
  type EmpresaForm,
  type FormaPago,
  isLocked,
  missingForPagoDemorado,
  toForm,
  toSave,
} from './cliente';

/**
 * The row is left out because rulesOf adds it, so one viewer can be paired with many companies.
 */
type Viewer = Omit<ClienteSituation, 'row'>;
const STAFF: Viewer = {
  isStaff: true,
  isCliente: false,
  isAdminEmpresa: false,
  omitsFiscalData: false,
  canFacturar: true,
};
/**
 * Built from STAFF, so it keeps canFacturar: what an administrator doesn't see is hidden by the
 * role and not by the console.
 */
const ADMIN: Viewer = { ...STAFF, isStaff: false, isCliente: true, isAdminEmpresa: true };
const MEMBER: Viewer = { ...ADMIN, isAdminEmpresa: false };

/**
 * One method for each combination: 1 has neither flag, 2 has both, 3 only the automatic one, 6
 * only the deferred one. Method 7 is switched off and must not turn up in any offer.
 */
const FORMAS: FormaPago[] = [
  { value: 1, display: 'Efectivo' },
  { value: 2, display: 'Transferencia', pagoDemorado: true, facturarAutomaticamente: true },
  { value: 3, display: 'Domiciliado', facturarAutomaticamente: true },
  { value: 6, display: 'Giro', pagoDemorado: true },
  { value: 7, display: 'TPV', enabled: false },
];
/**
 * The two defaults differ so that a result shows which of them was used.
 */
const POR_DEFECTO = { facturarAutomaticamente: 3, pagoDemorado: 2 };

/** A link with a code of a fleet that has an owner. */
const LINK = {
  idreg: 1,
  esAdminEmpresa: 1,
  idReferido: 4,
  referido: { idreg: 4, referidosFlotas: [{ idreg: 1, idFlota: 2, flota: { idreg: 2, idEmpresa: 9 } }] },
} as unknown as EmpresaCliente;

/**
 * LINK leads to fleet 2, owned by 9, so this company may pay later unless a case replaces
 * clientes. Values replace whole fields; lists aren't merged.
 */
const company = (values: Partial<EmpresaForm> = {}): EmpresaForm => ({
  idreg: 7,
  tipo: 1,
  entidad: 2,
  razonSocial: 'Hotel',
  tipoComisionCliente: 'sinComision',
  clientes: [LINK],
  ...values,
});

const rulesOf = (viewer: Viewer, values: Partial<EmpresaForm> = {}) =>
  fieldStates(CLIENTE, { ...viewer, row: company(values), formasPago: FORMAS });

describe('the record of a client company', () => {
  // What shows, what shows and can't be written, and what has to be filled in.
  it.each<[string, Viewer, Partial<EmpresaForm>, string[], string[], string[]]>([
    [
      'staff',
      STAFF,
      {},
      ['codigo', 'tipoIva', 'facturarAutomaticamente', 'pagoDemorado'],
      [],
      ['idReferido'],
    ],
    [
      'staff, paying later',
      STAFF,
      { pagoDemorado: 1, idPagoDemorado: 6 },
      ['anticiparPagoDemorado', 'idPagoDemorado', 'periodoFacturacion', 'cuentaBancaria'],
      [],
      ['idPagoDemorado', 'periodoFacturacion', 'cuentaBancaria'],
    ],
    ['no fleet with an owner', STAFF, { clientes: [] }, ['pagoDemorado'], ['pagoDemorado'], []],
    [
      'a commission in percent',
      STAFF,
      { tipoComisionCliente: 'comisionVariable', comisionVariable: 0.05, idCobroComisiones: 2 },
      ['comisionVariable', 'idCobroComisiones', 'facturarComisiones', 'cuentaBancaria'],
      [],
      ['comisionVariable', 'idCobroComisiones', 'cuentaBancaria'],
    ],
    ['a subscriber', STAFF, { atributosCliente: { usaTarifas: true } }, ['codigo'], [], ['codigo']],
    [
      'its administrator',
      ADMIN,
      { pagoDemorado: 1, idPagoDemorado: 2, atributosCliente: { usaTarifas: true } },
      ['idPagoDemorado', 'periodoFacturacion', 'trazabilidad'],
      ['idPagoDemorado'],
      ['periodoFacturacion', 'nif', 'email'],
    ],
    [
      'a console that does not bill',
      { ...STAFF, canFacturar: false },
      { pagoDemorado: 1 },
      ['codigo'],
      [],
      [],
    ],
  ])('%s', (_case, viewer, values, shown, fixed, required) => {
    const fields = rulesOf(viewer, values);
    // Makes a filter that keeps the names whose state has the given flag.
    const of = (is: 'shown' | 'fixed' | 'required') => (name: string) =>
      fields[name as keyof typeof CLIENTE][is];
    expect(shown.filter(of('shown'))).toEqual(shown);
    // Filters the shown names, so a field that is fixed but not listed as such fails the case. The
    // required check is looser: it only confirms the names it is given, which needn't be among the
    // shown ones.
    expect(shown.filter(of('fixed'))).toEqual(fixed);
    expect(required.filter(of('required'))).toEqual(required);
  });

  it('is only read by members who do not administer it, and its terms are the staff’s', () => {
    // Company 7 is stored, and the viewer is neither staff nor its administrator, which is all
    // that locking looks at.
    expect(isLocked({ ...MEMBER, row: company() })).toBe(true);
    // Whoever drives for a fleet is neither.
    expect(isLocked({ ...MEMBER, isCliente: false, row: company() })).toBe(true);
    expect(isLocked({ ...ADMIN, row: company() })).toBe(false);
    // The same member may write here, since a record that is still new is open to whoever founds
    // it.
    expect(isLocked({ ...MEMBER, row: company({ idreg: 'new' }) })).toBe(false);
    // The fixed commission of 5 matters: it would bring up idCobroComisiones for staff, so its
    // absence here comes from the viewer's role.
    const fields = rulesOf(ADMIN, { comisionFija: 5 });
    for (const name of ['codigo', 'tipoIva', 'idCobroComisiones', 'pagoDemorado', 'observaciones'] as const)
      expect(fields[name].shown, name).toBe(false);
    expect(fields.idReferido.required).toBe(false);
    // Without the need for tax data, the rules of telefono and email yield false in place of a
    // format, and the state is expected to hold undefined. The other two have no format rule at
    // all.
    for (const name of ['nif', 'telefono', 'email', 'direccionFiscal'] as const)
      expect(rulesOf({ ...STAFF, omitsFiscalData: true })[name]).toMatchObject({
        required: false,
        right: undefined,
      });
  });

  // Paying later drops period 0, invoicing when the service ends, and leaves methods 2 and 6.
  // Automatic invoices keep all four periods but only methods 2 and 3. With neither, every enabled
  // method is offered. Offers are worked out even where the field itself isn't shown, as in the
  // first case.
  it.each<[string, Partial<EmpresaForm>, number[], number[]]>([
    ['neither', {}, [0, 1, 2, 3], [1, 2, 3, 6]],
    ['invoices by themselves', { facturarAutomaticamente: 1 }, [0, 1, 2, 3], [2, 3]],
    ['paying later', { pagoDemorado: 1 }, [1, 2, 3], [2, 6]],
  ])('offers periods and methods for %s', (_case, values, periods, methods) => {
    const { periodoFacturacion, idPagoDemorado } = rulesOf(STAFF, values);
    expect(periodoFacturacion.offers?.map(({ value }) => value)).toEqual(periods);
    expect(idPagoDemorado.offers?.map(({ value }) => value)).toEqual(methods);
  });

  // Each case gives the values before, the change, and what must follow. In the first, automatic
  // invoicing is still 1 in both rows, so only pagoDemorado counts as switched: its branch turns
  // the other off and takes method 2 from the defaults.
  it.each<[string, Partial<EmpresaForm>, Partial<EmpresaForm>, Partial<EmpresaForm>]>([
    [
      'paying later goes on',
      { facturarAutomaticamente: 1, periodoFacturacion: 0 },
      { pagoDemorado: true },
      { facturarAutomaticamente: 0, anticiparPagoDemorado: 0, periodoFacturacion: null, idPagoDemorado: 2 },
    ],
    [
      'invoices by themselves go on',
      {},
      { facturarAutomaticamente: 1 },
      { pagoDemorado: 0, periodoFacturacion: null, idPagoDemorado: 3 },
    ],
    ['and off', { facturarAutomaticamente: 1 }, { facturarAutomaticamente: 0 }, { idPagoDemorado: null }],
    [
      'a fixed commission in place of a share',
      { tipoComisionCliente: 'comisionVariable', comisionVariable: 0.05 },
      { tipoComisionCliente: 'comisionFija' },
      { comisionVariable: 0 },
    ],
    ['anything else', { codigo: 'A' }, { codigo: 'B' }, {}],
  ])('%s', (_case, before, change, follows) => {
    const was = company(before);
    const result = consequences(was, { ...was, ...change }, { porDefecto: POR_DEFECTO });
    expect(result).toMatchObject(follows);
    // An empty expectation matches any object, so this line is what proves that an unrelated
    // change, such as codigo from A to B, brings nothing with it.
    expect(Object.keys(result).length > 0).toBe(Object.keys(follows).length > 0);
  });

  it('takes from a person only what is still empty', () => {
    const person = { nombre: 'Clara', apellidos: 'Núñez', telefono: '600112234', email: 'clara@correo.test' };
    // The empty name and the missing phone may be filled; the email already there must survive.
    // Changing entidad from 2 to 1 is what sets off the filling.
    const was = company({ razonSocial: '', email: 'otra@correo.test' });
    expect(consequences(was, { ...was, entidad: 1 }, { person })).toEqual({
      razonSocial: 'Clara Núñez',
      telefono: '600112234',
    });
    // The same change without a person has no source to fill from, so nothing follows.
    expect(consequences(was, { ...was, entidad: 1 }, {})).toEqual({});
  });

  it('keeps shares and amounts to the last digit, and the code with the links', () => {
    // Decimals come as text here, and "0.00" would count as true if it were tested as a string;
    // read as a number it is 0, so the kind of commission is the variable one. The deleted link
    // stands first with code 9, to show that it is passed over in favour of the live one with code
    // 4.
    const row = company({
      comisionFija: '0.00' as unknown as number,
      comisionVariable: '0.05' as unknown as number,
      clientes: [{ ...LINK, deleted: '2026-01-01 10:00:00', idReferido: 9 }, LINK],
    }) as Empresa;
    const form = toForm(row);
    expect(form).toMatchObject({
      tipoComisionCliente: 'comisionVariable',
      comisionVariable: 0.05,
      idReferido: 4,
    });
    // The account is dropped because no chosen method needs one, and period 2 because the company
    // neither pays later nor invoices automatically. The phone loses its prefix and separators,
    // and an empty second phone becomes null.
    const saved = toSave(
      { ...form, telefono: '+34 972.31-45 00', telefono2: '', cuentaBancaria: 'ES91', periodoFacturacion: 2 },
      form.clientes,
    );
    expect(saved).toMatchObject({
      comisionFija: 0,
      comisionVariable: 0.05,
      telefono: '972314500',
      telefono2: null,
      cuentaBancaria: null,
      periodoFacturacion: null,
      clientes: [{ idreg: 1, esAdminEmpresa: 1, idReferido: 4 }],
    });
    // toMatchObject ignores extra properties, so their absence needs a check of its own. A stored
    // company's code travels in its links and no longer at the top.
    for (const name of ['idReferido', 'referido', 'tipoComisionCliente'])
      expect(saved).not.toHaveProperty(name);
    // A new company has no links to carry the code, so it stays at the top. Leaving out the second
    // argument sends an empty list.
    expect(toSave({ ...form, idreg: 'new' })).toMatchObject({ idReferido: 4, clientes: [] });
  });

  // A link without a fleet is passed over, so the second user's fleet 2 is found. A link whose
  // idUser is null stands for the company itself and leaves it without a referring fleet, even
  // beside a user's link that has one. Deleted links don't count.
  it.each<[string, object[], number | undefined]>([
    ['nobody', [], undefined],
    ['the first with a fleet', [{ idUser: 1 }, { idUser: 2, ...LINK }], 2],
    ['the company itself, code or not', [{ idUser: 2, ...LINK }, { idUser: null }], undefined],
    ['no deleted link', [{ idUser: 2, ...LINK, deleted: 'x' }], undefined],
  ])('belongs to the fleet of %s', (_case, links, idFlota) => {
    expect(resolveFlotaReferida(links)?.idreg).toBe(idFlota);
  });
});

// The reasons are tried in order: a usable fleet gives none, a saved code whose fleet has no owner
// comes next, then a code present only in the form, and last no code at all. LINK passes because
// its fleet has owner 9; the last case has the same link without that owner.
it.each([
  ['a fleet with an owner', { clientes: [LINK] }, undefined],
  ['no code', { clientes: [] }, 'empresa.demoradoSinCodigo'],
  ['a code that is still to be saved', { clientes: [], idReferido: 4 }, 'empresa.demoradoAlGuardar'],
  [
    'the code of a fleet that nobody owns yet',
    {
      clientes: [
        { ...LINK, referido: { idreg: 4, referidosFlotas: [{ idreg: 1, idFlota: 2, flota: { idreg: 2 } }] } },
      ] as unknown as EmpresaCliente[],
    },
    'empresa.demoradoSinEmpresa',
  ],
])('a client with %s reads why it can’t pay later', (_, row, reason) =>
  expect(missingForPagoDemorado(row)).toBe(reason),
);
