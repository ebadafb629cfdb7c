import { Component, Input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import type { Prestacion } from '@app/servicios/servicio.model';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { BookingPassenger } from './booking-passenger.component';
import type { ReservarPage } from './reservar.page';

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
  @Input({ required: true }) page!: ReservarPage;
  @Input({ required: true }) vehicle!: Prestacion;
  @Input({ required: true }) index!: number;
}
