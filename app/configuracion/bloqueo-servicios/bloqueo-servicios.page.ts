import { Component } from '@angular/core';
import { RouterOutlet } from '@angular/router';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { PageTabs } from '@core/pages/header/page-tabs.component';
import { TranslatePipe } from '@ngx-translate/core';

/** When a fleet takes no trips: bookings and immediate requests each have a tab. */
@Component({
  selector: 'app-bloqueo-servicios',
  imports: [PageHeader, PageTabs, RouterOutlet, TranslatePipe],
  template: `
    <page-header [page]="this" [title]="'permissions.menu.bloqueoServicios' | translate" help="bloqueos">
      <page-tabs [tabs]="tabs" />
    </page-header>
    <div class="page-child"><router-outlet /></div>
  `,
})
export class BloqueoServiciosPage extends AbstractComponent {
  readonly tabs = [
    { route: 'reservas', text: 'bloqueos.Reservas', icon: 'assets/icon/reserva.svg' },
    { route: 'solicitudes', text: 'generic.Solicitudes', icon: 'assets/icon/taxi-solicitud3.svg' },
  ];
}
