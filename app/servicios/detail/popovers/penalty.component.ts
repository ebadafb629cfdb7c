/*
 * Shows a slider from 0 to 100 beside the amount that results from it. It calculates nothing: a
 * move is emitted, the parent stores the percentage, derives the amount and passes both back in.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { IonIcon, IonRange } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** How much of an amount stands, in percent. */
@Component({
  selector: 'trip-penalty',
  imports: [IonIcon, IonRange, LocalizePipe, TranslatePipe],
  styles: `
    p {
      margin: 0;
    }
    strong {
      font-size: var(--text-large);
      font-variant-numeric: tabular-nums;
    }
  `,
  template: `
    <p>{{ text | translate }}</p>
    <ion-range
      pin
      [attr.aria-label]="text | translate"
      [max]="100"
      [min]="0"
      [snaps]="false"
      [step]="1"
      [value]="percentage"
      (ionChange)="percentageChange.emit(+$event.detail.value)"
    >
      <ion-icon slot="start" name="remove" aria-hidden="true" />
      <ion-icon slot="end" name="add" aria-hidden="true" />
    </ion-range>
    <p>
      {{ 'generic.importe' | translate }}: <strong>{{ importe | localize: 'currency' }}</strong>
    </p>
  `,
})
export class PenaltyComponent {
  @Input({ required: true }) text!: string;
  @Input({ required: true }) importe!: number;
  @Input() percentage = 50;
  /**
   * The name has to stay `percentage` plus `Change`, or the parents' `[(percentage)]` binding
   * breaks. The template's unary plus makes the emitted value a number.
   */
  @Output() readonly percentageChange = new EventEmitter<number>();
}
