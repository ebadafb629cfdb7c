import { entity, isOutside, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { companiesOf } from './empresas.ts';

/** Invoices that a company of one's own has written or received; an administrator's are those of the whole fleet. */
function visibleInvoices(user: Row, store: Store): ((row: Row) => boolean) | null {
  if (!isOutside(user)) return null;
  const companies = store.table('empresas');
  const [worker] = store.table('proveedores').by('idUser', user.idreg);
  const ofFleet = user['idAbstractRole'] === 5 && companies.declaration.visible?.(user, store);
  const own = companiesOf(store, user);
  const isOwn = (id: unknown) => {
    const company = companies.get(id);
    if (!company) return false;
    return ofFleet ? ofFleet(company) : own.has(company.idreg) || company.idreg === worker?.['idEmpresa'];
  };
  return (row) => isOwn(row['idEmpresaReceptora']) || isOwn(row['idEmpresaEmisora']);
}

/** Invoices; the trips' sample rows bring those of subscribers. */
export const facturas = entity({
  plural: 'facturas',
  singular: 'factura',
  visible: visibleInvoices,
  columns: {
    tipo: 2,
    idEmpresaReceptora: null,
    idEmpresaEmisora: null,
    numero: '',
    interno: null,
    estado: 1,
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
  ],
  cascade: ['detallesFactura'],
});

export const detallesFactura = entity({
  plural: 'detallesFactura',
  singular: 'detalleFactura',
  visible: (user, store) => {
    const sees = visibleInvoices(user, store);
    const invoices = store.table('facturas');
    return sees && ((row) => sees(invoices.get(row['idFactura']) ?? row));
  },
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
});

/** Accounts with which companies collect payments by app. */
export const gatewaysCredentials = entity({
  plural: 'gatewaysCredentials',
  singular: 'gatewayCredentials',
  columns: { idEmpresa: null, gatewayId: 20, cardsIds: null, enabled: 1, storeIdentifier: '' },
  rows: ({ rows }) =>
    rows('empresas')
      .filter((empresa) => empresa['tipo'] === 4)
      .flatMap((empresa) =>
        [20, 31].map((gatewayId) => ({
          idEmpresa: empresa.idreg,
          gatewayId,
          cardsIds: '[1,2]',
          storeIdentifier: `${empresa['codigo']}-${gatewayId}`,
        })),
      ),
});
