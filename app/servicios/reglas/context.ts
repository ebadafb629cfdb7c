import type { ReferidoFlota, UserFlota } from '@core/auth/signed-in-user';

export interface TripUserProveedor {
  idreg: number;
  idEmpresa?: number | null;
  empresa?: { idreg?: number; idFlota?: number | null; flota?: UserFlota | null } | null;
  flotasOperadas?: { idFlota?: number | null; flota?: { idreg?: number } | null }[];
  vehiculo?: object | null;
}

/** Who asks. `UserService` is one; the rules know nothing else of it. */
export interface TripUser {
  readonly idreg: number | 'new';
  readonly isCliente: boolean;
  readonly isColaborador: boolean;
  readonly isConductor: boolean;
  readonly isAdmin: boolean;
  readonly isSuper: boolean;
  readonly isSupervisor: boolean;
  readonly isOperador: boolean;
  readonly canFacturar: boolean;
  readonly clientes: readonly {
    idreg: number;
    idEmpresa?: number | null;
    referido?: { referidosFlotas?: ReferidoFlota[] } | null;
    [field: string]: unknown;
  }[];
  readonly proveedor?: TripUserProveedor;
  hasPermission(name: string): boolean;
  isReferido(idReferido: number | null | undefined): boolean;
}

/** Numbers may come as text from the settings screens. */
type Setting = number | string | null;

export interface StateColor {
  value: number;
  color: string;
}

export interface BookingSettings {
  maxVehiculos?: Setting;
  minutosUmbralCreacion?: Setting;
  minutosUmbralCancelacion?: Setting;
  horasUmbralAnularPago?: Setting;
  metrosDistanciaMinima?: Setting;
  metrosDistanciaParada?: Setting;
  onClickDireccionBehavior?: 'auto' | 'always' | 'never';
  recogidaFlightNumberRequired?: boolean;
  usarPrecioCerradoParaAbonado?: boolean;
  usarTarifaParaCargoPasajero?: boolean;
  mostrarImportesAbonado?: boolean;
  estados?: { servicio?: StateColor[]; prestacion?: StateColor[] };
}

export interface TrackingSettings {
  preTracking?: { llegando?: { minutos?: Setting } };
}

export interface PaymentsSettings {
  notificarPagoPorApp?: boolean;
}

export interface FacturacionSettings {
  /** Colours of the invoices' states. */
  estados?: StateColor[];
  mesesFacturables?: Setting;
}

/** The settings that the rules read; each may arrive late, and has its default meaning until then. */
export interface TripSettings {
  booking?: BookingSettings;
  tracking?: TrackingSettings;
  payments?: PaymentsSettings;
  facturacion?: FacturacionSettings;
}

/** All that an answer depends on besides the trip. */
export interface TripContext {
  user: TripUser;
  settings: TripSettings;
  now: Date;
  /** On a phone: trips have to reach its calendar, and there is none yet. */
  calendarRequired?: boolean;
}

/** Staff who look after other people's trips. */
export const isStaff = (user: TripUser): boolean =>
  user.isSuper || user.isAdmin || user.isSupervisor || user.isOperador;
export const isCallCenter = (user: TripUser): boolean => user.isSupervisor || user.isOperador;
/** Who belongs to the fleets, drivers included. */
export const isFlota = (user: TripUser): boolean =>
  user.isSuper || user.isAdmin || user.isConductor || user.isColaborador;

/** Whoever works for the fleets or answers their calls; clients see less. */
export const isOfStaff = (user: TripUser): boolean => isFlota(user) || isCallCenter(user);

export const idFlotaOf = (user: TripUser): number | undefined =>
  user.proveedor?.empresa?.idFlota ?? undefined;
