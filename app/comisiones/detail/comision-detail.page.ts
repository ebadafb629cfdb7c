/*
 * Shows a single commission in the shared record frame, with saving and deleting switched off. The
 * trip's number appears once `prestacion.servicio` has been loaded, and that same condition is
 * what allows the template to write `prestacion!` inside the block.
 */
import { Component, inject } from '@angular/core';
import { TextRowComponent } from '@core/controls/text-row.component';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import type { Comision } from '../comision.model';
import { ComisionesService } from '../comisiones.service';

/** One commission, which can only be read. */
@Component({
  selector: 'app-comision-detail',
  imports: [...RecordParts, TextRowComponent],
  template: `
    <record-frame help="comision-detail" [record]="this" [showDelete]="false" [showSave]="false">
      @if (row.prestacion?.servicio) {
        <text-row label="generic.servicio">{{ row.prestacion!.idServicio }}</text-row>
      }
    </record-frame>
  `,
})
export class ComisionDetailPage extends AbstractDetailComponent<Comision> {
  override readonly service = inject(ComisionesService);
}
