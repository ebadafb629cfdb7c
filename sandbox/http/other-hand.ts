/*
 * Rewrites an answer into the notation of another server just before it is sent. `inOtherHand`
 * walks through arrays and objects and builds new objects, leaving the given ones as they were;
 * `writeValue` converts single values by the name of their column. The name alone decides,
 * whatever the table, so a new column with decimals or a flag has to be added to the lists here.
 */
import type { Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { aliases } from '../query/relations.ts';

/**
 * Splitting a text that begins or ends with a line break gives empty strings, which the filter
 * drops.
 */
const names = (text: string) => new Set(text.split(/\s+/).filter(Boolean));

/** Columns with decimals, which many servers write as text. */
const DECIMALS = names(`
  baseImponible cantidad comision comisionCliente comisionDerivacion comisionFija comisionFlotante
  comisionLiberacion comisionVariable cuotaFijaApp cuotaFijaFlota descuento distance duration importe importeBase
  importeComision importeDescuento importeIrpf importeIva importeTotal importeUnitario lat lng pagado precio
  precioCerrado precioMinimoTaximetro propina repartoComision suplemento tasas tipoIrpf tipoIva total valor
  variableApp variableFlota
`);

/** Columns that say yes or no, and nothing else. */
const FLAGS = names(`
  abstract acceptedPolicy activa activado activateCalls activateFlota activateSuper activateTone
  allowBiometricValidation allowPushNotifications allowPushNotificationsWhenLoggedOut allowSonidoPush
  allowStoreCredentials anticiparPagoDemorado automatica canPagarPorApp cargoPasajero derivada desactivable
  detallesIncluyenIva dispositivoConectado domingo enabled enableTwoFactorAuthentication enviada
  enviarEmailAutomaticamente esAdminEmpresa esConductor esPrecioCerrado exclusivo facturarAutomaticamente facturarComisiones
  favorito
  fueraServicio fueraTurno impedirFacturacionCliente impedirFacturacionProveedor indexado jueves liberada lunes
  luzEncendida mandatory maps_trafic martes miercoles missingCoords parada permanentSession permanentTrusted
  recibirCorreoReservaCancelada recibirCorreoReservaConfirmada recibirCorreoReservaModificada
  recibirLlamadasTronkales recogidaEquipajeFacturado requerido reservasActivo sabado sendEmailOnChangeIp
  sendEmailOnNewDevice sendPushOnChangeIp sendPushOnNewDevice solicitudesActivo store trusted usarEnFestivos
  vehiculoPropio viernes
`);

/**
 * Matches whole names such as `atributosVehiculo` or `requisitosZona`; an object under one of them
 * becomes a single JSON text.
 */
const ATTRIBUTES = /^(atributos|requisitos)(Vehiculo|Conductor|Cliente|Persona|Zona)$/;
const TIMES_OF_DAY = names(
  'horaInicio horaFin reservasInicio reservasFinal solicitudesInicio solicitudesFinal',
);
/** What somebody has stored there is theirs, to the letter. */
const STORED = names('value data permissions meta');

/**
 * Another server's handwriting: the same answers with decimals as text, flags as true and false, attributes as JSON
 * text and times of day with seconds. Empty columns are left out, and relations without rows are null.
 */
export function inOtherHand(store: Store, told: unknown): unknown {
  // A relation may go by the name of a table or by an alias.
  const isRelation = (name: string) => Boolean(store.find(name)) || aliases.has(name);
  const write = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(write);
    if (!value || typeof value !== 'object') return value;
    // Only an object with `idreg` counts as a row. Others, such as a wrapper around rows, keep
    // their nulls and empty lists.
    const isRow = 'idreg' in value;
    const written: Values = {};
    for (const [name, one] of Object.entries(value)) {
      // Null is decided before the stored columns, so an empty `data` of a row is left out too,
      // unless its name is a relation's.
      if (one === null) {
        if (!isRow || isRelation(name)) written[name] = null;
      } else if (STORED.has(name)) written[name] = one;
      else if (isRow && Array.isArray(one) && !one.length) written[name] = null;
      else if (typeof one === 'object')
        written[name] = ATTRIBUTES.test(name) ? JSON.stringify(one) : write(one);
      else written[name] = writeValue(name, one);
    }
    return written;
  };
  return write(told);
}

function writeValue(name: string, value: unknown): unknown {
  // "08:30" becomes "08:30:00"; a time that has its seconds is longer than five characters and
  // stays.
  if (typeof value === 'string') return TIMES_OF_DAY.has(name) && value.length === 5 ? `${value}:00` : value;
  if (typeof value !== 'number') return value;
  // At least two decimals, without rounding longer ones: 3 gives "3.00", 12.5 gives "12.50" and
  // 40.4168 stays "40.4168".
  if (DECIMALS.has(name)) return /\.\d\d/.test(String(value)) ? String(value) : value.toFixed(2);
  // 0 and 1 become false and true; any other number in such a column passes unchanged.
  return FLAGS.has(name) && (value === 0 || value === 1) ? value === 1 : value;
}
