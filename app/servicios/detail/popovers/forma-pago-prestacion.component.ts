/*
 * Offers cash and card as two buttons and closes with the chosen one as `idPayment`. Cancelling
 * closes without a value, so a caller has to expect undefined as well as an object.
 */
import { Component } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PAGO_EFECTIVO, PAGO_TPV } from '@core/constants/payments';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverCard } from './popover-card.component';

/** Paid in the taxi: in cash or by card. */
@Component({
  selector: 'app-forma-pago-prestacion',
  imports: [IonButton, IonIcon, PopoverCard, TranslatePipe],
  template: `
    <popover-card>
      <ion-button color="secondary" expand="block" (click)="close({ idPayment: PAGO_EFECTIVO })">
        <ion-icon slot="start" name="cash-outline" aria-hidden="true" />
        {{ 'servicios.payment.efectivo' | translate }}
      </ion-button>
      <ion-button color="secondary" expand="block" (click)="close({ idPayment: PAGO_TPV })">
        <ion-icon slot="start" src="assets/icon/tpv.svg" aria-hidden="true" />
        {{ 'servicios.payment.tpv' | translate }}
      </ion-button>
      <ion-button answer id="cancelformaPagoButton" fill="clear" (click)="close()">
        {{ 'buttons.cancel' | translate }}
      </ion-button>
    </popover-card>
  `,
})
export class FormaPagoPrestacionComponent extends AbstractComponent {
  /**
   * Templates see only members of their class, not the imports of the module, so both constants
   * are repeated as fields for the click handlers.
   */
  readonly PAGO_EFECTIVO = PAGO_EFECTIVO;
  readonly PAGO_TPV = PAGO_TPV;
}
