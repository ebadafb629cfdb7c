import { booleanAttribute, Component, Input } from '@angular/core';
import { PageHeader } from '@core/pages/header/page-header.component';
import {
  IonButton,
  IonContent,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonSpinner,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  calendarOutline,
  carSport,
  documentText,
  documentTextOutline,
  language,
  location,
  mapOutline,
  people,
  qrCodeOutline,
  ticketOutline,
} from 'ionicons/icons';
import { FlotasSelectorComponent } from '../flotas/shared/flotas-selector.component';
import type { AbstractHubPage } from './abstract-hub.page';

addIcons({
  calendarOutline,
  carSport,
  documentText,
  documentTextOutline,
  language,
  location,
  mapOutline,
  people,
  qrCodeOutline,
  ticketOutline,
});

/** As many fleets as fit into a selector side by side. */
const FEW = 4;

/** The screen of a hub: the fleet it is about, and its entries in groups. */
@Component({
  selector: 'hub-frame',
  imports: [
    FlotasSelectorComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSpinner,
    IonToolbar,
    PageHeader,
    TranslatePipe,
  ],
  styleUrl: './hub-frame.component.css',
  template: `
    <page-header [page]="hub" [title]="title | translate" [help]="help">
      @if (choosesFlota && few && hub.flotas.allFlotas.length > 1) {
        <ion-toolbar><app-flotas-selector [showAll]="showAll" /></ion-toolbar>
      }
    </page-header>
    <ion-content class="page-content">
      @if (picksFlota && !few) {
        <ion-button
          id="selectFlotaPredeterminada"
          expand="block"
          fill="outline"
          (click)="hub.selectFlotaPredeterminada()"
        >
          @if (hub.preloading === 'flotaPredeterminada') {
            <ion-spinner slot="start" name="lines-small" />
          } @else if (hub.flotas.flotaPredeterminada) {
            <ion-icon slot="start" src="assets/icon/flota.svg" />
          }
          @if (hub.flotas.flotaPredeterminada; as flota) {
            {{ flota.nombre }}
          } @else {
            <span class="ask">{{ 'flotas.selectFlota' | translate }}</span>
          }
        </ion-button>
      }
      @for (entries of hub.offered; track entries[0].id) {
        <ion-list inset lines="inset">
          @for (entry of entries; track entry.id) {
            <ion-item button detail [id]="entry.id" (click)="hub.open(entry)">
              @if (hub.preloading === entry.id) {
                <ion-spinner slot="start" name="lines-small" />
              } @else {
                <ion-icon slot="start" aria-hidden="true" [icon]="entry.icon" />
              }
              <ion-label>{{ entry.label | translate }}</ion-label>
            </ion-item>
          }
        </ion-list>
      }
    </ion-content>
  `,
})
export class HubFrameComponent {
  @Input({ required: true }) hub!: AbstractHubPage;
  /** Translation key. */
  @Input({ required: true }) title!: string;
  @Input() help?: string;
  /** The user works on whichever fleet is chosen here. */
  @Input({ transform: booleanAttribute }) choosesFlota = false;
  /** The selector offers to choose none. */
  @Input({ transform: booleanAttribute }) showAll = true;
  private picks?: boolean;

  /** Whether the user also gets the picker, where there are too many fleets for the selector. */
  @Input() set picksFlota(picks: boolean) {
    this.picks = picks;
  }
  get picksFlota(): boolean {
    return this.picks ?? this.choosesFlota;
  }

  get few(): boolean {
    return this.hub.flotas.allFlotas.length <= FEW;
  }
}
