import type { Joining } from '@core/pages/detail/rebase';
import type { DetalleFactura, Factura } from '../factura.model';
import { type LineTerms, recalcularLinea, termsOf, withTerms } from './lines';

/** Price and quantity may come from two people; what they come to is worked out from both. */
const joiningOfLines = (terms: LineTerms): Joining<DetalleFactura> => ({
  together: [['idPrestacion', 'prestacion']],
  follows: (line) => recalcularLinea(line, terms),
  written: {
    title: ({ concepto }) => concepto,
    fields: {
      concepto: { label: 'generic.concepto' },
      cantidad: { label: 'facturaDetalle.cantidad', as: 'decimal' },
      ...(terms.incluyeIva
        ? { total: { label: 'facturaDetalle.total', as: 'currency' } }
        : { importeUnitario: { label: 'facturaDetalle.importeUnitario', as: 'currency' } }),
      tipoIva: { label: 'empresa.tipoIva', as: 'percent' },
      fecha: { label: 'generic.Fecha', as: 'shortDate' },
    },
  },
});

export const joiningOfInvoices: Joining<Factura> = {
  whole: [['idPayment', 'idGatewayCredentials', 'paymentCardId']],
  within: { detalles: (factura: Factura) => joiningOfLines(termsOf(factura)) },
  // Vehicles that one side has added or changed know nothing of the other side's withholding.
  follows: (factura, mine, now) =>
    termsOf(mine).tipoIrpf === termsOf(now).tipoIrpf
      ? {}
      : { detalles: withTerms(factura.detalles ?? [], termsOf(factura)) },
};
