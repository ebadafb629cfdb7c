import {
  ENTIDAD_FISICA,
  ENTIDAD_JURIDICA,
  TIPO_ACREEDOR,
  TIPO_AUTONOMO,
  TIPO_EMPRESA_PROVEEDOR,
} from '@core/constants/companies';
import type { FieldRule } from '@core/pages/detail/field-rules';
import { normalizePhoneNumber } from '@core/util/phone';
import type { Empresa } from '../empresa.model';
import { withNumbers } from './cliente';

/** How a supplier shares in the commissions. */
export const REPARTO_COMISION_EXCLUIDO = 1;
export const REPARTO_COMISION_EQUITATIVO = 2;
export const REPARTO_COMISION_ESPECIFICO = 3;

/** A supplier as its record page holds it. */
export interface ProveedorForm extends Empresa {
  tipoRepartoComision?: number | null;
}

/** The record, and who looks at it. */
export interface ProveedorSituation {
  row: ProveedorForm;
  /** Administrators, super users and supervisors. */
  isStaff: boolean;
  /** Chooses among fleets. */
  choosesFleet: boolean;
  editsAppFees: boolean;
  canFacturar: boolean;
}

type Rule = (of: ProveedorSituation) => boolean;
const isCreditor: Rule = ({ row }) => row.tipo === TIPO_ACREEDOR;
const isSupplier: Rule = ({ row }) => row.tipo === TIPO_EMPRESA_PROVEEDOR;
const canFacturar: Rule = (of) => of.canFacturar;
const bills: Rule = (of) => of.canFacturar && !isCreditor(of);
/** Fees go to the fleet only where another company owns it. */
const paysFleet: Rule = (of) => {
  const { idreg, flota } = of.row;
  return bills(of) && !!flota?.idEmpresa && flota.idEmpresa !== idreg;
};
const appFee = {
  shown: bills,
  fixed: ({ editsAppFees }) => !editsAppFees,
  required: true,
} satisfies FieldRule<ProveedorSituation>;
const fleetFee = { shown: paysFleet, required: true } as const;

/** A supplier's record, which its own people read. */
export const PROVEEDOR = {
  idFlota: {
    shown: (of) => of.choosesFleet,
    // Whoever owns the fleet stays in it.
    fixed: ({ row }) => row.idreg !== 'new' && !!row.flota && row.flota.idEmpresa === row.idreg,
    required: true,
  },
  entidad: { shown: isCreditor, fixed: isSupplier },
  razonSocial: { required: true },
  nif: { required: true },
  telefono: { required: true, right: 'phone' },
  telefono2: { right: 'phone' },
  email: { required: true, right: 'email' },
  direccionFiscal: { required: true },
  registroMercantil: { shown: bills },
  observaciones: { shown: (of) => of.isStaff },

  prefixNumFactura: { shown: bills },
  tipoIva: { shown: canFacturar, required: true, right: 'notNegative' },
  tipoIrpf: { shown: (of) => of.canFacturar && of.row.entidad === ENTIDAD_FISICA && !isSupplier(of) },
  cuotaFijaApp: appFee,
  variableApp: appFee,
  cuotaFijaFlota: fleetFee,
  variableFlota: fleetFee,
  tipoRepartoComision: { shown: bills },
  repartoComision: {
    shown: (of) => bills(of) && of.row.tipoRepartoComision === REPARTO_COMISION_ESPECIFICO,
    required: true,
    right: 'positive',
  },
  periodoFacturacion: { shown: canFacturar, required: true },
  cuentaBancaria: { required: true, right: 'account' },
} satisfies Record<string, FieldRule<ProveedorSituation>>;

export const isLocked = ({ row, isStaff }: ProveedorSituation): boolean => row.idreg !== 'new' && !isStaff;

/** What follows in other fields from the one that has just been changed. */
export function proveedorConsequences(before: ProveedorForm, now: ProveedorForm): Partial<ProveedorForm> {
  const { tipo, tipoRepartoComision } = now;
  if (tipo !== before.tipo) {
    if (tipo === TIPO_EMPRESA_PROVEEDOR) return { entidad: ENTIDAD_JURIDICA };
    return tipo === TIPO_AUTONOMO ? { entidad: ENTIDAD_FISICA } : {};
  }
  if (tipoRepartoComision === before.tipoRepartoComision) return {};
  return { repartoComision: tipoRepartoComision === REPARTO_COMISION_EXCLUIDO ? null : 0 };
}

const FIGURES: (keyof Empresa)[] = [
  ...(['tipoIva', 'tipoIrpf', 'cuotaFijaApp', 'variableApp'] as const),
  ...(['cuotaFijaFlota', 'variableFlota', 'repartoComision'] as const),
];

/** How the share is set, told from the share: none, an equal one or one of its own. */
export function toProveedorForm(row: Empresa): ProveedorForm {
  const form: ProveedorForm = withNumbers(row, FIGURES);
  if (form.idreg === 'new') return form;
  const share = form.repartoComision ?? null;
  const kind = share ? REPARTO_COMISION_ESPECIFICO : REPARTO_COMISION_EQUITATIVO;
  return { ...form, tipoRepartoComision: share === null ? REPARTO_COMISION_EXCLUIDO : kind };
}

export function toProveedor({ tipoRepartoComision: _kind, ...row }: ProveedorForm): Empresa {
  const withholds = row.entidad === ENTIDAD_FISICA && row.tipo !== TIPO_EMPRESA_PROVEEDOR;
  return {
    ...row,
    tipoIrpf: withholds ? row.tipoIrpf : 0,
    telefono: normalizePhoneNumber(row.telefono) || null,
    telefono2: normalizePhoneNumber(row.telefono2) || null,
  };
}

/** The number that the company's first invoice of the year would have. */
export const numFacturaExample = ({ idreg, prefixNumFactura }: Empresa, year: number): string =>
  `${year}-${prefixNumFactura || `${idreg}-`}00001`;
