/*
 * Gives its template one vehicle, its position and the collection it belongs to, plus the
 * constants and names the markup works with. There are no methods here: the vehicle is a row of
 * the booking and the collection is shared, so neither may be replaced by a private copy if
 * changes are to reach the trip.
 */
import { Component, Input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import type { Prestacion } from '@app/servicios/servicio.model';
import { PASAJERO_ANONIMO, PASAJERO_CLIENTE, PASAJERO_PERSONA } from '@core/constants/trips';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { fullName } from '@core/util/text';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { BookingPassenger } from './booking-passenger.component';
import type { Vehicles } from './vehicles';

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
  protected readonly fullName = fullName;
  protected readonly PASAJERO_ANONIMO = PASAJERO_ANONIMO;
  protected readonly PASAJERO_CLIENTE = PASAJERO_CLIENTE;
  protected readonly PASAJERO_PERSONA = PASAJERO_PERSONA;
  /**
   * The const assertion keeps the three names as literal types; as plain strings they couldn't be
   * used where a particular name is required.
   */
  protected readonly requisitos = ['Vehiculo', 'Conductor', 'Persona'] as const;
  @Input({ required: true }) vehicles!: Vehicles;
  @Input({ required: true }) vehicle!: Prestacion;
  @Input({ required: true }) index!: number;
}
