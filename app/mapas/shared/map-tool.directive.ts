import { Directive, inject, Input } from '@angular/core';
import { MapToolbarService } from '../map-toolbar.service';

/**
 * A button over a map. It goes with the map's colours, whatever those of the console:
 *
 *     <button mapTool [label]="'maps.encuadrar' | translate"><i rowIcon="assets/icon/scan-outline.svg"></i></button>
 */
@Directive({
  selector: 'button[mapTool]',
  host: {
    type: 'button',
    '[attr.aria-label]': 'label',
    '[attr.aria-pressed]': 'on',
    '[class.dark]': '!isLight',
    '[class.light]': 'isLight',
    '[title]': 'label',
  },
})
export class MapTool {
  private readonly toolbar = inject(MapToolbarService);
  /** Already translated; the tooltip, too. */
  @Input({ required: true }) label!: string;
  /** For one that stays pressed. */
  @Input() on: boolean | null = null;

  get isLight(): boolean {
    return !!this.on === (this.toolbar.effectiveMapThemeMode === 'dark');
  }
}
