/*
 * Lets one choose the colour mode and, on a real phone, the size of text. The row is made from the
 * theme in `requestRow`, and `formChanged` writes each change straight back to the theme, so there
 * is no save button and nothing counts as unsaved.
 */
import { Component, inject } from '@angular/core';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { TextZoomPlugin } from '@core/plugins/text-zoom.plugin';
import { TranslatePipe } from '@ngx-translate/core';
import { MiPerfilService } from '../mi-perfil.service';
import { type Visualizacion, visualizacionSchema } from './opciones.schema';

/** How the console looks on this machine: whatever one chooses shows at once. */
@Component({
  selector: 'app-mi-perfil-visualizacion',
  imports: [...RecordParts, TranslatePipe],
  template: `
    <record-frame help="visualizacion" [record]="this" [showDelete]="false" [showSave]="false">
      <record-section title="visualizacion.mode">
        <app-segment formControlName="mode" [options]="modes" />
        <p class="hint">{{ modeText | translate }}</p>
      </record-section>
      @if (isPhone) {
        <record-section>
          <app-range
            formControlName="textZoom"
            info="visualizacion.textZoom"
            ticks
            [max]="120"
            [min]="50"
            [step]="5"
          />
        </record-section>
      }
    </record-frame>
  `,
})
export class MiPerfilVisualizacionPage extends AbstractDetailComponent<Visualizacion> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = visualizacionSchema;
  private readonly device = inject(DevicePlugin);
  private readonly zoom = inject(TextZoomPlugin);
  readonly isPhone = this.device.instant.isRealPhone;
  /**
   * 'system' is offered only where the theme can ask the platform for its preference.
   */
  readonly modes = [
    { value: 'light', display: 'visualizacion.claro', icon: 'sunny-outline' },
    { value: 'dark', display: 'visualizacion.oscuro', icon: 'moon-outline' },
    ...(this.theme.matchMediaAvailable
      ? [{ value: 'system', display: 'visualizacion.sistema', icon: 'desktop-outline' }]
      : []),
  ];

  /** The device knows it. */
  override async requestRow(): Promise<Visualizacion> {
    // The form starts with the theme's present values, so `formChanged` finds no difference until
    // something is really chosen.
    const { currentMode: mode, textZoom } = this.theme;
    return { mode, textZoom };
  }

  get modeText(): string {
    // Follows the theme and not the form; the two agree once `formChanged` has run. A new mode
    // needs an entry here as well as in `modes`.
    const texts = { light: 'text_claro', dark: 'text_oscuro', system: 'text_sistema' };
    return `visualizacion.${texts[this.theme.currentMode]}`;
  }

  override formChanged({ mode, textZoom }: Visualizacion): void {
    const { theme } = this;
    // Empty or unchanged values are passed over, so moving the zoom doesn't set the mode again.
    if (mode && mode !== theme.currentMode) {
      theme.mode = mode;
      // The status bar is checked a quarter of a second after the mode was set, not in the same
      // step.
      this.later(250, () => void theme.checkStatusBar(this));
    }
    // A change of mode alone ends here; what follows is for a new zoom.
    if (!textZoom || textZoom === theme.textZoom) return;
    theme.textZoom = textZoom;
    // The form and the theme count in per cent, the plugin in fractions: 110 becomes 1.1.
    void this.zoom.set(textZoom / 100);
    void theme.saveStorage();
  }

  /** There is nothing to save. */
  override hasUnsavedChanges(): boolean {
    return false;
  }
}
