import { Component, Input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import type { Prestacion } from '@app/servicios/servicio.model';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { BookingPassenger } from './booking-passenger.component';
import type { ReservarPage } from './reservar.page';

/** A vehicle in the first step: who travels in it, and what it needs. */
@Component({
  selector: 'booking-vehicle',
  imports: [
    ...FormControlsBarrel,
    BookingPassenger,
    ExpandButtonComponent,
    ExpandedDirective,
    ReactiveFormsModule,
    RowIcon,
    TranslatePipe,
  ],
  templateUrl: './booking-vehicle.component.html',
})
export class BookingVehicle {
  @Input({ required: true }) page!: ReservarPage;
  @Input({ required: true }) vehicle!: Prestacion;
  @Input({ required: true }) index!: number;
}
