/*
 * Checks the rules of a supplier's record: which fields a viewer sees, the round trip between
 * stored record and form, what one changed field resets in others, and the example invoice number.
 * The cases start from one baseline viewer and one baseline supplier and override just what they
 * are about, so an outcome can be traced to the values in its own row.
 */
import type { Empresa } from '../empresa.model';
import { fieldStates } from '@core/pages/detail/field-rules';
import {
  numFacturaExample,
  PROVEEDOR,
  proveedorConsequences,
  type ProveedorForm,
  toProveedor,
  toProveedorForm,
} from './proveedor';

const VIEWER = {
  isStaff: true,
  choosesFleet: true,
  editsAppFees: false,
  canFacturar: true,
};
const supplier = (values: Partial<ProveedorForm> = {}): ProveedorForm => ({
  idreg: 57,
  tipo: 4,
  entidad: 2,
  razonSocial: 'Taxis',
  ...values,
});
/**
 * The baseline supplier has idreg 57, so 57 makes it the owner of its fleet, 9 gives the fleet to
 * another company and null leaves it without an owner.
 */
const fleet = (idEmpresa: number | null) => ({ flota: { idreg: 2, nombre: 'Palamós', idEmpresa } });

describe('the record of a supplier', () => {
  it.each<[string, Partial<ProveedorForm>, Partial<typeof VIEWER>, string[], string[]]>([
    ['of somebody else’s fleet', fleet(9), {}, ['cuotaFijaFlota', 'cuotaFijaApp'], ['tipoIrpf', 'entidad']],
    ['that owns its fleet', fleet(57), {}, ['cuotaFijaApp'], ['cuotaFijaFlota']],
    ['whose fleet nobody owns', fleet(null), {}, [], ['cuotaFijaFlota']],
    ['who drives alone', { tipo: 3, entidad: 1 }, {}, ['tipoIrpf'], ['entidad']],
    ['who is a creditor', { tipo: 5 }, {}, ['entidad', 'tipoIva'], ['cuotaFijaApp', 'tipoRepartoComision']],
    ['where nobody bills', {}, { canFacturar: false }, ['observaciones'], ['periodoFacturacion', 'tipoIva']],
  ])('%s', (_case, values, viewer, shown, hidden) => {
    const fields = fieldStates(PROVEEDOR, { ...VIEWER, ...viewer, row: supplier(values) });
    const isShown = (name: string) => fields[name as keyof typeof PROVEEDOR].shown;
    // One comparison covers both lists: a missing field from the first or a visible one from the
    // second makes the filtered names differ from the expected ones.
    expect([...shown, ...hidden].filter(isShown)).toEqual(shown);
    // Nobody is asked for what doesn't show.
    expect(Object.values(fields).filter(({ shown, required }) => required && !shown)).toEqual([]);
  });

  it.each<[number | string | null, number]>([
    [null, 1],
    [0, 2],
    ['0.00', 2],
    [0.25, 3],
  ])('a share of %s is shown as kind %s, and goes back as it came', (repartoComision, kind) => {
    const form = toProveedorForm({ ...supplier(), repartoComision } as Empresa);
    expect(form.tipoRepartoComision).toBe(kind);
    const saved = toProveedor(form);
    // Null has to be kept apart, because Number(null) is 0 and would turn an excluded supplier
    // into one with an equal share.
    expect(saved.repartoComision).toBe(repartoComision === null ? null : Number(repartoComision));
    expect(saved).not.toHaveProperty('tipoRepartoComision');
  });

  it.each([
    [3, 1, 0.15],
    [5, 1, 0.15],
    [5, 2, 0],
    [4, 2, 0],
  ])('of kind %i and entity %i withholds %d', (tipo, entidad, tipoIrpf) => {
    // The rate survives only for entity 1 outside kind 4; otherwise 0.15 is saved as 0.
    expect(toProveedor(supplier({ tipo, entidad, tipoIrpf: 0.15 })).tipoIrpf).toBe(tipoIrpf);
  });

  it('follows the kind of company and of share', () => {
    const was = supplier({ tipoRepartoComision: 3, repartoComision: 0.2 });
    expect(proveedorConsequences(was, { ...was, tipo: 3 })).toEqual({ entidad: 1 });
    expect(proveedorConsequences(was, { ...was, tipoRepartoComision: 1 })).toEqual({ repartoComision: null });
    expect(proveedorConsequences(was, { ...was, tipoRepartoComision: 2 })).toEqual({ repartoComision: 0 });
    // Editing the share itself resets nothing, or the 0.3 just typed would be lost.
    expect(proveedorConsequences(was, { ...was, repartoComision: 0.3 })).toEqual({});
  });

  it('shows the number of the first invoice', () => {
    expect(numFacturaExample(supplier({ prefixNumFactura: 'ABC' }), 2026)).toBe('2026-ABC00001');
    expect(numFacturaExample(supplier(), 2026)).toBe('2026-57-00001');
  });
});
