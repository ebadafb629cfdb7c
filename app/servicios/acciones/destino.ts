import type { Direccion } from '@app/mapas/direccion.model';
import { MapsService } from '@app/mapas/maps.service';
import { prefixDireccion } from '@app/mapas/shared/address-fields';
import { UBICACION_GEOLOCALIZADA, UBICACION_MAPA } from '@core/constants/places';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { deepAssign } from '@core/util/deep';
import { firstValueFrom } from 'rxjs';
import type { Servicio } from '../servicio.model';
import type { TripRun } from './steps';

interface Checked {
  valid?: boolean;
  direccion?: Partial<Direccion>;
}

/** Where a ride that went wherever the passenger said has ended: here, or at a place on the map. */
export async function askDestino(run: TripRun): Promise<Partial<Servicio> | undefined> {
  const here = await findHere(run);
  if (here) return check(run, here, UBICACION_GEOLOCALIZADA);
  const { servicios } = run;
  await servicios.showAlert({ message: 'reservar.indique_direccion_destino' });
  const title = servicios.translate.instant('serviciosListSettings.serviciosFilterDirDestino') as string;
  const picked = await servicios.injector.get(MapsService).pick({ title });
  return picked ? check(run, picked, UBICACION_MAPA) : undefined;
}

async function findHere({ servicios, servicio }: TripRun): Promise<Direccion | undefined> {
  const loader = await servicios.presentLoader('reservar.geolocalizando');
  try {
    const position = await servicios.injector.get(GeolocationPlugin).getCurrentPosition({}, 'askDestino');
    if (!position) return undefined;
    const { latitude: lat, longitude: lng } = position.coords;
    const found = servicios.injector
      .get(MapsService)
      .geocodeCoordinates({ lat, lng }, { idCliente: servicio.idCliente });
    const { direcciones, servicios: used, google } = await firstValueFrom(found);
    return [direcciones, used, google].find((list) => list?.length)?.[0];
  } catch {
    // Then it is shown on the map.
    return undefined;
  } finally {
    await servicios.dismissLoader(loader);
  }
}

async function check(
  { servicios, servicio }: TripRun,
  found: Direccion,
  seleccion: number,
): Promise<Partial<Servicio> | undefined> {
  const question = { direccion: found, step: 'destino', seleccion, servicio };
  const answer = await servicios.validateDireccion<Checked>(question);
  if (!answer?.valid) return undefined;
  const direccion = deepAssign({ ...found, seleccion }, answer.direccion ?? {}) as Direccion;
  direccion.direccion ??= direccion.ubicacion?.direccion;
  direccion.observaciones ??= '';
  return prefixDireccion(direccion, 'destino');
}
