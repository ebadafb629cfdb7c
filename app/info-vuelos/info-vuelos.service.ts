import { inject, Injectable } from '@angular/core';
import { flightPath, parseFlight } from '@app/servicios/reglas/display';
import { answered } from '@core/api/api-error';
import { ApiService } from '@core/api/api.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { openPage } from '@core/base/open-page';
import { AppConfig } from '@core/config/app-config';
import { InAppBrowserPlugin } from '@core/plugins/in-app-browser.plugin';
import type { FlightStats } from './vuelo.model';

/** The screen that asks: its `preloading` says so meanwhile. */
interface Host {
  preloading?: unknown;
}

/** How a flight is, for whoever waits for its passengers. */
@Injectable({ providedIn: 'root' })
export class InfoVuelosService extends AbstractBaseClass {
  private readonly api = inject(ApiService);

  /** Read by `showInfo` for the page that it opens, which takes it. */
  preloadedRow?: FlightStats;

  /**
   * What the flight buttons of trips and bookings do: the flight's page on the site that the configuration names, in a
   * window of its own; without such a site, over the screen what the back-end knows of the flight.
   */
  async openFlight(
    end: 'recogida' | 'destino',
    trackingNum: string | null | undefined,
    recogida: string,
    host?: Host,
  ): Promise<void> {
    const path = flightPath(trackingNum, recogida);
    const { flightStatus } = AppConfig;
    if (!path) {
      await this.showAlert({ message: 'info_vuelo.no_hay_info_vuelo' });
    } else if (flightStatus) {
      const optionsWindow = { width: 1000, height: 800 };
      await this.injector.get(InAppBrowserPlugin).openWindow({ url: flightStatus + path, optionsWindow });
    } else {
      const { carrier, number } = parseFlight(trackingNum)!;
      await this.showInfo(end, carrier + number, recogida.slice(0, 10), host, 'modal');
    }
  }

  /** Opens the flight's page once there is something to show; false when there isn't. */
  async showInfo(
    direccion: string,
    vuelo: string,
    fecha: string,
    host?: Host,
    present?: 'modal',
  ): Promise<boolean> {
    if (host) host.preloading = true;
    try {
      const found = await this.request(direccion, vuelo, fecha);
      if (!found) return false;
      const letter = { preloadedRow: found };
      const here = this as InfoVuelosService;
      if (present) {
        const path = ['info-vuelos', direccion, vuelo, fecha];
        void this.openWith(here, letter, () => openPage(this, path, { present }));
        return true;
      }
      this.nav.setDirection('forward');
      return await this.openWith(here, letter, () =>
        this.navigate(['/info-vuelos', direccion, vuelo, fecha]),
      );
    } finally {
      if (host) host.preloading = false;
    }
  }

  /** Nothing where the flight is unknown or the question failed; either has been told. */
  async request(direccion: string, vuelo: string, fecha: string): Promise<FlightStats | undefined> {
    const params = { direccion, vuelo, fecha };
    try {
      const answer = await answered(this.api.get<FlightStats>('flightStats', { params }));
      if (answer?.flightStatuses?.length) return answer;
    } catch (error) {
      console.warn('InfoVuelosService.request() =>', error);
      void this.showError({ message: 'infoVuelo.genericError' });
      return undefined;
    }
    void this.showAlert({ message: 'info_vuelo.no_hay_info_vuelo' });
    return undefined;
  }
}
