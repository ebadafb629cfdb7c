import { ALERTA_TIPO_24, ALERTA_TIPO_54 } from '@core/constants/notifications';
import {
  gatewayCardColor,
  gatewayCardIcon,
  PAGADA,
  PAGO_EFECTIVO,
  PAGO_FORMA_10,
  PAGO_PASARELA,
  PAGO_TPV,
  PAGO_TRANSFERENCIA,
} from '@core/constants/payments';
import {
  PASAJERO_ANONIMO,
  PASAJERO_PERSONA,
  PRESTACION_ANULADA,
  PRESTACION_REALIZADA,
  SERVICIO_REALIZADO,
} from '@core/constants/trips';
import { readJson } from '@core/util/json';
import { round } from '@core/util/number';
import type { Prestacion, Servicio, TripCliente, TripEmpresa, TripFlota } from '../servicio.model';
import { idFlotaOf, type TripContext } from './context';
import { horasUmbralAnularPago, isRecent, latestOf } from './times';

type Client = Pick<TripCliente, 'empresa'> | null | undefined;

/** Done or annulled: nobody drives it any more. */
export const isOver = ({ estado }: Prestacion): boolean => estado >= PRESTACION_REALIZADA;
/** Somebody called this vehicle off: it is nobody's. */
export const isAnnulled = ({ estado }: Pick<Prestacion, 'estado'>): boolean => estado === PRESTACION_ANULADA;
export const isPaid = ({ pagada }: Prestacion): boolean => pagada === PAGADA;
export const hasPrice = ({ importe }: Prestacion): boolean => Number(importe) > 0;
/** There is something to pay: a coupon may cover all of it. */
export const hasAmount = ({ importe, descuento }: Prestacion): boolean =>
  round(Number(importe) - Number(descuento ?? 0)) > 0;
/** The client's company pays later. */
export const paysLater = (cliente: Client): boolean => !!cliente?.empresa?.pagoDemorado;
/**
 * Whether whoever travels pays for the vehicle: always where there is no client, else as it follows from how the
 * passenger was chosen. A switch that somebody sets afterwards wins.
 */
export function passengerPays(
  cliente: TripCliente | null | undefined,
  tipoPasajero: number | null | undefined,
  persona?: { cargoPasajero?: unknown } | null,
): boolean {
  if (!cliente?.idreg) return true;
  if (tipoPasajero === PASAJERO_PERSONA) return !!persona?.cargoPasajero;
  return tipoPasajero === PASAJERO_ANONIMO && !cliente.empresa?.atributosCliente?.['usaTarifas'];
}

export const isFacturado = ({ prestaciones }: Servicio): boolean =>
  !!prestaciones?.some(({ idDetalleFactura }) => !!idDetalleFactura);

/** Whether what a driver collected can still be given back. */
export function canAnularPago(
  { user, settings, now }: TripContext,
  servicio: Servicio | undefined,
  prestacion: Prestacion | undefined,
): boolean {
  if (!servicio || !prestacion) return false;
  const isSeveral = (servicio.prestaciones?.length ?? 0) > 1;
  const own = servicio.notifications?.filter(
    ({ idPrestacion }) => !isSeveral || idPrestacion === prestacion.idreg,
  );
  // Each payment can be given back once.
  const last = latestOf(own, ALERTA_TIPO_24, ALERTA_TIPO_54);
  const collected = last?.idNotificationType === ALERTA_TIPO_24 ? last : undefined;
  const { proveedor, idPayment } = prestacion;
  const isOwn = !!proveedor?.idUser && proveedor.idUser === user.idreg;
  const isOfFleet = user.isAdmin && !!proveedor && proveedor.empresa?.idFlota === idFlotaOf(user);
  return (
    !!collected &&
    isRecent(collected.created, horasUmbralAnularPago(settings), now) &&
    isOver(prestacion) &&
    !isFacturado(servicio) &&
    (idPayment === PAGO_EFECTIVO || idPayment === PAGO_TPV) &&
    (isOwn || isOfFleet)
  );
}

export interface Collector {
  empresa?: TripEmpresa;
  flota?: TripFlota;
}

/** The one company that a done trip is paid to, with its fleet; neither when there are several. */
export function findEmpresaAndFlotaInequivocaPagoPorApp({ estado, prestaciones }: Servicio): Collector {
  if (estado < SERVICIO_REALIZADO) return {};
  const collectors = new Map<number | undefined, Collector>();
  for (const { vehiculo } of prestaciones ?? []) {
    const flota = vehiculo?.empresa?.flota ?? undefined;
    const empresa = flota?.empresa ?? vehiculo?.empresa;
    if (empresa && !collectors.has(empresa.idreg)) collectors.set(empresa.idreg, { empresa, flota });
  }
  const [only, other] = collectors.values();
  return only && !other ? only : {};
}

export function canPagarPorApp(servicio: Servicio | undefined): boolean {
  if (!servicio?.prestaciones?.length || paysLater(servicio.cliente)) return false;
  const isDue = servicio.prestaciones.some(
    (one) => isOver(one) && hasAmount(one) && !isPaid(one) && !one.cargoPasajero,
  );
  const { empresa, flota } = findEmpresaAndFlotaInequivocaPagoPorApp(servicio);
  if (!isDue || !empresa) return false;
  return (
    !!empresa.gatewaysCredentials?.some(({ enabled }) => !!enabled) || !!flota?.flotasConfig?.canPagarPorApp
  );
}

/** Nobody has said yet how it is to be paid for. */
export const UNKNOWN_PAYMENT = 'assets/icon/unknown-payment.svg';
const ICONS = new Map<number | null | undefined, string>([
  [PAGO_EFECTIVO, 'assets/icon/cash-outline.svg'],
  [PAGO_TPV, 'assets/icon/tpv.svg'],
  [PAGO_TRANSFERENCIA, 'assets/icon/bank-transfer.svg'],
  [PAGO_FORMA_10, 'assets/icon/ticket-outline.svg'],
]);

/** How a vehicle is paid for; an empty text when nothing is to be shown. */
export function paymentIcon(prestacion: Prestacion | null | undefined, cliente: Client): string | undefined {
  if (!prestacion) return undefined;
  const { pagada, cargoPasajero, idPayment, gatewayCredentials, paymentCardId } = prestacion;
  if (!pagada && cargoPasajero) return '';
  if (!pagada && paysLater(cliente)) return 'assets/icon/pago-demorado.svg';
  if (idPayment === PAGO_PASARELA) {
    return gatewayCredentials
      ? gatewayCardIcon(gatewayCredentials.gatewayId, paymentCardId)
      : 'assets/icon/cash-card.svg';
  }
  return ICONS.get(idPayment) ?? UNKNOWN_PAYMENT;
}

export function paymentColor(prestacion: Prestacion | null | undefined, cliente: Client): string | undefined {
  if (!prestacion) return undefined;
  const { idPayment, idGatewayCredentials, gatewayCredentials, paymentCardId } = prestacion;
  const isDue = !isPaid(prestacion) && isOver(prestacion) && hasAmount(prestacion);
  if (!idPayment || isDue) return paysLater(cliente) ? 'success' : 'danger';
  if (idGatewayCredentials && idPayment === PAGO_PASARELA) {
    return gatewayCardColor(gatewayCredentials?.gatewayId, paymentCardId) ?? 'dark';
  }
  if (idPayment === PAGO_EFECTIVO || idPayment === PAGO_TPV) return 'efectivo';
  return idPayment === PAGO_FORMA_10 ? 'highlighted' : 'dark';
}

export function importeColor(prestacion: Prestacion, cliente: Client): string {
  if (!hasAmount(prestacion)) return 'dark';
  if (isPaid(prestacion)) return 'success';
  if (!isOver(prestacion)) return 'dark';
  return paysLater(cliente) && !prestacion.cargoPasajero ? 'warning' : 'danger';
}

/** The theme's colour of a fixed price: whether what set it has been reported, until the ride is over. */
export function precioCerradoColor(prestacion: Prestacion | null | undefined): string {
  const data = prestacion && !isOver(prestacion) && readJson(prestacion.externalApi);
  if (!data) return '--color-step-950';
  return (data as { informat?: unknown }).informat ? '--color-success' : '--color-warning';
}
