/*
 * Gives its template one vehicle, that vehicle's position and the shared price object, plus the
 * constants and helper functions the markup works with. It has no methods and no state of its own
 * beyond these inputs. Which kind of price applies and what it amounts to are held by the price
 * object and the vehicle row, so a change made there is seen here without being passed on.
 */
import { Component, Input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import type { Prestacion } from '@app/servicios/servicio.model';
import { IMPORTE_PRECIO_CERRADO, IMPORTE_PRESUPUESTO, IMPORTE_TAXIMETRO } from '@core/constants/trips';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { fullName } from '@core/util/text';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { BookingPassenger } from './booking-passenger.component';
import type { Price } from './price';
import { hasRequisitos, REQUISITOS } from './reglas/vehicle-rows';

/** A vehicle in the last step: what is read back of it, and what it costs. */
@Component({
  selector: 'booking-price',
  imports: [
    ...FormControlsBarrel,
    BookingPassenger,
    ExpandButtonComponent,
    LocalizePipe,
    ReactiveFormsModule,
    RowIcon,
    TranslatePipe,
  ],
  templateUrl: './booking-price.component.html',
})
export class BookingPrice {
  /**
   * A template reaches members of its class but not the file's imports, hence these fields that
   * merely repeat an import.
   */
  protected readonly fullName = fullName;
  protected readonly requisitos = REQUISITOS;
  protected readonly hasRequisitosPrestacion = hasRequisitos;
  protected readonly IMPORTE_PRECIO_CERRADO = IMPORTE_PRECIO_CERRADO;
  protected readonly IMPORTE_PRESUPUESTO = IMPORTE_PRESUPUESTO;
  protected readonly IMPORTE_TAXIMETRO = IMPORTE_TAXIMETRO;
  /**
   * Set after construction, so a constructor or field initializer here would still find it
   * undefined.
   */
  @Input({ required: true }) price!: Price;
  @Input({ required: true }) vehicle!: Prestacion;
  @Input({ required: true }) index!: number;
}
