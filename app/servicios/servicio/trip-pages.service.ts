import { inject, Injectable } from '@angular/core';
import { LaunchNavigatorService } from '@app/launch-navigator/launch-navigator.service';
import type { RouteMapData } from '@app/mapas/maps.model';
import { MapsService } from '@app/mapas/maps.service';
import { toLatLngLiteral } from '@app/mapas/shared/lat-lng';
import type { ActiveComponent } from '@core/base/active-components.service';
import { openPage } from '@core/base/open-page';
import { expectKeys } from '@core/base/type-ahead';
import { openRecord } from '@core/entity/open-record';
import { readJson } from '@core/util/json';
import type { Servicio, Ubicacion } from '../servicio.model';
import { serviciosSchema } from '../servicios.schema';
import { TripRequestsService } from './trip-requests.service';

interface TripPage extends ActiveComponent {
  servicio?: { idreg?: unknown };
}

/** Opens the pages of a trip, and finds those that are open. */
@Injectable()
export abstract class TripPagesService extends TripRequestsService {
  protected readonly maps = inject(MapsService);
  private readonly navigator = inject(LaunchNavigatorService);

  /** Reads a trip and shows it. False when its page is already open somewhere below, or must not open. */
  navegarServicio(id: number, { showLoader = true } = {}): Promise<Servicio | false> {
    const page = { path: `/servicio/${id}`, selector: 'app-servicio-detail' };
    return openRecord(this, { schema: serviciosSchema, id, showLoader, ...page });
  }

  /** A new booking like this one. */
  duplicar(servicio: Servicio): Promise<boolean> {
    return this.openCopy(servicio, { duplicar: true });
  }
  /** A new booking for the way back. */
  programarVuelta(servicio: Servicio): Promise<boolean> {
    return this.openCopy(servicio, { programarVuelta: true });
  }

  private async openCopy({ idreg }: Servicio, queryParams: Record<string, boolean>): Promise<boolean> {
    if (!(Number(idreg) > 0)) return false;
    expectKeys({ hasEnter: true, selector: 'app-reservar' });
    const loader = await this.presentLoader('servicios.duplicando');
    try {
      return !!(await this.navigate(['/reservar', idreg], { queryParams }));
    } finally {
      await this.dismissLoader(loader);
    }
  }

  /** The way of a trip on a map; one that was never worked out is asked for there. */
  showRecorrido({ route, recogidaUbicacion, destinoUbicacion }: Servicio): Promise<true> {
    const ends = {
      origin: toLatLngLiteral(recogidaUbicacion),
      destination: toLatLngLiteral(destinoUbicacion),
    };
    const recorrido = (readJson(route?.data) ?? ends) as RouteMapData['recorrido'];
    return this.maps.showRecorrido({ recorrido });
  }

  /** Leads a driver from the pickup to the destination, with the device's own navigation. */
  recorridoNavegarApp({ recogidaUbicacion, destinoUbicacion }: Servicio): Promise<void> {
    return this.navigator.openMapsApp({ recogida: recogidaUbicacion, destino: destinoUbicacion });
  }
  navegarApp(destino: Ubicacion): Promise<void> {
    return this.navigator.openMapsApp({ destino });
  }

  /** The fleets that look after a vehicle of a trip. */
  viewFlotasAsignadas(idPrestacion: number): Promise<unknown> {
    const inputs = { idPrestacion, isModal: true, canDetail: false, canCreate: false };
    return openPage(this, 'flotas', { present: 'modal', inputs });
  }

  activeOfertasListPage<Page extends ActiveComponent>(idServicio: number): Page | undefined {
    return this.pageOf('app-ofertas-list', idServicio) as Page | undefined;
  }
  activePagarServicioPage<Page extends ActiveComponent>(idServicio: number): Page | undefined {
    return this.activeComponents.find<Page>('app-pagar-servicio', idServicio);
  }
  activeTrackingServicioPage<Page extends ActiveComponent>(idServicio: number): Page | undefined {
    return this.pageOf('app-servicio-tracking', idServicio) as Page | undefined;
  }

  private pageOf(selector: string, idServicio: number): TripPage | undefined {
    return this.activeComponents
      .filter<TripPage>(selector)
      .find(({ servicio }) => servicio?.idreg === idServicio);
  }
}
