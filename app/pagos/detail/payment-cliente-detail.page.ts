/*
 * Edits the description and the favourite mark of one remembered card. The two controls belong to
 * the form in the schema of `PaymentsService`, and loading and saving are inherited.
 */
import { Component, inject } from '@angular/core';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import type { PaymentCliente } from '../pago.model';
import { PaymentsService } from '../payments.service';

/** How a client calls a card that a gateway remembers. */
@Component({
  selector: 'app-payment-cliente-detail',
  imports: [...RecordParts],
  template: `
    <record-frame [record]="this" help="metodos-pago">
      <app-input
        formControlName="descripcion"
        autocapitalize="words"
        icon="card-outline"
        label="common.descripcion"
        required
      />
      <app-toggle formControlName="favorito" icon="star-outline" label="generic.favorita" />
    </record-frame>
  `,
})
export class PaymentClienteDetailPage extends AbstractDetailComponent<PaymentCliente> {
  override readonly service = inject(PaymentsService);

  override get headerName(): string {
    // Taken from `pristine` and not from the form control; the title is empty as long as there is
    // no such record.
    return this.pristine?.descripcion ?? '';
  }
}
