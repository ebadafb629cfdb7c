/*
 * Creates, issues and prints invoices. Billing a trip stores each invoice with its lines and ties
 * every billed prestacion to its line, which is what stops a second billing. Issuing moves
 * complete drafts from DRAFT to ISSUED and sorts the rest into resent or left out. The printed
 * lists and tax forms take a side, collected or paid; the VAT list and the yearly declaration get
 * their rows from side, which applies role, fleet, dates and visibility together.
 */
import {
  declaration,
  invoiceDocument,
  linesOf,
  listDocument,
  SIDES,
  vatDocument,
} from '../billing/documents.ts';
import { nextNumber, prefixOf } from '../billing/numbers.ts';
import { action, apiError, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { mayPointTo, mayWrite, ownRow, refused, seenRow } from '../engine/rights.ts';
import type { Store } from '../engine/store.ts';
import { issuedIn } from '../entities/facturas.ts';
import { CLIENT } from '../entities/own-fleet.ts';
import { settleTrip } from '../trips/saving.ts';

const [DRAFT, ISSUED] = [1, 2];
const COLLECTED = 1;
const SUPER = 2;

interface Billing {
  facturas: (Values & { detalles?: Values[] })[];
  servicio?: Values;
}

/** Numbers and stores the invoices of a trip; whoever is to pay them has them by mail. */
export const facturarServicio = action<Billing>('POST facturas.facturarServicio', (call) => {
  const { store, body, user } = call;
  const invoices = store.table('facturas');
  const companies = store.table('empresas');
  const lines = body.facturas.flatMap(({ detalles = [] }) => detalles);
  // All or nothing: two offices may have chosen the same trips.
  for (const { idPrestacion } of lines) {
    const vehicle = seenRow(call, store.table('prestaciones'), idPrestacion);
    if (vehicle['idDetalleFactura']) throw apiError(409, 409, 'Este servicio ya está facturado.');
  }
  // An invoice without lines is refused, and a client may only bill to a company that mayPointTo
  // allows.
  const bills = ({ detalles = [], idEmpresaReceptora }: Billing['facturas'][number]) =>
    detalles.length > 0 &&
    (user?.['idAbstractRole'] !== CLIENT || mayPointTo(call, companies, idEmpresaReceptora));
  // One invoice that fails refuses them all, before anything is stored.
  if (!body.facturas.every(bills)) throw refused(invoices, 'add');
  // The check against stored lines cannot see a repeat within the same request, as nothing is
  // saved yet. Lines for 7, 7 and 9 make a set of 2, fewer than 3, and are refused.
  if (new Set(lines.map(({ idPrestacion }) => idPrestacion)).size < lines.length)
    throw apiError(400, 474, 'Un servicio se factura una sola vez.');
  let isMailed = false;
  // The idreg that was sent is dropped so that it does not reach the new row, and the lines are
  // held back for their own table.
  for (const { detalles = [], idreg: _, ...sent } of body.facturas) {
    const { idEmpresaEmisora, emision } = sent;
    const numero = nextNumber(store, prefixOf(companies.get(idEmpresaEmisora), emision), idEmpresaEmisora);
    // What bills itself has no author.
    const idCreador = sent['periodo'] === 0 ? null : user?.idreg;
    // The spread comes first, so that the number and author worked out here win over any that were
    // sent.
    const { idreg: idFactura } = invoices.add({ ...sent, numero, idCreador });
    // Stays true once one receiver wants mail; the answer holds for the whole request, not for
    // each invoice.
    isMailed ||= !!companies.get(sent['idEmpresaReceptora'])?.['enviarEmailAutomaticamente'];
    for (const { idreg: _new, ...line } of detalles) {
      const { idreg: idDetalleFactura } = store.table('detallesFactura').add({ ...line, idFactura });
      // The link back to the line is what the check at the top reads the next time somebody bills
      // this prestacion.
      store.table('prestaciones').change(Number(line['idPrestacion']), { idDetalleFactura });
    }
  }
  // Comes last, when all lines of the trip are stored and linked.
  if (body.servicio) settleTrip(store, Number(body.servicio['idreg']), user);
  return { sendMail: isMailed };
});

interface Numbering {
  field: 'numero' | 'interno';
  emision: string;
  idProveedor: number;
  prefix?: string;
}

export const nextNumero = action<Numbering>('POST facturas.nextNumero', ({ body, store }) => {
  // Without a prefix the year of emision makes one: a date in 2024 gives 2024-R.
  const { emision, field, idProveedor, prefix = `${emision.slice(0, 4)}-R` } = body;
  // For interno the last argument is false, so the number is not asked for a given idProveedor.
  return { data: nextNumber(store, prefix, field === 'numero' && idProveedor) };
});

interface Issuing {
  facturas: Values[];
}

/**
 * Sends invoices to whoever pays them, drafts for the first time. Those that say nothing yet, drafts of others and those
 * that come to another amount than whoever sends them has read are left out.
 */
export const emitir = action<Issuing>('POST facturas.emitir', (call) => {
  const { body, store } = call;
  const results = { emitidas: [] as number[], reemitidas: [] as number[], descartadas: [] as number[] };
  for (const { idreg, importeTotal } of body.facturas) {
    const invoice = ownRow(call, 'facturas', idreg);
    // An amount that was not sent is not compared. Both sides become numbers, so "12.50" equals
    // 12.5.
    const isOther = importeTotal !== undefined && Number(importeTotal) !== Number(invoice['importeTotal']);
    const receiver = store.table('empresas').get(invoice['idEmpresaReceptora']);
    const isDraft = invoice['estado'] === DRAFT;
    const isIncomplete = !linesOf(store, invoice).length || !receiver?.['nif'];
    // The order matters. An incomplete invoice is left out in any state, but amount and issuer are
    // tested for drafts only: one already issued goes to reemitidas even when the amount sent
    // differs.
    if (isIncomplete || (isDraft && (isOther || !isIssuer(call, invoice))))
      results.descartadas.push(invoice.idreg);
    else if (!isDraft) results.reemitidas.push(invoice.idreg);
    else {
      // Only here does the state change; an invoice that is resent keeps the one it has.
      store.table('facturas').change(invoice.idreg, { estado: ISSUED });
      results.emitidas.push(invoice.idreg);
    }
  }
  return { results };
});

/** The platform, the people of the company that bills, and whoever operates its fleet. */
function isIssuer({ store, user }: Call<unknown>, { idEmpresaEmisora }: Row): boolean {
  if (user?.['idAbstractRole'] === SUPER) return true;
  const [worker] = store.table('proveedores').by('idUser', user?.idreg);
  if (!worker) return false;
  const fleet = store.table('empresas').get(idEmpresaEmisora)?.['idFlota'];
  const operated = store.table('flotasOperadas').by('idProveedor', worker.idreg);
  // Without the test on fleet, a company that has none could match an operated row whose idFlota
  // is empty as well.
  return (
    worker['idEmpresa'] === idEmpresaEmisora || operated.some(({ idFlota }) => !!fleet && idFlota === fleet)
  );
}

interface Printing {
  factura: Values;
  options: { watermark: string };
}

/** On paper stands what stands on the page, saved or not. */
export const facturaPdf = action<Printing>('POST facturas.print.facturaPdf', (call) => {
  const { body, store } = call;
  // The rest makes a new object, so the deletions below leave the request's body as it was.
  const { detalles, ...sent } = body.factura;
  const stored = seenRow(call, store.table('facturas'), sent['idreg']);
  // Who writes no invoices prints them as they are addressed.
  if (!mayWrite(call, store.table('facturas'), stored))
    for (const name of ['idEmpresaEmisora', 'idEmpresaReceptora']) delete sent[name];
  // Lines with a negative idreg are not printed. The negated test keeps those without a number,
  // since NaN < 0 is false. An empty list prints no lines; only a missing one falls back to the
  // stored lines.
  const lines = (detalles as Row[] | undefined)?.filter(({ idreg }) => !(Number(idreg) < 0));
  const sheet = { invoice: { ...stored, ...sent }, lines: lines ?? linesOf(store, stored) };
  return invoiceDocument(store, sheet, body.options.watermark);
});

type Asking = Pick<Call, 'query' | 'store' | 'user'>;

/** Types of the invoices that the platform's people, and clients, find on each side. */
const TYPES = { platform: { collected: [1, 2, 3], paid: [4] }, client: { collected: [7, 8], paid: [1, 2] } };

/** The invoices of one side, chosen as the list chooses them for whoever asks: a company sees to its own. */
export function side({ query, store, user }: Asking, tipo: number, from: string, to: string): Row[] {
  const table = store.table('facturas');
  // Without a user or a visibility rule this is falsy, and the filter below then lets every row
  // pass this test.
  const sees = user && table.declaration.visible?.(user, store);
  const isOfFleet = issuedIn(store, query['idFlota'], user);
  const isOfSide = sideOf(store, user, tipo === COLLECTED);
  return table.all().filter((row) => {
    const emision = String(row['emision']).slice(0, 10);
    // One that is open again to be corrected has gone out all the same.
    const isDue = !!row['emitida'] && emision >= from && emision <= to;
    // Both ends of the span count. The dates are compared as text, which works because they run
    // year, month, day.
    return isDue && isOfSide(row) && isOfFleet(row) && (!sees || sees(row));
  });
}

/**
 * Returns a test for one row, so that the role and the worker are looked up once and not for each
 * invoice.
 */
function sideOf(store: Store, user: Row | null, isCollected: boolean): (row: Row) => boolean {
  const role = Number(user?.['idAbstractRole']);
  // Low roles and clients are told apart by invoice type. Anybody else, also a missing user whose
  // role is NaN, goes by the company of their worker row.
  if (role < 5 || role === CLIENT) {
    const types = TYPES[role === CLIENT ? 'client' : 'platform'][isCollected ? 'collected' : 'paid'];
    return (row) => types.includes(Number(row['tipo']));
  }
  const [worker] = store.table('proveedores').by('idUser', user?.idreg);
  const column = isCollected ? 'idEmpresaEmisora' : 'idEmpresaReceptora';
  // Who has no worker row finds no invoices.
  return (row) => !!worker && row[column] === worker['idEmpresa'];
}

const sideFor = (tipo: number) => SIDES[tipo === COLLECTED ? 'collected' : 'paid'];

export const printList = action<{ tipo: number; facturas: Values[] }>('POST facturas.print.list', (call) => {
  const table = call.store.table('facturas');
  // Each invoice is fetched anew by its id, so the list shows stored values and not those that
  // were sent.
  const invoices = call.body.facturas.map(({ idreg }) => seenRow(call, table, idreg));
  return listDocument(call.store, sideFor(call.body.tipo).title, invoices);
});

interface Vat {
  tipo: number;
  options: {
    periodo: 'ejercicio' | 'trimestre' | 'fechas';
    trimestre: Record<string, boolean>;
    ejercicio: number | string;
    emisionDesde: string;
    emisionHasta: string;
  };
}
const QUARTERS = ['primero', 'segundo', 'tercero', 'cuarto'];

export const printIva = action<Vat>('POST facturas.print.iva', (call) => {
  const { options, tipo } = call.body;
  const { periodo, trimestre, ejercicio, emisionDesde, emisionHasta } = options;
  // If several quarters are marked, the first in the order of QUARTERS counts.
  const quarter = QUARTERS.findIndex((name) => trimestre[name]);
  const month = (number: number) => String(number).padStart(2, '0');
  // The second quarter has index 1 and gives months 04 to 06. Day 31 serves for every month as an
  // upper bound, since the dates are only compared as text.
  const [from, to] = {
    ejercicio: [`${ejercicio}-01-01`, `${ejercicio}-12-31`],
    trimestre: [`${ejercicio}-${month(3 * quarter + 1)}-01`, `${ejercicio}-${month(3 * quarter + 3)}-31`],
    fechas: [emisionDesde, emisionHasta],
  }[periodo];
  const span = [from, to].map((date) => date.split('-').reverse().join('/')).join(' a ');
  const title = `Listado de I.V.A. de ${span}`;
  return vatDocument(call.store, title, sideFor(tipo), side(call, tipo, from, to));
});

export const modelo347 = action<{ tipo: number; ejercicio: number }>(
  'POST facturas.print.modelo347',
  (call) => {
    const { ejercicio, tipo } = call.body;
    const invoices = side(call, tipo, `${ejercicio}-01-01`, `${ejercicio}-12-31`);
    return declaration(call.store, ejercicio, sideFor(tipo), invoices);
  },
);
