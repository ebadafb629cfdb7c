import type { Flag } from '@core/auth/driver-state';

/** What a slider allows; the server sends one beside each value, under its name with "Range". */
export interface SettingsRange {
  min: number;
  max: number;
  step: number;
}

type Ranged<Fields extends string> = { [Name in Fields]?: number } & {
  [Name in `${Fields}Range`]?: SettingsRange;
};

export type TrackingSettings = Ranged<'metrosDistanciaMinima'> & {
  intervalo?: Ranged<'minimo' | 'normal' | 'servicioEnCurso'>;
  situacionFlota?: Ranged<'interval'>;
  preTracking?: Ranged<
    | 'umbralAvisoReserva'
    | 'umbralReasignacion'
    | 'intervalRecalcularRecorrido'
    | 'margenRecogidaEstimada'
    | 'demoraDePagoEntreServicios'
  > & { llegando?: Ranged<'minutos' | 'km'> & { op?: 'AND' | 'OR' } };
};

/** A town by its key and the name that it had when it was chosen. */
export interface PoblacionEntry {
  id: number;
  poblacion: string;
}

export type RestriccionPoblaciones = [PoblacionEntry, PoblacionEntry];

export interface BookingSettings {
  metrosDistanciaParada?: number;
  minutosUmbralCreacion?: number;
  minutosUmbralCancelacion?: number;
  horasUmbralAnularPago?: number;
  metrosDistanciaMinima?: number;
  maxVehiculos?: number;
  validarDireccionesParaAbonado?: Flag;
  usarPrecioCerradoParaAbonado?: Flag;
  usarTarifaParaCargoPasajero?: Flag;
  mostrarImportesAbonado?: Flag;
  reservas_permitidas?: PoblacionEntry[];
  solicitudes_permitidas?: PoblacionEntry[];
  entre_poblaciones_restringidas?: RestriccionPoblaciones[];
}

/** The same two towns, whichever was chosen first. */
export const isSamePair = ([a, b]: RestriccionPoblaciones, [c, d]: RestriccionPoblaciones): boolean =>
  (+a.id === +c.id && +b.id === +d.id) || (+a.id === +d.id && +b.id === +c.id);
