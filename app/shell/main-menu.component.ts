import { Component, inject } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { MenuController } from '@ionic/angular/menu-controller';
import { TranslatePipe } from '@ngx-translate/core';
import { type Entry, isOffered } from './entry.model';
import { mainMenuEntries } from './main-menu.entries';

@Component({
  selector: 'main-menu',
  imports: [IonContent, IonHeader, IonIcon, IonItem, IonLabel, IonList, IonTitle, IonToolbar, TranslatePipe],
  styles: `
    :host {
      display: contents;
    }
  `,
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>{{ 'menu.menu' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list lines="none">
        @for (entry of entries; track entry.id) {
          @if (isOffered(entry)) {
            <ion-item button [detail]="false" (click)="open(entry)">
              <ion-icon slot="start" aria-hidden="true" [icon]="entry.icon" />
              <ion-label>{{ entry.label | translate }}</ion-label>
            </ion-item>
          }
        }
        <ion-item id="logout" button [detail]="false" (click)="logout()">
          <ion-icon slot="start" aria-hidden="true" icon="power" />
          <ion-label>{{ 'menu.logout' | translate }}</ion-label>
        </ion-item>
      </ion-list>
    </ion-content>
  `,
})
export class MainMenuComponent extends AbstractBaseClass {
  private readonly auth = inject(AuthService);
  private readonly menu = inject(MenuController);
  readonly user = inject(UserService);
  readonly entries = mainMenuEntries;

  isOffered(entry: Entry): boolean {
    return isOffered(entry, this.router.config, this.user);
  }

  /** Every page opened from here stands right above the home screen. */
  async open({ route, queryParams }: Entry): Promise<void> {
    await this.menu.close('main');
    if (this.router.url !== '/home') await this.nav.navigateRoot('/home', { animationDirection: 'back' });
    await this.navigate([route], { queryParams });
  }

  async logout(): Promise<void> {
    await this.menu.close('main');
    await this.auth.logout();
  }
}
