import type { EntityRow } from '@core/entity/entity-schema';

/** Flags are 1 and 0 in the back-end's rows, true and false where a screen sets them. */
export type Flag = boolean | 0 | 1 | null;
export type AtributosValues = Record<string, unknown> & { idreg?: number | 'new' };

export interface Poblacion {
  locality: string;
  aliasLocality?: string | null;
}

export interface Ubicacion {
  idreg?: number | 'new';
  descripcion?: string | null;
  direccion?: string | null;
  codigoPostal?: string | null;
  idPoblacion?: number | 'new' | null;
  poblacion?: Poblacion | null;
  lat?: number;
  lng?: number;
  infraestructura?: number | null;
  parada?: Flag;
  url?: string | null;
}

export interface TripPerson {
  idreg?: number;
  nombre?: string;
  apellidos?: string;
  nombre_apellidos?: string;
  telefono?: string | null;
  email?: string | null;
  idAbstractRole?: number;
  [field: string]: unknown;
}

export interface GatewayCredentials {
  idreg: number;
  idEmpresa?: number;
  gatewayId: number;
  enabled?: Flag;
}

export interface FlotaConfig {
  minutosUmbralMostrarEnCamino?: number | string | null;
  canPagarPorApp?: Flag;
  [setting: string]: unknown;
}

export interface TripFlota {
  idreg?: number;
  nombre?: string;
  flotasConfig?: FlotaConfig | null;
  empresa?: TripEmpresa | null;
}

export interface TripEmpresa {
  idreg?: number;
  idFlota?: number | null;
  flota?: TripFlota | null;
  razonSocial?: string;
  codigo?: string | null;
  pagoDemorado?: Flag;
  facturarAutomaticamente?: Flag;
  periodoFacturacion?: number | null;
  /** Names of the fields that the company wants with each trip, joined by "#". */
  trazabilidad?: string | null;
  atributosCliente?: AtributosValues | null;
  gatewaysCredentials?: GatewayCredentials[];
  [field: string]: unknown;
}

export interface TripCliente {
  idreg?: number;
  idUser?: number | null;
  idEmpresa?: number | null;
  esAdminEmpresa?: Flag;
  idReferido?: number | null;
  user?: TripPerson | null;
  empresa?: TripEmpresa | null;
  /** A list where the client comes from a list, JSON text on a single read. */
  flotasIds?: number[] | string | null;
  referido?: { referidosFlotas?: { idFlota?: number | null; flota?: { idreg?: number } | null }[] } | null;
  [field: string]: unknown;
}

export interface TripProveedor {
  idreg?: number;
  alias?: string | null;
  idUser?: number | null;
  idEmpresa?: number | null;
  idVehiculo?: number | null;
  esConductor?: Flag;
  /** Has gone home, or on a break. */
  fueraServicio?: Flag;
  vehiculoPropio?: Flag;
  user?: TripPerson | null;
  empresa?: TripEmpresa | null;
}

export interface TripVehiculo {
  idreg?: number;
  idEmpresa?: number | null;
  matricula?: string;
  descripcion?: string;
  licencia?: string | null;
  suplemento?: number | null;
  empresa?: TripEmpresa | null;
  [field: string]: unknown;
}

export interface Pasajero {
  /** Negative: a stored link to remove. */
  idreg: number | 'new';
  idPersona: number | 'new';
  idPrestacion?: number | 'new';
  persona?: TripPerson | null;
}

export interface FlotaAsignada {
  idFlota: number;
  idPrestacion?: number | null;
  flota?: TripFlota | null;
}

export interface Colaboracion {
  tipo: number;
  idFlotaEmisora?: number | null;
  idFlotaReceptora?: number | null;
  flotaEmisora?: { nombre: string } | null;
  flotaReceptora?: { nombre: string } | null;
}

export interface Oferta extends EntityRow {
  idServicio: number;
  idProveedor?: number | null;
  fecha: string;
}

export interface TripNotification {
  idreg?: number;
  idNotificationType: number;
  created: string;
  /** JSON text or the record itself. */
  data?: unknown;
  idPrestacion?: number | null;
  notified?: unknown;
}

export interface DetalleFactura {
  idreg?: number;
  factura?: TripFactura | null;
}

export interface TripFactura {
  idreg: number;
  tipo: number;
  idEmpresaEmisora?: number | null;
  idEmpresaReceptora?: number | null;
  [field: string]: unknown;
}

export interface DetallePresupuestoRef {
  idreg?: number;
  idPresupuesto: number;
  total?: number;
  presupuesto?: { idreg?: number; estado: number } | null;
}

/** What one vehicle does of a trip. */
export interface Prestacion extends EntityRow {
  idServicio?: number | 'new';
  /** Of one that is being created on a screen; never sent. */
  idregNew?: number | 'new' | null;
  numVehiculo?: number;
  estado: number;
  idProveedor?: number | null;
  proveedor?: TripProveedor | null;
  idVehiculo?: number | null;
  vehiculo?: TripVehiculo | null;
  cobro?: number | null;
  /** The passenger pays, not the client's company. */
  cargoPasajero?: Flag;
  tipoPasajero?: number | null;
  fueraTurno?: Flag;
  idPayment?: number | null;
  idGatewayCredentials?: number | null;
  gatewayCredentials?: GatewayCredentials | null;
  paymentCardId?: number | null;
  importe?: number | null;
  descuento?: number | null;
  /** A fraction of the net amount. */
  propina?: number | null;
  suplemento?: number | null;
  tasas?: number | null;
  comisionCliente?: number | null;
  tipoImporte?: number;
  /** What the server would charge as a fixed price; never sent. */
  precioCerrado?: number | null;
  externalApi?: unknown;
  pagada?: number | null;
  derivada?: Flag;
  liberada?: Flag;
  impedirFacturacionCliente?: Flag;
  impedirFacturacionProveedor?: Flag;
  valoracionConductor?: number | null;
  valoracionVehiculo?: number | null;
  valoracionObservaciones?: string | null;
  observacionesConductor?: string | null;
  idDetallePresupuesto?: number | null;
  detallePresupuesto?: DetallePresupuestoRef | null;
  idDetalleFactura?: number | null;
  detalleFactura?: unknown;
  detallesFactura?: DetalleFactura[];
  pasajeros?: Pasajero[];
  colaboraciones?: Colaboracion[];
  idRequisitosPersona?: number | 'new' | null;
  requisitosPersona?: AtributosValues | null;
  idRequisitosVehiculo?: number | 'new' | null;
  requisitosVehiculo?: AtributosValues | null;
  idRequisitosConductor?: number | 'new' | null;
  requisitosConductor?: AtributosValues | null;
  /** Net amount with the tip, worked out as the row is read. */
  total?: number;
  created?: string;
  updated?: string;
  deleted?: string | null;
}

/** The way a trip took or will take; `data` is the stored route, as text on the wire. */
export interface TripRoute {
  idreg?: number | 'new';
  data?: unknown;
  /** Kilometres. */
  distance?: number;
  /** Seconds. */
  duration?: number;
}

export interface LinkedServicio {
  idreg: number;
  estado: number;
  recogida: string;
  flotasAsignadas?: FlotaAsignada[];
}

/** One journey that a client asked for, with one or more vehicles. Times are local texts. */
export interface Servicio extends EntityRow {
  idCliente?: number | null;
  cliente?: TripCliente | null;
  /** Null when a client asked for it. */
  idCreador?: number | null;
  creador?: TripProveedor | null;
  tipo: number;
  estado: number;
  sistema?: unknown;
  recogida: string;
  llegada?: string | null;
  recogidaIdUbicacion?: number | 'new' | null;
  recogidaUbicacion?: Ubicacion | null;
  recogidaIdDireccion?: number | null;
  recogidaDireccion?: string | null;
  recogidaDescripcion?: string | null;
  recogidaSeleccion?: number | null;
  recogidaTrackingNum?: string | null;
  recogidaEquipajeFacturado?: Flag;
  recogidaObservaciones?: string | null;
  destinoIdUbicacion?: number | 'new' | null;
  destinoUbicacion?: Ubicacion | null;
  destinoIdDireccion?: number | null;
  destinoDireccion?: string | null;
  destinoDescripcion?: string | null;
  destinoSeleccion?: number | null;
  destinoTrackingNum?: string | null;
  destinoObservaciones?: string | null;
  numGrupo?: number | null;
  numVehiculos?: number;
  trazabilidad?: string | null;
  esPrecioCerrado?: Flag;
  precioCerradoData?: unknown;
  idRoute?: number | 'new' | null;
  route?: TripRoute | null;
  idServicioAnterior?: number | null;
  servicioAnterior?: LinkedServicio | null;
  idServicioSiguiente?: number | null;
  servicioSiguiente?: LinkedServicio | null;
  idModifier?: number | null;
  idRequisitosCliente?: number | 'new' | null;
  requisitosCliente?: AtributosValues | null;
  flotasAsignadas?: FlotaAsignada[];
  prestaciones?: Prestacion[];
  ofertas?: Oferta[];
  cuponesUsers?: unknown[];
  notifications?: TripNotification[];
  created?: string;
  updated?: string;
  deleted?: string | null;
  /** In the answer to a save: a return trip may be offered. */
  puedeProgramarVuelta?: boolean;
  recogidaAutocomplete?: string | null;
  destinoAutocomplete?: string | null;
  /** In lists: the state as the signed-in user sees it. */
  estadoUser?: number;
}

/** A row of the trips list: one vehicle, with its trip inside. */
export interface PrestacionRow extends Prestacion {
  servicio: Servicio;
  /** "YYYY-MM-DD" */
  diaRecogida?: string;
}
