/*
 * Describes invoices and their lines to the generic list and detail pages: what is loaded with
 * them, which controls their forms have, and how rows are grouped and searched. The list adds two
 * computed fields to each row, the month it is grouped by and the counterpart it is searched by. A
 * filter on that counterpart has to be rewritten for the back-end, which knows only the two
 * companies.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { GATEWAY_ACCOUNT } from '@app/pagos/pagos.schema';
import { estadosFactura, FACTURA_PENDIENTE } from '@core/constants/invoices';
import { PAGO_EFECTIVO } from '@core/constants/payments';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { monthText } from '@core/localization/month-text';
import { datedControls } from '@core/pages/search/dated-search';
import { serverClock } from '@core/util/server-clock';
import { joiningOfInvoices } from './calculation/joining';
import type { DetalleFactura, Factura, FacturaRow } from './factura.model';

const { required } = Validators;
const text = (value: string | null = null) => new FormControl<string | null>(value);
/**
 * A function, as each amount needs a control of its own; one shared control would give all of them
 * the same value.
 */
const amount = () => new FormControl(0);

/**
 * Receiver and issuer share this selection in the detail, so a change to it applies to both.
 */
const UNUSED_OF_COMPANY =
  '-idCallCenter,idAtributosCliente,idRequisitosVehiculo,idRequisitosConductor,idCobroComisiones,telefono2,retenerIva,descuento,comision,cuentaContable,observaciones,created,updated,deleted';
/**
 * The name and the code must stay in here: the list's filter searches both through the
 * counterpart.
 */
const COMPANY = 'idreg,tipo,entidad,razonSocial,codigo,email,idFlota';

/** The list shows one side's counterpart; the back-end is asked for both companies. */
export const bothCompanies = (field: string): string =>
  field.replace(/^entidad\??\.(.*)$/, 'empresaReceptora.$1,empresaEmisora.$1');

/**
 * The detail's form is a single object, made when the module loads, while the filter's is made
 * anew at each reading. For the back-end, "entidad?.codigo" becomes
 * "empresaReceptora.codigo,empresaEmisora.codigo", and a field without that prefix, such as
 * "numero", goes through unchanged.
 */
export const facturasSchema: EntitySchema<FacturaRow> = {
  name: { singular: 'factura', plural: 'facturas' },
  detail: {
    headerTitle: 'facturas.factura',
    confirmDelete: { header: 'buttons.delete', message: 'factura.deleteMessage' },
    relations: [
      `empresa->empresaReceptora{idEmpresaReceptora}(${UNUSED_OF_COMPANY})`,
      `empresa->empresaEmisora{idEmpresaEmisora}(${UNUSED_OF_COMPANY})`,
      'user->creador{idCreador}(idreg,nombre,apellidos,idAbstractRole)',
      GATEWAY_ACCOUNT,
      'detallesFactura->detalles',
      ['prestacion{detallesFactura.idPrestacion}'],
    ],
    readOnReturn: true,
    joining: joiningOfInvoices,
    // What is asked of the fields, the page's rules say.
    frm: new FormGroup({
      idreg: new FormControl<number | typeof NEW>(NEW),
      tipo: new FormControl<number | null>(null),
      idEmpresaReceptora: new FormControl<number | null>(null, required),
      idEmpresaEmisora: new FormControl<number | null>(null),
      numero: text(''),
      interno: text(),
      estado: new FormControl(FACTURA_PENDIENTE),
      emision: text(),
      vencimiento: text(),
      vencimientoCheque: text(),
      idPayment: new FormControl<number | null>(PAGO_EFECTIVO),
      idGatewayCredentials: new FormControl<number | null>(null),
      paymentCardId: new FormControl<number | null>(null),
      cuentaBancariaReceptora: text(),
      cuentaBancariaEmisora: text(),
      importeBase: amount(),
      descuento: amount(),
      importeDescuento: amount(),
      baseImponible: amount(),
      detallesIncluyenIva: new FormControl<boolean | number>(false),
      tasas: amount(),
      tipoIrpf: amount(),
      importeIrpf: amount(),
      importeTotal: amount(),
      pagado: amount(),
      observaciones: text(),
    }),
  },
  list: {
    ofFleet: true,
    headerTitle: 'facturas.facturasCobro',
    addNewText: 'buttons.add',
    requestOnInit: false,
    fields: '-deleted',
    relations: [
      `empresa->empresaReceptora{idEmpresaReceptora}(${COMPANY})`,
      `empresa->empresaEmisora{idEmpresaEmisora}(${COMPANY})`,
      GATEWAY_ACCOUNT,
    ],
    orderBy: 'emision,numero',
    groupBy: 'mesVencimiento',
    menuId: 'facturas-list',
    loadingText: 'facturas.loading',
    // Writes into the row it was given instead of copying it. The page knows which side the list
    // is about, so it picks the company; where it has no such method, the counterpart stays
    // undefined. The names set here must match those in groupBy and in the filter's pipe.
    map: (row: FacturaRow, page: object) =>
      Object.assign(row, {
        mesVencimiento: monthText(row.vencimiento),
        entidad: (page as { entidad?(row: Factura): Factura['empresaEmisora'] }).entidad?.(row),
      }),
    filter: {
      pipe: ['interno?', 'numero', 'emision', 'vencimiento', 'entidad?.razonSocial', 'entidad?.codigo'],
      mapFilterBackend: bothCompanies,
      // Each reading builds another group, so two lists don't share what was typed. Whoever needs
      // the values later has to keep the group it got.
      get frm() {
        return new FormGroup(datedControls(estadosFactura));
      },
    },
  },
};

/** The form in which a line is written; lines have no pages of their own. */
export const detallesFacturaSchema: EntitySchema<DetalleFactura> = {
  name: { singular: 'detalleFactura', plural: 'detallesFactura' },
  detail: {
    headerTitle: 'facturaDetalle.title',
    confirmDelete: false,
    // Built at each reading, so a line starts with the server's date of that moment rather than
    // that of the module's loading, and no two lines share controls. Reading it twice gives two
    // unconnected forms, so keep the first. The key of the invoice and the line number start empty
    // though they are required: they must be filled in before the form is valid.
    get frm() {
      return new FormGroup({
        idreg: new FormControl<number | typeof NEW>(NEW),
        idFactura: new FormControl<number | typeof NEW | null>(null, required),
        idPrestacion: new FormControl<number | null>(null),
        numLinea: new FormControl<number | null>(null, required),
        fecha: new FormControl(serverClock.today()),
        concepto: new FormControl('', required),
        cantidad: new FormControl(1, required),
        importeUnitario: new FormControl(0, required),
        baseImponible: new FormControl(0),
        importeIva: new FormControl(0),
        tipoIva: new FormControl(0),
        total: new FormControl(0, required),
        tasas: new FormControl(0),
      });
    },
  },
};
