import type { Empresa, EmpresaCliente } from '../empresa.model';
import { flotaReferida } from '../empresa.model';
import {
  clienteRules,
  type ClienteViewer,
  consequences,
  type EmpresaForm,
  type FormaPago,
  toForm,
  toSave,
} from './cliente';

const STAFF: ClienteViewer = {
  isStaff: true,
  isCliente: false,
  isAdminEmpresa: false,
  omitsFiscalData: false,
  canFacturar: true,
};
const ADMIN: ClienteViewer = { ...STAFF, isStaff: false, isCliente: true, isAdminEmpresa: true };
const MEMBER: ClienteViewer = { ...ADMIN, isAdminEmpresa: false };

const FORMAS: FormaPago[] = [
  { value: 1, display: 'Efectivo' },
  { value: 2, display: 'Transferencia', pagoDemorado: true, facturarAutomaticamente: true },
  { value: 3, display: 'Domiciliado', facturarAutomaticamente: true },
  { value: 6, display: 'Giro', pagoDemorado: true },
  { value: 7, display: 'TPV', enabled: false },
];
const POR_DEFECTO = { facturarAutomaticamente: 3, pagoDemorado: 2 };

/** A link with a code of a fleet that has an owner. */
const LINK = {
  ...{ idreg: 1, esAdminEmpresa: 1, idReferido: 4 },
  referido: { idreg: 4, referidosFlotas: [{ idreg: 1, idFlota: 2, flota: { idreg: 2, idEmpresa: 9 } }] },
} as unknown as EmpresaCliente;

const company = (values: Partial<EmpresaForm> = {}): EmpresaForm => ({
  ...{ idreg: 7, tipo: 1, entidad: 2, razonSocial: 'Hotel', tipoComisionCliente: 'sinComision' },
  clientes: [LINK],
  ...values,
});

describe('the record of a client company', () => {
  // What shows, what shows and can't be written, and what has to be filled in.
  it.each<[string, ClienteViewer, Partial<EmpresaForm>, string[], string[], string[]]>([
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
    const rules = clienteRules(company(values), viewer, FORMAS);
    const isRequired = (name: string) => rules.checks[name]?.includes('required');
    expect(shown.filter((name) => !rules.shows.has(name))).toEqual([]);
    expect(shown.filter((name) => rules.fixed.has(name))).toEqual(fixed);
    expect(required.filter((name) => !isRequired(name))).toEqual([]);
    // Nobody is asked for what doesn't show.
    const always = ['nif', 'direccionFiscal', 'telefono', 'email', 'idReferido'];
    const hidden = Object.keys(rules.checks).filter((name) => !rules.shows.has(name) && isRequired(name));
    expect(hidden.filter((name) => !always.includes(name))).toEqual([]);
  });

  it('is only read by members who do not administer it, and its terms are the staff’s', () => {
    expect(clienteRules(company(), MEMBER).isLocked).toBe(true);
    expect(clienteRules(company({ idreg: 'new' }), MEMBER).isLocked).toBe(false);
    const { isLocked, shows, checks } = clienteRules(company({ comisionFija: 5 }), ADMIN);
    expect(isLocked).toBe(false);
    for (const name of ['codigo', 'tipoIva', 'idCobroComisiones', 'pagoDemorado', 'observaciones'])
      expect(shows.has(name), name).toBe(false);
    expect(checks['idReferido']).toEqual([]);
    expect(clienteRules(company(), { ...STAFF, omitsFiscalData: true }).checks).toMatchObject({
      ...{ nif: [], telefono: [], email: [], direccionFiscal: [] },
    });
  });

  it.each<[string, Partial<EmpresaForm>, number[], number[]]>([
    ['neither', {}, [0, 1, 2, 3], [1, 2, 3, 6]],
    ['invoices by themselves', { facturarAutomaticamente: 1 }, [0, 1, 2, 3], [2, 3]],
    ['paying later', { pagoDemorado: 1 }, [1, 2, 3], [2, 6]],
  ])('offers periods and methods for %s', (_case, values, periods, methods) => {
    const { periodos, formasPagoDemorado } = clienteRules(company(values), STAFF, FORMAS);
    expect(periodos.map(({ value }) => value)).toEqual(periods);
    expect(formasPagoDemorado.map(({ value }) => value)).toEqual(methods);
  });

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
    expect(Object.keys(result).length > 0).toBe(Object.keys(follows).length > 0);
  });

  it('takes from a person only what is still empty', () => {
    const person = { nombre: 'Clara', apellidos: 'Núñez', telefono: '600112234', email: 'clara@correo.test' };
    const was = company({ razonSocial: '', email: 'otra@correo.test' });
    expect(consequences(was, { ...was, entidad: 1 }, { person })).toEqual({
      ...{ razonSocial: 'Clara Núñez', telefono: '600112234' },
    });
    expect(consequences(was, { ...was, entidad: 1 }, {})).toEqual({});
  });

  it('keeps shares and amounts to the last digit, and the code with the links', () => {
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
    const saved = toSave(
      { ...form, telefono: '+34 972.31-45 00', telefono2: '', cuentaBancaria: 'ES91', periodoFacturacion: 2 },
      form.clientes,
    );
    expect(saved).toMatchObject({
      ...{ comisionFija: 0, comisionVariable: 0.05, telefono: '972314500', telefono2: null },
      ...{ cuentaBancaria: null, periodoFacturacion: null },
      clientes: [{ idreg: 1, esAdminEmpresa: 1, idReferido: 4 }],
    });
    for (const name of ['idReferido', 'referido', 'tipoComisionCliente'])
      expect(saved).not.toHaveProperty(name);
    expect(toSave({ ...form, idreg: 'new' })).toMatchObject({ idReferido: 4, clientes: [] });
  });

  it.each<[string, object[], number | undefined]>([
    ['nobody', [], undefined],
    ['the first with a fleet', [{ idUser: 1 }, { idUser: 2, ...LINK }], 2],
    ['the company itself, code or not', [{ idUser: 2, ...LINK }, { idUser: null }], undefined],
    ['no deleted link', [{ idUser: 2, ...LINK, deleted: 'x' }], undefined],
  ])('belongs to the fleet of %s', (_case, links, idFlota) => {
    expect(flotaReferida(links as EmpresaCliente[])?.idreg).toBe(idFlota);
  });
});
