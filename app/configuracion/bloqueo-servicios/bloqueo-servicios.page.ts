import { Component } from '@angular/core';
import { RouterLink, RouterLinkActive, RouterOutlet } from '@angular/router';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** When a fleet takes no trips: bookings and immediate requests each have a tab. */
@Component({
  selector: 'app-bloqueo-servicios',
  imports: [IonIcon, PageHeader, RouterLink, RouterLinkActive, RouterOutlet, TranslatePipe],
  template: `
    <page-header [page]="this" [title]="'permissions.menu.bloqueoServicios' | translate" help="bloqueos">
      <nav class="tabs">
        @for (tab of tabs; track tab.route) {
          <a replaceUrl queryParamsHandling="preserve" routerLinkActive="on" [routerLink]="tab.route">
            <ion-icon aria-hidden="true" [src]="tab.icon" />
            {{ tab.text | translate }}
          </a>
        }
      </nav>
    </page-header>
    <router-outlet />
  `,
})
export class BloqueoServiciosPage extends AbstractComponent {
  readonly tabs = [
    { route: 'reservas', text: 'bloqueos.Reservas', icon: 'assets/icon/reserva.svg' },
    { route: 'solicitudes', text: 'generic.Solicitudes', icon: 'assets/icon/taxi-solicitud3.svg' },
  ];
}
