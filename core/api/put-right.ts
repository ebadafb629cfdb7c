/*
 * Mends an answer in place, going down through its lists and records. A member's name decides
 * first, through a table from names to functions; only members with names not listed there are
 * treated by their type. putRight and mendRecord call each other until nothing nested is left.
 */
import { readJson } from '../util/json';

type Mend = (value: unknown) => unknown;

/**
 * Empty text is kept out because unary plus would make it 0. '12.50' becomes 12.5, true becomes 1,
 * and null or text that is no number stays.
 */
const toNumber: Mend = (value) =>
  typeof value === 'boolean' || (typeof value === 'string' && value && !isNaN(+value)) ? +value : value;
/**
 * Has to go down by itself, as mendRecord doesn't enter a member that has a mend.
 */
const toList: Mend = (value) => putRight(value ?? []);
const toMinutes: Mend = (value) => (typeof value === 'string' ? value.slice(0, 5) : value);
/** Somebody has stored it as it is. */
const keep: Mend = (value) => value;

/**
 * A name belongs to one kind only: in the Map built from this the last entry would win. Members
 * under `keep` are listed so that nothing inside them is touched.
 */
const KINDS: readonly (readonly [Mend, string])[] = [
  [
    toNumber,
    `baseImponible cantidad comision comisionCliente comisionDerivacion comisionFija comisionFlotante
     comisionLiberacion comisionVariable cuotaFijaApp cuotaFijaFlota descuento distance distancia duration importe
     importeBase importeComision importeDescuento importeIrpf importeIva importeTotal importeUnitario lat lng pagado
     precio precioCerrado precioMinimoTaximetro propina repartoComision suplemento tasas tipoIrpf tipoIva total valor
     variableApp variableFlota`,
  ],
  [
    toList,
    `areasFlotas areasPoblaciones areasUsers bloqueosDiarios bloqueosPeriodos clientes colaboraciones cuponesUsers
     description_lang detalles detallesFactura detallesPresupuesto devices direcciones flotasAsignadas flotasAtributos
     flotasOperadas gatewaysCredentials interactionMessages localize_lang notifications notifiedUsers ofertas pasajeros
     periodos preciosTarifa prestaciones proveedores referidosFlotas servicios title_lang turnos zonasReglas
     zonasUbicaciones`,
  ],
  [toMinutes, 'horaInicio horaFin reservasInicio reservasFinal solicitudesInicio solicitudesFinal'],
  [
    readJson,
    `atributosCliente atributosConductor atributosPersona atributosVehiculo atributosZona requisitosCliente
     requisitosConductor requisitosPersona requisitosVehiculo`,
  ],
  [keep, 'blobs data meta permissions userSettings value'],
];

/**
 * Splitting at any white space lets the names run over several lines; a text must not begin or end
 * with a space, or an empty name would get in.
 */
const MENDS = new Map(KINDS.flatMap(([mend, names]) => names.split(/\s+/).map((name) => [name, mend])));

/**
 * What the back-end tells, as the console reads it: servers differ in how they write the same. Amounts become numbers,
 * lists without rows empty, attributes records, flags 1 and 0. Changes the answer itself, which is nobody's yet.
 */
export function putRight<T>(told: T): T {
  if (Array.isArray(told)) for (const one of told) putRight(one);
  else if (told && typeof told === 'object') mendRecord(told as Record<string, unknown>);
  return told;
}

function mendRecord(record: Record<string, unknown>): void {
  // Booleans become 1 and 0 only in a record with an idreg, and each nested record is judged by
  // its own.
  const isRow = 'idreg' in record;
  for (const name in record) {
    const value = record[name];
    if (typeof value === 'number') continue;
    const mend = MENDS.get(name);
    // The name goes before the type, so precioCerrado: true becomes 1 even in a record without
    // idreg.
    if (mend) record[name] = mend(value);
    else if (typeof value === 'boolean') {
      if (isRow) record[name] = Number(value);
    } else if (value && typeof value === 'object') putRight(value);
  }
}
