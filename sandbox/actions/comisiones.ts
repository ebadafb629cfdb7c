/*
 * Serves the chains of collaborations, the commission spreadsheet, and the referral codes by which
 * fleets find each other. The export reuses the ordinary search of commissions and only adds
 * joins, order and columns. The two referral actions look a code up in the same table, one to
 * picture it and the other to resolve it to a fleet.
 */
import { stringifyRelations } from '../../core/entity/relations.ts';
import { qrPicture } from '../documents/qr.ts';
import { type Cell, type Column, SPREADSHEET, spreadsheet } from '../documents/spreadsheet.ts';
import { action, apiError } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { seenRow } from '../engine/rights.ts';
import { timestamp } from '../engine/store.ts';
import { agreementOf } from '../entities/colaboraciones.ts';
import { ownsFleet } from '../entities/own-fleet.ts';
import { answerEntity } from '../http/api.ts';
import { at } from '../trips/export.ts';

/**
 * The names before the braces are the members under which each fleet's id and name hang in the
 * answer.
 */
const BOTH_FLEETS = stringifyRelations([
  'flotas->flotaEmisora{idFlotaEmisora}(idreg,nombre)',
  'flotas->flotaReceptora{idFlotaReceptora}(idreg,nombre)',
]);

/** One hand of a chain comes with the whole chain, first hand first, whoever asks. */
export const colaboracion = action('GET colaboracion', (call) => {
  const { store, query, answer } = call;
  const links = store.table('colaboraciones');
  // The right to see is checked for the link asked for; the rest of the chain follows from its
  // `idPrestacion`. The copy in the next step keeps `sort` from reordering the array that the
  // table returned.
  const row = seenRow(call, links, query['id']);
  const chain = [...links.by('idPrestacion', row['idPrestacion'])].sort(
    (one, other) => Number(one['nivel']) - Number(other['nivel']),
  );
  const colaboraciones = chain.map((link) => answer('colaboraciones', link, BOTH_FLEETS, ''));
  return { ...answer('colaboraciones', row), colaboraciones };
});

/**
 * The position is the number in `tipo`, so the order must stay: 1 is 'Prestación de servicios', 5
 * is 'Penalización'. The blank first entry stands for 0.
 */
const TYPES = ['', 'Prestación de servicios', 'Variable App', 'Variable Flota', 'Colaboración'].concat(
  ...['Penalización', 'Cliente', 'Comercial'],
);

/**
 * Each column brings its own `read`, so heading and cell cannot get out of step. Dotted paths need
 * their relation in `JOINED`. The share is kept as a fraction and shown as a percentage with two
 * decimals: 0.0725 becomes 725, then 7.25.
 */
const COLUMNS: readonly (Column & { read: (row: Values) => Cell })[] = [
  { title: 'Fecha', width: 17, read: (row) => new Date(String(row['created']).replace(' ', 'T')) },
  { title: 'Servicio', width: 10, read: (row) => at(row, 'prestacion.idServicio') },
  { title: 'Tipo', width: 24, read: (row) => TYPES[Number(row['tipo'])] },
  { title: 'Empresa emisora', width: 30, read: (row) => at(row, 'empresaEmisora.razonSocial') },
  { title: 'Empresa deudora', width: 30, read: (row) => at(row, 'empresaReceptora.razonSocial') },
  { title: 'Base', width: 11, money: true, read: (row) => Number(row['baseImponible']) },
  { title: '%', width: 7, read: (row) => Math.round(Number(row['comision']) * 10_000) / 100 },
  { title: 'Comisión', width: 11, money: true, read: (row) => Number(row['total']) },
  { title: 'Factura', width: 16, read: (row) => at(row, 'detalleFactura.factura.numero') },
];
/**
 * The invoice hangs on the detail row, so its relation goes through `detalleFactura`, which has to
 * be joined with its `idFactura`.
 */
const JOINED = stringifyRelations([
  'empresas->empresaEmisora{idEmpresaEmisora}(razonSocial)',
  'empresas->empresaReceptora{idEmpresaReceptora}(razonSocial)',
  'prestacion{idPrestacion}(idServicio)',
  'detalleFactura{idDetalleFactura}(idFactura)',
  ['factura{detalleFactura.idFactura}(numero)'],
]);

export const exportarComisiones = action<unknown>('POST comisiones.exportarExcel', (call) => {
  // Placed after the client's own query, so these joins and this order win over what was sent; its
  // other parameters stay in force.
  const query = { ...call.query, rel: JOINED, orderBy: 'created,prestacion.idServicio' };
  const body = call.body as Values;
  // Goes through the same search as the list, with the client's filter as the body.
  const rows = answerEntity({ ...call, path: 'search/comisiones', query, body }) as Values[];
  const lines = rows.map((row) => COLUMNS.map(({ read }) => read(row)));
  return {
    fileName: `comisiones-${timestamp().slice(0, 10)}.xlsx`,
    fileType: SPREADSHEET,
    base64: spreadsheet('Comisiones', COLUMNS, lines).toString('base64'),
  };
});

/** The picture that a client holds the telephone up to. */
export const qrReferido = action('GET qrReferido', ({ store, query }) => {
  const [code] = store.table('referidos').by('codigoReferido', query['codigoReferido']);
  if (!code) throw apiError(404, 404, 'No existe este código de referido.');
  // The picture is made from the stored spelling of the code, not from the one in the query.
  return { data: `data:image/png;base64,${qrPicture(String(code['codigoReferido']))}` };
});

interface Search {
  idFlotaEmisora: number;
  codigoReferidoReceptora: string;
}

/** Whose code it is: one finds another fleet by what that fleet hands out. */
export const selectFlotaReceptora = action<Search>('POST derivados.selectFlotaReceptora', (call) => {
  const { store, user, body } = call;
  const { idFlotaEmisora, codigoReferidoReceptora } = body;
  // Comes before the lookup, so that somebody without rights to the issuing fleet learns nothing
  // about which codes exist.
  if (!user || !ownsFleet(user, idFlotaEmisora, store))
    throw apiError(400, 482, "No tiene permisos para crear filas en la entidad 'derivados'.");
  // People type codes by hand, so outer spaces and case do not count. That is why the rows are
  // compared one by one here instead of through `by`.
  const typed = String(codigoReferidoReceptora).trim().toUpperCase();
  const code = store
    .table('referidos')
    .all()
    .find((one) => String(one['codigoReferido']).toUpperCase() === typed);
  if (!code) throw apiError(404, 474, 'derivado.codigoReferidoDesconocido');
  const links = store.table('referidosFlotas').by('idReferido', code.idreg);
  // A code must lead to exactly one fleet; one without a fleet gets the same error as one with
  // several.
  if (links.length !== 1) throw apiError(409, 474, 'derivado.codigoReferidoMultiple');
  const [{ idFlota }] = links;
  if (idFlota === idFlotaEmisora) throw apiError(409, 474, 'derivado.errorConSiMismo');
  if (agreementOf(store, idFlotaEmisora, idFlota)) throw apiError(409, 474, 'derivado.derivacionYaExiste');
  // Only id and name leave this action, since the other fleet is not the caller's own.
  const fleet = (id: unknown) => {
    const row = store.table('flotas').get(id);
    return { idreg: row?.idreg, nombre: row?.['nombre'] };
  };
  return { flotaEmisora: fleet(idFlotaEmisora), flotaReceptora: fleet(idFlota) };
});
