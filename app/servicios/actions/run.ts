import { isUncertain } from '@core/api/api-error';
import { toAsync } from '@core/util/streams';
import { goOnWith, isTold } from '@core/util/told';
import { MONEY_EDITS } from '../reglas/edits';
import type { Prestacion, Servicio } from '../servicio.model';
import type { ServiciosService } from '../servicios.service';
import { askOnNewest } from './show-trip';
import type { Step, TripDialogs, TripRun, VehicleRun } from './steps';
import { TRIP_STEPS } from './trip-steps';
import { VEHICLE_STEPS } from './vehicle-steps';

export interface ActionHost {
  servicios: ServiciosService;
  dialogs: TripDialogs;
  /** Closes the screen of the trip, for another one to take its place. */
  leave?: () => Promise<unknown>;
  /** Which trip it is, where the screen shows several. */
  about?: string;
}

type Send = (run: { params?: string; alertError?: boolean }) => Promise<Servicio>;

/**
 * Does what the button of an action promises: asks what has to be known, sends it, and what follows from it.
 * Answers the trip as it is then; nothing when the user gave up, went elsewhere, or has read why it was refused.
 */
export function runTripAction(
  host: ActionHost,
  name: string,
  servicio: Servicio,
): Promise<Servicio | undefined> {
  const { servicios } = host;
  const run: TripRun = { ...host, servicio: servicios.clone(servicio) };
  const isPossible = (now: Pick<TripRun, 'servicio'>) => servicios.servicioCanAction(now.servicio, name);
  return go(TRIP_STEPS[name], run, isPossible, (options) =>
    servicios.servicioDoAction(name, run.servicio, options),
  );
}

/** The same for one vehicle of the trip. */
export function runVehicleAction(
  { servicios, dialogs }: ActionHost,
  name: string,
  servicio: Servicio,
  prestacion: Prestacion,
): Promise<Servicio | undefined> {
  const copies = { servicio: servicios.clone(servicio), prestacion: servicios.clone(prestacion) };
  const run: VehicleRun = { servicios, dialogs, ...copies };
  const mayEdit = MONEY_EDITS[name];
  const isPossible = (now: { servicio: Servicio; prestacion?: Prestacion }) =>
    !!now.prestacion &&
    (mayEdit
      ? mayEdit(servicios.context(), now.servicio, now.prestacion)
      : servicios.prestacionCanAction(now.servicio, now.prestacion, name));
  return go(VEHICLE_STEPS[name], run, isPossible, (options) =>
    servicios.prestacionDoAction(name, run.servicio, run.prestacion, options),
  );
}

async function go<Run extends TripRun>(
  { ask, basis, isDone, send, insist, after }: Step<Run> = {},
  run: Run,
  isPossible: (now: { servicio: Servicio; prestacion?: Prestacion }) => boolean,
  act: Send,
): Promise<Servicio | undefined> {
  const request = isDone ? untilKnown(act, run, (now) => isDone(run, now)) : act;
  const asked = send ? !ask || (await toAsync(ask(run))) : await askOnNewest({ ask, basis }, run, isPossible);
  if (asked === false) return undefined;
  const params = typeof asked === 'string' ? asked : undefined;
  try {
    if (send) return (await send(run)) ?? undefined;
    const answer = insist
      ? await sendTwice(request, (error) => insist(run, error))
      : await request({ params });
    // Whoever shows the trip shows the answer first.
    if (answer && after) setTimeout(() => void after(run, answer));
    return answer;
  } catch (error) {
    if (isTold(error)) return undefined;
    throw error;
  }
}

async function sendTwice(
  request: Send,
  insist: (error: unknown) => Promise<string | undefined>,
): Promise<Servicio | undefined> {
  try {
    return await request({ alertError: false });
  } catch (error) {
    const params = await insist(error);
    return params ? request({ params }) : undefined;
  }
}

/** A request without an answer that the trip itself gives: it is as the action would have made it. */
const untilKnown =
  (act: Send, { servicios, servicio }: TripRun, isDone: (now: Servicio) => boolean): Send =>
  async (options) => {
    try {
      return await act({ ...options, alertError: false });
    } catch (error) {
      const now = isUncertain(error)
        ? await servicios.getServicio(Number(servicio.idreg)).catch(goOnWith())
        : undefined;
      if (now && isDone(now)) return now;
      if (options.alertError !== false) await servicios.tellFailure(error);
      throw error;
    }
  };
