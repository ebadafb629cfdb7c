/*
 * Describes how remembered cards are read, listed and edited. The list and the detail ask for the
 * same gateway account and pass their rows through the same `withMeta`, so a card looks alike in
 * both.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { PAGO_PASARELA } from '@core/constants/payments';
import type { ApiSearchClause } from '@core/entity/clauses';
import type { EntitySchema } from '@core/entity/entity-schema';
import { readJson } from '@core/util/json';
import type { PaymentCliente } from './pago.model';

/** The account through which something was paid. */
export const GATEWAY_ACCOUNT =
  'gatewaysCredentials{idGatewayCredentials}(idreg,idEmpresa,gatewayId,cardsIds,enabled,storeIdentifier)';

/** What the gateway says of the card comes as text. */
const withMeta = (row: PaymentCliente): PaymentCliente =>
  Object.assign(row, { meta: readJson(row.meta) as PaymentCliente['meta'] });

/**
 * `mapping` and `map` both need `withMeta`: `brandTarjeta` reads `meta.Ds_Card_Brand`, which plain
 * text doesn't have. The fixed `search` keeps out payments by other methods and cards that are not
 * stored. Apart from `idreg`, the form holds just what a client may change.
 */
export const paymentsClientesSchema: EntitySchema<PaymentCliente> = {
  name: { singular: 'paymentCliente', plural: 'paymentsClientes' },
  detail: {
    route: 'payment-cliente/:id',
    relations: GATEWAY_ACCOUNT,
    mapping: withMeta,
    frm: new FormGroup({
      idreg: new FormControl(),
      descripcion: new FormControl('', Validators.required),
      favorito: new FormControl(false),
    }),
  },
  list: {
    headerTitle: 'generic.metodosPago',
    // Cards come from paying, not from here.
    addNewText: 'generic.metodosPago',
    relations: GATEWAY_ACCOUNT,
    map: withMeta,
    orderBy: '-favorito,descripcion',
    filter: { pipe: 'descripcion', filterBehavior: 'local' },
    search: {
      AND: [
        ['idPayment', '=', PAGO_PASARELA],
        ['store', '=', 1],
      ],
    } as ApiSearchClause,
  },
};
