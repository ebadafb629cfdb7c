/*
 * Plays the payment page of a trip, driven by the `outcome` in the query. Without a known outcome
 * the page marks the services as held and offers links that call the same address again with one.
 * Paying and refusing write the result to the unpaid rows, settle the trip, tell the user of the
 * session about it and redirect to a result page. The query has to carry the token, the trip and
 * the services at each step.
 */
import type { ServerResponse } from 'node:http';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { cardMeta } from '../entities/pagos.ts';
import type { Sandbox } from '../sandbox.ts';
import { tellAbout } from '../trips/people.ts';
import { settleTrip } from '../trips/saving.ts';
import { pathOf, readQuery } from './messages.ts';
import { GATEWAY } from '../trips/codes.ts';

const PAGE = '/api/servicios.payment.';
/** Where a payment ends, with what is read there. */
const RESULTS: Readonly<Record<string, string>> = {
  '/pasarela/pagorealizado': 'Pago realizado.',
  '/pasarela/pagoerroneo': 'El pago no se ha realizado.',
};
/**
 * Values of `pagada` on a service row. Anything but PAID still counts as owed, HELD included.
 */
const [OPEN, PAID, HELD] = [0, 1, 2];
const ALREADY_PAID = 'Este servicio ya está pagado.';
/** Seconds after which a slow gateway answers. */
const LATE_ANSWER_AFTER_S = 20;

/** The page of a payment gateway: pays, refuses, answers late, or is closed without a word. */
export function answerGateway(sandbox: Sandbox, url: string, response: ServerResponse): boolean {
  // The result pages come first, since they need neither a token nor a trip.
  const result = RESULTS[pathOf(url)];
  if (result) return show(response, 200, `<p>${result} Puede cerrar esta ventana.</p>`);
  if (!url.startsWith(PAGE)) return false;
  const { outcome, ...query } = readQuery(url);
  const { store, clock } = sandbox;
  const [session] = store.table('sessions').by('token', query['token']);
  const trip = session && store.table('servicios').get(query['id']);
  if (!trip) return show(response, 404, 'No se ha encontrado el pago.');
  const by = store.table('users').get(session['idUser']) ?? null;
  // The driver may have been paid while this page was open, or the bank took its time.
  const owed = () =>
    (query['idprs'] ?? '')
      .split(';')
      .flatMap((id) => store.table('prestaciones').get(id) ?? [])
      .filter(({ pagada }) => pagada !== PAID);

  // Looks up what is owed at the moment of the call, so rows paid meanwhile keep their values. The
  // trip is settled once, after the last row has changed.
  const settle = (values: Values) => {
    for (const { idreg } of owed()) store.table('prestaciones').change(idreg, values);
    settleTrip(store, trip.idreg, null);
  };
  const tell = (type: number, data: Values) =>
    tellAbout(store, trip, type, by ? [by.idreg] : [], { data, needToSolve: 1 });
  const pay = () => {
    // A late payment runs 20 seconds after the check below, so what is owed is looked at again:
    // paid in the meantime, it ends as an error and not as a second payment.
    if (!owed().length) return tell(25, { errorFound: ALREADY_PAID });
    settle({
      propina: tipOf(store, query),
      pagada: PAID,
      idPayment: GATEWAY,
      idGatewayCredentials: Number(query['idgc']),
      paymentCardId: Number(query['idci']) || null,
    });
    const brand = Number(query['idci']) || null;
    // A query with `idpc` already names a stored card, so none is added.
    const idPaymentCliente = query['idpc'] ? null : rememberCard(store, trip, query['idgc'], brand);
    tell(26, { pendiente: true, brand, ...(idPaymentCliente && { idPaymentCliente }) });
  };

  // Stands before any outcome: reloading a link after the payment gives 409 and changes nothing.
  if (!owed().length) return show(response, 409, ALREADY_PAID);
  if (outcome === 'pay') pay();
  else if (outcome === 'late') clock.after(LATE_ANSWER_AFTER_S, pay);
  else if (outcome === 'refuse') {
    settle({ pagada: OPEN });
    tell(25, { errorFound: 'La tarjeta ha sido rechazada.' });
  } else {
    settle({ pagada: HELD });
    // `query` has lost its old outcome above and keeps the rest, so the next request finds the
    // same session, trip and services.
    const link = (name: string, text: string) =>
      `<a href="${escape(`${pathOf(url)}?${new URLSearchParams({ ...query, outcome: name })}`)}">${text}</a>`;
    return show(
      response,
      200,
      `${link('pay', 'Pagar')} ${link('refuse', 'Rechazar')} ${link('late', 'Responder tarde')}`,
    );
  }
  response.writeHead(302, {
    Location: `/pasarela/${outcome === 'refuse' ? 'pagoerroneo' : 'pagorealizado'}`,
  });
  response.end();
  return true;
}

/** The client names a tip by its place among those that the fleet offers, 0 being none. */
function tipOf(store: Store, { idft, prop }: Readonly<Record<string, string>>): number {
  const config = store.table('flotasConfig').get(store.table('flotas').get(idft)?.['idFlotaConfig']);
  const offered = JSON.parse(String(config?.['propinas'] ?? '[]')) as number[];
  // With "[5,10,15]" offered, `prop` 2 reads index 1 and gives 10; 0 reads index -1, finds nothing
  // and gives 0.
  return offered[Number(prop) - 1] ?? 0;
}

/** What can be charged again waits for the client to say whether it is kept. */
function rememberCard(store: Store, trip: Row, idGatewayCredentials: unknown, brand: number | null) {
  const account = store.table('gatewaysCredentials').get(idGatewayCredentials);
  // Only an account with a `storeIdentifier` can keep cards; for others there is no new row and
  // the notice goes without its key.
  if (!account?.['storeIdentifier']) return null;
  const card = { idGatewayCredentials: account.idreg, paymentCardId: brand, meta: cardMeta(brand) };
  return store.table('paymentsClientes').add({ ...card, idCliente: trip['idCliente'] }).idreg;
}

/**
 * The ampersand goes first, or the one in `&quot;` would be escaped again.
 */
const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

/**
 * Returns true so that a caller can answer and report the request as handled in one statement.
 */
function show(response: ServerResponse, status: number, content: string): true {
  response.writeHead(status, {
    'Content-Type': 'text/html; charset=utf-8',
    'Referrer-Policy': 'no-referrer',
  });
  response.end(
    `<!doctype html><meta charset="utf-8"><title>Pasarela de pago</title><h1>Pasarela de pago</h1>${content}`,
  );
  return true;
}
