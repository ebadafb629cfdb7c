import { deepAssign } from '@core/util/deep';
import type { RowId } from '@core/util/rows';
import type { MaybeAsync } from '@core/util/streams';
import type { Prestacion, Servicio } from '../servicio.model';
import type { ServiciosService } from '../servicios.service';

type Changes = Promise<Partial<Prestacion> | undefined>;

/** What actions ask in a window of their own. Whoever shows a trip has these windows; each may answer nothing. */
export interface TripDialogs {
  importe(prestacion: Prestacion, options: { idCliente?: RowId | null; precioMinimo?: number }): Changes;
  formaPago(prestacion: Prestacion): Changes;
  suplementos(
    prestacion: Prestacion,
    options: { idFlota?: number | null; enableObservaciones?: boolean },
  ): Promise<(Partial<Prestacion> & { recogidaObservaciones?: string | null }) | undefined>;
  valorar(prestacion: Prestacion): Changes;
  /** How much of the amount stands when a vehicle is annulled late. */
  anular(prestacion: Prestacion): Changes;
  /** The same for all that is pending of a cancelled trip, in percent. */
  cancelar(total: number): Promise<number | undefined>;
}

/** An action under way. Trip and vehicle are copies: what is written into them shows once the back-end agrees. */
export interface TripRun {
  servicios: ServiciosService;
  dialogs: TripDialogs;
  leave?: () => Promise<unknown>;
  about?: string;
  servicio: Servicio;
}
export interface VehicleRun extends TripRun {
  prestacion: Prestacion;
}

/** What an action takes besides its request; one that takes nothing more has no step. */
export interface Step<Run> {
  /**
   * Finds out what has to be known and writes it into the copies; answers further parameters of the request, or
   * false when the user thinks better of it.
   */
  ask?(run: Run): MaybeAsync<boolean | string>;
  /** What the question depends on besides what it changes, or what its answer does. */
  basis?(run: Run, answered: Run): unknown;
  /** Whether the trip shows that it was done, should the answer get lost: then what follows from it follows. */
  isDone?(run: Run, now: Servicio): boolean;
  /** In place of the request. */
  send?(run: Run): Promise<Servicio | void>;
  /** The back-end refuses: answers a parameter that insists, or nothing once the refusal has been told. */
  insist?(run: Run, error: unknown): Promise<string | undefined>;
  /** Follows from an action that succeeded. */
  after?(run: Run, answer: Servicio): unknown;
}

const question =
  (isRisky: boolean) =>
  (header: string, message?: string, interpolateMessage?: object) =>
  ({ servicios, about }: TripRun): Promise<boolean> =>
    servicios.showAlert({ header, subHeader: about, message, interpolateMessage, YesNo: true, isRisky });

export const confirm = question(false);
/** Before somebody loses a trip or money: a quick Enter keeps it. */
export const confirmLoss = question(true);

/** Takes over what a window of the trip's screen answers. */
export const edit =
  (show: (run: VehicleRun) => Promise<Partial<Prestacion> | undefined>) =>
  async (run: VehicleRun): Promise<boolean> => {
    const changes = await show(run);
    if (changes) deepAssign(run.prestacion, changes);
    return !!changes;
  };
