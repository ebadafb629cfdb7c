import {
  GATEWAY_ADDONS,
  GATEWAY_BIZUM,
  GATEWAY_PAYPAL,
  GATEWAY_REDSYS,
  GATEWAY_STRIPE,
  gatewayBrand,
  gatewayCardColor,
  gatewayCardIcon,
  PAGO_EFECTIVO,
  PAGO_PASARELA,
  PAGO_TPV,
  PAGO_TRANSFERENCIA,
} from '@core/constants/payments';

type Id = number | null | undefined;

const ACTIONS: Readonly<Record<number, string>> = {
  [GATEWAY_REDSYS]: 'servicios.payment.redsys',
  [GATEWAY_PAYPAL]: 'servicios.payment.paypal',
  [GATEWAY_BIZUM]: 'servicios.payment.bizum',
  [GATEWAY_STRIPE]: 'servicios.payment.stripe',
  [GATEWAY_ADDONS]: 'servicios.payment.addons',
};

/** The back-end's page of a gateway, which is also the permission to pay there; empty for an unknown one. */
export const gatewayAction = (gatewayId: Id): string => ACTIONS[gatewayId ?? 0] ?? '';

/** What is wrong with a gateway or a brand that the tables don't know, for the console. */
export function unknownGateway(gatewayId: Id, paymentCardId: Id): string | undefined {
  if (!gatewayAction(gatewayId)) return `Unknown payment gateway (${gatewayId}).`;
  return gatewayBrand(gatewayId, paymentCardId)
    ? undefined
    : `Unknown paymentCardId (${paymentCardId}) for gateway (${gatewayId}).`;
}

const ICONS: Readonly<Record<number, string>> = {
  [PAGO_TRANSFERENCIA]: 'assets/icon/bank-transfer.svg',
  [PAGO_TPV]: 'assets/icon/tpv.svg',
};

export function paymentIcon(idPayment: Id, gatewayId?: Id, paymentCardId?: Id): string {
  if (idPayment !== PAGO_PASARELA) return ICONS[idPayment ?? 0] ?? 'assets/icon/cash-outline.svg';
  return gatewayId ? gatewayCardIcon(gatewayId, paymentCardId) : 'assets/icon/cash-card.svg';
}

/** A named colour; nothing where the theme's text colour is meant. */
export function paymentColor(idPayment: Id, gatewayId?: Id, paymentCardId?: Id): string | undefined {
  if (idPayment === PAGO_PASARELA || idPayment === PAGO_TRANSFERENCIA) {
    return gatewayId ? gatewayCardColor(gatewayId, paymentCardId) : 'primary';
  }
  return idPayment === PAGO_TPV || idPayment === PAGO_EFECTIVO ? 'efectivo' : undefined;
}
