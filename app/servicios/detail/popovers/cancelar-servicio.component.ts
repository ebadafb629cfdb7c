/*
 * Asks by slider which share of a trip's total is kept, showing the resulting amount as it moves.
 * Only the percentage is handed to `close`, so the caller has to apply it to the total itself.
 */
import { Component, Input } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { round } from '@core/util/number';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { PenaltyComponent } from './penalty.component';
import { PopoverCard } from './popover-card.component';

/** How much of what is pending stands when a trip is cancelled late. Answers the percentage. */
@Component({
  selector: 'app-cancelar-servicio',
  imports: [IonButton, PenaltyComponent, PopoverCard, TranslatePipe],
  template: `
    <popover-card title="servicios.cancelarServicioTitle">
      <trip-penalty text="servicios.cancelarServicioInfo" [importe]="importe" [(percentage)]="porcentage" />
      <ion-button answer color="danger" (click)="close(porcentage)">
        {{ 'servicios.cancelarServicioTitle' | translate }}
      </ion-button>
    </popover-card>
  `,
})
export class CancelarServicioComponent extends AbstractComponent {
  @Input() total = 0;
  porcentage = 50;

  get importe(): number {
    // Serves the display alone: a total of 80 at 25 percent comes to 20. Without a given total it
    // stays at 0.
    return round((this.total * this.porcentage) / 100);
  }
}
