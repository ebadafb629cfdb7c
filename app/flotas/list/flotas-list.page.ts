import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { Flota } from '../flota.model';
import { FlotasService } from '../flotas.service';

/** The fleets: a list of their own, the picker of one or several, and the ones assigned to a rendered service. */
@Component({
  selector: 'app-flotas-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" help="flotas">
      <ng-template [listRow]="this" let-flota>
        @if (!checks.multiSelect) {
          <i start rowIcon="assets/icon/flota.svg"></i>
        }
        <h3>
          @if (isDev) {
            <small>({{ flota.idreg }})</small>
          }
          <span [colorized]="filter">{{ flota.nombre }}</span>
        </h3>
      </ng-template>
    </list-frame>
  `,
})
export class FlotasListPage extends AbstractListComponent<Flota> {
  override readonly service = inject(FlotasService);
  /** Shows only the fleets assigned to this rendered service. */
  idPrestacion?: number;

  override ngOnInit(): void {
    super.ngOnInit();
    this.canCreate &&= this.service.user.isSuper;
  }
}
