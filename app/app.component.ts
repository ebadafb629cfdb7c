import { NgComponentOutlet } from '@angular/common';
import { Component, type ComponentRef, inject, type Type } from '@angular/core';
import { Router } from '@angular/router';
import { ServerPresence } from '@core/api/server-presence';
import { AuthService } from '@core/auth/auth.service';
import { SESSION_LISTENERS } from '@core/auth/session-listeners';
import type { AbstractComponent } from '@core/base/abstract-component';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { firstScreen } from '@core/base/first-screen';
import { takeInputs } from '@core/base/page-inputs';
import { clientStart } from '@core/plugins/client-start';
import { IonApp } from '@ionic/angular/ion-app';
import { IonMenu } from '@ionic/angular/ion-menu';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { TranslatePipe } from '@ngx-translate/core';

/** What stands around every page. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonMenu, IonRouterOutlet, IonSplitPane, NgComponentOutlet, TranslatePipe],
  templateUrl: './app.component.html',
  styleUrl: './app.component.css',
})
export class AppComponent {
  readonly auth = inject(AuthService);
  readonly server = inject(ServerPresence);
  private readonly router = inject(Router);
  private readonly active = inject(ActiveComponentsService);
  /** The window has room for the main menu beside every page. */
  isWide = false;

  /** Loaded with the first session: the screens before need neither. */
  mainMenu: Type<unknown> | null = null;
  banner: Type<unknown> | null = null;
  calls: Type<unknown> | null = null;

  /** From the first session on there are menus. */
  hadSession = false;

  constructor() {
    const listen = inject(SESSION_LISTENERS);
    const shown = firstScreen(this.router);
    // A desktop window that hears nothing starts again, and then takes the former client.
    clientStart()?.running?.();
    void shown.then(() => clientStart()?.begun?.());
    // While somebody types a password there is time for the rest; should it fail, signing in tries again.
    shown.then(listen).catch(() => undefined);
    this.auth.admission.subscribe((isAdmitted) => {
      this.hadSession ||= isAdmitted;
      if (isAdmitted && !this.mainMenu) void this.furnish();
    });
  }

  /** A page's own menu takes its place where there is room for one, and some pages need the whole window. */
  get hasMainMenu(): boolean {
    const page: Partial<AbstractComponent> | undefined = this.active.activeRoutedComponent;
    return this.auth.isAdmitted && !page?.fillsWindow && (this.isWide || !page?.presence?.menuId);
  }

  /** What whoever opens a page sets on it. */
  handInputs(page: ComponentRef<unknown>): void {
    takeInputs(this.router, page);
  }

  private async furnish(): Promise<void> {
    const { CallFooterComponent, MainMenuComponent, SessionBannerComponent } = await import('./app.services');
    this.mainMenu = MainMenuComponent;
    this.banner = SessionBannerComponent;
    this.calls = CallFooterComponent;
  }
}
