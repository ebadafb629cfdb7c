/*
 * Describes what can be asked about trips and what can be done with them, from reading and storing
 * to offers, quotes and flights. Small functions and constants write the parts that many bodies
 * share, and contract() parses the finished texts on import. Some bodies list each member and
 * refuse others; those built on WHOLE name a few and let the rest through with a star.
 */
import { contract } from './contract.ts';

/** Trips, what is done with them, offers, quotes and flights. */

const vehicle = (own: string, ofPassenger: string) => `prestaciones {
  idreg, [
    idServicio, numVehiculo, estado, idProveedor, idVehiculo, vehiculo, cobro, cargoPasajero, tipoPasajero,
    fueraTurno, idPayment, idGatewayCredentials, gatewayCredentials, gatewaysCredentials, paymentCardId,
    importe, descuento, propina, suplemento, tasas, comisionCliente, tipoImporte, externalApi, pagada,
    derivada, liberada, impedirFacturacionCliente, impedirFacturacionProveedor,
    valoracionConductor, valoracionVehiculo, valoracionObservaciones, observacionesConductor,
    idDetallePresupuesto, detallePresupuesto, idDetalleFactura, detalleFactura, detallesFactura, colaboraciones,
    idRequisitosPersona, requisitosPersona, idRequisitosVehiculo, requisitosVehiculo,
    idRequisitosConductor, requisitosConductor, created, updated, deleted ${own}
  ],
  [pasajeros { idreg, idPersona, [idPrestacion ${ofPassenger}] }]
}`;

/**
 * Gives one end of the trip its prefix: end('destino') asks for destinoIdUbicacion and six more,
 * while the record destinoUbicacion may stay away.
 */
const end = (name: string) => `
  ${name}IdUbicacion, ${name}IdDireccion, ${name}Direccion, ${name}Descripcion, ${name}Seleccion,
  ${name}TrackingNum, ${name}Observaciones, [${name}Ubicacion]`;

/** The trip as it was read, with who changes it. */
const WHOLE = '{ idreg, idModifier, prestaciones { idreg, * }, * }';

/**
 * The body of servicio has no star at any level, so a member that is added to a trip has to be
 * added here too, or storing it becomes a fault. The looser validateFecha ends in stars, and names
 * idregNew merely as a member that may be there.
 */
export const trips = contract(`
  # Of passengers only whom they link; nothing that exists only while a trip is edited.
  RECORD  servicio?rel {
    idModifier, idCliente, idCreador, tipo, estado, recogida, llegada, numVehiculos,
    ${end('recogida')}, recogidaEquipajeFacturado, ${end('destino')},
    [cliente, creador, sistema, numGrupo, esPrecioCerrado, trazabilidad, precioCerradoData, idRoute],
    [route { [idreg, data, distance, duration, created, updated, deleted] }],
    [idServicioAnterior, idServicioSiguiente, idRequisitosCliente, requisitosCliente, cuponesUsers],
    [created, updated, deleted], ${vehicle('', '')}
  }
  # One whose creation got no answer is looked for.
  POST    search/servicios?rel&orderBy&limit clauses
  POST    servicios.validateDireccion {
    direccion {
      [descripcion, direccion, idDireccion, idUbicacion, autocomplete, observaciones, seleccion],
      ubicacion {
        lat, lng, [idreg, descripcion, direccion, codigoPostal, idPoblacion, poblacion, infraestructura, parada]
      }
    },
    step, seleccion, servicio { idreg, * }
  }
  POST    servicios.validateFecha {
    idreg, idCliente, tipo, recogida, recogidaIdUbicacion, destinoIdUbicacion,
    prestaciones { idreg, [idregNew], * }, *
  }
  PUT     servicios.saveConductorPosition?id { coords, action, idPrestacion }
  GET     servicios.llegandoDurations
  POST    servicios.exportarExcel clauses
  POST    servicios.imprimirTicket { email, servicio { idreg, * }, prestacion { idreg, * } }
  POST    search/notifications?rel&orderBy&[limit]&[offset] clauses
  LIST    pasajeros/pasajero?rel&orderBy&groupBy
`);

/**
 * A path may hold one group in braces, and each name in it becomes a call with the same parameters
 * and body. cancelar has two forms: with idServicioContra and no prestaciones it misses one member
 * of WHOLE but fits the shorter line. In finalizar the star stands outside prestaciones, so an
 * unknown member passes on the trip and is a fault on a vehicle.
 */
export const tripActions = contract(`
  PUT     servicios.{presupuestar,enviarOfertas,pagarPorApp,cancelar,edit.changeCliente}?id&rel ${WHOLE}
  # Only what changes.
  PUT     servicios.cancelar?id&rel { idreg, idModifier, idServicioContra }
  PUT     servicios.cambiarTipo?id&rel { idreg, idModifier, tipo }
  PUT     servicios.edit.estado?id&rel { idreg, idModifier, estado }
  PUT     servicios.edit.recogida?id&rel { idreg, idModifier, recogida, llegada }
  PUT     servicios.edit.llegada?id&rel { idreg, idModifier, llegada }
  PUT     servicios.aceptarOferta?id&rel { idServicio, idOferta }
  PUT     servicios.undoPendientesPasarela?id&rel { idreg, [idModifier], prestaciones { idreg, * }, * }

  # With the one vehicle that it is about.
  PUT     servicios.{confirmar,aceptar,rechazar,enCamino,llegando,esperando,iniciar,liberar}?id&rel ${WHOLE}
  PUT     servicios.{asignar,asignarDisponible,desasignar,anular,suplementos,valorar}?id&rel ${WHOLE}
  PUT     servicios.derivar?id&rel&flotasReceptoras ${WHOLE}
  # The back-end works out what there is to pay.
  PUT     servicios.finalizar?id&rel { idreg, idModifier, ${vehicle(', proveedor', ', persona')}, * }
  PUT     servicios.edit.{estadoConductor,observacionesConductor,pasajero}?id&rel ${WHOLE}
  PUT     servicios.edit.{importe,formaPago,cargoPasajero}?id&rel ${WHOLE}
  PUT     servicios.payment.{efectivo,tpv}?id&rel&[forzarPago] ${WHOLE}
  PUT     servicios.{anularPagoConductor,cancelarProcesoPago}?id&rel ${WHOLE}
`);

/**
 * Sending enviada is a fault in POST and PUT alike. The other columns have to be there, except in
 * a row with an idreg when the check is told that empty columns were left out.
 */
export const offers = contract(`
  LIST    ofertas/oferta?orderBy
  RECORD  oferta { columns, -enviada }
`);

/**
 * Names idreg itself, because the plain PUT lines that use it add nothing; only RECORD puts it in.
 * Each entry of detalles needs its own idreg as well.
 */
const QUOTE = `{
  idreg, idCliente, numero, estado, emision, vencimiento, importeTotal, observaciones,
  detalles {
    idreg, idPresupuesto, idPrestacion, fecha, concepto, cantidad, importeUnitario, total, [created, updated, deleted]
  }
}`;

/**
 * emitir has two forms: the whole quote with rel, or idServicio without a body. In the second an
 * empty record still counts as no body, while one with any member is a fault.
 */
export const quotes = contract(`
  LIST    presupuestos/presupuesto?rel&fields&orderBy&[idFlota]
  GET     presupuesto?id&rel
  PUT     presupuesto?id&rel ${QUOTE}
  DELETE  presupuesto?id
  PUT     presupuestos.{emitir,aceptar,rechazar,cancelar}?id&rel ${QUOTE}
  # From one of its trips.
  PUT     presupuestos.emitir?id&idServicio
`);

/**
 * None of the three parameters is in brackets, so leaving one out is a fault.
 */
export const flights = contract(`
  GET     flightStats?direccion&vuelo&fecha
`);
