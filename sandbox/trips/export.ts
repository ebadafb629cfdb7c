/*
 * Turns a search for trips into a spreadsheet and hands it back as base64 text with its name and
 * type. `tripsSheet` runs the search with the caller's own call and body, then lets every entry of
 * `COLUMNS` read its cell from each row found. The cells come from paths through related rows,
 * from the fare, or from the invoice in the store.
 */
import { stringifyRelations } from '../../core/entity/relations.ts';
import { prestacionesListRelations } from '../../app/servicios/relations.ts';
import { fareOf } from '../billing/numbers.ts';
import { type Column, type Cell, SPREADSHEET, spreadsheet } from '../documents/spreadsheet.ts';
import type { Call } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { type Store, timestamp } from '../engine/store.ts';
import { answerEntity } from '../http/api.ts';

export interface FileAnswer {
  fileName: string;
  fileType: string;
  base64: string;
}

/**
 * The position is the trip's `estado`, so the order must stay as the codes have it: 8 reads
 * 'Realizado' and 10 'Cancelado admin'.
 */
const STATES = [
  ...['Pendiente', 'Confirmado', 'Asignado', 'Aceptado', 'En camino', 'Llegando', 'Esperando', 'En curso'],
  ...['Realizado', 'Cancelado usuario', 'Cancelado admin'],
];
/**
 * `tipo` counts from 1, hence the empty first entry.
 */
const TYPES = ['', 'Reserva', 'Solicitud', 'Parada', 'Calle'];

/** What stands at the end of a path of related rows. */
export const at = (row: Values, path: string): Cell =>
  path.split('.').reduce<unknown>((value, name) => (value as Values | null)?.[name], row) as Cell;
/**
 * `join` writes a missing part as nothing and `trim` removes the space left over, so a trip
 * without a client gets an empty cell, not the word undefined.
 */
const name = (row: Values, path: string) =>
  [at(row, `${path}.nombre`), at(row, `${path}.apellidos`)].join(' ').trim();
/**
 * With a T in place of the space the text is an ISO date and time, read as local time when it
 * names no zone. An empty value is passed on as it is.
 */
const moment = (value: Cell) => value && new Date(String(value).replace(' ', 'T'));

/** The line of an invoice on which the ride is. */
const lineOf = (store: Store, { idDetalleFactura }: Values) =>
  store.table('detallesFactura').get(idDetalleFactura);

const amount = (title: string, name: keyof ReturnType<typeof fareOf>) => ({
  title,
  width: 11,
  money: true,
  // The fare is worked out from the row and its invoice line together, once for each of the four
  // money columns.
  read: (row: Values, store: Store) => fareOf(row, lineOf(store, row))[name],
});

const COLUMNS: readonly (Column & { read: (row: Values, store: Store) => Cell })[] = [
  { title: 'Servicio', width: 10, read: (row) => at(row, 'servicio.idreg') },
  { title: 'Vehículo', width: 9, read: (row) => at(row, 'numVehiculo') },
  { title: 'Recogida', width: 17, read: (row) => moment(at(row, 'servicio.recogida')) },
  { title: 'Tipo', width: 10, read: (row) => TYPES[Number(at(row, 'servicio.tipo'))] },
  { title: 'Estado', width: 16, read: (row) => STATES[Number(at(row, 'servicio.estado'))] },
  { title: 'Cliente', width: 26, read: (row) => name(row, 'servicio.cliente.user') },
  { title: 'Empresa', width: 28, read: (row) => at(row, 'servicio.cliente.empresa.razonSocial') },
  { title: 'Origen', width: 40, read: (row) => at(row, 'servicio.recogidaUbicacion.direccion') },
  { title: 'Destino', width: 40, read: (row) => at(row, 'servicio.destinoUbicacion.direccion') },
  { title: 'Conductor', width: 26, read: (row) => name(row, 'proveedor.user') },
  { title: 'Matrícula', width: 11, read: (row) => at(row, 'vehiculo.matricula') },
  amount('Importe', 'importe'),
  amount('Descuento', 'descuento'),
  amount('Propina', 'propina'),
  amount('Total', 'total'),
  { title: 'Pagado', width: 8, read: (row) => (at(row, 'pagada') === 1 ? 'Sí' : 'No') },
  {
    title: 'Factura',
    width: 16,
    // A ride that is on no invoice falls back to an empty row, and its cell stays empty.
    read: (row, store) => at(store.table('facturas').get(lineOf(store, row)?.['idFactura']) ?? {}, 'numero'),
  },
];

/** The trips that a search finds, one line for each vehicle. */
export function tripsSheet(call: Call<unknown>): FileAnswer {
  const query = {
    rel: stringifyRelations(prestacionesListRelations),
    orderBy: 'servicio.recogida,servicio.idreg',
    groupBy: 'prestaciones',
  };
  // The spread keeps the rest of the caller's call, while method, path and query are replaced. The
  // order and the relations are therefore fixed here, and the caller's body decides which trips
  // are found.
  const search = { ...call, method: 'POST', path: 'search/pasajeros', query, body: call.body as Values };
  const rows = answerEntity(search) as Values[];
  // Headings and cells both follow the order of `COLUMNS`, so a column is added or moved in that
  // one place.
  const file = spreadsheet(
    'Servicios',
    COLUMNS,
    rows.map((row) => COLUMNS.map(({ read }) => read(row, call.store))),
  );
  return {
    fileName: `servicios-${timestamp().slice(0, 10)}.xlsx`,
    fileType: SPREADSHEET,
    base64: file.toString('base64'),
  };
}
