import type { GatewayCredentials } from '@app/pagos/pago.model';
import { gatewayAction } from '@app/pagos/reglas/gateways';
import { gatewayCardColor, gatewayCardIcon, gateways, PAGADA, paymentCards } from '@core/constants/payments';
import { readJson } from '@core/util/json';
import { hasAmount } from '../reglas/payments';
import { sumOfVehicles } from '../reglas/prices';
import type { Prestacion, Servicio } from '../servicio.model';

/** One way to pay: an account of a gateway, with a brand of card where the account tells them apart. */
export interface GatewayCard {
  idGatewayCredentials: number;
  idEmpresa?: number;
  gatewayId: number;
  paymentCardId: number | null;
  /** The gateway hands back a number by which the card can be charged again. */
  storeIdentifier: boolean;
  name: string;
  card: string;
  /** Permission to use it, and the path of the gateway's page. */
  action: string;
  icon: string;
  color?: string;
}

export function gatewayCards(account: GatewayCredentials): GatewayCard[] {
  const { idreg, idEmpresa, gatewayId, storeIdentifier } = account;
  const brands = readJson(account.cardsIds) as (number | null)[] | null | undefined;
  return (brands?.length ? brands : [null]).map((paymentCardId) => ({
    idGatewayCredentials: idreg,
    idEmpresa,
    gatewayId,
    paymentCardId,
    storeIdentifier: !!storeIdentifier,
    name: gateways.find(({ value }) => value === gatewayId)?.display ?? '',
    card: paymentCards.find(({ value }) => value === paymentCardId)?.display ?? '',
    action: gatewayAction(gatewayId),
    icon: gatewayCardIcon(gatewayId, paymentCardId),
    color: gatewayCardColor(gatewayId, paymentCardId),
  }));
}

const isOwed = (one: Prestacion) => !one.cargoPasajero && hasAmount(one);

/** What a payment is for: also what a gateway holds from one that was left half-way. */
const owedOf = ({ prestaciones = [] }: Servicio): Prestacion[] =>
  prestaciones.filter((one) => isOwed(one) && one.pagada !== PAGADA);

/** With a tip as a fraction of it. */
export const amountDue = (servicio: Servicio, propina = 0): number =>
  sumOfVehicles(owedOf(servicio).map((one) => ({ ...one, propina })));

export const isAllPaid = ({ prestaciones = [] }: Servicio): boolean =>
  prestaciones.every((one) => one.pagada === PAGADA || !isOwed(one));

export interface PaymentRequest {
  card: GatewayCard;
  /** Place of the chosen tip among those offered. */
  propinaIndex?: number;
  token: string;
  idPaymentCliente?: number;
  idFlota?: number;
}

/**
 * The address of the gateway's page. It carries the session: it is opened, and neither shown nor kept. The back-end
 * reads the parameters in this order.
 */
export function gatewayAddress(api: string, servicio: Servicio, request: PaymentRequest): string {
  const { card, propinaIndex, token, idPaymentCliente, idFlota } = request;
  const parameters = [
    ['id', servicio.idreg],
    ['prop', propinaIndex === undefined ? 0 : propinaIndex + 1],
    ['token', token],
    ['idpc', idPaymentCliente ?? ''],
    ['idgc', card.idGatewayCredentials],
    ['idci', card.paymentCardId],
    [
      'idprs',
      owedOf(servicio)
        .map(({ idreg }) => idreg)
        .join(';'),
    ],
    ['idft', idFlota ?? 0],
  ];
  const query = parameters.map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`);
  return `${api}/${card.action}?${query.join('&').replaceAll('%3B', ';')}`;
}
