import type { Empresa } from '@app/empresas/empresa.model';
import type { GatewayCredentials, Prestacion, Servicio } from '@app/servicios/servicio.model';
import type { EntityRow } from '@core/entity/entity-schema';

type Key = number | 'new';

/** A vehicle of a trip as an invoice knows it. */
export type PrestacionFacturada = Prestacion & { servicio?: Partial<Servicio> | null };

/** A line: one vehicle of a trip, or what was written by hand. */
export interface DetalleFactura extends EntityRow {
  idFactura: Key;
  idPrestacion?: number | null;
  /** From 1. */
  numLinea: number;
  fecha?: string | null;
  concepto: string;
  cantidad: number;
  /** Without VAT. */
  importeUnitario: number;
  baseImponible: number;
  importeIva: number;
  /** Rates are fractions. */
  tipoIva: number;
  total: number;
  tasas: number;
  created?: string;
  updated?: string;
  /** Shown, never sent. */
  prestacion?: PrestacionFacturada | null;
}

export interface Factura extends EntityRow {
  /** Who bills whom. */
  tipo: number;
  idEmpresaReceptora?: number | null;
  idEmpresaEmisora?: number | null;
  numero: string | null;
  /** The platform's own number for what suppliers bill it. */
  interno?: string | null;
  /** Of `estadosFactura`. */
  estado: number;
  /** The back-end's mark of one that was ever issued, also while it is open again. */
  emitida?: boolean | number;
  // "YYYY-MM-DD"
  emision?: string | null;
  vencimiento?: string | null;
  vencimientoCheque?: string | null;
  idPayment?: number | null;
  idGatewayCredentials?: number | null;
  paymentCardId?: number | null;
  cuentaBancariaReceptora?: string | null;
  cuentaBancariaEmisora?: string | null;
  /** Before the discount. */
  importeBase: number;
  descuento: number;
  importeDescuento: number;
  baseImponible: number;
  detallesIncluyenIva?: boolean | number;
  tasas: number;
  tipoIrpf: number;
  importeIrpf: number;
  importeTotal: number;
  pagado: number;
  periodo?: number | null;
  observaciones?: string | null;
  idCreador?: number | null;

  empresaReceptora?: Empresa | null;
  empresaEmisora?: Empresa | null;
  creador?: { idreg: number; nombre: string; apellidos: string; idAbstractRole: number } | null;
  gatewayCredentials?: GatewayCredentials | null;
  detalles?: DetalleFactura[];
}

/** As a list shows it. */
export interface FacturaRow extends Factura {
  /** "marzo 2024"; nothing without a due date. */
  mesVencimiento?: string | null;
  /** Whom the list is about: who pays, or who collects. */
  entidad?: Empresa | null;
}
