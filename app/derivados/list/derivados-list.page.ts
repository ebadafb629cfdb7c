import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import type { DerivadoRow } from '../derivado.model';
import { DerivadosService } from '../derivados.service';

/** To which fleets one's trips go, and from which others come. */
@Component({
  selector: 'app-derivados-list',
  imports: [...ListParts, LocalizePipe],
  template: `
    <list-frame help="derivados" [list]="this" [showMore]="false">
      <ng-template [listRow]="this" let-row>
        <i start [rowIcon]="'assets/icon/flota-' + row.tipo + '.svg'"></i>
        <h3 [colorized]="filter">{{ row.flota }}</h3>
        <span end [class.theirs]="row.tipo === 'emisora'">{{
          row.comision | localize: 'percent' : '1.0-2'
        }}</span>
      </ng-template>
    </list-frame>
  `,
  // What others have agreed on leads to nothing that could be changed.
  styles: `
    :host ::ng-deep .list-row:has(> .theirs)::after {
      visibility: hidden;
    }
  `,
})
export class DerivadosListPage extends AbstractListComponent<DerivadoRow> {
  override readonly service = inject(DerivadosService);

  /** Whoever works for a fleet sees them from there. */
  protected override readAddress(params: Params): void {
    super.readAddress(params);
    this.idFlota = this.service.user.idFlota ?? this.idFlota;
  }

  /** What was agreed belongs to the fleet that gives: the other one reads it. */
  override selectRow(row?: DerivadoRow | 'new' | null, options: SelectRowOptions = {}): void {
    const { idFlota } = this;
    const receives = !!row && row !== 'new' && !!idFlota && row.idFlotaReceptora === idFlota;
    const queryParams = { ...(receives && { isLocked: true }), ...options.extras?.queryParams };
    super.selectRow(row, { ...options, extras: { ...options.extras, queryParams } });
  }

  override formatGroup({ key }: RowGroup<DerivadoRow>): GroupTitle {
    return { value: key ? (this.translate.instant(`flotas.${String(key)}s`) as string) : null };
  }
}
