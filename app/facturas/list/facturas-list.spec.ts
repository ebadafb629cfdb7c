/*
 * Pins down the pure functions behind the invoice lists and the VAT options without building a
 * component. A table of users and sides goes through roleClause and titleOf together, so that the
 * filter and the heading of a list cannot drift apart unnoticed. The rest covers the search fields
 * for companies, the switching of quarters and the check of a period.
 */
import { bothCompanies } from '../facturas.schema';
import { defaultOptions, isPeriod, quartersAfter } from './facturas-print-iva-options.component';
import { type ListaFacturas, roleClause, titleOf } from './facturas-rules';

/**
 * Builds the clause a list by type is expected to have: types(7, 8) gives { OR: [['tipo', '=', 7],
 * ['tipo', '=', 8]] }.
 */
const types = (...tipos: number[]) => ({ OR: tipos.map((tipo) => ['tipo', '=', tipo]) });
const [COLLECTED, PAID] = [1, 2];

it.each<[string, Partial<ListaFacturas>, unknown, string]>([
  ['the platform, collected', { tipo: COLLECTED, isPlatform: true }, types(1, 2, 3), 'facturasCobro'],
  ['the platform, paid', { tipo: PAID, isPlatform: true }, types(4), 'facturasPago'],
  ['a fleet, collected', { tipo: COLLECTED }, ['idEmpresaEmisora', '=', 12], 'facturasCobro'],
  ['a fleet, paid', { tipo: PAID }, ['idEmpresaReceptora', '=', 12], 'facturasPago'],
  ['a supplier, own', { tipo: COLLECTED, propios: true }, ['idEmpresaEmisora', '=', 12], 'misFacturasCobro'],
  ['a client', { tipo: PAID, propios: true, isCliente: true }, types(1, 2), 'misFacturas'],
  [
    'a client, commissions',
    { tipo: COLLECTED, propios: true, isCliente: true },
    types(7, 8),
    'misFacturasComisionCliente',
  ],
  // Clients work for nobody: their company's page says whose invoices it wants.
  [
    'a client from elsewhere',
    { tipo: PAID, isCliente: true, idEmpresa: undefined },
    ['idEmpresaReceptora', '=', null],
    'facturasPago',
  ],
])('%s', (_who, given, clause, title) => {
  // The given values are spread last, so a case that names idEmpresa as undefined really removes
  // company 12, and roleClause then compares with null.
  const list = { propios: false, isCliente: false, isPlatform: false, idEmpresa: 12, ...given };
  expect(roleClause(list)).toEqual(clause);
  expect(titleOf(list)).toBe(`facturas.${title}`);
});

it('is searched by either company', () => {
  expect(['entidad?.codigo', 'numero'].map(bothCompanies)).toEqual([
    'empresaReceptora.codigo,empresaEmisora.codigo',
    'numero',
  ]);
});

it('prints one quarter, or the four months before this one', () => {
  const none = { primero: false, segundo: false, tercero: false, cuarto: false };
  // The quarters come in as they stand after the switch: primero was on, tercero has just joined
  // it, and the one just switched wins.
  expect(quartersAfter({ ...none, primero: true, tercero: true }, 'tercero')).toEqual({
    ...none,
    tercero: true,
  });
  // Here tercero was switched off and nothing is left on, so the choice falls back to primero.
  expect(quartersAfter(none, 'tercero')).toEqual({ ...none, primero: true });
  // Counted from 1 January 2025: four months back is 1 September, one day back is 31 December,
  // while the year stays that of the given day.
  expect(defaultOptions(new Date('2025-01-15T10:00'))).toMatchObject({
    emisionDesde: '2024-09-01',
    emisionHasta: '2024-12-31',
    ejercicio: 2025,
  });
});

it.each([
  [{}, false],
  [{ periodo: 'ejercicio', ejercicio: 2026 }, true],
  [{ periodo: 'trimestre', ejercicio: '' }, false],
  [{ periodo: 'fechas', emisionDesde: '2026-10-01', emisionHasta: '2026-12-31' }, true],
  [{ periodo: 'fechas', emisionDesde: '2026-12-31', emisionHasta: '2026-10-01' }, false],
  [{ periodo: 'fechas', emisionDesde: null, emisionHasta: '2026-10-01' }, false],
])('a VAT list over %o: %s', (options, expected) => {
  expect(isPeriod(options as never)).toBe(expected);
});
