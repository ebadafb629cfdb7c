import { Component, inject } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { IonButton, IonContent, IonFooter, IonIcon, IonItem, IonLabel, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { LaunchNavigatorService } from './launch-navigator.service';

/** Which application shows the way, without asking every time. */
@Component({
  selector: 'app-launch-navigator',
  imports: [
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonToolbar,
    PageHeader,
    TranslatePipe,
  ],
  template: `
    <page-header [page]="this" [title]="'menu.launchNavigator' | translate" help="navegacion" />
    <ion-content class="page-content">
      <section>
        <p>{{ 'launchNavigator.info' | translate }}</p>
        @for (id of apps; track id) {
          <ion-item
            button
            lines="full"
            [detail]="false"
            [attr.aria-pressed]="service.isSelected(id)"
            (click)="service.setCurrentApp(id)"
          >
            <ion-icon slot="start" name="location-outline" aria-hidden="true" />
            <ion-label>{{ service.getAppDisplayName(id) }}</ion-label>
            @if (service.isSelected(id)) {
              <ion-icon slot="end" name="checkmark" aria-hidden="true" />
            }
          </ion-item>
        } @empty {
          <h2>{{ 'launchNavigator.noHayApps' | translate }}</h2>
        }
      </section>
    </ion-content>
    @if (isRealPhone) {
      <ion-footer>
        <ion-toolbar>
          <ion-button expand="block" (click)="openSettings()">
            <ion-icon slot="start" name="cog" aria-hidden="true" />
            {{ 'launchNavigator.openSettings' | translate }}
          </ion-button>
        </ion-toolbar>
      </ion-footer>
    }
  `,
  styles: `
    section {
      background: var(--card);
      border: 1px solid var(--line);
      border-radius: var(--radius-card);
      margin: var(--space-4) auto;
      max-width: 40rem;
      overflow: hidden;
      width: calc(100% - 2 * var(--space-4));
    }
    p,
    h2 {
      font-size: var(--text-body);
      margin: var(--space-4);
    }
  `,
})
export class LaunchNavigatorPage extends AbstractComponent {
  readonly service = inject(LaunchNavigatorService);
  private readonly geolocation = inject(GeolocationPlugin);
  apps: string[] = [];
  isRealPhone = false;

  constructor() {
    super();
    void this.retrieveAvailableMapsApps();
    void inject(DevicePlugin).isRealPhone.then((isRealPhone) => (this.isRealPhone = isRealPhone));
  }

  async retrieveAvailableMapsApps(): Promise<void> {
    this.apps = await this.service.getAvailableMapsApps();
  }

  openSettings(): Promise<void> {
    return this.geolocation.openSettings();
  }
}
