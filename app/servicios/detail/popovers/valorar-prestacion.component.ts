/*
 * Lets a user rate driver and vehicle with one to five stars each and write a remark. A click goes
 * through rate into prestacion, and the template reads the same field back through isFilled to
 * draw the stars, so no separate copy of the rating is kept. The remark is written there too, and
 * send closes the popover with all three values, filling in those not given.
 */
import { Component, Input } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { IonButton, IonIcon, IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Prestacion } from '../../servicio.model';
import { PopoverCard } from './popover-card.component';

/**
 * Limits isFilled and rate to the two ratings, so that no other field of a Prestacion can be
 * passed to them.
 */
type Rated = 'valoracionConductor' | 'valoracionVehiculo';

/** Stars for driver and vehicle, and a word about them. */
@Component({
  selector: 'app-valorar-prestacion',
  imports: [IonButton, IonIcon, IonTextarea, PopoverCard, TranslatePipe],
  styles: `
    .rating {
      align-items: center;
      display: flex;
      flex-wrap: wrap;
      justify-content: space-between;
    }
    .stars button {
      background: none;
      color: var(--orange);
      font-size: var(--icon);
      height: var(--control);
      padding: 0;
      width: var(--control);
    }
  `,
  template: `
    <popover-card #card title="servicio.valorar_texto">
      @for (row of rows; track row.field) {
        <div class="rating" role="group" [attr.aria-label]="row.label | translate">
          <span>{{ row.label | translate }}</span>
          <span class="stars">
            @for (n of STARS; track n) {
              <button
                type="button"
                [attr.aria-label]="n"
                [attr.aria-pressed]="isFilled(row.field, n)"
                [id]="domId(row.name, n)"
                (click)="rate(row.field, n); card.isTouched = true"
              >
                <ion-icon aria-hidden="true" [name]="isFilled(row.field, n) ? 'star' : 'star-outline'" />
              </button>
            }
          </span>
        </div>
      }
      <ion-textarea
        autoGrow
        [attr.aria-label]="'common.aqui_sus_observaciones' | translate"
        [placeholder]="'common.aqui_sus_observaciones' | translate"
        [rows]="1"
        [value]="prestacion.valoracionObservaciones"
        (ionInput)="prestacion.valoracionObservaciones = $event.detail.value"
      />
      <ion-button answer id="submitValoracionButton" (click)="send()">
        {{ 'buttons.send' | translate }}
      </ion-button>
    </popover-card>
  `,
})
export class ValorarPrestacionComponent extends AbstractComponent {
  @Input({ required: true }) prestacion!: Prestacion;
  protected readonly STARS = [1, 2, 3, 4, 5];
  /**
   * One entry for each line of stars, in the order shown: field is what gets read and written,
   * name goes into the ids of the buttons, and label is the key of the translated text.
   */
  protected readonly rows: readonly { field: Rated; name: string; label: string }[] = [
    {
      field: 'valoracionConductor',
      name: 'servicios.valorar.conductor',
      label: 'valorarServicio.conductor',
    },
    { field: 'valoracionVehiculo', name: 'servicios.valorar.vehiculo', label: 'valorarServicio.vehiculo' },
  ];

  isFilled(field: Rated, star: number): boolean {
    // A rating of 3 fills stars 1, 2 and 3. With null or undefined it counts as 0, which fills
    // none.
    return Number(this.prestacion[field] ?? 0) >= star;
  }

  /** The only star takes itself back. */
  rate(field: Rated, star: number): void {
    // At 1, another click on the first star gives null. At 4, a click on the first star gives 1
    // and a second one clears it, while a click on the fourth leaves 4.
    this.prestacion[field] = star === 1 && this.prestacion[field] === 1 ? null : star;
  }

  send(): Promise<void> {
    const { valoracionConductor, valoracionVehiculo, valoracionObservaciones } = this.prestacion;
    // A rating that was not given, or was taken back to null, is sent as 0. The remark goes the
    // other way: an empty text becomes null.
    return this.close({
      valoracionConductor: valoracionConductor ?? 0,
      valoracionVehiculo: valoracionVehiculo ?? 0,
      valoracionObservaciones: valoracionObservaciones || null,
    });
  }
}
