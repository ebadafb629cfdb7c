import { Component, inject } from '@angular/core';
import { hasPage } from '@app/shell/entry.model';
import type { Referido } from '@app/usuarios/usuario.model';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { ReferidosService } from '../referidos.service';

/** The codes with which fleets bring clients; also where one is chosen for a client. */
@Component({
  selector: 'app-referidos-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" help="referidos">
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
  /** Until codes have a record of their own, the list neither opens nor makes one. */
  override canDetail = hasPage(this.router.config, 'referido/1');
  override canCreate = this.canDetail;

  fleets({ referidosFlotas = [] }: Referido): string {
    return referidosFlotas.map(({ flota }) => flota?.nombre).join(', ');
  }
}
