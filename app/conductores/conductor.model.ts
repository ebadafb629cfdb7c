import type { AtributosRecord, FlotaAtributo } from '@app/atributos/atributo.model';
import type { CuentaForm } from '@app/usuarios/shared/cuenta-rules';
import type { ZonaRegla } from '@app/zonas/zona-regla.model';
import { type EstadoConductor, type EstadoDispositivo, type Flag } from '@core/auth/driver-state';
import { CONDUCTOR_DISPONIBLE, CONDUCTOR_PENDIENTE } from '@core/constants/drivers';
import type { EntityRow, NEW } from '@core/entity/entity-schema';
import type { Link } from '@core/pages/detail/links';
import { readJson } from '@core/util/json';

/** A driver's last position, and what the taxi's device said there. */
export interface TrackingCurrent extends Partial<EstadoDispositivo> {
  lat?: number;
  lng?: number;
  occurredAt?: string;
}

/** Everybody who works for a fleet; `esConductor` tells who drives. */
export interface Conductor extends EntityRow, EstadoConductor, Partial<EstadoDispositivo> {
  idUser?: number | typeof NEW;
  idEmpresa?: number | null;
  idVehiculo?: number | null;
  esConductor?: Flag;
  vehiculoPropio?: Flag;
  alias?: string | null;
  validated?: Flag;
  created?: string | null;
  lastLogin?: string | null;
  missingCoords?: Flag;
  background?: Flag;
  trackingCurrent?: TrackingCurrent | string | null;
  user?: (Partial<CuentaForm> & { nombre_apellidos?: string; areasUsers?: Link[] }) | null;
  /** The fleets that somebody of the call center works for. */
  flotasOperadas?: Link[];
  zonasReglas?: ZonaRegla[];
  empresa?: Record<string, unknown> & {
    tipo?: number;
    entidad?: number;
    razonSocial?: string | null;
    codigo?: string | null;
    idFlota?: number | null;
    flota?: { idreg?: number; nombre?: string; flotasAtributos?: FlotaAtributo[] } | null;
  };
  vehiculo?: {
    descripcion?: string;
    matricula?: string;
    countDispositivos?: number;
    atributosVehiculo?: AtributosRecord | null;
    requisitosCliente?: AtributosRecord | null;
    requisitosPersona?: AtributosRecord | null;
  } | null;
  atributosConductor?: AtributosRecord | null;
  requisitosCliente?: AtributosRecord | null;
  requisitosPersona?: AtributosRecord | null;
}

export interface ConductorRow extends Conductor {
  /** Two letters, the best state first: availability A to D, then whether on shift (A) or not (B). */
  estado?: string;
  mesCreacion?: string | null;
}

/** A taxi whose device is connected and whose light is off carries somebody. */
const isTaken = ({ vehiculo, dispositivoConectado, luzEncendida }: Conductor) =>
  !!vehiculo?.countDispositivos && !!dispositivoConectado && !luzEncendida;

export function estadoCode(row: Conductor): string {
  const shift = row.fueraTurno ? 'B' : 'A';
  if (row.fueraServicio) return `D${shift}`;
  if (row.disponible === CONDUCTOR_DISPONIBLE && !isTaken(row)) return `A${shift}`;
  return `${row.disponible === CONDUCTOR_PENDIENTE ? 'B' : 'C'}${shift}`;
}

/** What a list derives of a driver, also after a live event. */
export function refreshDerived(row: ConductorRow): ConductorRow {
  row.estado = estadoCode(row);
  const tracking = readJson(row.trackingCurrent) as TrackingCurrent | null;
  row.trackingCurrent = tracking;
  if (tracking) {
    row.dispositivoConectado = !!tracking.dispositivoConectado;
    row.luzEncendida = !!tracking.luzEncendida;
  }
  return row;
}
