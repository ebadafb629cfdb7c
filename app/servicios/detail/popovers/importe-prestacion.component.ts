/*
 * Edits a vehicle's amount and its passenger-pays flag in a small form. The form is filled from
 * `prestacion` on init, and the vehicle itself isn't written to: the new values leave only through
 * `close`. Sending goes through `closePopover`, which asks back when the amount isn't above zero,
 * while cancelling closes with no value.
 */
import { Component, Input, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { IMPORTE_PRECIO_CERRADO } from '@core/constants/trips';
import { NumericInputComponent } from '@core/controls/numeric-input.component';
import { ToggleComponent } from '@core/controls/toggle.component';
import type { RowId } from '@core/util/rows';
import { EnterSubmits } from '@core/widgets/enter-submits.directive';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Prestacion } from '../../servicio.model';
import { PopoverCard } from './popover-card.component';

/** The amount of a vehicle, and whether its passenger pays it. */
@Component({
  selector: 'app-importe-prestacion',
  imports: [
    EnterSubmits,
    IonButton,
    IonIcon,
    NumericInputComponent,
    PopoverCard,
    ReactiveFormsModule,
    ToggleComponent,
    TranslatePipe,
  ],
  styles: `
    .amount {
      align-items: center;
      display: flex;
      gap: var(--space-2);
    }
    app-numeric-input {
      flex: 1;
    }
  `,
  template: `
    <form enterSubmits [formGroup]="frm" (ngSubmit)="valid && closePopover()">
      <popover-card title="generic.importe">
        <app-toggle
          formControlName="cargoPasajero"
          icon="wallet-outline"
          label="reservar.cargoPasajero"
          [enabled]="Number(idCliente) > 0"
        />
        <div class="amount">
          <app-numeric-input
            #amount
            formControlName="importe"
            format="currency"
            digits="1.2-2"
            label="generic.importe"
          />
          @if (prestacion.cargoPasajero) {
            <ion-icon name="wallet-outline" aria-hidden="true" />
          }
          @if (prestacion.tipoImporte === CLOSED) {
            <ion-icon name="lock-closed" aria-hidden="true" />
          }
        </div>
        <ion-button answer id="submitImporteButton" type="submit" [disabled]="!valid">
          {{ 'buttons.send' | translate }}
        </ion-button>
        <ion-button answer id="cancelImporteButton" fill="clear" (click)="cancelPopover()">
          {{ 'buttons.cancel' | translate }}
        </ion-button>
      </popover-card>
    </form>
  `,
})
export class ImportePrestacionComponent extends AbstractComponent {
  @Input({ required: true }) prestacion!: Prestacion;
  @Input() idCliente?: RowId | null;
  @Input() precioMinimo?: number;
  readonly frm = new FormGroup({
    importe: new FormControl<number | null>(null),
    cargoPasajero: new FormControl<Prestacion['cargoPasajero']>(false),
  });
  initialized = false;
  protected readonly CLOSED = IMPORTE_PRECIO_CERRADO;
  /**
   * Exposed for the template, where `Number(idCliente) > 0` enables the toggle: an undefined
   * client gives NaN and null gives 0, so both leave it off.
   */
  protected readonly Number = Number;

  @ViewChild('amount') private readonly amount?: NumericInputComponent;

  /**
   * The controls have no validators of their own, so the type test is what stops an emptied field,
   * which holds null. Zero and negative numbers pass here and are dealt with on closing.
   */
  get valid(): boolean {
    return this.frm.valid && typeof this.frm.value.importe === 'number';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { importe, cargoPasajero } = this.prestacion;
    // `setValue` wants a value for every control and throws on undefined, hence the fallbacks to
    // null and false.
    this.frm.setValue({ importe: importe ?? null, cargoPasajero: cargoPasajero ?? false });
    this.initialized = true;
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    // Focus waits until the popover has been entered. The optional chain lets it pass quietly if
    // the field isn't there.
    void this.amount?.control?.setFocus?.();
  }

  /** Nothing, or less, is mostly a slip. */
  async closePopover(): Promise<void> {
    const { importe, cargoPasajero } = this.frm.value;
    // Only an amount above zero leaves without a question, exactly as typed.
    if (Number(importe) > 0) return this.close({ importe, cargoPasajero });
    const message = 'servicios.prestacion.importeMayorZero';
    const isMeant = await this.showAlert({ header: 'common.Atencion', message, YesNo: true });
    // A confirmed amount is sent as 0 even if it was negative, so -5 becomes 0. Declining closes
    // the popover too, with undefined, just as cancelling does.
    return this.close(isMeant ? { importe: 0, cargoPasajero } : undefined);
  }

  cancelPopover(): Promise<void> {
    return this.close();
  }
}
