import { invoiceListSettings } from '../billing/settings.ts';
import { apiError, type Call } from '../engine/action.ts';
import { entity, isOutside, type Row, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { companiesOf, ownsItsFleet } from './empresas.ts';
import { allRows, fleetOf, seenWith, type Sight, visibleTo, workplaceOf } from './own-fleet.ts';

/** Invoices that a company of one's own has written or received. */
const concerning = (isOwn: (company: Row) => boolean, store: Store) => (row: Row) =>
  [row['idEmpresaReceptora'], row['idEmpresaEmisora']].some((id) => {
    const company = store.table('empresas').get(id);
    return !!company && isOwn(company);
  });

const ofWorkplace: Sight = (user, store) => {
  const own = workplaceOf(store, user);
  return concerning(({ idreg }) => idreg === own, store);
};

const visibleInvoices = visibleTo({
  fleet: (user, store) => {
    const fleet = fleetOf(store, user);
    return concerning(({ idFlota }) => idFlota === fleet, store);
  },
  client: (user, store) => {
    const own = companiesOf(store, user);
    return concerning(({ idreg }) => own.has(idreg), store);
  },
  driver: ofWorkplace,
  hotel: ofWorkplace,
});

/** Those that companies of a fleet have issued. Whoever works for one sees no others, and names the company itself. */
export const issuedIn = (store: Store, idFlota: unknown, user: Row | null): ((row: Row) => boolean) =>
  !idFlota || (user && isOutside(user))
    ? () => true
    : (row) => store.table('empresas').get(row['idEmpresaEmisora'])?.['idFlota'] === Number(idFlota);

const [DRAFT, , PAID] = [1, 2, 3];

const isOther = (values: Values, before: Row, name: string) =>
  values[name] !== undefined && values[name] !== before[name];

const NOT_LINES = new Set([
  'estado',
  'vencimiento',
  'vencimientoCheque',
  'pagado',
  'observaciones',
  'detalles',
]);

const ISSUED_LINES = 'La factura ya está emitida: sus líneas no cambian.';
const OF_LINE = [
  'idPrestacion',
  'cantidad',
  'importeUnitario',
  'baseImponible',
  'importeIva',
  'tipoIva',
  'total',
];
/** Whether a line would come to something else than what has gone out. */
const isOtherLine = (sent: Values, stored: Row | undefined) =>
  OF_LINE.some((name) => name in sent && Number(sent[name]) !== Number(stored?.[name])) ||
  String(sent['concepto'] ?? stored?.['concepto']) !== String(stored?.['concepto']);

/** Drafts are free; of what was issued only its payment and what it says of it can change. */
function keepIssued(values: Values, before: Row | undefined, { store, user }: Call): Values {
  const lines = (values['detalles'] ?? []) as Values[];
  const isIssued = Number(before?.['estado']) > DRAFT;
  // Also where whoever saves has read it before it was issued, and would have it open again.
  const isChanged = (line: Values) => isOtherLine(line, store.table('detallesFactura').get(line['idreg']));
  if (isIssued && lines.some(isChanged)) throw apiError(409, 409, ISSUED_LINES);
  if (isIssued) return Object.fromEntries(Object.entries(values).filter(([name]) => NOT_LINES.has(name)));
  const isRenumbered = ['numero', 'interno'].some((name) => before?.[name] && isOther(values, before, name));
  if (before?.['emitida'] && isRenumbered)
    throw apiError(409, 409, `La factura ya se emitió con el número ${String(before['numero'])}.`);
  const { numero, idEmpresaEmisora } = { ...before, ...values };
  const twin = store
    .table('facturas')
    .by('numero', numero)
    .find((one) => one.idreg !== before?.idreg && one['idEmpresaEmisora'] === idEmpresaEmisora);
  if (twin) throw apiError(409, 409, `Ya existe una factura con el número ${String(numero)}.`);
  return before ? values : { ...values, idCreador: user?.idreg };
}

/** Invoices; the trips' sample rows bring a year of them. */
export const facturas = entity({
  plural: 'facturas',
  singular: 'factura',
  visible: visibleInvoices,
  leadsAnywhere: ['idEmpresaReceptora', 'idEmpresaEmisora'],
  columns: {
    tipo: 2,
    idEmpresaReceptora: null,
    idEmpresaEmisora: null,
    numero: '',
    interno: null,
    estado: DRAFT,
    /** It has gone out once: also while it is corrected, nobody else gets its number. */
    emitida: 0,
    emision: null,
    vencimiento: null,
    vencimientoCheque: null,
    idPayment: 1,
    idGatewayCredentials: null,
    paymentCardId: null,
    cuentaBancariaReceptora: null,
    cuentaBancariaEmisora: null,
    importeBase: 0,
    descuento: 0,
    importeDescuento: 0,
    baseImponible: 0,
    detallesIncluyenIva: 0,
    tasas: 0,
    tipoIrpf: 0,
    importeIrpf: 0,
    importeTotal: 0,
    pagado: 0,
    periodo: null,
    comision: 0,
    importeComision: 0,
    idCreador: null,
    observaciones: null,
  },
  relations: [
    'empresas->empresaReceptora{idEmpresaReceptora}',
    'empresas->empresaEmisora{idEmpresaEmisora}',
    'detallesFactura->detalles{idFactura}',
    'users->creador{idCreador}',
  ],
  cascade: ['detallesFactura'],
  isOver: (row) => row['estado'] === PAID,
  params: { idFlota: issuedIn },
  required: ['numero', 'idEmpresaReceptora'],
  saving: keepIssued,
  notes: ({ estado }, before) => ({ emitida: Number(Number(estado) > DRAFT || !!before?.['emitida']) }),
  removing: (row) => {
    if (row['emitida']) throw apiError(409, 409, 'Una factura emitida no se puede eliminar.');
  },
  userSettings: { facturasListSettings: invoiceListSettings },
});

function refuseIssued(store: Store, line: Row): void {
  const invoice = store.table('facturas').get(line['idFactura']);
  if (Number(invoice?.['estado']) > DRAFT) throw apiError(409, 409, ISSUED_LINES);
}

export const detallesFactura = entity({
  plural: 'detallesFactura',
  singular: 'detalleFactura',
  // What it bills can be billed again.
  heldBy: [],
  visible: seenWith('facturas', 'idFactura'),
  columns: {
    idFactura: null,
    idPrestacion: null,
    numLinea: 1,
    fecha: null,
    concepto: '',
    cantidad: 1,
    importeUnitario: 0,
    baseImponible: 0,
    importeIva: 0,
    tipoIva: 0.1,
    total: 0,
    tasas: 0,
  },
  removing: (row, { store }) => refuseIssued(store, row),
  // Nothing is billed twice.
  saving: (values, before, { store }) => {
    if (before && isOtherLine(values, before)) refuseIssued(store, before);
    const vehicle = !before && store.table('prestaciones').get(values['idPrestacion']);
    if (vehicle && vehicle['idDetalleFactura']) throw apiError(409, 409, 'Este servicio ya está facturado.');
    return values;
  },
  // A commission's line names a vehicle, too, which stays on its client's invoice.
  saved: ({ idreg, idPrestacion }, before, { store }) => {
    if (idPrestacion && !before)
      store.table('prestaciones').change(idPrestacion, { idDetalleFactura: idreg });
  },
});

/** Accounts with which companies collect payments by app. */
export const gatewaysCredentials = entity({
  plural: 'gatewaysCredentials',
  singular: 'gatewayCredentials',
  // Whoever pays has to know which cards are taken.
  visible: visibleTo({ fleet: allRows, client: allRows, driver: allRows, hotel: allRows }),
  columns: { idEmpresa: null, gatewayId: 20, cardsIds: null, enabled: 1, storeIdentifier: '' },
  rows: ({ rows }) =>
    rows('empresas')
      .filter(ownsItsFleet)
      .flatMap((empresa) =>
        [20, 31].map((gatewayId) => ({
          idEmpresa: empresa.idreg,
          gatewayId,
          cardsIds: '[1,2]',
          storeIdentifier: `${empresa['codigo']}-${gatewayId}`,
        })),
      ),
});
