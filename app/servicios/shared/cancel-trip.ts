import type { AbstractBaseClass } from '@core/base/abstract-base-class';
import { runTripAction } from '../acciones/run';
import type { Servicio } from '../servicio.model';
import type { ServiciosService } from '../servicios.service';
import { tripDialogs } from './trip-dialogs';

/** Cancels a trip from a screen that shows several, as its own page would: the question says which one it is. */
export const cancelTrip = (
  page: Pick<AbstractBaseClass, 'clone' | 'injector' | 'popoverCtrl'>,
  servicios: ServiciosService,
  trip: Servicio,
  about: string,
): Promise<Servicio | undefined> =>
  runTripAction({ servicios, dialogs: tripDialogs(page), about }, 'servicios.cancelar', trip);
