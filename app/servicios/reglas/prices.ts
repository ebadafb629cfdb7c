import { NO_PAGADA } from '@core/constants/payments';
import { PRESUPUESTO_ACEPTADO } from '@core/constants/quotes';
import {
  IMPORTE_PRECIO_CERRADO,
  IMPORTE_PRESUPUESTO,
  IMPORTE_TARIFA,
  IMPORTE_TAXIMETRO,
  PRESTACION_REALIZADA,
  SERVICIO_REALIZADO,
} from '@core/constants/trips';
import { round } from '@core/util/number';
import { isKept } from '@core/util/rows';
import type { Pasajero, Prestacion, PrestacionRow, Servicio } from '../servicio.model';
import { isFlota, isStaff, type TripContext } from './context';
import { hasAmount, isOver, paysLater } from './payments';
import { cancelsInTime } from './times';

type Amounts = Pick<Prestacion, 'importe' | 'descuento' | 'propina'>;

/** What is charged for one vehicle: the net amount with its tip. */
export const totalPrestacion = ({ importe, descuento, propina }: Amounts): number =>
  round((Number(importe) - Number(descuento ?? 0)) * (1 + Number(propina ?? 0)) || 0);

/** Each vehicle is billed by itself: rounded first, then added up. */
export const sumOfVehicles = (prestaciones: readonly Amounts[]): number =>
  round(prestaciones.reduce((sum, one) => sum + totalPrestacion(one), 0));

/** Who is to travel in a vehicle by name. */
export const availablePasajeros = ({ pasajeros = [] }: Pick<Prestacion, 'pasajeros'>): Pasajero[] =>
  pasajeros.filter(isKept);

/** On a quote that stands: one that was refused or cancelled prices nothing. */
export const isQuoted = ({ idDetallePresupuesto, detallePresupuesto }: Prestacion): boolean =>
  !!idDetallePresupuesto && Number(detallePresupuesto?.presupuesto?.estado ?? 0) <= PRESUPUESTO_ACEPTADO;

export const totalServicio = ({ prestaciones = [] }: Servicio): number =>
  Math.max(0, sumOfVehicles(prestaciones.filter(isKept)));

/** What the server says of prices while a trip is being booked. */
export interface PriceOffer {
  precioCerradoDisponible?: boolean;
  tarifaDisponible?: boolean;
  /** In place of the user's own, by the last part of their names. */
  permissions?: Record<string, boolean>;
}

/** How a client company pays, and which of its prices the user may see. */
export interface PriceTerms {
  usaTarifas: boolean;
  pagoDemorado: boolean;
  usarPrecioCerradoParaAbonado: boolean;
  usarTarifaParaCargoPasajero: boolean;
  mostrarImportesAbonado: boolean;
}

/** The client's company has prices of its own. */
export const usaTarifas = (cliente: Servicio['cliente']): boolean =>
  !!cliente?.empresa?.atributosCliente?.['usaTarifas'];

export function priceTerms(
  { user, settings: { booking } }: TripContext,
  { cliente }: Pick<Servicio, 'cliente'>,
  offer?: PriceOffer,
): PriceTerms {
  const may = (name: string) =>
    offer?.permissions
      ? !!offer.permissions[name]
      : isStaff(user) || user.hasPermission(`preciosTarifa.${name}`);
  return {
    usaTarifas: usaTarifas(cliente),
    pagoDemorado: paysLater(cliente),
    usarPrecioCerradoParaAbonado:
      !!booking?.usarPrecioCerradoParaAbonado && may('usarPrecioCerradoParaAbonado'),
    usarTarifaParaCargoPasajero: !!booking?.usarTarifaParaCargoPasajero && may('usarTarifaParaCargoPasajero'),
    mostrarImportesAbonado:
      isStaff(user) || (!!booking?.mostrarImportesAbonado && may('mostrarImportesAbonado')),
  };
}

const mayKnowPrices = ({ user }: TripContext) =>
  !user.isCliente || user.hasPermission('servicios.mostrarPrecio');

/** Whether the user may see what a vehicle of the trip costs. */
export function mostrarPrecio(context: TripContext, servicio: Servicio, prestacion: Prestacion): boolean {
  if (!mayKnowPrices(context)) return false;
  const terms = priceTerms(context, servicio);
  switch (prestacion.tipoImporte) {
    case IMPORTE_TAXIMETRO:
    case IMPORTE_PRESUPUESTO:
      return true;
    case IMPORTE_PRECIO_CERRADO:
      return !terms.usaTarifas || (terms.usarPrecioCerradoParaAbonado && terms.mostrarImportesAbonado);
    case IMPORTE_TARIFA:
      return (
        terms.usaTarifas &&
        (!prestacion.cargoPasajero || terms.usarTarifaParaCargoPasajero) &&
        (!terms.pagoDemorado || terms.mostrarImportesAbonado)
      );
    default:
      return false;
  }
}

export function mostrarTotalServicio(context: TripContext, servicio: Servicio): boolean {
  const { usaTarifas, mostrarImportesAbonado } = priceTerms(context, servicio);
  return (
    mayKnowPrices(context) &&
    (!usaTarifas || mostrarImportesAbonado) &&
    totalServicio(servicio) > 0 &&
    (servicio.prestaciones?.length ?? 0) > 1
  );
}

/** The price as a row of the trips list shows it, where the client's terms stand in the trip's requirements. */
export function mostrarPrecioTarjeta(context: TripContext, row: PrestacionRow): boolean {
  if (!hasAmount(row) || !mayKnowPrices(context)) return false;
  if (isFlota(context.user)) return true;
  const terms = priceTerms(context, row.servicio);
  if (row.tipoImporte === IMPORTE_TARIFA) return terms.mostrarImportesAbonado;
  return (
    !row.servicio.requisitosCliente?.['usaTarifas'] ||
    (terms.usarPrecioCerradoParaAbonado && terms.mostrarImportesAbonado)
  );
}

/** The booking offers the fixed price of a vehicle. */
export function offersPrecioCerrado(
  terms: PriceTerms,
  { precioCerradoDisponible, tarifaDisponible }: PriceOffer,
  { precioCerrado, cargoPasajero }: Prestacion,
): boolean {
  if (!precioCerradoDisponible || !precioCerrado) return false;
  const paysItself = !!cargoPasajero && !terms.usarTarifaParaCargoPasajero;
  return (
    !terms.usaTarifas ||
    (terms.usarPrecioCerradoParaAbonado && terms.mostrarImportesAbonado && (paysItself || !tarifaDisponible))
  );
}

/** The booking shows the tariff's price of a vehicle. */
export const offersTarifa = (
  terms: PriceTerms,
  { tarifaDisponible }: PriceOffer,
  { cargoPasajero }: Prestacion,
): boolean =>
  terms.usaTarifas &&
  !!tarifaDisponible &&
  (!terms.pagoDemorado || terms.mostrarImportesAbonado) &&
  (!cargoPasajero || terms.usarTarifaParaCargoPasajero);

type Priced = Pick<Prestacion, 'tipoImporte' | 'importe'>;

/**
 * The prices after one vehicle's kind was chosen, by vehicle. A quote is for the whole trip: choosing it, or
 * leaving it, changes all.
 */
export function choosePrice(
  prestaciones: readonly Prestacion[],
  chosen: Prestacion,
  tipoImporte: number,
): Map<Prestacion, Priced> {
  const isForAll = (chosen.tipoImporte === IMPORTE_PRESUPUESTO) !== (tipoImporte === IMPORTE_PRESUPUESTO);
  const priced = isForAll ? prestaciones.filter(isKept) : [chosen];
  return new Map(priced.map((one) => [one, priceOf(one, tipoImporte)]));
}

function priceOf({ precioCerrado }: Prestacion, tipoImporte: number): Priced {
  if (tipoImporte === IMPORTE_PRECIO_CERRADO) return { tipoImporte, importe: precioCerrado ?? 0 };
  return { tipoImporte: tipoImporte === IMPORTE_PRESUPUESTO ? tipoImporte : IMPORTE_TAXIMETRO, importe: 0 };
}

// Cancelling

const isPending = (one: Prestacion) =>
  one.estado < PRESTACION_REALIZADA && (one.pagada ?? NO_PAGADA) === NO_PAGADA && hasAmount(one);

/** What a trip would still bring in, were it not cancelled. */
export const importePendiente = ({ prestaciones = [] }: Servicio): number =>
  prestaciones.filter(isPending).reduce((sum, one) => sum + Number(one.importe), 0);

/** Staff who cancel late say how much of the amount stands. */
export const asksPenalizacion = (context: TripContext, servicio: Servicio): boolean =>
  !cancelsAsClient(context) && !cancelsInTime(context, servicio) && importePendiente(servicio) > 0;

/** Also who orders taxis for others, as a hotel does, has no say in what it costs. */
const cancelsAsClient = ({ user }: TripContext) => user.isCliente || user.isColaborador;

/**
 * What a client owes who cancels now, as far as he is shown amounts. Whoever could only be offered other hours owes
 * nothing.
 */
export function costeCancelacion(context: TripContext, servicio: Servicio): number {
  const { ofertas, prestaciones = [] } = servicio;
  if (!cancelsAsClient(context) || ofertas?.length || cancelsInTime(context, servicio)) return 0;
  const shown = prestaciones.filter((one) => mostrarPrecio(context, servicio, one));
  return importePendiente({ ...servicio, prestaciones: shown });
}

/**
 * The vehicles as a cancellation sends them: of what is pending, this percentage stays, charged to the client. A
 * copy, so that a refused cancellation changes nothing.
 */
export const penalizar = ({ prestaciones = [] }: Servicio, percentage: number): Prestacion[] =>
  prestaciones.map((one) =>
    isPending(one)
      ? {
          ...one,
          importe: round((Number(one.importe) * percentage) / 100),
          ...(percentage && { cargoPasajero: false }),
        }
      : one,
  );

export interface LinkedTrip {
  idreg: number;
  isReturn: boolean;
  /** It can be cancelled along with this one; otherwise its own cancellation has its price. */
  inTime: boolean;
}

/** The way back of a cancelled trip, or the way there, while it is still to come and the user may cancel it, too. */
export function linkedTripToCancel(context: TripContext, servicio: Servicio): LinkedTrip | undefined {
  const { user } = context;
  const { servicioSiguiente, servicioAnterior } = servicio;
  const linked = [servicioSiguiente, servicioAnterior].find((one) => one && one.estado < SERVICIO_REALIZADO);
  if (!linked) return undefined;
  const inTime = cancelsInTime(context, linked);
  const ownFleet = user.proveedor?.empresa?.idFlota;
  const isOurs = !!ownFleet && !!linked.flotasAsignadas?.some(({ idFlota }) => idFlota === ownFleet);
  if (!(user.isSuper || (user.isCliente && inTime) || (user.isAdmin && isOurs))) return undefined;
  return { idreg: linked.idreg, isReturn: linked === servicioSiguiente, inTime };
}

/** The amount that a vehicle's card shows: a discount counts once the ride is over, the tip once it is paid. */
export function importeMostrado(prestacion: Prestacion): number {
  const { importe, descuento, pagada } = prestacion;
  if (pagada) return prestacion.total ?? totalPrestacion(prestacion);
  return Number(importe ?? 0) - (isOver(prestacion) ? Number(descuento ?? 0) : 0);
}
