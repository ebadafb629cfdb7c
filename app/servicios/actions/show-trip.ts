import { isNotFound, RowGoneError } from '@core/api/api-error';
import { isDifferent } from '@core/util/deep';
import { valueAt } from '@core/pages/detail/clashes';
import { join, rebase } from '@core/pages/detail/rebase';
import { toAsync } from '@core/util/streams';
import type { Prestacion, Servicio } from '../servicio.model';
import { joiningOfTrips } from '../servicios.schema';
import type { Step, TripRun } from './steps';

/** A trip, and the vehicle of it that an action is about. */
interface Subject {
  servicio: Servicio;
  prestacion?: Prestacion;
}

/**
 * Asks what an action has to know, and puts the answer on the trip as it is by then: somebody else works with it, too.
 * Where both have given the same another value, or the question would no longer be the same, it is asked again.
 */
export async function askOnNewest<Run extends TripRun>(
  { ask, basis }: Pick<Step<Run>, 'ask' | 'basis'>,
  run: Run,
  isPossible: (subject: Subject) => boolean,
): Promise<boolean | string | undefined> {
  if (!ask) return true;
  const { servicios } = run;
  const subject = run as Subject;
  const wasPossible = isPossible(subject);
  for (;;) {
    const before = copyOf(run);
    const asks = ask(run);
    const answer = await toAsync(asks);
    // What asks nobody takes no time in which something could change.
    if (answer === false || typeof asks === 'boolean' || typeof asks === 'string') return answer;
    const newest = await read(run);
    if (!newest) return false;
    if (wasPossible && !isPossible(newest)) {
      showTrip(run, newest.servicio);
      await servicios.showAlert({ header: 'common.Atencion', message: 'servicio.yaNoEsPosible' });
      return false;
    }
    const isOther =
      basis && isDifferent(basis({ ...run, ...before }, run), basis({ ...run, ...newest }, run));
    if (!isOther && !clashes(subject.servicio, before.servicio, newest.servicio)) {
      if (!clashes(subject.prestacion, before.prestacion, newest.prestacion)) {
        subject.servicio = rebase(subject.servicio, before.servicio, newest.servicio, joiningOfTrips);
        if (newest.prestacion)
          subject.prestacion = rebase(subject.prestacion, before.prestacion, newest.prestacion);
        return answer;
      }
    }
    showTrip(run, newest.servicio);
    void servicios.showToast({ message: 'servicio.externalModified', duration: 5000 });
    Object.assign(run, copyOf({ ...run, ...newest }));
  }
}

const copyOf = ({ servicios, ...run }: TripRun): Subject => {
  const { servicio, prestacion } = run as Subject;
  return {
    servicio: servicios.clone(servicio),
    ...(prestacion && { prestacion: servicios.clone(prestacion) }),
  };
};

/** Nothing when it can't be read; the user knows why. */
async function read(run: TripRun): Promise<Subject | undefined> {
  const { servicios, servicio } = run;
  const { prestacion } = run as Subject;
  try {
    const newest = await servicios.getServicio(Number(servicio.idreg));
    const vehicle = newest.prestaciones?.find(({ idreg }) => idreg === prestacion?.idreg);
    if (newest.deleted || (prestacion && !vehicle)) throw new RowGoneError();
    return { servicio: newest, ...(vehicle && { prestacion: vehicle }) };
  } catch (error) {
    if (isNotFound(error)) showTrip(run, servicio, false);
    await servicios.tellFailure(error);
    return undefined;
  }
}

/** The screens show it, too. */
export function showTrip({ servicios }: TripRun, row: Servicio, isWhole = true) {
  const shown = servicios.clone(row);
  const at = servicios.askedAt.get(row);
  // The channel may have told more since it was asked for.
  if (at !== undefined) servicios.askedAt.set(shown, at);
  servicios.modified.next({ entity: servicios.schema, row: shown, isWhole });
}

/** Somebody has given another value to the same field; what isn't carried here is no answer to it. */
const clashes = (mine: unknown, base: unknown, now: unknown): boolean =>
  join(mine, base, now).clashes.some(({ path }) => valueAt(mine, path) !== undefined);
