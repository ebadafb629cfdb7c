import {
  FACTURA_DE_COBRO,
  FACTURA_DE_PAGO,
  TIPO_FACTURA_7,
  TIPO_FACTURA_8,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_APP_PROVEEDOR,
  TIPO_FACTURA_PROVEEDOR_APP,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import type { ApiSearchClause } from '@core/entity/clauses';

/** Which invoices a list is about, and for whom. */
export interface ListaFacturas {
  /** `FACTURA_DE_COBRO` or `FACTURA_DE_PAGO`. */
  tipo?: number;
  /** Only the user's own. */
  propios: boolean;
  isCliente: boolean;
  /** Super users and supervisors see to the platform's. */
  isPlatform: boolean;
  /** The company that the user works for. */
  idEmpresa?: number | null;
}

const ofTypes = (...types: number[]): ApiSearchClause => ({ OR: types.map((tipo) => ['tipo', '=', tipo]) });

/** What the user may see of each side. */
export function roleClause({
  tipo,
  propios,
  isCliente,
  isPlatform,
  idEmpresa,
}: ListaFacturas): ApiSearchClause {
  const isPaid = tipo === FACTURA_DE_PAGO;
  const collects = tipo === FACTURA_DE_COBRO;
  if (propios && isCliente)
    return isPaid
      ? ofTypes(TIPO_FACTURA_APP_CLIENTE, TIPO_FACTURA_PROVEEDOR_CLIENTE)
      : ofTypes(TIPO_FACTURA_7, TIPO_FACTURA_8);
  if (!propios && isPlatform)
    return collects
      ? ofTypes(TIPO_FACTURA_APP_CLIENTE, TIPO_FACTURA_PROVEEDOR_CLIENTE, TIPO_FACTURA_APP_PROVEEDOR)
      : ofTypes(TIPO_FACTURA_PROVEEDOR_APP);
  return [collects ? 'idEmpresaEmisora' : 'idEmpresaReceptora', '=', idEmpresa ?? null];
}

/** The invoices of one client company, for whoever comes from its record. */
export const companyClause = (tipo: number | undefined, idEmpresa: number): ApiSearchClause => [
  ...([tipo === FACTURA_DE_PAGO ? 'idEmpresaReceptora' : 'idEmpresaEmisora', '=', idEmpresa] as const),
];

export function titleOf({ tipo, propios, isCliente }: Omit<ListaFacturas, 'isPlatform'>): string {
  if (propios && isCliente)
    return tipo === FACTURA_DE_PAGO ? 'facturas.misFacturas' : 'facturas.misFacturasComisionCliente';
  const side = tipo === FACTURA_DE_COBRO ? 'Cobro' : 'Pago';
  return propios ? `facturas.misFacturas${side}` : `facturas.facturas${side}`;
}
