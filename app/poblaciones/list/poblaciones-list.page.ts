/*
 * Lists towns by name and alias, and serves for picking one as well. When it is opened to pick,
 * the setter below settles whether the rows come whole and are filtered here, or come in pages
 * that the back-end searches.
 */
import { Component, inject, Input } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { PickRowInit } from '@core/pages/picker/picker-options';
import { TranslatePipe } from '@ngx-translate/core';
import type { Poblacion } from '../poblacion.model';
import { PoblacionesService } from '../poblaciones.service';

@Component({
  selector: 'app-poblaciones-list',
  imports: [...ListParts, TranslatePipe],
  template: `
    <list-frame
      [list]="this"
      help="poblaciones"
      [title]="'common.poblacionesList' | translate"
      [showAdd]="false"
    >
      <ng-template [listRow]="this" let-poblacion>
        <i start rowIcon="location-outline"></i>
        <h3 [colorized]="filter">{{ poblacion.locality }}</h3>
        <span end class="note" [colorized]="filter">{{ poblacion.aliasLocality }}</span>
      </ng-template>
    </list-frame>
  `,
})
export class PoblacionesListPage extends AbstractListComponent<Poblacion> {
  /**
   * Its schema gives the order, the fields and the paging that hold as long as initializePickRow
   * is not set.
   */
  override readonly service = inject(PoblacionesService);
  /** A fleet's towns come at once; of all others, the back-end searches and sends page by page. */
  @Input() override set initializePickRow(init: PickRowInit | null | undefined) {
    // The base class takes the value first, so that the two settings below are made after its work
    // and stand.
    super.initializePickRow = init;
    this.list.paginate = !this.idFlota;
    if (this.list.filter) this.list.filter.filterBehavior = this.idFlota ? 'local' : 'backend';
  }
}
