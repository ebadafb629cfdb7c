import { Component, inject } from '@angular/core';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { Referido } from '../referido.model';
import { referidosSchema } from '../referidos.schema';
import { ReferidosService } from '../referidos.service';

/** The codes with which fleets bring clients; also where one is chosen for a client. */
@Component({
  selector: 'app-referidos-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" [showMore]="false" help="referidos" madeOn="referidos.listTitle">
      <ng-template [listRow]="this" let-referido>
        <i start rowIcon="qr-code-outline"></i>
        <h3 [colorized]="filter">{{ referido.codigoReferido }}</h3>
        <p>{{ fleets(referido) }}</p>
      </ng-template>
    </list-frame>
  `,
})
export class ReferidosListPage extends AbstractListComponent<Referido> {
  override readonly service = inject(ReferidosService);

  /** The list reads links: the code itself is read before its page opens. */
  override selectRow(row?: Referido | 'new' | null, options: SelectRowOptions = {}): void {
    super.selectRow(row, { query: this.service.registerQuery(referidosSchema), ...options });
  }

  fleets({ referidosFlotas = [] }: Referido): string {
    return referidosFlotas.map(({ flota }) => flota?.nombre).join(', ');
  }
}
