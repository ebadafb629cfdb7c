/*
 * Lets a user choose an airport, port or station point and turns the choice into an address for a
 * trip. `SITES` gives the kinds of place with their codes, and `pickPoint` uses the same code for
 * the picker's title and filter.
 */
import type { Direccion } from '@app/mapas/direccion.model';
import { UBICACION_AEROPUERTO, UBICACION_PUERTO, UBICACION_TREN } from '@core/constants/places';
import type { AppEntityService } from '@core/entity/app-entity.service';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import type { ZonaUbicacion } from '../infraestructura.model';

/** Where taxis stop at certain points only, as one chooses among them. */
export const SITES = [
  {
    id: 'UBICACION_AEROPUERTO',
    code: UBICACION_AEROPUERTO,
    icon: 'airplane',
    text: 'infraestructuras.aeropuertos',
  },
  { id: 'UBICACION_PUERTO', code: UBICACION_PUERTO, icon: 'boat', text: 'infraestructuras.puertos' },
  { id: 'UBICACION_TREN', code: UBICACION_TREN, icon: 'train', text: 'infraestructuras.trenes' },
];

/** One of their points, for pickups or for arrivals; nothing when none was chosen. */
export async function pickPoint(
  service: AppEntityService,
  code: number,
  tipo: number,
  wishes: PickRowWishes = {},
): Promise<Direccion | undefined> {
  // Both conditions must hold: the point's own `tipo` is pickup or arrival, the zone's is the kind
  // of place. `wishes` is spread last, so a caller's `filter` replaces this one entirely.
  const point = await service.pickRow<ZonaUbicacion>({
    route: 'infraestructuras',
    title: SITES.find((site) => site.code === code)?.text,
    requestOnInit: true,
    filter: {
      AND: [
        ['tipo', '=', tipo],
        ['zona.tipo', '=', code],
      ],
    },
    ...wishes,
  });
  // A cancelled choice and a point without a location end alike, with undefined.
  const { ubicacion } = point ?? {};
  if (!ubicacion) return undefined;
  const { descripcion, direccion, idreg } = ubicacion;
  return { descripcion, direccion, idUbicacion: idreg, ubicacion };
}
