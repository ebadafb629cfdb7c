/*
 * Declares trips and what hangs on them: vehicles, passengers, assigned fleets, offers of other
 * times and routes. The heavier rules are imported from the trips modules; here they are wired to
 * the tables. Rows below a trip are judged by that trip, so small lookups climb from a passenger
 * to the vehicle and from there to the trip, for visibility, write access and whether something is
 * over. Changes to trips, vehicles and assigned fleets are all announced through tellTrips, which
 * is told the column that holds the trip's key.
 */
import { stringifyRelations } from '../../core/entity/relations.ts';
import { servicioDetailRelations } from '../../app/servicios/relations.ts';
import { apiError } from '../engine/action.ts';
import { entity, type Row, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { visibleTo } from './own-fleet.ts';
import { DONE } from '../trips/codes.ts';
import { tellTrips } from '../trips/live.ts';
import { isOffered } from '../trips/offers.ts';
import { refuseBegun, removingTrip, savedTrip, savingTrip, savingVehicle } from '../trips/saving.ts';
import { layRoute } from '../trips/route.ts';
import { sampleTrips } from '../trips/sample.ts';
import { changesTrip, seesTrip } from '../trips/visible.ts';
import { tripListSettings } from '../trips/settings.ts';

/** One end of a trip: where, and how the place was chosen. */
const end = (name: 'recogida' | 'destino'): Values => ({
  [`${name}IdUbicacion`]: null,
  [`${name}IdDireccion`]: null,
  [`${name}Direccion`]: null,
  [`${name}Descripcion`]: null,
  [`${name}Seleccion`]: null,
  [`${name}TrackingNum`]: null,
  [`${name}Observaciones`]: null,
});

/**
 * For rows that carry idServicio themselves, such as vehicles, assigned fleets and offers.
 */
const tripOf = (row: Row, store: Store) => store.table('servicios').get(row['idServicio']);
const vehicleOf = (row: Row, store: Store) => store.table('prestaciones').get(row['idPrestacion']);
/**
 * Two steps, because a passenger row has idPrestacion but no idServicio. If the vehicle is
 * missing, the trip is looked up with undefined.
 */
export const tripOfVehicle = (row: Row, store: Store) =>
  store.table('servicios').get(vehicleOf(row, store)?.['idServicio']);

/** Driven, cancelled or deleted: what took part in it is free. */
const isOver = (row: Row | undefined): boolean => !row || !!row['deleted'] || Number(row['estado']) >= DONE;

/**
 * Shared by vehicles, assigned fleets and offers, so these three are seen by one and the same
 * rule; passengers take the one below.
 */
const ofTrip = seesTrip(tripOf);
const ofVehicle = seesTrip(tripOfVehicle);

const CLIENT_NEEDS = 'atributosCliente->requisitosCliente{idRequisitosCliente}';

/**
 * A trip is its own trip, so the rules for writing and seeing get a function that returns the row
 * itself where the tables below pass a lookup. Both ends share one set of columns through `end`,
 * which puts the name in front: recogidaDireccion, destinoDireccion.
 */
export const servicios = entity({
  plural: 'servicios',
  singular: 'servicio',
  writers: changesTrip((row) => row),
  seenLater: true,
  required: ['recogida', 'recogidaIdUbicacion'],
  columns: {
    idCliente: null,
    idCreador: null,
    tipo: 1,
    estado: 0,
    sistema: null,
    recogida: null,
    llegada: null,
    ...end('recogida'),
    recogidaEquipajeFacturado: 0,
    ...end('destino'),
    numGrupo: null,
    numVehiculos: 1,
    trazabilidad: null,
    esPrecioCerrado: 0,
    precioCerradoData: null,
    idRoute: null,
    idServicioAnterior: null,
    idServicioSiguiente: null,
    idModifier: null,
    idRequisitosCliente: null,
    deleted: null,
  },
  relations: [
    CLIENT_NEEDS,
    'proveedor->creador{idCreador}',
    'servicio->servicioAnterior{idServicioAnterior}',
    'servicio->servicioSiguiente{idServicioSiguiente}',
    'ubicacion->recogidaUbicacion{recogidaIdUbicacion}',
    'ubicacion->destinoUbicacion{destinoIdUbicacion}',
  ],
  softDelete: true,
  heldBy: [],
  isOver,
  live: stringifyRelations(servicioDetailRelations),
  computed: {
    // A return can be planned for a trip of type 1 that has a destination place and isn't chained
    // yet. With idServicioSiguiente 40, or a trip before it, the answer is false.
    puedeProgramarVuelta: (row) =>
      row['tipo'] === 1 &&
      row['destinoIdUbicacion'] !== null &&
      !row['idServicioAnterior'] &&
      !row['idServicioSiguiente'],
  },
  visible: seesTrip((row) => row),
  brings: 'all',
  saving: savingTrip,
  removing: removingTrip,
  saved: savedTrip,
  // The last argument names the column with the trip's key: idreg here, idServicio in the tables
  // that point to a trip.
  tell: (rows, sandbox, before) => tellTrips(sandbox, rows, before, 'idreg'),
  rows: sampleTrips,
  userSettings: { serviciosListSettings: tripListSettings },
});

/** What one vehicle does of a trip. */
export const prestaciones = entity({
  plural: 'prestaciones',
  singular: 'prestacion',
  writers: changesTrip(tripOf, (vehicle) => vehicle),
  columns: {
    idServicio: null,
    numVehiculo: 1,
    estado: 0,
    idProveedor: null,
    idVehiculo: null,
    cobro: null,
    cargoPasajero: 0,
    tipoPasajero: 0,
    fueraTurno: 0,
    idPayment: null,
    idGatewayCredentials: null,
    paymentCardId: null,
    importe: 0,
    descuento: null,
    propina: 0,
    suplemento: 0,
    tasas: 0,
    comisionCliente: 0,
    tipoImporte: 1,
    externalApi: null,
    pagada: 0,
    derivada: 0,
    liberada: 0,
    impedirFacturacionCliente: 0,
    impedirFacturacionProveedor: 0,
    valoracionConductor: null,
    valoracionVehiculo: null,
    valoracionObservaciones: null,
    observacionesConductor: null,
    idDetallePresupuesto: null,
    idDetalleFactura: null,
    idRequisitosPersona: null,
    idRequisitosVehiculo: null,
    idRequisitosConductor: null,
    /** Before it was cancelled: what it is to cost should it come back. */
    acordado: null,
    deleted: null,
  },
  hidden: ['acordado'],
  relations: [
    'atributosPersona->requisitosPersona{idRequisitosPersona}',
    'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
    'atributosConductor->requisitosConductor{idRequisitosConductor}',
  ],
  cascade: ['pasajeros', 'flotasAsignadas', 'colaboraciones'],
  heldBy: ['detallesFactura', 'comisiones'],
  // The inner calls reach the function above, not this property. A vehicle that is still open
  // counts as over once its trip is deleted, gone or at DONE or beyond.
  isOver: (row, store) => isOver(row) || isOver(tripOf(row, store)),
  visible: ofTrip,
  comesWith: ['servicios'],
  brings: 'all',
  saving: savingVehicle,
  removing: refuseBegun,
  tell: (rows, sandbox, before) => tellTrips(sandbox, rows, before, 'idServicio'),
});

/** The persons who travel in a vehicle; asked by vehicle, those that carry nobody known come too. */
export const pasajeros = entity({
  plural: 'pasajeros',
  singular: 'pasajero',
  writers: changesTrip(tripOfVehicle, vehicleOf),
  columns: { idPrestacion: null, idPersona: null },
  // Either one being over is enough. A passenger whose vehicle can't be found counts as over too,
  // since isOver takes a missing row for finished.
  isOver: (row, store) => {
    const vehicle = store.table('prestaciones').get(row['idPrestacion']);
    return isOver(vehicle) || isOver(tripOfVehicle(row, store));
  },
  groups: ['prestaciones'],
  comesWith: ['prestaciones'],
  visible: ofVehicle,
  // Does nothing, so a change to a passenger row isn't announced from here.
  tell: () => {},
});

/**
 * Holds the trip's key next to the vehicle's, so that ofTrip and tellTrips get to the trip without
 * going through the vehicle.
 */
export const flotasAsignadas = entity({
  plural: 'flotasAsignadas',
  singular: 'flotaAsignada',
  comesWith: ['servicios', 'prestaciones'],
  visible: ofTrip,
  columns: { idServicio: null, idPrestacion: null, idFlota: null },
  tell: (rows, sandbox, before) => tellTrips(sandbox, rows, before, 'idServicio'),
});

/** Other times offered to a client whose booking can't be served as asked: theirs to choose among once they are sent. */
export const ofertas = entity({
  plural: 'ofertas',
  singular: 'oferta',
  visible: visibleTo({
    staff: ofTrip,
    fleet: ofTrip,
    // Two conditions have to hold: the offer counts as offered, and the client may see the trip it
    // belongs to. Staff and fleets are held to the second one alone, so they also see offers not
    // sent yet. Where ofTrip gives no rule for this client, nothing is seen.
    client: (user, store) => {
      const sees = ofTrip(user, store);
      return (row) => isOffered(store, row) && !!sees?.(row);
    },
  }),
  required: ['idServicio', 'fecha'],
  columns: { idServicio: null, idProveedor: null, fecha: null, enviada: 0 },
  hidden: ['enviada'],
  saving: (values, before, { store }) => {
    // A change may leave out idServicio, in which case the stored one counts.
    const trip = store.table('servicios').get(values['idServicio'] ?? before?.['idServicio']);
    // The comparison is strict, so a trip that isn't found is refused with the same 409 as one
    // that has left state 0.
    if (trip?.['estado'] !== 0) throw apiError(409, 409, 'Esta reserva ya no está pendiente.');
    // Another time is another offer, to be sent again.
    return { ...values, enviada: 0 };
  },
});

export const routes = entity({
  plural: 'routes',
  singular: 'route',
  part: true,
  columns: { data: null, distance: 0, duration: 0 },
  computed: {
    // The three fields are read through layRoute instead of straight from the columns, so a route
    // may be added empty, as the sample cases do with `add('routes', {})`. Each field makes its
    // own call.
    data: (row, store) => layRoute(row, store)['data'],
    distance: (row, store) => layRoute(row, store)['distance'],
    duration: (row, store) => layRoute(row, store)['duration'],
  },
  tell: () => {},
});
