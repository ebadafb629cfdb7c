import { Component, Input } from '@angular/core';
import type { TripCliente } from '@app/servicios/servicio.model';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { clienteIconAndText } from './select-user-cliente';

/** Above a list, whose it is: the client by company, or in person. */
@Component({
  selector: 'cliente-banner',
  imports: [RowIcon],
  template: `
    @let shown = clienteIconAndText(cliente);
    <i [rowIcon]="shown.icon"></i>
    {{ shown.text }}
  `,
  styles: `
    :host {
      align-items: center;
      background: var(--card);
      border-block: 1px solid var(--line);
      color: var(--ion-text-color);
      display: flex;
      font-weight: 600;
      gap: var(--space-3);
      min-height: var(--row);
      padding-inline: var(--space-4);
    }

    i {
      color: var(--muted);
      font-size: var(--icon);
    }
  `,
})
export class ClienteBanner {
  @Input({ required: true }) cliente!: TripCliente;
  readonly clienteIconAndText = clienteIconAndText;
}
