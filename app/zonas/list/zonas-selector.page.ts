/*
 * Lists zones by kind, each row with its kind's icon and its description, and offers no way to add
 * one. Searching, loading and choosing are left to the inherited list. The icon and the group
 * title both follow from the numeric kind.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { type Zona, zonaTipoIcon, zonaTipoLabel } from '../zona.model';
import { ZonasService } from '../zonas.service';

/** The zones among which a record's pages choose. */
@Component({
  selector: 'app-zonas-selector',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" [showAdd]="false">
      <ng-template [listRow]="this" let-zona>
        <i start [rowIcon]="icon(zona.tipo)"></i>
        <h3 [colorized]="filter">{{ zona.descripcion }}</h3>
      </ng-template>
    </list-frame>
  `,
})
export class ZonasSelectorPage extends AbstractListComponent<Zona> {
  override readonly service = inject(ZonasService);
  override requestOnInit = true;
  readonly icon = zonaTipoIcon;

  /** Grouped by what kind of zone they are. */
  override formatGroup({ key }: RowGroup<Zona>): GroupTitle {
    // The group's key is turned into a number before its label is looked up. A kind without a
    // label gets an empty title, so the translation is never asked for a missing key.
    const label = zonaTipoLabel(Number(key));
    return { value: label ? (this.translate.instant(label) as string) : '' };
  }
}
