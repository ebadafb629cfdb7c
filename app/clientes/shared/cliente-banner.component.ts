/*
 * Shows one client as an icon and a name, both worked out by `clienteIconAndText` from the
 * `cliente` input. The template sets `person` against that name, so a client without a company,
 * whose text is already the person's name, isn't named twice.
 */
import { Component, inject, Input } from '@angular/core';
import type { TripCliente } from '@app/servicios/servicio.model';
import { UserService } from '@core/auth/user.service';
import { fullName } from '@core/util/text';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { clienteIconAndText } from './select-user-cliente';

/** Above a list, whose it is: the client by company, or in person. The staff also read who it is of the company. */
@Component({
  selector: 'cliente-banner',
  imports: [RowIcon],
  template: `
    @let shown = clienteIconAndText(cliente);
    <i [rowIcon]="shown.icon"></i>
    {{ shown.text }}
    @if (person !== shown.text) {
      <span>{{ person }}</span>
    }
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

    span {
      font-weight: normal;
    }

    i {
      color: var(--muted);
      font-size: var(--icon);
    }
  `,
})
export class ClienteBanner {
  @Input({ required: true }) cliente!: TripCliente;
  /**
   * A template reaches only the members of its class, so the imported function is held here as a
   * field.
   */
  readonly clienteIconAndText = clienteIconAndText;
  private readonly user = inject(UserService);

  /**
   * Empty for a signed-in client, the person's full name for everybody else.
   */
  protected get person(): string {
    return this.user.isCliente ? '' : fullName(this.cliente.user);
  }
}
