/*
 * Turns the finished vehicles of one client into new invoices ready to be stored. Vehicles that
 * can't be billed are dropped, the others are grouped by the company that collects for them, and
 * each group becomes one invoice with a line for each vehicle. Prices are taken as including VAT,
 * so the base is worked out from the total.
 */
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
  // This comes before the fleet's case: a vehicle of the platform's own company is billed by the
  // platform, even where the fleet is said to collect.
  if (cobro === COBRO_APP || vehiculo?.idEmpresa === idPlatform) return { idreg: idPlatform };
  const { empresa } = vehiculo ?? {};
  // A fleet without a known company falls back to the company of the vehicle.
  return (cobro === COBRO_FLOTA && empresa?.flota?.empresa) || empresa || undefined;
}

const sum = (amounts: readonly number[]) => round(amounts.reduce((total, amount) => total + amount, 0));

/** What is billed to one client: a trip, or chosen vehicles of several. */
export interface Billed {
  cliente?: Servicio['cliente'];
  prestaciones?: readonly (Prestacion & { servicio?: Pick<Servicio, 'recogida'> })[];
  /** Of a trip; vehicles of several bring their own. */
  recogida?: string;
  /** At the end of a trip, without anybody asking. */
  isAutomatic?: boolean;
}

/** The invoices of what is done, the platform's own first: one for each company that collects. */
export function invoicesOf(work: Billed, idPlatform: number, now: Date): object[] {
  const { cliente, prestaciones = [] } = work;
  // The link to an invoice line keeps a vehicle from being billed twice. An unpaid one passes only
  // for a client who pays later.
  const billed = prestaciones.filter(
    (one) => !one.cargoPasajero && !one.idDetalleFactura && (one.pagada || paysLater(cliente)),
  );
  const byIssuer = new Map<number, typeof billed>();
  for (const one of billed) {
    const id = issuerOf(one, idPlatform)?.idreg;
    // A vehicle without an issuer goes on no invoice. The others keep their order within the
    // group, which later gives the line numbers.
    if (id) byIssuer.set(id, [...(byIssuer.get(id) ?? []), one]);
  }
  // Counting the platform as 0 puts it before every positive key; the rest follow by ascending
  // key.
  const place = (id: number) => (id === idPlatform ? 0 : id);
  return [...byIssuer]
    .sort(([a], [b]) => place(a) - place(b))
    .map(([id, lines]) => invoice(work, id, id === idPlatform, lines, dayText(now)));
}

function invoice(
  { cliente, recogida, isAutomatic }: Billed,
  idEmpresaEmisora: number,
  isPlatform: boolean,
  billed: NonNullable<Billed['prestaciones']>,
  today: string,
): object {
  // The rate is a fraction, 0.1 for ten per cent. Without one it is 0, and the base equals the
  // total.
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
    return { ...line, ...amounts, tipoIva: rate, fecha: one.servicio?.recogida ?? recogida, concepto: '' };
  });
  const importeTotal = sum(detalles.map(({ total }) => total));
  // Only paid vehicles count as received. With two of 11 and one of them paid, 11 is less than 22
  // and the invoice is issued but not paid.
  const pagado = sum(billed.filter(({ pagada }) => pagada).map(totalPrestacion));
  // The first vehicle speaks for the whole invoice. There is one, as a group only comes into being
  // with a vehicle.
  const { idPayment, idGatewayCredentials, paymentCardId } = billed[0];
  return {
    tipo: isPlatform ? TIPO_FACTURA_APP_CLIENTE : TIPO_FACTURA_PROVEEDOR_CLIENTE,
    idreg: NEW,
    idEmpresaReceptora: cliente?.idEmpresa,
    idEmpresaEmisora,
    numero: null,
    estado: pagado >= importeTotal ? FACTURA_PAGADA : FACTURA_EMITIDA,
    periodo: isAutomatic ? FACTURAR_AL_FINALIZAR_SERVICIO : null,
    ...{ emision: today, vencimiento: today, idPayment, idGatewayCredentials, paymentCardId },
    detallesIncluyenIva: true,
    baseImponible: sum(detalles.map((line) => line.baseImponible)),
    tasas: sum(detalles.map((line) => line.importeIva)),
    ...{ importeTotal, pagado, detalles },
  };
}
