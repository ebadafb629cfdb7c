import type { CodeOption } from './option';

/** `cobro` of a rendered service: who collects it. */
export const COBRO_APP = 1;
export const COBRO_PROVEEDOR = 2;
export const COBRO_FLOTA = 3;

export const GATEWAY_REDSYS = 20;
export const GATEWAY_PAYPAL = 30;
export const GATEWAY_BIZUM = 31;
export const GATEWAY_STRIPE = 32;
export const GATEWAY_ADDONS = 40;

/** Names, shown without translation. */
export const gateways: CodeOption[] = [
  { value: GATEWAY_REDSYS, display: 'RedSys' },
  { value: GATEWAY_PAYPAL, display: 'Paypal' },
  { value: GATEWAY_BIZUM, display: 'Bizum' },
  { value: GATEWAY_STRIPE, display: 'Stripe' },
  { value: GATEWAY_ADDONS, display: 'Addons' },
];

/** Brands of stored payment cards. */
export const CARD_VISA = 1;
export const CARD_MASTERCARD = 2;
export const CARD_AMEX = 8;

/** Names, shown without translation. */
export const paymentCards: CodeOption[] = [
  { value: CARD_VISA, display: 'Visa' },
  { value: CARD_MASTERCARD, display: 'Mastercard' },
  { value: CARD_AMEX, display: 'American Express' },
];

/** Payment methods: `idPayment`. */
export const PAGO_EFECTIVO = 1;
/** To the issuer's account. */
export const PAGO_TRANSFERENCIA = 2;
/** From the receiver's account. */
export const PAGO_DOMICILIADO = 3;
export const PAGO_TALON = 4;
export const PAGO_PAGARE = 5;
export const PAGO_GIRO = 6;
export const PAGO_TPV = 7;
export const PAGO_PASARELA = 9;
export const PAGO_FORMA_10 = 10;

/** `pagada` of a rendered service; the last one while a gateway payment is under way. */
export const NO_PAGADA = 0;
export const PAGADA = 1;
export const PENDIENTE_PASARELA = 2;

/** The `api_code` with which the back-end asks for a driver payment to be forced. */
export const API_CODE_FORZAR_PAGO = 4402;

const CARD_NAMES: Readonly<Record<number, string>> = {
  [CARD_VISA]: 'visa',
  [CARD_MASTERCARD]: 'mastercard',
  [CARD_AMEX]: 'amex',
};
const GATEWAY_NAMES: Readonly<Record<number, string>> = {
  [GATEWAY_PAYPAL]: 'paypal',
  [GATEWAY_BIZUM]: 'bizum',
  [GATEWAY_STRIPE]: 'stripe',
};

/** Whose icon and colour stand for a payment over a gateway: the gateway's, or the card's. Nothing for unknown ones. */
export function gatewayBrand(gatewayId?: number | null, paymentCardId?: number | null): string | undefined {
  if (gatewayId !== GATEWAY_REDSYS && gatewayId !== GATEWAY_ADDONS) return GATEWAY_NAMES[gatewayId ?? 0];
  if (paymentCardId) return CARD_NAMES[paymentCardId];
  return gatewayId === GATEWAY_REDSYS ? 'redsys' : undefined;
}

export const gatewayCardIcon = (gatewayId?: number | null, paymentCardId?: number | null): string =>
  `assets/icon/${gatewayBrand(gatewayId, paymentCardId) ?? 'cash'}-card.svg`;

/** A named colour; nothing where the theme's text colour is meant. */
export const gatewayCardColor = (
  gatewayId?: number | null,
  paymentCardId?: number | null,
): string | undefined =>
  gatewayBrand(gatewayId, paymentCardId) ?? (gatewayId === GATEWAY_REDSYS ? 'redsys' : undefined);
