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
import type { AbstractMenuComponent } from './abstract-menu.component';

/** A side menu's title, help entry and actions; what stands inside, such as the list settings, follows them. */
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
            (helpOpened)="menu.menu.close()"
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
      <ng-content />
    </ion-content>
  `,
})
export class MenuFrame {
  @Input({ required: true }) menu!: Pick<
    AbstractMenuComponent,
    'actions' | 'chosen' | 'goTo' | 'loading' | 'menu' | 'setLoading'
  >;
  @Input() title = 'common.opciones';
  /** Topic of the help entry. */
  @Input() help?: string;
}
