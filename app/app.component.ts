import { NgComponentOutlet } from '@angular/common';
import { Component, inject, type Type } from '@angular/core';
import { Router } from '@angular/router';
import { ApiService } from '@core/api/api.service';
import { AuthService } from '@core/auth/auth.service';
import { IonApp } from '@ionic/angular/ion-app';
import { IonMenu } from '@ionic/angular/ion-menu';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { TranslatePipe } from '@ngx-translate/core';
import { EndMenuComponent } from './shell/end-menu.component';
import { endMenusOf } from './shell/end-menu.model';

/** What stands around every page. */
@Component({
  selector: 'app-root',
  imports: [
    EndMenuComponent,
    IonApp,
    IonMenu,
    IonRouterOutlet,
    IonSplitPane,
    NgComponentOutlet,
    TranslatePipe,
  ],
  templateUrl: './app.component.html',
  styleUrl: './app.component.css',
})
export class AppComponent {
  readonly auth = inject(AuthService);
  private readonly api = inject(ApiService);
  readonly endMenus = endMenusOf(inject(Router).config);

  /** Loaded with the first session: the screens before need neither. */
  mainMenu: Type<unknown> | null = null;
  banner: Type<unknown> | null = null;

  constructor() {
    this.auth.authenticationChanged.subscribe(({ isAuthenticated }) => {
      if (isAuthenticated && !this.mainMenu) void this.furnish();
    });
  }

  get connectedToNetwork(): boolean {
    return this.api.isConnected;
  }

  private async furnish(): Promise<void> {
    const { MainMenuComponent, SessionBannerComponent } = await import('./app.services');
    this.mainMenu = MainMenuComponent;
    this.banner = SessionBannerComponent;
  }
}
