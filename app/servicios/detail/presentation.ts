import { type CuponUser, isImporte } from '@app/cupones/cupon.model';
import { PRESUPUESTO_ACEPTADO, PRESUPUESTO_EMITIDO, PRESUPUESTO_PENDIENTE } from '@core/constants/quotes';
import { SERVICIO_CANCELADO_ADMIN, TIPO_SERVICIO_RESERVA, tiposServicio } from '@core/constants/trips';
import { TRIP_BUTTONS } from '../actions/buttons';
import { creatorOf } from '../reglas/display';
import { isOver, UNKNOWN_PAYMENT } from '../reglas/payments';
import { usaTarifas } from '../reglas/prices';
import { loadTrazabilidad } from '../reglas/trazabilidad';
import type { TripView, VehicleView } from '../reglas/view';
import type { Colaboracion, Prestacion, Servicio, TripCliente, Ubicacion } from '../servicio.model';
import { arrangeTripButtons } from './arranged-actions';
import { FACTURAR } from './trip-acting';

interface Place {
  /** What one reads first. */
  title: string;
  /** The address, where the title is a name. */
  address?: string;
  trackingNum?: string | null;
  observaciones?: string | null;
  url?: string;
}

/** One end of a trip. Clients know their places by name, the staff reads addresses aloud. */
function placeOf(servicio: Servicio, end: 'recogida' | 'destino', isCliente: boolean): Place {
  const ubicacion = servicio[`${end}Ubicacion`];
  const address = servicio[`${end}Direccion`] || ubicacion?.direccion || '';
  const name = isCliente && (servicio[`${end}Descripcion`] || ubicacion?.descripcion);
  return {
    title: name || address,
    address: name && address !== name ? address : undefined,
    trackingNum: servicio[`${end}TrackingNum`],
    observaciones: servicio[`${end}Observaciones`],
    url: webAddress(ubicacion),
  };
}

/** Places come from many hands: only web pages are opened. */
function webAddress(ubicacion: Ubicacion | null | undefined): string | undefined {
  const { url } = ubicacion ?? {};
  return url && /^https?:\/\//i.test(url) ? url : undefined;
}

const quoteState = ({ prestaciones }: Servicio) => prestaciones?.[0]?.detallePresupuesto?.presupuesto?.estado;

/** How a vehicle will be paid for: while the price is being agreed on, that is what there is to know. */
export function paymentLook(
  servicio: Servicio,
  { prestacion, paymentIcon, paymentColor }: VehicleView,
  allowsQuotes: boolean,
): { icon?: string; color?: string } {
  const state = quoteState(servicio);
  const isOpen = allowsQuotes && !!servicio.idCliente && servicio.tipo === TIPO_SERVICIO_RESERVA;
  if (!isOpen || state === undefined || state >= PRESUPUESTO_ACEPTADO) {
    // Before a ride is over that is no reason for red.
    const isEarly = paymentIcon === UNKNOWN_PAYMENT && !isOver(prestacion);
    return { icon: paymentIcon, color: isEarly ? 'muted' : paymentColor };
  }
  const color = state === PRESUPUESTO_PENDIENTE ? 'primary' : 'success';
  return { icon: 'assets/icon/presupuesto.svg', color };
}

/** The fleet that a vehicle was last handed to, or comes from. */
export function collaborationOf({
  derivada,
  liberada,
  colaboraciones = [],
}: Prestacion): { icon: string; name: string; last: Colaboracion } | undefined {
  const last = colaboraciones.at(-1);
  if (!last || !(derivada || liberada)) return undefined;
  const name = last.flotaReceptora?.nombre ?? last.flotaEmisora?.nombre ?? '';
  return { icon: liberada ? 'balloon-outline' : 'arrow-redo-outline', name, last };
}

/** The coupons that count for the trip. */
const couponsOf = ({ cuponesUsers = [] }: Servicio) =>
  (cuponesUsers as CuponUser[])
    .filter(({ idServicio }) => !idServicio || idServicio > 0)
    .map(({ cupon }) => ({
      title: cupon?.title ? `${cupon.title.path}.${cupon.title.key}` : 'generic.valor',
      valor: cupon?.valor ?? 0,
      format: isImporte(cupon) ? 'currency' : 'percent',
    }));

/** Where a client is reached: the person, and the company. */
const phonesOf = ({ user, empresa }: TripCliente): string[] =>
  [
    ...new Set([user?.telefono, empresa?.['telefono'] as string | undefined].filter((phone) => !!phone)),
  ] as string[];

/** A trip as its card tells it, with what can be done. */
export const tripCard = (view: TripView, servicio: Servicio, isCliente: boolean) => ({
  ...view,
  /** Those of its actions that have a button. */
  buttons: arrangeTripButtons(
    [...view.actions.filter((name) => !!TRIP_BUTTONS[name]), ...(view.canFacturar ? [FACTURAR] : [])],
    isCliente,
  ),
  kind: `servicio.tipo.${tiposServicio.find(({ value }) => value === servicio.tipo)?.display}`,
  awaitsQuoteAnswer: quoteState(servicio) === PRESUPUESTO_EMITIDO,
  wasCancelledByOffice: servicio.estado === SERVICIO_CANCELADO_ADMIN,
  creator: creatorOf(servicio),
  from: placeOf(servicio, 'recogida', isCliente),
  to: placeOf(servicio, 'destino', isCliente),
  phones: servicio.cliente ? phonesOf(servicio.cliente) : [],
  usaTarifas: usaTarifas(servicio.cliente),
  trazabilidad: loadTrazabilidad(servicio),
  coupons: couponsOf(servicio),
});
