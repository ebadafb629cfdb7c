/*
 * Lists the invoices it is given in a table, one row each, with a state dot whose colour and title
 * come from FacturasService. It loads nothing by itself; pressing a number leads to that invoice's
 * page.
 */
import { Component, inject, Input } from '@angular/core';
import { FacturasService } from '@app/facturas/facturas.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { TranslatePipe } from '@ngx-translate/core';
import type { TripFactura } from '../servicio.model';

/** The invoices on which the vehicles of a trip stand. */
@Component({
  selector: 'trip-invoices',
  imports: [LocalizePipe, TranslatePipe],
  styles: `
    .state-dot {
      margin-inline-end: var(--space-2);
    }
    button {
      background: none;
      color: var(--accent);
      cursor: pointer;
      font: inherit;
      font-weight: 600;
    }
  `,
  template: `
    <table>
      <thead>
        <tr>
          <th scope="col">{{ 'facturas.numero' | translate }}</th>
          <th scope="col">{{ 'facturas.emision' | translate }}</th>
          <th scope="col">{{ 'facturas.vto' | translate }}</th>
          <th scope="col">{{ 'factura.proveedor' | translate }}</th>
          <th scope="col" class="amount">{{ 'generic.importe' | translate }}</th>
        </tr>
      </thead>
      <tbody>
        @for (factura of facturas; track factura.idreg) {
          <tr>
            <td>
              <i
                class="state-dot"
                [style.color]="service.estadoColorFactura(factura['estado'])"
                [title]="service.getTitleEstadoFactura(factura['estado'])"
              ></i>
              <button type="button" (click)="open(factura)">{{ factura['numero'] }}</button>
            </td>
            <td>{{ factura['emision'] | localize: 'shortDate' }}</td>
            <td>{{ factura['vencimiento'] | localize: 'shortDate' }}</td>
            <td>{{ nameOf(factura) }}</td>
            <td class="amount">{{ factura['importeTotal'] | localize: 'currency' }}</td>
          </tr>
        }
      </tbody>
    </table>
  `,
})
export class TripInvoices extends AbstractBaseClass {
  /**
   * Protected, not private, because the template calls it for the dot of each row.
   */
  protected readonly service = inject(FacturasService);
  /**
   * Rows are tracked by idreg, so it has to be unique within the list; a replaced list then keeps
   * the rows whose invoices are still in it.
   */
  @Input({ required: true }) facturas!: readonly TripFactura[];

  /**
   * The issuer is read by key and cast to the one field needed here. A null issuer, or one without
   * razonSocial, leaves the cell empty.
   */
  protected nameOf(factura: TripFactura): string {
    return (factura['empresaEmisora'] as { razonSocial?: string } | null)?.razonSocial ?? '';
  }
  /**
   * Only the idreg travels in the route: an invoice with idreg 12 opens /factura/12. The
   * navigation isn't awaited.
   */
  protected open({ idreg }: TripFactura): void {
    void this.navigate(['/factura', idreg]);
  }
}
