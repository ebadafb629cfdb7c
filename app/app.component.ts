import { Component, inject } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { IonApp, IonMenu, IonRouterOutlet } from '@ionic/angular';
import { MenuNotificacionesListComponent } from './notificaciones/menu-notificaciones-list.component';

@Component({
  selector: 'app-root',
  imports: [IonApp, IonMenu, IonRouterOutlet, MenuNotificacionesListComponent],
  template: `
    <ion-app>
      <ion-menu side="end" type="push" menuId="notificaciones-list" contentId="main-content" disabled>
        @defer (on idle) {
          <app-menu-notificaciones-list />
        }
      </ion-menu>
      <ion-router-outlet id="main-content" />
    </ion-app>
  `,
})
export class AppComponent {
  constructor() {
    const user = inject(UserService);
    inject(AuthService).validated.subscribe(() => user.checkDevicePermissions());
  }
}
