import type { ApiUser } from '../api/api-user';
import type { EstadoConductor, Flag } from './driver-state';
import type { ShiftTimes } from './shifts';
import type { ValidationPin } from './validation/validation-options';

export interface UserFlota {
  idreg: number;
  nombre?: string;
  singular?: Flag;
  idEmpresa?: number | null;
  referidosFlotas?: ReferidoFlota[];
  [field: string]: unknown;
}

/** A referral code works for these fleets. */
export interface ReferidoFlota {
  idReferido?: number | null;
  idFlota?: number | null;
  flota?: UserFlota | null;
}

export interface UserEmpresa {
  idreg: number;
  tipo?: number;
  idFlota?: number | null;
  idCallCenter?: number | null;
  flota?: UserFlota | null;
  comisionFija?: number | null;
  comisionVariable?: number | null;
  [field: string]: unknown;
}

/** A company for which a client travels, or the client in person. */
export interface UserCliente {
  idreg: number;
  idEmpresa?: number | null;
  deleted?: unknown;
  empresa?: UserEmpresa | null;
  referido?: { referidosFlotas?: ReferidoFlota[] } | null;
  [field: string]: unknown;
}

/** The driver or fleet-staff record of the signed-in user. */
export interface UserProveedor extends EstadoConductor {
  idreg: number;
  esConductor?: Flag;
  idVehiculo?: number | null;
  turnos?: ShiftTimes[];
  flotasOperadas?: { flota?: UserFlota | null }[];
  empresa?: UserEmpresa | null;
  [field: string]: unknown;
}

export interface SignedInUser extends ApiUser {
  pins?: ValidationPin[];
  clientes?: UserCliente[];
  proveedor?: UserProveedor | null;
  /** This sign-in removed what another user had configured on the device. */
  deletedDevicesFromOtherUsers?: boolean;
  /** A `ForceRedirectEnvironment` as text. */
  forceRedirectEnvironment?: string;
}
