import { summarizeRoute } from '@app/mapas/shared/route-converters';
import { NEW } from '@core/entity/entity-schema';
import type { TripRoute } from '../servicio.model';

/** A way that was found, as its trip keeps it: in place of the one it had. */
export const tripRoute = (
  way: Parameters<typeof summarizeRoute>[0],
  idreg: TripRoute['idreg'] = NEW,
): TripRoute => ({ idreg, data: summarizeRoute(way), distance: way.distance, duration: way.duration });
