/*
 * Turns the vehicles driven for one client into new invoice records, and accounts for those that
 * get none. Vehicles pass a check on payment, are grouped by the company that collects for them,
 * and each group becomes one invoice with its lines, totals and payment terms. The list of what
 * was left out uses the same payment check and the same choice of issuer, so a change to either
 * affects both results. The summary by name finds its issuers again from the same vehicles.
 */
import type { Empresa } from '@app/empresas/empresa.model';
import { hasAmount, isPaid, paysLater } from '@app/servicios/reglas/payments';
import { totalPrestacion } from '@app/servicios/reglas/prices';
import type { Servicio, TripEmpresa } from '@app/servicios/servicio.model';
import {
  FACTURA_EMITIDA,
  FACTURA_PAGADA,
  FACTURAR_AL_FINALIZAR_SERVICIO,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import {
  COBRO_APP,
  COBRO_FLOTA,
  PAGO_DOMICILIADO,
  PAGO_GIRO,
  PAGO_PAGARE,
  PAGO_TALON,
  PAGO_TRANSFERENCIA,
} from '@core/constants/payments';
import { NEW } from '@core/entity/entity-schema';
import { dayText } from '@core/util/timestamp';
import type { Factura, PrestacionFacturada } from '../factura.model';
import { createDetallesFactura } from './lines';
import { amount, recalcularFactura, sum } from './totals';
import {
  calculateVencimiento,
  isCuentaBancariaEmisoraRequired,
  isCuentaBancariaReceptoraRequired,
} from './due-date';

type Issuer = TripEmpresa | Empresa;

/** What is billed to one client: a trip, or chosen vehicles of several. */
export interface Billed {
  cliente?: Servicio['cliente'];
  prestaciones?: readonly PrestacionFacturada[];
  /** The trip of all vehicles. */
  servicio?: Servicio;
  /** At the end of a trip, without anybody asking. */
  isAutomatic?: boolean;
  /**
   * Its day is the issue date, and also the due date when the invoice is paid up.
   */
  now: Date;
  /** Of a translation key. */
  text: (key: string) => string;
}

/** A vehicle is billed once, not to its passenger, and when the money is there or promised. */
const isBillable = (one: PrestacionFacturada, cliente: Servicio['cliente']): boolean =>
  !one.cargoPasajero && !one.idDetalleFactura && (isPaid(one) || paysLater(cliente));

/** Why a vehicle gets no invoice. */
export type Obstacle = 'sinPagar' | 'sinVehiculo' | 'sinEmpresa';
export interface LeftOut {
  idServicio: unknown;
  why: Obstacle;
}

/** What should have been billed and isn't; of what the passenger pays, or has been billed before, there is nothing to say. */
export const leftOut = (
  { cliente, prestaciones = [], servicio }: Omit<Billed, 'now' | 'text'>,
  platform: Issuer,
): LeftOut[] =>
  prestaciones
    .filter((one) => !one.cargoPasajero && !one.idDetalleFactura && hasAmount(one))
    .flatMap((one) => {
      // A vehicle's own trip number wins, since chosen vehicles may come from several trips; the
      // shared trip serves only those without one.
      const idServicio = one.idServicio ?? servicio?.idreg;
      // Payment is looked at first, so an unpaid vehicle that also lacks a company is reported as
      // unpaid.
      if (!isBillable(one, cliente)) return { idServicio, why: 'sinPagar' };
      // An empty array adds nothing to the flattened list, which drops whatever can be billed.
      if (issuerOf(one, platform)?.idreg) return [];
      return { idServicio, why: one.vehiculo ? 'sinEmpresa' : 'sinVehiculo' };
    });

/** Whoever collects for a vehicle bills for it: the platform, a fleet's owner, or the vehicle's own company. */
function issuerOf({ cobro, vehiculo }: PrestacionFacturada, platform: Issuer): Issuer | undefined {
  // Needs no vehicle when the platform collects, so such a trip can be billed before the vehicle's
  // company is known.
  if (cobro === COBRO_APP || vehiculo?.idEmpresa === platform.idreg) return platform;
  const { empresa } = vehiculo ?? {};
  // A fleet without an owner falls back to the vehicle's own company, and a null company ends as
  // undefined.
  return (cobro === COBRO_FLOTA && empresa?.flota?.empresa) || empresa || undefined;
}

/** The invoices of what is done, the platform's own first: one for each company that collects. */
export function invoicesOf(work: Billed, platform: Issuer): Partial<Factura>[] {
  // Both maps share the same numeric keys: one holds who bills, the other what is billed.
  const issuers = new Map<number, Issuer>();
  const billed = new Map<number, PrestacionFacturada[]>();
  for (const one of work.prestaciones ?? []) {
    const issuer = isBillable(one, work.cliente) && issuerOf(one, platform);
    // Converting to a number puts 7 and '7' in the same group. A refused vehicle, a missing issuer
    // or an id that is no number is skipped on the next line.
    const id = issuer && Number(issuer.idreg);
    if (!id) continue;
    issuers.set(id, issuers.get(id) ?? issuer);
    // Input order is kept within a group, which matters because the first vehicle decides the
    // payment details of a paid invoice.
    billed.set(id, [...(billed.get(id) ?? []), one]);
  }
  // The platform sorts as 0 and the others by id: with platform 3, the ids 7, 3 and 2 come out as
  // 3, 2, 7.
  const place = (id: number) => (id === platform.idreg ? 0 : id);
  return [...billed.keys()]
    .sort((a, b) => place(a) - place(b))
    .map((id) => invoice(work, issuers.get(id)!, id === platform.idreg, billed.get(id)!));
}

/** Who bills, by name, and how much. */
export interface Biller {
  name: string;
  total: number;
}

/**
 * Invoices carry only the issuer's id, so pass the vehicles they were made from; an issuer not
 * found among them gets an empty name.
 */
export function billersOf(
  facturas: readonly Partial<Factura>[],
  { prestaciones = [] }: Pick<Billed, 'prestaciones'>,
  platform: Issuer,
): Biller[] {
  const issuers = [platform, ...prestaciones.map((one) => issuerOf(one, platform))];
  return facturas.map(({ idEmpresaEmisora, importeTotal }) => ({
    name: issuers.find((one) => Number(one?.idreg) === idEmpresaEmisora)?.razonSocial ?? '',
    total: amount(importeTotal),
  }));
}

/**
 * The group must hold at least one vehicle, since the first is read for its payment. The caller
 * creates a group only when it has one to put in.
 */
function invoice(work: Billed, issuer: Issuer, isPlatform: boolean, billed: PrestacionFacturada[]) {
  const { cliente, isAutomatic, now, servicio, text } = work;
  const client = cliente?.empresa;
  // Withholding depends on who issues the invoice, VAT on who receives it.
  const tipoIrpf = amount(issuer['tipoIrpf' as keyof Issuer]);
  const tipoIva = amount(client?.['tipoIva']);
  const detalles = createDetallesFactura(billed, { tipoIva, tipoIrpf, servicio, now, text });
  const totals = recalcularFactura(detalles, true, tipoIrpf, 0);
  // Only money already received counts. A client who pays later may have unpaid vehicles in the
  // group: with two at 11 and one paid, this is 11 against a total of 22.
  const pagado = sum(billed.filter(isPaid).map(totalPrestacion));
  const isPaidUp = pagado >= totals.importeTotal;
  const today = dayText(now);
  // The agreed terms give way once everything is paid, so an invoice settled by card keeps the
  // card payment and falls due today.
  const terms = paysLater(cliente) && !isPaidUp ? laterTerms : paidTerms;
  return {
    tipo: isPlatform ? TIPO_FACTURA_APP_CLIENTE : TIPO_FACTURA_PROVEEDOR_CLIENTE,
    idreg: NEW,
    idEmpresaReceptora: cliente?.idEmpresa,
    idEmpresaEmisora: Number(issuer.idreg),
    numero: null,
    interno: null,
    estado: isPaidUp ? FACTURA_PAGADA : FACTURA_EMITIDA,
    periodo: isAutomatic ? FACTURAR_AL_FINALIZAR_SERVICIO : null,
    emision: today,
    ...terms(today, billed[0], issuer, client),
    detallesIncluyenIva: true,
    importeBase: totals.importeBase,
    descuento: 0,
    importeDescuento: totals.importeDescuento,
    baseImponible: totals.baseImponible,
    tasas: totals.tasas,
    tipoIrpf,
    importeIrpf: totals.importeIrpf,
    importeTotal: totals.importeTotal,
    pagado,
    detalles,
    vencimientoCheque: null,
    comision: 0,
    importeComision: 0,
    observaciones: null,
  } satisfies Partial<Factura> & Record<string, unknown>;
}

type Client = TripEmpresa | null | undefined;
type Terms = Pick<
  Factura,
  | 'vencimiento'
  | 'idPayment'
  | 'idGatewayCredentials'
  | 'paymentCardId'
  | 'cuentaBancariaEmisora'
  | 'cuentaBancariaReceptora'
>;
/**
 * Gives null both when the payment method doesn't call for the account and when the company has
 * none.
 */
const accountOf = (company: Issuer | Client, isNamed: boolean): string | null =>
  (isNamed && (company?.['cuentaBancaria' as keyof Issuer] as string)) || null;

/** As its vehicles were paid, today. */
function paidTerms(today: string, first: PrestacionFacturada, issuer: Issuer, client: Client): Terms {
  const { idPayment = null, idGatewayCredentials = null, paymentCardId = null } = first;
  // These methods name the client's account, a transfer names the issuer's, and others such as
  // cash name neither. A null method converts to 0.
  const ofClient = [PAGO_DOMICILIADO, PAGO_GIRO, PAGO_TALON, PAGO_PAGARE].includes(Number(idPayment));
  return {
    vencimiento: today,
    idPayment,
    idGatewayCredentials,
    paymentCardId,
    cuentaBancariaEmisora: accountOf(issuer, Number(idPayment) === PAGO_TRANSFERENCIA),
    cuentaBancariaReceptora: accountOf(client, ofClient),
  };
}

/** As the client has agreed to pay later. */
function laterTerms(today: string, _first: PrestacionFacturada, issuer: Issuer, client: Client): Terms {
  // A client without an agreed method yields NaN here, which becomes null.
  const idPayment = Number(client?.['idPagoDemorado']) || null;
  // The due date is reckoned from the issue date and the client's own terms. The vehicle's payment
  // is ignored; its parameter is there so that both functions can be called alike.
  return {
    vencimiento: calculateVencimiento({ emision: today, empresaReceptora: client as unknown as Empresa }),
    idPayment,
    idGatewayCredentials: null,
    paymentCardId: null,
    cuentaBancariaEmisora: accountOf(issuer, isCuentaBancariaEmisoraRequired(idPayment)),
    cuentaBancariaReceptora: accountOf(client, isCuentaBancariaReceptoraRequired(idPayment)),
  };
}
