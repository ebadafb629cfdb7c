import { dayText } from '@app/servicios/reglas/times';
import { paysLater } from '@app/servicios/reglas/payments';
import { totalPrestacion } from '@app/servicios/reglas/prices';
import type { Prestacion, Servicio, TripEmpresa } from '@app/servicios/servicio.model';
import {
  FACTURA_EMITIDA,
  FACTURA_PAGADA,
  FACTURAR_AL_FINALIZAR_SERVICIO,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import { COBRO_APP, COBRO_FLOTA } from '@core/constants/payments';
import { NEW } from '@core/entity/entity-schema';
import { round } from '@core/util/number';

/** Whoever collects for a vehicle bills for it: the platform, a fleet, or the vehicle's own company. */
function issuerOf({ cobro, vehiculo }: Prestacion, idPlatform: number): TripEmpresa | undefined {
  if (cobro === COBRO_APP || vehiculo?.idEmpresa === idPlatform) return { idreg: idPlatform };
  const { empresa } = vehiculo ?? {};
  return (cobro === COBRO_FLOTA && empresa?.flota?.empresa) || empresa || undefined;
}

const sum = (amounts: readonly number[]) => round(amounts.reduce((total, amount) => total + amount, 0));

/** The invoices of a finished trip, the platform's own first: one for each company that collects. */
export function invoicesOf(servicio: Servicio, idPlatform: number, now: Date): object[] {
  const { cliente, prestaciones = [] } = servicio;
  const billed = prestaciones.filter(
    (one) => !one.cargoPasajero && !one.idDetalleFactura && (one.pagada || paysLater(cliente)),
  );
  const byIssuer = new Map<number, Prestacion[]>();
  for (const one of billed) {
    const id = issuerOf(one, idPlatform)?.idreg;
    if (id) byIssuer.set(id, [...(byIssuer.get(id) ?? []), one]);
  }
  const place = (id: number) => (id === idPlatform ? 0 : id);
  return [...byIssuer]
    .sort(([a], [b]) => place(a) - place(b))
    .map(([id, lines]) => invoice(servicio, id, id === idPlatform, lines, dayText(now)));
}

function invoice(
  { cliente, recogida }: Servicio,
  idEmpresaEmisora: number,
  isPlatform: boolean,
  billed: readonly Prestacion[],
  today: string,
): object {
  const rate = Number(cliente?.empresa?.['tipoIva'] ?? 0);
  const detalles = billed.map((one, index) => {
    const total = totalPrestacion(one);
    const baseImponible = round(total / (1 + rate));
    const line = { idreg: NEW, idFactura: NEW, idPrestacion: one.idreg, numLinea: index + 1, cantidad: 1 };
    const amounts = {
      importeUnitario: total,
      baseImponible,
      importeIva: round(total - baseImponible),
      total,
    };
    return { ...line, ...amounts, tipoIva: rate, fecha: recogida, concepto: '' };
  });
  const importeTotal = sum(detalles.map(({ total }) => total));
  const pagado = sum(billed.filter(({ pagada }) => pagada).map(totalPrestacion));
  const { idPayment, idGatewayCredentials, paymentCardId } = billed[0];
  return {
    tipo: isPlatform ? TIPO_FACTURA_APP_CLIENTE : TIPO_FACTURA_PROVEEDOR_CLIENTE,
    idreg: NEW,
    idEmpresaReceptora: cliente?.idEmpresa,
    idEmpresaEmisora,
    numero: null,
    estado: pagado >= importeTotal ? FACTURA_PAGADA : FACTURA_EMITIDA,
    periodo: FACTURAR_AL_FINALIZAR_SERVICIO,
    ...{ emision: today, vencimiento: today, idPayment, idGatewayCredentials, paymentCardId },
    detallesIncluyenIva: true,
    baseImponible: sum(detalles.map((line) => line.baseImponible)),
    tasas: sum(detalles.map((line) => line.importeIva)),
    ...{ importeTotal, pagado, detalles },
  };
}
