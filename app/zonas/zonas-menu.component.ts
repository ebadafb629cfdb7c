/*
 * Draws the shared menu frame and hands itself over as the menu, so the frame works with what is
 * inherited from `PanelsMenu`; `isLine` is passed on as `isFixed`.
 */
import { Component, inject, Input } from '@angular/core';
import { PanelsMenu } from '@core/pages/panels/panels-menu';
import { PanelsMenuFrame } from '@core/pages/panels/panels-menu-frame.component';
import { ZonasService } from './zonas.service';

/** Arranges map and list. */
@Component({
  selector: 'app-zonas-menu',
  imports: [PanelsMenuFrame],
  host: { style: 'display: contents' },
  template: `<panels-menu-frame [isFixed]="isLine" [menu]="this" />`,
})
export class ZonasMenuComponent extends PanelsMenu {
  protected override readonly service = inject(ZonasService);
  /** The window says how they stand. */
  @Input() isLine = false;
}
