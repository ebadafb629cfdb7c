import type { AtributosRecord, FlotaAtributo, RequisitosAtributos } from '@app/atributos/atributo.model';
import { matchAtributos } from '@app/atributos/shared/match-atributos';
import type { Flota } from '@app/flotas/flota.model';
import { ATRIBUTOS_CLIENTE } from '@app/usuarios/usuario.model';
import type { Flag } from '@core/auth/driver-state';
import type { EntityRow } from '@core/entity/entity-schema';

/** Somebody who travels on behalf of a client, or of nobody. */
export interface Persona extends EntityRow {
  idCliente?: number | null;
  idFlota?: number | null;
  nombre: string;
  apellidos: string;
  telefono: string | null;
  email?: string | null;
  /** The passenger pays, not the client. */
  cargoPasajero?: Flag;
  observaciones?: string | null;
  idAtributosPersona?: number | 'new' | null;
  idRequisitosVehiculo?: number | 'new' | null;
  idRequisitosConductor?: number | 'new' | null;
  atributosPersona?: AtributosRecord | null;
  requisitosVehiculo?: AtributosRecord | null;
  requisitosConductor?: AtributosRecord | null;
  flota?: (Pick<Flota, 'nombre'> & { flotasAtributos?: FlotaAtributo[] }) | null;
}

/** What passengers are like, and what they ask of vehicles and drivers: the same as of a client in person. */
export const ATRIBUTOS_PERSONA = ATRIBUTOS_CLIENTE;

/** Whether the passenger has all that is asked for. */
export const meetsRequisitos = (persona: Persona, requisitos?: RequisitosAtributos | null): boolean =>
  ATRIBUTOS_PERSONA.every(({ kind, name }) =>
    matchAtributos(requisitos?.[kind], persona[name as keyof Persona]),
  );
