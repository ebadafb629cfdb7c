/*
 * Declares, in the small notation that `contract` reads, which requests about invoices,
 * commissions and fleet agreements are calls, with their parameters and body fields. The field
 * lists of an invoice and its lines are spliced into the texts as the module loads, so they stand
 * above their use. Square brackets mark what a request may leave out; an unbracketed field must be
 * there, though it may be null.
 */
import { contract } from './contract.ts';

/** Invoices, commissions, and what fleets agree on with each other. */

const INVOICE = `
  tipo, idEmpresaReceptora, idEmpresaEmisora, numero, interno, estado, emision, vencimiento, vencimientoCheque,
  idPayment, idGatewayCredentials, paymentCardId, cuentaBancariaReceptora, cuentaBancariaEmisora,
  importeBase, descuento, importeDescuento, baseImponible, detallesIncluyenIva, tasas, tipoIrpf, importeIrpf,
  importeTotal, pagado, observaciones`;
/**
 * Goes into both `factura` and `facturas.facturarServicio`, so a field added here is at once
 * required in both.
 */
const LINE = `idreg, idFactura, idPrestacion, numLinea, fecha, concepto, cantidad, importeUnitario, baseImponible,
  importeIva, tipoIva, total, tasas`;

/**
 * INVOICE has no `idreg`: a RECORD takes one on a PUT without listing it, while
 * `facturas.facturarServicio` is a plain POST and has to name it.
 */
export const invoices = contract(`
  LIST    facturas/factura?rel&fields&orderBy&idFlota
  # Removed lines come with a negative key.
  RECORD  factura?rel { ${INVOICE}, detalles { ${LINE}, [created, updated, deleted] } }
  POST    search/prestaciones?rel&limit&offset clauses
  POST    facturas.nextNumero { tipo, emision, field, idProveedor, [prefix] }
  POST    facturas.emitir { facturas { idreg, * }, options { showAlert, formato, watermark } }
  POST    facturas.print.facturaPdf { options { formato, watermark }, factura { idreg, * } }
  POST    facturas.print.list { tipo, facturas { idreg, * } }
  POST    facturas.print.iva?idFlota {
    tipo,
    options {
      periodo, trimestre { primero, segundo, tercero, cuarto }, ejercicio, emisionDesde, emisionHasta
    }
  }
  POST    facturas.print.modelo347?idFlota { tipo, ejercicio }
  POST    facturas.facturarServicio {
    facturas {
      idreg, periodo, comision, importeComision, ${INVOICE}, detalles { ${LINE}, created, updated }
    },
    [servicio { idreg, * }]
  }
`);

export const commissions = contract(`
  LIST    comisiones/comision?rel&orderBy&idFlota&idEmpresa
  GET     comision?id&rel
  POST    comisiones.exportarExcel?idFlota clauses
`);

/**
 * `columns` stands for the table's own columns, so `derivado` follows its table, and `referido`
 * adds the nested links.
 */
export const collaborations = contract(`
  LIST    colaboraciones/colaboracion?rel&orderBy&idFlota
  GET     colaboracion?id&rel
  # One row for each code, with its links inside.
  LIST    referidosFlotas/referidoFlota?rel&orderBy&idFlota&groupBy
  RECORD  referido?rel { columns, referidosFlotas { idreg, idReferido, idFlota } }
  GET     qrReferido?codigoReferido
  LIST    derivados/derivado?rel&orderBy
  RECORD  derivado?rel { columns }
  POST    derivados.selectFlotaReceptora { idFlotaEmisora, codigoReferidoReceptora }
`);
