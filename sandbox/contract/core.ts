/*
 * Turns lines of text into the calls the console may make, gathered into one Contract per subject.
 * Shared member lists are spliced into the text before contract() parses it; that happens on
 * import, so a line that can't be read throws there. A ContractCheck later files the calls by
 * method and path, and a request passes when it fits one of the forms filed under its name.
 */
import { contract } from './contract.ts';

/** The console itself: settings, session, people, rights and notifications. */

const SETTINGS = 'usuarios,conductores,turnos,areas,servicios,presupuestos,situacionFlota';
/**
 * Together with SETTINGS inside one pair of braces this makes ten paths, from usuariosListSettings
 * to colaboracionesListSettings. Neither list may hold a blank, because a path ends at the first
 * one.
 */
const ACCOUNTING_SETTINGS = 'facturas,comisiones,colaboraciones';

export const shell = contract(`
  GET     blobs?[userSettings]
  POST    {${SETTINGS},${ACCOUNTING_SETTINGS}}ListSettings { idBlob, idUser, key, version, value }
  POST    help { idx, sep }
  GET     checkAppVersion?id&platform&version
  GET     checkAppMantinance
  GET     legal?idLang
  POST    contactar { nombre, apellidos, telefono, email, mensaje }
  POST    search/lang clauses
  GET     i18n?lang
`);

const DEVICE = 'device { platform, operatingSystem, osVersion, isVirtual, uuid, isoCode, langCode, * }';

/**
 * Two forms of login stand side by side, and the one with the fewest faults is reported. A body
 * with email, pin and device but no blobs parameter has four faults against the first form and
 * none against the second, so it passes.
 */
export const session = contract(`
  # Both versions are those held here: empty asks for all.
  POST    login?blobs&[userSettings] { [idLang], email, password, allowStoreCredentials, ${DEVICE} }
  # With the PIN of a forgotten password.
  POST    login?[blobs]&[userSettings] { [idLang], email, pin, ${DEVICE} }
  POST    passwordRecoveryPIN { [idLang], email, pin, ${DEVICE} }
  POST    refreshToken?[blobs]&[userSettings] { token }
  GET     logout
  POST    register {
    nombre, apellidos, telefono, telefono2, email, codigoReferido, password, idAbstractRole, idLang
  }
  # Where it goes, only when that isn't what is stored.
  POST    sendPin { validationType, [telefono, email] }
  POST    validate { phonePin, emailPin, googleAuthPin, telefono, email }
  GET     googleAuth?[generate]
  PUT     users.acceptPolicy?id
`);

export const rights = contract(`
  GET     permissions?idRole
  GET     permissions?idUser
  POST    permissions { idRole, permissions { denied, granted } }
  POST    permissions { idUser, permissions { denied, granted } }
  # Those that roles are made of are never listed, so there is always a clause.
  POST    search/roles?[rel]&fields&[limit]&[offset] clauses
  POST    search/role?id&rel&fields clauses
  RECORD  role?rel { columns, -permissions }
`);

/**
 * Brackets excuse a member, not what its own braces ask for. USER brackets this whole record, so
 * an account without direccion passes, while an empty direccion misses direccion.tipo and
 * direccion.idUbicacion.
 */
export const PLACE = `direccion {
  [idreg], tipo, idUbicacion,
  [descripcion, direccion, observaciones, seleccion, favorito, idCliente, idEmpresa, idPersona],
  [created, updated, deleted],
  [ubicacion {
    [idreg], descripcion, direccion, codigoPostal, idPoblacion, lat, lng, [infraestructura, parada, url, poblacion]
  }]
}`;

/**
 * Has no braces of its own, so that each call can put password, idreg or deleted beside these
 * members.
 */
const USER = `
  idRole, idAbstractRole, idLang, nombre, apellidos, telefono, telefono2, email, nacimiento, idDireccion,
  validated, banned, bannedReason, permanentSession, permanentTrusted, [codigoReferido],
  idAtributosPersona, idRequisitosVehiculo, idRequisitosConductor,
  [atributosPersona { [idreg], * }, requisitosVehiculo { [idreg], * }, requisitosConductor { [idreg], * }],
  [${PLACE}]`;

export const users = contract(`
  LIST    users/user?rel&fields&orderBy&idFlota
  GET     user?id&rel
  POST    user?rel { password, ${USER} }
  PUT     user?id&rel { idreg, [password], ${USER} }
  # An account that comes back.
  PUT     user?id&rel { idreg, [password], ${USER}, deleted, [role, clientes, pins, created, updated] }
  DELETE  user?id
  PUT     users.desvincularCodigoReferido?id { idreg, idCliente }
  POST    cuponesUsersNoValidation { idCupon, idUser }
  POST    search/proveedores?fields&[rel] clauses
  POST    search/referidos?rel clauses
  POST    search/clientes?rel clauses
  # What the map shows to whoever is signed in.
  GET     user?id&fields
  PUT     user?id&fields { idreg, maps_zoom, maps_trafic, maps_point }
`);

/**
 * Members named without braces, such as data and auditServicios, have to be there, but what they
 * hold isn't looked into.
 */
export const notifications = contract(`
  LIST    notifiedUsers/notifiedUser?rel&fields&orderBy
  PUT     notifiedUser?id&rel {
    idNotified, notified { attended, idAttended, notification { idNotificationType, data } }
  }
  PUT     notifiedUser?id&rel { idNotified, notified { mandatory, notification { idNotificationType, data } } }
  GET     markAllAsAttended
  PUT     device?id { deviceToken }
  # What was missed without the channel.
  POST    auditoria { lastAuditTime, tracking { sampleId, occurredAt, * }, auditServicios }
`);
