import type { CodeOption } from './option';

/** `tipo` of an invoice: issuer and receiver. The supplier is the company of the driver or the fleet. */
export const TIPO_FACTURA_APP_CLIENTE = 1;
export const TIPO_FACTURA_PROVEEDOR_CLIENTE = 2;
export const TIPO_FACTURA_APP_PROVEEDOR = 3;
export const TIPO_FACTURA_PROVEEDOR_APP = 4;
/** Issuer and receiver as in `TIPO_FACTURA_PROVEEDOR_CLIENTE`. */
export const TIPO_FACTURA_5 = 5;
export const TIPO_FACTURA_6 = 6;
/** Commission invoices of a client's user. */
export const TIPO_FACTURA_7 = 7;
export const TIPO_FACTURA_8 = 8;

/** Which side of the invoices a list shows: what is collected, or what is paid. */
export const FACTURA_DE_COBRO = 1;
export const FACTURA_DE_PAGO = 2;

/** `estado` of an invoice. */
export const FACTURA_PENDIENTE = 1;
export const FACTURA_EMITIDA = 2;
export const FACTURA_PAGADA = 3;
export const FACTURA_IMPAGADA = 4;

export const estadosFactura: CodeOption[] = [
  { value: FACTURA_PENDIENTE, display: 'factura.pendiente' },
  { value: FACTURA_EMITIDA, display: 'factura.emitida' },
  { value: FACTURA_PAGADA, display: 'factura.pagada' },
  { value: FACTURA_IMPAGADA, display: 'factura.impagada' },
];

/** `periodoFacturacion`: the invoice comes when the trip ends, or once a period. */
export const FACTURAR_AL_FINALIZAR_SERVICIO = 0;
export const PERIODO_FACTURACION_MENSUAL = 3;

export const periodosFacturacion: CodeOption[] = [
  { value: 1, display: 'generic.semanal' },
  { value: 2, display: 'generic.quincenal' },
  { value: PERIODO_FACTURACION_MENSUAL, display: 'generic.mensual' },
];
