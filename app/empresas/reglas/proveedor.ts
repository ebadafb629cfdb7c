import {
  ENTIDAD_FISICA,
  ENTIDAD_JURIDICA,
  TIPO_ACREEDOR,
  TIPO_AUTONOMO,
  TIPO_EMPRESA_PROVEEDOR,
} from '@core/constants/companies';
import { normalizePhoneNumber } from '@core/util/phone';
import type { Empresa } from '../empresa.model';
import { type Check, withNumbers } from './cliente';

/** How a supplier shares in the commissions. */
export const REPARTO_COMISION_EXCLUIDO = 1;
export const REPARTO_COMISION_EQUITATIVO = 2;
export const REPARTO_COMISION_ESPECIFICO = 3;

/** A supplier as its record page holds it. */
export interface ProveedorForm extends Empresa {
  tipoRepartoComision?: number | null;
}

export interface ProveedorViewer {
  /** Administrators, super users and supervisors. */
  isStaff: boolean;
  /** Chooses among fleets. */
  choosesFleet: boolean;
  editsAppFees: boolean;
  canFacturar: boolean;
  /** The platform's own company. */
  idEmpresaApp: number;
}

export interface ProveedorRules {
  isLocked: boolean;
  isEmpresaApp: boolean;
  shows: ReadonlySet<string>;
  fixed: ReadonlySet<string>;
  checks: Readonly<Record<string, readonly Check[]>>;
}

/** Fees go to the fleet only where another company owns it. */
const paysFleet = ({ idreg, flota }: ProveedorForm): boolean =>
  !!flota?.idEmpresa && flota.idEmpresa !== idreg;

export function proveedorRules(row: ProveedorForm, viewer: ProveedorViewer): ProveedorRules {
  const { isStaff, choosesFleet, editsAppFees, canFacturar } = viewer;
  const isNew = row.idreg === 'new';
  const isCreditor = row.tipo === TIPO_ACREEDOR;
  const isSupplier = row.tipo === TIPO_EMPRESA_PROVEEDOR;
  const bills = canFacturar && !isCreditor;
  const isSpecific = row.tipoRepartoComision === REPARTO_COMISION_ESPECIFICO;
  const shown: Record<string, boolean> = {
    idFlota: choosesFleet,
    entidad: isCreditor,
    registroMercantil: bills,
    prefixNumFactura: bills,
    tipoIva: canFacturar,
    tipoIrpf: canFacturar && row.entidad === ENTIDAD_FISICA && !isSupplier,
    cuotasApp: bills,
    cuotasFlota: bills && paysFleet(row),
    tipoRepartoComision: bills,
    repartoComision: bills && isSpecific,
    periodoFacturacion: canFacturar,
    observaciones: isStaff,
  };
  const fixed: Record<string, boolean> = {
    // Whoever owns the fleet stays in it.
    idFlota: !isNew && !!row.flota && row.flota.idEmpresa === row.idreg,
    cuotasApp: !editsAppFees,
  };
  const when = (name: string, ...checks: Check[]) => (shown[name] ? checks : []);
  return {
    isLocked: !isNew && !isStaff,
    isEmpresaApp: row.idreg === viewer.idEmpresaApp,
    shows: new Set(Object.keys(shown).filter((name) => shown[name])),
    fixed: new Set(Object.keys(fixed).filter((name) => fixed[name])),
    checks: {
      nif: ['required'],
      direccionFiscal: ['required'],
      telefono: ['required', 'phone'],
      email: ['required', 'email'],
      idFlota: when('idFlota', 'required'),
      cuotaFijaFlota: when('cuotasFlota', 'required'),
      variableFlota: when('cuotasFlota', 'required'),
      repartoComision: when('repartoComision', 'required', 'positive'),
      periodoFacturacion: when('periodoFacturacion', 'required'),
    },
  };
}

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
  return {
    ...row,
    telefono: normalizePhoneNumber(row.telefono) || null,
    telefono2: normalizePhoneNumber(row.telefono2) || null,
  };
}

/** The number that the company's first invoice of the year would have. */
export const numFacturaExample = ({ idreg, prefixNumFactura }: Empresa, year: number): string =>
  `${year}-${prefixNumFactura || `${idreg}-`}00001`;
