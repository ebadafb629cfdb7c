/*
 * Works out the due date of an invoice from its date of issue and its receiver's terms, and tells
 * from the way of payment which bank account or cheque data it needs. It keeps no state.
 */
import { TIPO_CLIENTE } from '@core/constants/companies';
import { PERIODO_FACTURACION_MENSUAL } from '@core/constants/invoices';
import {
  PAGO_DOMICILIADO,
  PAGO_GIRO,
  PAGO_PAGARE,
  PAGO_TALON,
  PAGO_TRANSFERENCIA,
} from '@core/constants/payments';
import dayjs from 'dayjs';
import type { Factura } from '../factura.model';

const DAY = 'YYYY-MM-DD';

/** When an invoice is due: at once, unless its receiver pays on a day of the month. */
export function calculateVencimiento({
  emision,
  empresaReceptora,
}: Pick<Factura, 'emision' | 'empresaReceptora'>): string | null {
  // Day.js takes undefined for the present moment but null for an invalid date, so an invoice
  // without a date gets no due date.
  const issued = dayjs(emision ?? null);
  if (!issued.isValid()) return null;
  const { pagoDemorado, periodoFacturacion, tipo, diaPago, diasGiro } = empresaReceptora ?? {};
  const payday = Number(diaPago) || 0;
  const isMonthly =
    !!pagoDemorado && periodoFacturacion === PERIODO_FACTURACION_MENSUAL && tipo === TIPO_CLIENTE;
  if (!isMonthly || payday <= 0) return issued.format(DAY);
  // Whole months of 30 days count, so 45 days give one; a payday already past in the month of
  // issue adds another.
  const months = Math.floor((Number(diasGiro) || 0) / 30) + (issued.date() > payday ? 1 : 0);
  const month = issued.startOf('month').add(months, 'month');
  return month.date(Math.min(payday, month.daysInMonth())).format(DAY);
}

/** Whose bank account an invoice names, by how it is paid. */
export const isCuentaBancariaEmisoraRequired = (idPayment: unknown): boolean =>
  [PAGO_TRANSFERENCIA, PAGO_TALON, PAGO_PAGARE, PAGO_GIRO].includes(Number(idPayment));
export const isCuentaBancariaReceptoraRequired = (idPayment: unknown): boolean =>
  [PAGO_DOMICILIADO, PAGO_GIRO].includes(Number(idPayment));
export const hasCheque = (idPayment: unknown): boolean =>
  [PAGO_TALON, PAGO_PAGARE].includes(Number(idPayment));
