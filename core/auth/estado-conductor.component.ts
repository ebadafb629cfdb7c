/*
 * Builds the list of states a driver may pick and closes with the picked one. The driver's own
 * data and the server clock decide through `estadosOfrecidos` which states appear, and the helpers
 * of the driver state add icon, colour and label. The list is built once on creation and again
 * when the current state is handed in, which disables the matching row.
 */
import { Component, inject, Input } from '@angular/core';
import { IonCard, IonCardHeader, IonCardTitle, IonIcon, IonItem, IonLabel, IonList } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { AbstractComponent } from '../base/abstract-component';
import {
  equals,
  estadoDisponibilidadColor,
  estadoIcon,
  estadoLabel,
  estadosOfrecidos,
  ownDriver,
  type EstadoConductor,
} from './driver-state';
import { serverClock } from '../util/server-clock';
import { UserService } from './user.service';

/** The popover in which a driver's state is chosen; it answers the choice and sends nothing itself. */
@Component({
  selector: 'app-estado-conductor',
  imports: [IonCard, IonCardHeader, IonCardTitle, IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  template: `
    <ion-card>
      <ion-card-header>
        <ion-card-title>{{ 'estadoConductor.cambiarEstado' | translate }}</ion-card-title>
      </ion-card-header>
      <ion-list lines="none">
        @for (offer of offers; track offer.state) {
          <ion-item
            button
            [detail]="false"
            [disabled]="offer.current"
            (click)="onClickEstadoConductor(offer.state)"
          >
            <ion-icon slot="start" size="large" [src]="offer.icon" [color]="offer.color" aria-hidden="true" />
            <ion-label class="ion-text-wrap">{{ offer.label }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-card>
  `,
  styles: `
    ion-card {
      box-shadow: none;
      margin: 0;
    }
    ion-list {
      padding-bottom: var(--space-4);
    }
    ion-card-title {
      font-size: var(--text-large);
    }
    ion-label {
      font-size: var(--text-body);
    }
  `,
})
export class EstadoConductorComponent extends AbstractComponent {
  /**
   * Has to stand before `offers`, whose initializer already reads it through `offersFor`.
   */
  private readonly own = inject(UserService).proveedor;
  offers = this.offersFor();

  /**
   * Nothing is disabled when no offer equals the current state, for instance when a break has set
   * the off-shift flag during a running shift and on-shift states are offered.
   */
  @Input() set initializeEstado(current: EstadoConductor | undefined) {
    this.offers = this.offersFor(current);
  }

  /**
   * Hands over the very object from `ESTADOS_CONDUCTOR`, so a receiver must copy it before
   * changing it.
   */
  onClickEstadoConductor(state: EstadoConductor): void {
    void this.close(state);
  }

  /**
   * Time, position flag and translations are read at this moment; later changes show only after a
   * rebuild. No device is passed, so an available state reads as available even while the taxi's
   * light is off.
   */
  private offersFor(current?: EstadoConductor) {
    return estadosOfrecidos(this.own, serverClock.now()).map((state) => ({
      state,
      current: equals(state, current),
      icon: estadoIcon(state, ownDriver.missingCoords),
      color: estadoDisponibilidadColor(state),
      label: estadoLabel(state, null, (key) => this.translate.instant(key)),
    }));
  }
}
