import type { Ubicacion } from '@app/mapas/direccion.model';
import type { Poblacion } from '@app/poblaciones/poblacion.model';
import type { Zona } from '@app/zonas/zona.model';
import type { Flag } from '@core/auth/driver-state';
import { type DIAS } from '@core/constants/fleets';
import type { EntityRow, NEW } from '@core/entity/entity-schema';

/** The whole day, or from one hour to another. */
export interface Horario {
  /** `TODO_EL_DIA` or `FRANJA_HORARIA`. */
  horario: number;
  /** "HH:mm" */
  horaInicio: string;
  horaFin: string;
}

/** When a fleet's prices hold. */
export interface Tarifa extends EntityRow, Horario, Record<(typeof DIAS)[number], Flag> {
  idFlota?: number | null;
  descripcion: string;
  usarEnFestivos: Flag;
}

/** A day of every year. */
export interface Festivo extends EntityRow, Horario {
  idFlota?: number | null;
  dia: number;
  mes: number;
  /** The day as it is written in the console's language. */
  fecha?: string;
}

/** Where a trip begins or ends. */
export const ENDS = ['recogida', 'destino'] as const;
export type End = (typeof ENDS)[number];

type EndFields = {
  [Name in `${End}IdPoblacion` | `${End}IdZona`]?: number | null;
} & { [Name in `${End}IdUbicacion`]?: number | typeof NEW | null } & {
  [Name in `${End}Tipo`]?: number;
} & { [Name in `${End}Poblacion`]?: Poblacion | null } & { [Name in `${End}Zona`]?: Zona | null } & {
  [Name in `${End}Ubicacion`]?: Ubicacion | null;
};

/** What a trip between two places costs at a tariff, for everybody or for one company. */
export interface PrecioTarifa extends EntityRow, EndFields {
  idTarifa?: number | null;
  tarifa?: Pick<Tarifa, 'descripcion'> | null;
  idFlota?: number | null;
  idEmpresa?: number | null;
  precio?: number | null;
  comisionCliente?: number | null;
  /** Also for the way back. */
  permutar?: Flag;
}
