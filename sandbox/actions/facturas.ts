import { action, apiError } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { seenRow } from '../engine/rights.ts';
import { settleTrip } from '../trips/saving.ts';

interface Billing {
  facturas: (Values & { detalles?: Values[] })[];
  servicio?: Values;
}

/** Numbers and stores the invoices of a trip; whoever is to pay them has them by mail. */
export const facturarServicio = action<Billing>('POST facturas.facturarServicio', (call) => {
  const { store, body, user } = call;
  const invoices = store.table('facturas');
  const lines = body.facturas.flatMap(({ detalles = [] }) => detalles);
  for (const { idPrestacion } of lines) {
    const vehicle = seenRow(call, store.table('prestaciones'), idPrestacion);
    if (vehicle['idDetalleFactura']) throw apiError(409, 409, 'Este servicio ya está facturado.');
  }
  for (const { detalles = [], idreg: _, ...sent } of body.facturas) {
    const { idreg: idFactura } = invoices.add({ ...sent, idCreador: user?.idreg });
    invoices.change(idFactura, { numero: `F${sent['idEmpresaEmisora']}-${idFactura}` });
    for (const { idreg: _new, ...line } of detalles) {
      const { idreg: idDetalleFactura } = store.table('detallesFactura').add({ ...line, idFactura });
      store.table('prestaciones').change(Number(line['idPrestacion']), { idDetalleFactura });
    }
  }
  if (body.servicio) settleTrip(store, Number(body.servicio['idreg']), user);
  return { sendMail: true };
});
