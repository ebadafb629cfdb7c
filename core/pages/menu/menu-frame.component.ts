import { Component, Input } from '@angular/core';
import { HelpItemComponent } from '@core/help/help-item.component';
import {
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonSpinner,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ListSettingsComponent } from '../settings/list-settings.component';
import type { AbstractMenuComponent } from './abstract-menu.component';

/** A side menu's title, help entry and actions, then the settings of its list; what stands inside follows them. */
@Component({
  selector: 'menu-frame',
  imports: [
    HelpItemComponent,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSpinner,
    IonTitle,
    IonToolbar,
    ListSettingsComponent,
    TranslatePipe,
  ],
  styles: `
    :host {
      display: contents;
    }
    .hidden {
      display: none;
    }
  `,
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>{{ title | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list lines="none">
        @if (help) {
          <help-item
            [idx]="help"
            [disabled]="!!menu.loading"
            (loadingChanged)="menu.setLoading($event)"
            (helpOpened)="menu.closeMenu()"
          />
        }
        @for (item of menu.actions; track item) {
          <ion-item
            button
            [detail]="false"
            [class.hidden]="!item.visible"
            [disabled]="!!menu.loading"
            (click)="menu.goTo(item)"
          >
            @if (menu.loading && menu.chosen === item) {
              <ion-spinner slot="start" name="lines-small" />
            } @else {
              <ion-icon slot="start" [icon]="item.icon" aria-hidden="true" />
            }
            <ion-label>{{ item.label | translate }}</ion-label>
          </ion-item>
        }
      </ion-list>
      @if (menu.settingsKey) {
        <list-settings
          [loading]="menu.loading"
          [menuId]="menu.model.list.menuId"
          [service]="menu.service"
          [estadoColor]="estadoColor"
          [settings]="menu.settings"
          (listSettingsChanged)="menu.listSettingsChanged($event)"
        />
      }
      <ng-content />
    </ion-content>
  `,
})
export class MenuFrame {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the frame serves menus of any row
  @Input({ required: true }) menu!: AbstractMenuComponent<any>;
  @Input() title = 'common.opciones';
  /** Topic of the help entry. */
  @Input() help?: string;
  /** The colour of a state by which the list can be searched. */
  @Input() estadoColor?: (estado: unknown) => string;
}
