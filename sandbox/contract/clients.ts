/*
 * Gives `contract` the texts for the client side of the API, one export for each group of calls.
 * Longer field lists are constants spliced into those texts. Where one call has several lines, a
 * request is held against the nearest form, so each form has to list its whole body.
 */
import { contract } from './contract.ts';

/** Who asks for taxis: companies, passengers, coupons, cards; and everybody's own devices. */

const COMPANY = `
  idFlota, tipo, entidad, codigo, nif, razonSocial, direccionFiscal, telefono, telefono2, email, tipoIva, descuento,
  comisionFija, comisionVariable, facturarComisiones, idCobroComisiones, pagoDemorado, idPagoDemorado,
  anticiparPagoDemorado, facturarAutomaticamente, enviarEmailAutomaticamente, periodoFacturacion, diaPago, diasGiro,
  cuentaBancaria, trazabilidad, observaciones, [created, deleted],
  idAtributosCliente, idRequisitosVehiculo, idRequisitosConductor,
  [atributosCliente { idreg, * }, requisitosVehiculo { idreg, * }, requisitosConductor { idreg, * }],
  clientes {
    idreg, idEmpresa, idUser, esAdminEmpresa, idReferido, [deleted, user, referido, flotas, flotasIds]
  }`;

/**
 * Creating a company and saving one share COMPANY and differ around it: the POST needs
 * `idReferido`, the PUT needs `idreg` in the body besides `id` in the query. The RECORD form of
 * the same call has its own list, so a field added to COMPANY doesn't reach it.
 */
export const companies = contract(`
  LIST    empresas/empresa?rel&[fields]&orderBy&idFlota
  POST    search/empresas?rel&[fields]&orderBy&limit clauses
  GET     empresa?id&rel&[fields]
  # Once it is stored, its people have the referral code.
  POST    empresa?rel&[idUser] { idReferido, ${COMPANY} }
  PUT     empresa?id&rel&[idUser] { idreg, ${COMPANY} }
  # One that drives.
  RECORD  empresa?rel&fields {
    idFlota, idCallCenter, tipo, entidad, codigo, nif, razonSocial, direccionFiscal, registroMercantil,
    prefixNumFactura, telefono, telefono2, email, tipoIva, tipoIrpf, descuento, cuotaFijaApp, variableApp,
    cuotaFijaFlota, variableFlota, facturarComisiones, repartoComision, idCobroComisiones,
    periodoFacturacion, diaPago, diasGiro, cuentaBancaria, observaciones
  }
  PUT     empresas.desvincularCodigoReferido?id { idreg }
  POST    empresas.vincularUsuario { email, idEmpresa }
  POST    empresas.desvincularUsuario { idUser, idEmpresa }
  POST    empresas.delegarUsuario { email }
  GET     misDatosFacturacion?fields&orderBy&limit&offset
  GET     misDatosFacturacion?id&fields
  LIST    clientes/cliente?rel&fields&orderBy&idFlota
  GET     cliente?id&rel
  PUT     clientes/<id> { idreg, esAdminEmpresa }
`);

/**
 * The minus signs take two fields out of `columns` again, so a body with `enteredBy` or `deleted`
 * is refused as unknown. The nested groups may be absent, but one that is sent needs its `idreg`;
 * the star lets other fields through.
 */
export const passengers = contract(`
  LIST    personas/persona?rel&orderBy&idFlota
  RECORD  persona?rel {
    columns, -enteredBy, -deleted,
    [atributosPersona { idreg, * }, requisitosVehiculo { idreg, * }, requisitosConductor { idreg, * }]
  }
  GET     findPasajeroCliente?idCliente&telefono&idPasajero
`);

export const coupons = contract(`
  LIST    cupones/cupon?orderBy
  RECORD  cupon { columns }
  GET     cuponesUsers?rel&[idServicio]
  POST    cuponesUsers { codigo, idServicio }
`);

/**
 * The singular and the plural are separate calls: `paymentCliente` takes `descripcion` and
 * `favorito`, `paymentsClientes` with an `id` takes `store` and `descripcion`.
 */
export const cards = contract(`
  POST    search/gatewaysCredentials clauses
  LIST    paymentsClientes/paymentCliente?rel&orderBy
  RECORD  paymentCliente?rel { descripcion, favorito }
  PUT     paymentsClientes?id { store, descripcion }
  DELETE  paymentsClientes?id
`);

const NOTICES = `idUser, idDevice, recibirCorreoReservaConfirmada, recibirCorreoReservaModificada,
  recibirCorreoReservaCancelada, allowPushNotifications, allowPushNotificationsWhenLoggedOut, allowSonidoPush,
  sonidoPush`;
/**
 * `password` is the one field a save may leave out.
 */
const SECURITY = `idUser, idDevice, allowStoreCredentials, allowBiometricValidation, enableTwoFactorAuthentication,
  sendEmailOnNewDevice, sendPushOnNewDevice, sendEmailOnChangeIp, sendPushOnChangeIp, [password]`;

/**
 * `PUT device` has two forms: one with `description`, one with `apiToken` and `apiExpiration`. The
 * names in braces make four searches out of one line, while each of the four has a RECORD of its
 * own for saving.
 */
export const devices = contract(`
  LIST    devices/device?orderBy
  GET     device?id
  PUT     device?id { idreg, description }
  # Closes its session.
  PUT     device?id { idreg, apiToken, apiExpiration }
  DELETE  device?id
  # Settings of the user, and of one device.
  POST    search/{deviceNotifications,deviceSecurity,deviceCalls,deviceWalkie}?orderBy clauses
  RECORD  deviceNotification { ${NOTICES} }
  RECORD  deviceSecurity { ${SECURITY} }
  RECORD  deviceCall { columns }
  RECORD  deviceWalkie { columns }
  GET     resolveWhoIsCalling?telephone&idUser
  LIST    calendarios/calendario?fields&orderBy
  GET     calendarios
  GET     calendario?id
  POST    calendario { idUser, calendario }
  DELETE  calendario?id
`);
