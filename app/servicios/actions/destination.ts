import type { Direccion } from '@app/mapas/direccion.model';
import { MapsService } from '@app/mapas/maps.service';
import { firstAddress, prefixDireccion } from '@app/mapas/shared/address-fields';
import { UBICACION_GEOLOCALIZADA, UBICACION_MAPA } from '@core/constants/places';
import { WebsocketService } from '@core/realtime/websocket.service';
import { deepAssign } from '@core/util/deep';
import { serverClock } from '@core/util/server-clock';
import { MINUTE_MS } from '@core/util/timestamp';
import { goOnWith } from '@core/util/told';
import { filter, firstValueFrom, map, takeUntil, timer } from 'rxjs';
import type { Prestacion, Servicio } from '../servicio.model';
import type { ServiciosService } from '../servicios.service';
import type { TripRun, VehicleRun } from './steps';

interface Checked {
  valid?: boolean;
  direccion?: Partial<Direccion>;
}

/** A taxi that nobody hears of in this time is looked for on the map, */
const HEARD_WITHIN_MS = 3_000;
/** and so is one that was heard of before: by now it is somewhere else. */
const STILL_THERE_MS = 10 * MINUTE_MS;

/** Where a ride that went wherever the passenger said has ended: where its taxi is, or at a place on the map. */
export async function tryDestino(run: VehicleRun): Promise<Partial<Servicio> | undefined> {
  const here = await findHere(run);
  if (here) return check(run, here, UBICACION_GEOLOCALIZADA);
  const { servicios } = run;
  await servicios.showAlert({ message: 'reservar.indique_direccion_destino' });
  const title = servicios.translate.instant('serviciosListSettings.serviciosFilterDirDestino') as string;
  const picked = await servicios.injector.get(MapsService).pick({ title });
  return picked ? check(run, picked, UBICACION_MAPA) : undefined;
}

/** Nothing where that isn't known: then it is shown on the map. */
async function findHere({ servicios, servicio, prestacion }: VehicleRun): Promise<Direccion | undefined> {
  const loader = await servicios.presentLoader('reservar.geolocalizando');
  const maps = servicios.injector.get(MapsService);
  // Only its driver is where the taxi is.
  const asked = servicios.miPrestacion(prestacion)
    ? maps.geocodeHere(servicio)
    : taxiOf(servicios, prestacion).then(
        (taxi) => taxi && firstValueFrom(maps.geocodeCoordinates(taxi, servicio)),
      );
  const here = await asked.catch(goOnWith());
  await servicios.dismissLoader(loader);
  return here && firstAddress(here);
}

/** Where the driver of a vehicle is. */
async function taxiOf(servicios: ServiciosService, { idProveedor }: Prestacion) {
  if (!idProveedor) return undefined;
  // Not every sign of life says where it is.
  const heard = servicios.injector
    .get(WebsocketService)
    .tracking(idProveedor)
    .pipe(
      map((samples) => samples.findLast(({ location }) => !!location)),
      filter(Boolean),
      takeUntil(timer(HEARD_WITHIN_MS)),
    );
  const { location, occurredAt } = (await firstValueFrom(heard, { defaultValue: undefined })) ?? {};
  const isOld = !!occurredAt && serverClock.now().getTime() - Date.parse(occurredAt) > STILL_THERE_MS;
  return isOld ? undefined : location;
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
