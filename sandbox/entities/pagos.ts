/*
 * Holds the cards that clients can pay with, who may see them, and a lookup of those kept for
 * reuse. Clients see cards through their own `clientes` rows and a fleet sees those of clients
 * visible to it, while drivers and hotels see none. The sample cards belong to client 1.
 */
import { entity, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { seenWith, visibleTo } from './own-fleet.ts';
import { ownClients } from './personas.ts';
import { GATEWAY } from '../trips/codes.ts';

/** What a gateway says of a card: never its number. */
export const cardMeta = (brand: number | null) => JSON.stringify({ Ds_Card_Brand: String(brand ?? '') });

/** Cards that gateways remember for a client; those with `store` by the client's own wish. */
export const paymentsClientes = entity({
  plural: 'paymentsClientes',
  singular: 'paymentCliente',
  names: ['paymentsCliente'],
  writers: 'everybody',
  columns: {
    idCliente: null,
    idPayment: GATEWAY,
    idGatewayCredentials: null,
    paymentCardId: null,
    store: 0,
    descripcion: '',
    favorito: 0,
    meta: null,
  },
  relations: ['gatewaysCredentials{idGatewayCredentials}'],
  visible: visibleTo({
    fleet: seenWith('clientes', 'idCliente'),
    // The set of own clients is built once, before the rows are tested against it.
    client: (user, store) => {
      const own = ownClients(store, user);
      return (row) => own.has(row['idCliente']);
    },
  }),
  rows: ({ rows }) => {
    const accounts = rows('gatewaysCredentials');
    // `values` is spread last, so a card can override the defaults: the third takes the second
    // gateway account and a null `paymentCardId`, yet its `meta` still carries brand 0.
    const card = (descripcion: string, brand: number, values = {}) => ({
      idCliente: 1,
      idGatewayCredentials: accounts[0]?.idreg,
      paymentCardId: brand,
      store: 1,
      descripcion,
      meta: cardMeta(brand),
      ...values,
    });
    return [
      card('Visa de la empresa', 1),
      card('Tarjeta de casa', 2, { favorito: 1 }),
      card('Bizum', 0, { idGatewayCredentials: accounts[1]?.idreg, paymentCardId: null }),
    ];
  },
});

/**
 * One user may have several `clientes` rows, so the cards of them all are gathered before those
 * without `store` are dropped.
 */
export const storedCards = (store: Store, idUser: number): Row[] =>
  store
    .table('clientes')
    .by('idUser', idUser)
    .flatMap(({ idreg }) => store.table('paymentsClientes').by('idCliente', idreg))
    .filter((card) => card['store']);
