/*
 * Lets the user set by slider how much of a vehicle's amount is still charged, and answers with
 * that amount and who bears it. Moving the slider changes `porcentage`, from which `importe` is
 * derived again; the toggle is offered only if the passenger was already to pay.
 */
import { Component, Input } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { IonButton, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Prestacion } from '../../servicio.model';
import { PenaltyComponent } from './penalty.component';
import { PopoverCard } from './popover-card.component';

/** What a vehicle that is annulled late still costs, and who pays it. */
@Component({
  selector: 'app-anular-prestacion',
  imports: [IonButton, IonToggle, PenaltyComponent, PopoverCard, TranslatePipe],
  template: `
    <popover-card title="servicios.anular_texto">
      <trip-penalty text="anularPrestacion.texto" [importe]="importe" [(percentage)]="porcentage" />
      @if (prestacion.cargoPasajero) {
        <ion-toggle [checked]="!!cargoPasajero" (ionChange)="cargoPasajero = $event.detail.checked">
          {{ 'reservar.cargoPasajero' | translate }}
        </ion-toggle>
      }
      <ion-button answer color="danger" (click)="close({ importe, cargoPasajero })">
        {{ 'servicios.anular' | translate }}
      </ion-button>
    </popover-card>
  `,
})
export class AnularPrestacionComponent extends AbstractComponent {
  /**
   * A setter, so that the toggle starts from the vehicle's own value; assigning the vehicle again
   * discards the choice made meanwhile.
   */
  @Input({ required: true }) set prestacion(prestacion: Prestacion) {
    this.given = prestacion;
    this.cargoPasajero = prestacion.cargoPasajero;
  }
  get prestacion(): Prestacion {
    return this.given;
  }
  private given!: Prestacion;
  porcentage = 50;
  cargoPasajero: Prestacion['cargoPasajero'];

  /** The exact product: only what is shown is rounded. */
  get importe(): number {
    // A missing amount counts as 0. For example, 35.55 at 50 percent gives 17.775, and that is
    // what `close` passes on.
    return (Number(this.prestacion.importe ?? 0) * this.porcentage) / 100;
  }
}
