import type { GatewayCredentials as TripGateway } from '@app/servicios/servicio.model';
import type { Flag } from '@core/auth/driver-state';
import type { CurrencyRecord } from '@core/config/app-config';
import type { EntityRow } from '@core/entity/entity-schema';

/** A way to pay. */
export interface FormaPago {
  /** `idPayment` of what is paid. */
  value: number;
  /** Translation key. */
  display: string;
  enabled?: boolean;
  /** It can be chosen for what is paid later, or billed automatically. */
  pagoDemorado?: boolean;
  facturarAutomaticamente?: boolean;
}

/** A brand as gateways number them. */
export interface CardBrand {
  idreg: number;
  name: string;
}

/** The platform's settings of everything that is paid. */
export interface PaymentsSettings {
  cardBrands?: CardBrand[];
  formasPago?: FormaPago[];
  /** The method that each way of paying by invoice begins with. */
  defaultFormasPago?: Partial<Record<'pagoDemorado' | 'facturarAutomaticamente', number>>;
  notificarPagoPorApp?: boolean;
  currency?: CurrencyRecord;
}

/** An account with a payment gateway. */
export type GatewayCredentials = TripGateway & {
  /** Brands that it takes; a list, or its JSON text. */
  cardsIds?: unknown;
  /** The gateway hands back a number by which the card can be charged again. */
  storeIdentifier?: unknown;
};

/** A card that a client lets the gateway remember. Nothing of it is kept here but its brand and how the client calls it. */
export interface PaymentCliente extends EntityRow {
  idCliente?: number;
  idPayment?: number;
  idGatewayCredentials?: number | null;
  paymentCardId?: number | null;
  store?: Flag;
  descripcion: string;
  favorito?: Flag;
  /** What the gateway says of the card. */
  meta?: { Ds_Card_Brand?: string | number; [field: string]: unknown } | null;
  gatewayCredentials?: GatewayCredentials | null;
}
