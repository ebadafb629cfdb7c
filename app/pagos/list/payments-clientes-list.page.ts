/*
 * Lists remembered cards, for one client when the address names one. The client's id becomes the
 * initial filter, while the schema already limits the list to stored gateway cards. Names,
 * pictures and colours of a row come from `PaymentsService`, which knows the gateways and the
 * brands.
 */
import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { PaymentCliente } from '../pago.model';
import { PaymentsService } from '../payments.service';

/** The cards that a client has let a gateway remember; new ones come from paying. */
@Component({
  selector: 'app-payments-clientes-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" help="metodos-pago" [showAdd]="false">
      <ng-template [listRow]="this" let-row>
        <i start class="card" [rowIcon]="gatewayIcon(row)" [style.color]="gatewayColor(row)"></i>
        <h3 [colorized]="filter">{{ row.descripcion }}</h3>
        <p>{{ cardName(row) }}</p>
        @if (row.favorito) {
          <i end rowIcon="star" label="generic.favorita"></i>
        }
      </ng-template>
    </list-frame>
  `,
  styles: `
    .card {
      font-size: var(--control);
    }
  `,
})
export class PaymentsClientesListPage extends AbstractListComponent<PaymentCliente> {
  override readonly service = inject(PaymentsService);
  idCliente?: number;

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    this.filterByCliente(params);
  }

  filterByCliente({ idCliente }: { idCliente?: unknown }): void {
    const id = Number(idCliente);
    // A missing id gives NaN and is passed over, as are zero and the client already set; the
    // filter then stays as it was.
    if (!id || id === this.idCliente) return;
    this.idCliente = id;
    this.initialFilter = ['idCliente', '=', id];
  }

  /** "RedSys - Visa"; not every gateway knows a brand. */
  cardName(row: PaymentCliente): string {
    const { gatewayCredentials } = row;
    // Without its account a row has no gateway name, and the brand stands alone.
    const gateway = gatewayCredentials && this.service.gatewayName(gatewayCredentials.gatewayId);
    // Empty parts are dropped before joining, so no loose dash remains: a gateway without a brand
    // shows just "RedSys".
    return [gateway, this.service.brandTarjeta(row)].filter(Boolean).join(' - ');
  }
  gatewayIcon({ gatewayCredentials, paymentCardId }: PaymentCliente): string {
    return this.service.gatewayCardIcon(gatewayCredentials?.gatewayId, paymentCardId);
  }
  gatewayColor({ gatewayCredentials, idGatewayCredentials, paymentCardId }: PaymentCliente): string | null {
    // Null sets no inline colour, and the icon keeps that of the style sheet.
    if (!idGatewayCredentials) return null;
    const name = this.service.gatewayCardColor(gatewayCredentials?.gatewayId, paymentCardId);
    // The service gives a bare name: "visa" becomes `var(--ion-color-visa)`.
    return name ? `var(--ion-color-${name})` : null;
  }
}
