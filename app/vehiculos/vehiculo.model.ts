import type { AtributosRecord, FlotaAtributo, RequisitosAtributos } from '@app/atributos/atributo.model';
import { bloqueAtributos } from '@app/atributos/bloque-atributos.model';
import { matchAtributos } from '@app/atributos/shared/match-atributos';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import type { EntityRow } from '@core/entity/entity-schema';

/** The company that a vehicle belongs to, and through it a fleet. */
export interface VehiculoEmpresa {
  idreg?: number;
  razonSocial?: string | null;
  idFlota?: number | null;
  flota?: { idreg?: number; nombre?: string; flotasAtributos?: FlotaAtributo[] } | null;
}

export interface Vehiculo extends EntityRow {
  idArea?: number | null;
  idEmpresa?: number | null;
  descripcion: string;
  matricula: string;
  licencia?: string | null;
  /** Trips add it to the prices of a tariff. */
  suplemento?: number | null;
  atributosVehiculo?: AtributosRecord | null;
  requisitosCliente?: AtributosRecord | null;
  requisitosPersona?: AtributosRecord | null;
  area?: { nombre: string } | null;
  empresa?: VehiculoEmpresa | null;
  deleted?: string | null;
}

/** A Bluetooth unit in a vehicle. Without an address it is declared, but not paired yet. */
export interface VehiculoDispositivo extends EntityRow {
  idVehiculo?: number;
  nombre?: string | null;
  address?: string | null;
  /** One of the `CAB_DEVICE_` codes. */
  model: number;
  data?: string | null;
  deleted?: string | null;
}

export const isPaired = ({ address }: Pick<VehiculoDispositivo, 'address'>): boolean => !!address?.trim();

/** What a vehicle offers, and the clients and passengers that it can serve. */
export const VEHICULO_BLOQUES = [
  bloqueAtributos('capacidades', ATTR_ENTIDAD.Vehiculo),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Cliente),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Persona),
] as const;

/** The fleet whose attributes count for a vehicle. */
export const flotaOf = ({ empresa }: Pick<Vehiculo, 'empresa'>): number | undefined =>
  empresa?.flota?.idreg ?? empresa?.idFlota ?? undefined;

/** Whether a vehicle has all that is asked of it, and serves whom it is asked for. */
export const meetsRequisitos = (row: Vehiculo, requisitos?: RequisitosAtributos | null): boolean =>
  matchAtributos(requisitos?.Vehiculo, row.atributosVehiculo) &&
  matchAtributos(requisitos?.Cliente, row.requisitosCliente) &&
  matchAtributos(requisitos?.Persona, row.requisitosPersona);
