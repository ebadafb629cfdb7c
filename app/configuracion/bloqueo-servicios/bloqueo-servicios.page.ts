/*
 * Frames the two pages on which a fleet's blocks are edited: a common header with help and tabs,
 * and an outlet where the route of the chosen tab appears. It holds no block data itself; the
 * fleet is taken from the address, just to show its name.
 */
import { Component, inject } from '@angular/core';
import { RouterOutlet } from '@angular/router';
import { AbstractComponent } from '@core/base/abstract-component';
import { HelpButtonComponent } from '@core/help/help-button.component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { PageTabs } from '@core/pages/header/page-tabs.component';
import { FleetNames } from '@core/pages/list/fleet-names';
import { numberInAddress } from '@core/pages/page-owner';
import { TranslatePipe } from '@ngx-translate/core';

/** When a fleet takes no trips: bookings and immediate requests each have a tab. */
@Component({
  selector: 'app-bloqueo-servicios',
  imports: [HelpButtonComponent, PageHeader, PageTabs, RouterOutlet, TranslatePipe],
  template: `
    <page-header [name]="fleetName" [page]="this" [title]="'permissions.menu.bloqueoServicios' | translate">
      <help-button headerEnd idx="bloqueos" sep=" " />
      <page-tabs [tabs]="tabs" />
    </page-header>
    <div class="page-child"><router-outlet /></div>
  `,
})
export class BloqueoServiciosPage extends AbstractComponent {
  private readonly fleets = inject(FleetNames);
  /**
   * Each `route` has to match a child route of this page, since the outlet fills itself by the
   * address.
   */
  readonly tabs = [
    { route: 'reservas', text: 'bloqueos.Reservas', icon: 'assets/icon/reserva.svg' },
    { route: 'solicitudes', text: 'generic.Solicitudes', icon: 'assets/icon/taxi-solicitud3.svg' },
  ];

  /** Whose trips are blocked, for those who look after several fleets. */
  get fleetName(): string | undefined {
    const idFlota = numberInAddress(this, 'idFlota');
    // No number, or 0, gives undefined, and no name is looked up.
    return idFlota ? this.fleets.nameOf(idFlota) : undefined;
  }
}
