import { entity } from '../engine/entity.ts';

/** Invoices; the trips' sample rows bring those of subscribers. */
export const facturas = entity({
  plural: 'facturas',
  singular: 'factura',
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
