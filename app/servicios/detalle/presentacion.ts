import { PRESUPUESTO_ACEPTADO, PRESUPUESTO_EMITIDO, PRESUPUESTO_PENDIENTE } from '@core/constants/quotes';
import { TIPO_VALOR_IMPORTE } from '@core/constants/coupons';
import { TIPO_SERVICIO_RESERVA } from '@core/constants/trips';
import { fullName } from '@core/util/text';
import { creatorOf } from '../reglas/display';
import type { VehicleView } from '../reglas/view';
import type { Colaboracion, Prestacion, Servicio, TripCliente, Ubicacion } from '../servicio.model';

export interface Place {
  /** What one reads first. */
  title: string;
  /** The address, where the title is a name. */
  address?: string;
  trackingNum?: string | null;
  observaciones?: string | null;
  url?: string;
}

/** One end of a trip. Clients know their places by name, the staff reads addresses aloud. */
export function placeOf(servicio: Servicio, end: 'recogida' | 'destino', isCliente: boolean): Place {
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

/** Who asked for the trip, in words. */
export const creatorName = (servicio: Servicio): string => fullName(creatorOf(servicio));

const quoteState = ({ prestaciones }: Servicio) => prestaciones?.[0]?.detallePresupuesto?.presupuesto?.estado;

export const awaitsQuoteAnswer = (servicio: Servicio): boolean =>
  quoteState(servicio) === PRESUPUESTO_EMITIDO;

/** How a vehicle will be paid for: while the price is being agreed on, that is what there is to know. */
export function paymentLook(
  servicio: Servicio,
  { paymentIcon, paymentColor }: VehicleView,
  allowsQuotes: boolean,
): { icon?: string; color?: string } {
  const state = quoteState(servicio);
  const isOpen = allowsQuotes && !!servicio.idCliente && servicio.tipo === TIPO_SERVICIO_RESERVA;
  if (!isOpen || state === undefined || state >= PRESUPUESTO_ACEPTADO) {
    return { icon: paymentIcon, color: paymentColor };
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

interface CouponUse {
  idServicio?: number | null;
  valor?: number | null;
  cupon?: { tipoValor?: number; valor?: number; title?: { path: string; key: string } | null } | null;
}

/** The coupons that count for the trip. */
export const couponsOf = ({ cuponesUsers = [] }: Servicio) =>
  (cuponesUsers as CouponUse[])
    .filter(({ idServicio }) => !idServicio || idServicio > 0)
    .map(({ cupon }) => ({
      title: cupon?.title ? `${cupon.title.path}.${cupon.title.key}` : 'generic.valor',
      valor: cupon?.valor ?? 0,
      format: cupon?.tipoValor === TIPO_VALOR_IMPORTE ? 'currency' : 'percent',
    }));

/** Where a client is reached: the person, and the company. */
export const phonesOf = ({ user, empresa }: TripCliente): string[] =>
  [
    ...new Set([user?.telefono, empresa?.['telefono'] as string | undefined].filter((phone) => !!phone)),
  ] as string[];
