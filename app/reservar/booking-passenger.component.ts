import { Component, Input } from '@angular/core';
import type { TripPerson } from '@app/servicios/servicio.model';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';

/** What is known of a passenger besides the name: the remarks always, the phone when somebody asks. */
@Component({
  selector: 'booking-passenger',
  imports: [ExpandedDirective, RowIcon],
  template: `
    @if (persona?.telefono; as phone) {
      <p class="line" [expanded]="isOpen">
        <i rowIcon="phone-portrait"></i><span>{{ phone }}</span>
      </p>
    }
    @if (persona?.['observaciones']; as remarks) {
      <p class="line told">
        <i rowIcon="megaphone-outline"></i><span>{{ remarks }}</span>
      </p>
    }
  `,
})
export class BookingPassenger {
  @Input() persona?: TripPerson;
  @Input() isOpen = false;
}
