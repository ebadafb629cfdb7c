/*
 * Settles a trip's destination in two attempts: the current position is geocoded first, and only
 * when that gives no address is a place picked on the map. Either way the address passes the same
 * check, which may turn it down or amend it, before it is answered as destination fields. Nothing
 * is written into the run here; that is left to the caller.
 */
import type { Direccion } from '@app/mapas/direccion.model';
import { MapsService } from '@app/mapas/maps.service';
import { firstAddress, prefixDireccion } from '@app/mapas/shared/address-fields';
import { UBICACION_GEOLOCALIZADA, UBICACION_MAPA } from '@core/constants/places';
import { deepAssign } from '@core/util/deep';
import { goOnWith } from '@core/util/told';
import type { Servicio } from '../servicio.model';
import type { TripRun } from './steps';

interface Checked {
  valid?: boolean;
  direccion?: Partial<Direccion>;
}

/** Where a ride that went wherever the passenger said has ended: here, or at a place on the map. */
export async function tryDestino(run: TripRun): Promise<Partial<Servicio> | undefined> {
  const here = await findHere(run);
  // An address found here that the check turns down ends it with undefined: the map isn't offered
  // after that.
  if (here) return check(run, here, UBICACION_GEOLOCALIZADA);
  const { servicios } = run;
  await servicios.showAlert({ message: 'reservar.indique_direccion_destino' });
  const title = servicios.translate.instant('serviciosListSettings.serviciosFilterDirDestino') as string;
  const picked = await servicios.injector.get(MapsService).pick({ title });
  return picked ? check(run, picked, UBICACION_MAPA) : undefined;
}

/** Nothing where that isn't known: then it is shown on the map. */
async function findHere({ servicios, servicio }: TripRun): Promise<Direccion | undefined> {
  const loader = await servicios.presentLoader('reservar.geolocalizando');
  const here = await servicios.injector.get(MapsService).geocodeHere(servicio).catch(goOnWith());
  await servicios.dismissLoader(loader);
  return here && firstAddress(here);
}

async function check(
  { servicios, servicio }: TripRun,
  found: Direccion,
  seleccion: number,
): Promise<Partial<Servicio> | undefined> {
  const question = { direccion: found, step: 'destino', seleccion, servicio };
  const answer = await servicios.validateDireccion<Checked>(question);
  if (!answer?.valid) return undefined;
  // What the check answers is laid over the address found: a corrected field replaces the one
  // found, and a field left out stays.
  const direccion = deepAssign({ ...found, seleccion }, answer.direccion ?? {}) as Direccion;
  // Fills in only for null or undefined; an empty text stays.
  direccion.direccion ??= direccion.ubicacion?.direccion;
  direccion.observaciones ??= '';
  return prefixDireccion(direccion, 'destino');
}
