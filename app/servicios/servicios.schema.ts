/*
 * Builds the forms for a trip and its vehicles and ties them into the schema that describes trips
 * as an entity. A new trip form starts with an empty `prestaciones` array, and each vehicle gets a
 * group from `createPrestacionForm`. Trips that are read pass through `withTotals`. The names from
 * `address` serve twice, as controls of the form and, through `placeOf`, as the fields that belong
 * together at one end of the trip.
 */
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import { IMPORTE_TAXIMETRO, PRESTACION_PENDIENTE, TIPO_SERVICIO_RESERVA } from '@core/constants/trips';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { Joining } from '@core/pages/detail/rebase';
import { serverClock } from '@core/util/server-clock';
import { minuteText } from '@core/util/timestamp';
import { totalPrestacion } from './reglas/prices';
import { servicioDetailRelations } from './relations';
import type { Prestacion, Servicio } from './servicio.model';

export { servicioDetailRelations };

const { required } = Validators;
/** A control for any value; what it holds is the row's business. */
const control = (value: unknown = null, ...validators: (typeof required)[]) =>
  new FormControl<unknown>(value, validators);

/**
 * Only the location id is required, so a typed text alone leaves the form invalid. A control added
 * here also joins its end's group in `placeOf`, which reads these keys.
 */
const address = (end: 'recogida' | 'destino') => ({
  [`${end}IdUbicacion`]: control(null, required),
  [`${end}IdDireccion`]: control(),
  [`${end}Direccion`]: control(),
  [`${end}Descripcion`]: control(),
  [`${end}Seleccion`]: control(),
  [`${end}TrackingNum`]: control(),
});

/** The form of a trip; its vehicles have forms of their own in `prestaciones`. */
export function createServicioForm(): FormGroup {
  // Read once, so that pickup and arrival start at exactly the same minute.
  const now = minuteText(serverClock.now());
  return new FormGroup({
    idreg: control(NEW),
    idCliente: control(),
    idCreador: control(),
    tipo: control(TIPO_SERVICIO_RESERVA),
    estado: control(0),
    recogida: control(now, required),
    llegada: control(now, required),
    ...address('recogida'),
    recogidaEquipajeFacturado: control(false),
    recogidaObservaciones: control(),
    ...address('destino'),
    destinoObservaciones: control(),
    numGrupo: control(),
    numVehiculos: control(1, required),
    trazabilidad: control(),
    precioCerradoData: control(),
    idServicioAnterior: control(),
    prestaciones: new FormArray<FormGroup>([]),
    idRequisitosCliente: control(),
    requisitosCliente: control(undefined),
  });
}

export function createPrestacionForm(initial?: Partial<Prestacion>): FormGroup {
  const form = new FormGroup({
    idreg: control(NEW),
    idregNew: control(),
    cobro: control(),
    idProveedor: control(),
    idVehiculo: control(),
    idDetallePresupuesto: control(),
    idDetalleFactura: control(),
    estado: control(PRESTACION_PENDIENTE),
    cargoPasajero: control(false),
    tipoPasajero: control(),
    numVehiculo: control(1, required),
    fueraTurno: control(),
    idPayment: control(),
    idGatewayCredentials: control(),
    paymentCardId: control(),
    importe: control(0, required),
    suplemento: control(0),
    propina: control(0),
    comisionCliente: control(0),
    tipoImporte: control(IMPORTE_TAXIMETRO, required),
    precioCerrado: control(0),
    tasas: control(0),
    observacionesConductor: control(),
    idRequisitosPersona: control(),
    idRequisitosVehiculo: control(),
    idRequisitosConductor: control(),
    requisitosPersona: control(undefined),
    requisitosVehiculo: control(undefined),
    requisitosConductor: control(undefined),
  });
  // `patchValue` skips keys that have no control and leaves unmentioned controls alone: `{
  // importe: 20 }` changes the price and keeps the pending state and the taximeter.
  if (initial) form.patchValue(initial);
  return form;
}

/** Works out what each vehicle costs as a trip is read. */
function withTotals(servicio: Servicio): Servicio {
  // Writes into the trip it was given and returns that same object; a trip without vehicles passes
  // through unchanged.
  for (const prestacion of servicio.prestaciones ?? []) prestacion.total = totalPrestacion(prestacion);
  return servicio;
}

/** Whatever a trip keeps of an address belongs to its place. */
export const placeOf = (end: 'recogida' | 'destino') =>
  [
    ...Object.keys(address(end)),
    ...['Ubicacion', 'Autocomplete', 'EquipajeFacturado'].map((part) => end + part),
  ] as (keyof Servicio)[];

/**
 * `placeOf('recogida')` yields nine names: the six of `address` plus `recogidaUbicacion`,
 * `recogidaAutocomplete` and `recogidaEquipajeFacturado`. The remarks of either end are in no
 * group.
 */
export const joiningOfTrips: Joining<Servicio> = {
  together: [['recogida', 'llegada'], placeOf('recogida'), placeOf('destino')],
};

/**
 * `frm` is built once, when the module is evaluated, so whoever reads it from the schema gets the
 * same form instance.
 */
export const serviciosSchema: EntitySchema<Servicio> = {
  name: { singular: 'servicio', plural: 'servicios' },
  preload: true,
  subscribeToRowAction: true,
  detail: {
    headerTitle: 'servicio.title',
    relations: servicioDetailRelations,
    mapping: withTotals,
    frm: createServicioForm(),
    joining: joiningOfTrips,
    confirmDelete: false,
  },
};
