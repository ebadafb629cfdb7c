import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { IonApp } from '@ionic/angular/ion-app';
import { IonMenu } from '@ionic/angular/ion-menu';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { EndMenuComponent } from './shell/end-menu.component';
import { endMenusOf } from './shell/end-menu.model';
import { MainMenuComponent } from './shell/main-menu.component';

/** What stands around every page. */
@Component({
  selector: 'app-root',
  imports: [EndMenuComponent, IonApp, IonMenu, IonRouterOutlet, IonSplitPane, MainMenuComponent],
  template: `
    <ion-app>
      <ion-split-pane contentId="main-content" when="(min-width: 1024px)" [disabled]="!auth.isAuthenticated">
        <ion-menu
          menuId="main"
          type="push"
          contentId="main-content"
          [disabled]="!auth.isAuthenticated"
          [swipeGesture]="auth.isAuthenticated"
        >
          @defer (when auth.isAuthenticated) {
            <main-menu />
          }
        </ion-menu>
        <ion-router-outlet id="main-content" />
      </ion-split-pane>
      @for (menu of endMenus; track menu.id) {
        <end-menu [menu]="menu" [inUse]="auth.isAuthenticated" />
      }
    </ion-app>
  `,
})
export class AppComponent {
  readonly auth = inject(AuthService);
  readonly endMenus = endMenusOf(inject(Router).config);

  constructor() {
    const user = inject(UserService);
    this.auth.validated.subscribe(() => user.checkDevicePermissions());
  }
}
