import type { AbstractBaseClass } from '@core/base/abstract-base-class';
import { runTripAction } from '../actions/run';
import type { Servicio } from '../servicio.model';
import type { ServiciosService } from '../servicios.service';
import { tripDialogs } from './trip-dialogs';

const CANCEL = 'servicios.cancelar';

/**
 * Cancels a trip from a screen that shows several, as its own page would: the question says which one it is. What a list
 * knows of a trip doesn't tell what that costs, so it is read first.
 */
export async function cancelTrip(
  page: Pick<AbstractBaseClass, 'clone' | 'injector' | 'popoverCtrl'>,
  servicios: ServiciosService,
  { idreg }: Pick<Servicio, 'idreg'>,
  about: string,
): Promise<Servicio | undefined> {
  const trip = await servicios.getServicio(Number(idreg));
  if (servicios.servicioCanAction(trip, CANCEL))
    return runTripAction({ servicios, dialogs: tripDialogs(page), about }, CANCEL, trip);
  await servicios.showAlert({ header: 'common.Atencion', message: 'servicio.yaNoEsPosible' });
  return undefined;
}
