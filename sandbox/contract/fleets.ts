/*
 * Describes the requests about fleets and whoever and whatever works in them, as text that
 * contract() parses on import. RULES and DRIVER are pieces of record spliced into several bodies,
 * so a change to one reaches each call that uses it. Checks go by the presence of a key, not by
 * its value: null counts as sent.
 */
import { contract } from './contract.ts';

/** Fleets with their drivers, vehicles, shifts, zones and areas. */

const RULES = `zonasReglas {
  idreg, activa, tipoServicio, efecto, prioridad, idFlota, idProveedor,
  idPoblacionRecogida, idZonaRecogida, idPoblacionDestino, idZonaDestino, [created, updated]
}`;

/**
 * The LIST line has no rel, so the search for newest rows that it brings along knows orderBy and
 * limit alone; the second line adds the form with rel. Linked lists such as areasFlotas must be
 * sent, but an empty one passes, since there is no record in it to compare.
 */
export const fleets = contract(`
  LIST    flotas/flota?fields&orderBy&[onlyDerivados]&[idPrestacion]
  POST    search/flotas?rel&orderBy&limit clauses
  RECORD  flota?rel {
    columns, -mapBounds, -logo, -idFlotaConfig, -whatsApp, -telegram, -voiceIp,
    areasFlotas { idreg, idArea, idFlota },
    referidosFlotas { idreg, idFlota, idReferido },
    ${RULES}
  }
  GET     atributos
  GET     flotasAtributos
  POST    search/situacionFlota?rel&fields&orderBy clauses
`);

/**
 * A note inside such a text needs a line of its own. Only there is it removed before parsing;
 * behind a member, the # would be read as a token and contract() would throw.
 */
const DRIVER = `
  idUser, idEmpresa, esConductor, vehiculoPropio, alias, validated,
  # What the driver may be changing at this moment is sent only where the office has changed it.
  [idVehiculo, fueraServicio, fueraTurno, disponible],
  [dispositivoConectado, luzEncendida, created, updated, deleted],
  idAtributosConductor, idRequisitosCliente, idRequisitosPersona,
  [atributosConductor { idreg, * }, requisitosCliente { idreg, * }, requisitosPersona { idreg, * }],
  user {
    idreg, idRole, idAbstractRole, idLang, nombre, apellidos, telefono, telefono2, email, validated,
    banned, bannedReason, permanentSession, permanentTrusted, [password, pins], areasUsers { idreg, idUser, idArea }
  },
  flotasOperadas { idreg, idFlota, idProveedor }, ${RULES}`;

/**
 * When two forms are equally near, the earlier line words the message: a search of prestaciones
 * with fields and rel but no orderBy has one fault against each, and is told that it doesn't know
 * rel. The plural proveedores names user and zonasReglas without braces, so their contents go
 * unchecked there, unlike in DRIVER.
 */
export const drivers = contract(`
  LIST    proveedores/proveedor?rel&fields&orderBy&idFlota
  RECORD  proveedor?rel { ${DRIVER} }
  # The one who is signed in: the state alone, or the whole record without shifts and operated fleets.
  PUT     estadoConductor?id { [fueraServicio, fueraTurno, disponible] }
  PUT     proveedores?id {
    idreg, idUser, idEmpresa, idVehiculo, esConductor, fueraServicio, fueraTurno, disponible,
    [vehiculoPropio, alias, dispositivoConectado, luzEncendida, validated, created, updated, deleted],
    [idAtributosConductor, idRequisitosCliente, idRequisitosPersona, atributosConductor, requisitosCliente],
    [requisitosPersona, user, empresa, vehiculo, zonasReglas, missingCoords, background, trackingCurrent, lastLogin]
  }
  POST    search/prestaciones?fields clauses
  # Trips that wait for a driver who wants to go home.
  POST    search/prestaciones?fields&rel&orderBy clauses
  LIST    turnos/turno?rel&[orderBy]&idFlota&idProveedor&userName
  RECORD  turno?rel { columns }
`);

/**
 * The minus keeps deleted out of what is asked for and makes sending it a fault.
 */
export const vehicles = contract(`
  LIST    vehiculos/vehiculo?rel&fields&orderBy&idFlota
  RECORD  vehiculo?rel {
    columns, -deleted,
    [atributosVehiculo { idreg, * }, requisitosCliente { idreg, * }, requisitosPersona { idreg, * }]
  }
  # One word for one and for many; a telephone uses the plural.
  POST    search/vehiculoDispositivo?[id]&fields&[orderBy] clauses
  POST    search/vehiculoDispositivo?orderBy&limit clauses
  RECORD  vehiculoDispositivo { columns, -deleted }
  POST    search/vehiculosDispositivos clauses
  PUT     vehiculosDispositivos?id { nombre, address }
`);

/**
 * LIST would also let limit and offset through for zonas, and the DELETE of a RECORD would refuse
 * idFlota, so these calls have lines of their own. The body of POST zonas is compared record by
 * record.
 */
export const zones = contract(`
  GET     zonas?[orderBy]&[idFlota]
  POST    search/zonas?orderBy&[idFlota] clauses
  GET     zona?id&idFlota
  POST    search/zona?id&idFlota clauses
  # A list of them, new ones without a key.
  POST    zonas?[idFlota] { [idreg], idFlota, tipo, descripcion, polygon, labelPoint, color, activa, * }
  POST    zonas.reorder?idFlota { zoneIds }
  DELETE  zona?id&[idFlota]
  GET     zonaRegla?id&rel
  LIST    areas/area?orderBy&idFlota
  POST    search/areas?rel&orderBy&limit clauses
  RECORD  area?rel { columns, areasFlotas { idreg, idFlota }, areasPoblaciones { idreg, idPoblacion } }
`);
