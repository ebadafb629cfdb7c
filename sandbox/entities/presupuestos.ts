/*
 * Keeps quotes and their priced lines as two linked tables: the quote holds state, dates and
 * total, while a line points to its quote and to the vehicle it prices. Sample quotes are built
 * backwards, with the line and the vehicle's link added before the quote is yielded. Later changes
 * pass through the saving hook, which refuses creation, takes out lines and filters the state.
 * What a user sees depends on the kind of user, and a line follows its quote.
 */
import { apiError } from '../engine/action.ts';
import { entity, type Row, type Seed, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { numberOf, removeLines } from '../trips/quotes.ts';
import { quoteListSettings } from '../trips/settings.ts';
import { fleetOf, seenWith, visibleTo } from './own-fleet.ts';

/** Most trips that are priced by quote have one. */
function* sampleQuotes({ random, rows, add }: Seed): Iterable<Values> {
  const trips = new Map(rows('servicios').map((trip) => [trip.idreg, trip]));
  const vehicles = rows('prestaciones').filter((vehicle) => vehicle['tipoImporte'] === 4);
  let idreg = 0;
  for (const vehicle of vehicles) {
    const trip = trips.get(Number(vehicle['idServicio'])) as Row;
    // Skipping comes before the counter moves, so the numbers have no gaps. The line below stores
    // this counter as its idPresupuesto before the quote exists, so it has to keep step with the
    // keys of the yielded rows.
    if (random.chance(0.25)) continue;
    idreg++;
    // A trip in state 9 gives a quote in state 3, one in state 0 gives 0 or 1 by chance, one in
    // state 5 gives 2.
    const estado = Number(trip['estado']) > 8 ? 3 : trip['estado'] === 0 ? random.int(0, 1) : 2;
    const concepto = ['Traslado', random.pick(['al aeropuerto', 'de empresa', 'de invitados'])].join(' ');
    const { recogida: fecha, created, idCliente } = trip;
    const price = { importeUnitario: vehicle['importe'], total: vehicle['importe'] };
    const line = { idPresupuesto: idreg, idPrestacion: vehicle.idreg, fecha, concepto, ...price };
    const idDetallePresupuesto = add('detallesPresupuesto', line).idreg;
    add('prestaciones', { ...vehicle, idDetallePresupuesto });
    const dates = estado ? { emision: created, vencimiento: fecha } : {};
    yield { idCliente, numero: numberOf(idreg), estado, importeTotal: vehicle['importe'], created, ...dates };
  }
}

/**
 * A client belongs to a fleet through their company or through their referral. Text that is no
 * number becomes NaN and matches neither.
 */
const ofFleet = (store: Store, value: string) => (row: Row) => {
  const client = store.table('clientes').get(row['idCliente']);
  const company = store.table('empresas').get(client?.['idEmpresa']);
  const referred = store.table('referidosFlotas').by('idReferido', client?.['idReferido']);
  return company?.['idFlota'] === Number(value) || referred.some((one) => one['idFlota'] === Number(value));
};

/** Prices of trips told to a client beforehand. */
export const presupuestos = entity({
  plural: 'presupuestos',
  singular: 'presupuesto',
  columns: {
    idCliente: null,
    numero: '',
    estado: 0,
    emision: null,
    vencimiento: null,
    importeTotal: 0,
    observaciones: null,
  },
  relations: ['detallesPresupuesto->detalles{idPresupuesto}'],
  cascade: ['detallesPresupuesto'],
  isOver: (row) => ![0, 1].includes(Number(row['estado'])),
  params: {
    idFlota: ofFleet,
  },
  visible: visibleTo({
    fleet: (user, store) => ofFleet(store, String(fleetOf(store, user))),
    // A quote reaches its client when it is issued.
    client: (user, store) => {
      const sees = seenWith('clientes', 'idCliente')(user, store);
      return (row) => row['estado'] !== 0 && !!sees?.(row);
    },
  }),
  // Whether a trip's price is agreed on.
  brings: ['idCliente', 'numero', 'estado', 'emision', 'vencimiento'],
  saving: (values, before, { store }) => {
    if (!before) throw apiError(400, 474, 'Un presupuesto se crea desde su servicio.');
    const lines = (values['detalles'] ?? []) as Values[];
    // A negative key marks a line for removal: keys 5 and -7 hand [7] to removeLines.
    removeLines(
      store,
      lines.flatMap(({ idreg }) => (Number(idreg) < 0 ? [-Number(idreg)] : [])),
    );
    // State 0 is the one state that passes; another one sent along is dropped without an error and
    // the remaining values are kept.
    const { estado, ...rest } = values;
    // A changed quote has to be issued again; everything else has an action.
    return estado === 0 ? { ...rest, estado, emision: null } : rest;
  },
  rows: sampleQuotes,
  userSettings: { presupuestosListSettings: quoteListSettings },
});

export const detallesPresupuesto = entity({
  plural: 'detallesPresupuesto',
  singular: 'detallePresupuesto',
  heldBy: [],
  visible: seenWith('presupuestos', 'idPresupuesto'),
  brings: 'all',
  columns: {
    idPresupuesto: null,
    idPrestacion: null,
    fecha: null,
    concepto: '',
    cantidad: 1,
    importeUnitario: 0,
    total: 0,
  },
  tell: () => {},
});
