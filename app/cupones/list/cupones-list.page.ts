/*
 * Shows the coupons by name and code, with the name coloured by the current filter. Loading,
 * filtering and selecting come from the base list, which works through the coupon service given
 * here. The add button appears for developers alone.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { Cupon } from '../cupon.model';
import { CuponesService } from '../cupones.service';

/** The coupons that there are; also where one is chosen to give it to somebody. */
@Component({
  selector: 'app-cupones-list',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" help="cupones" [showAdd]="service.user.isDeveloper">
      <ng-template [listRow]="this" let-cupon>
        <i start rowIcon="ticket-outline"></i>
        <h3 [colorized]="filter">{{ cupon.nombre }}</h3>
        <p>{{ cupon.codigo }}</p>
      </ng-template>
    </list-frame>
  `,
})
export class CuponesListPage extends AbstractListComponent<Cupon> {
  override readonly service = inject(CuponesService);
}
