import { Component, Input } from '@angular/core';
import type { TripCliente } from '@app/servicios/servicio.model';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonToolbar } from '@ionic/angular';
import { clienteIconAndText } from './select-user-cliente';

/** Above a list, whose it is: the client by company, or in person. */
@Component({
  selector: 'cliente-banner',
  imports: [IonToolbar, RowIcon],
  template: `
    @let shown = clienteIconAndText(cliente);
    <ion-toolbar>
      <p><i [rowIcon]="shown.icon"></i> {{ shown.text }}</p>
    </ion-toolbar>
  `,
  styles: `
    p {
      margin: 0;
      padding: var(--space-2) var(--space-4);
    }
  `,
})
export class ClienteBanner {
  @Input({ required: true }) cliente!: TripCliente;
  readonly clienteIconAndText = clienteIconAndText;
}
