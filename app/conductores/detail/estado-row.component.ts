/*
 * Shows a driver's state as one row of a record, with icon, colour and text worked out from
 * `estado` at each reading, so no copy can go stale. A transparent-looking layer of one button
 * takes the click and passes it on through `choose`; the component never changes the state itself.
 * It hands itself to `control-row` as the owner, which is why it carries members that its own
 * template doesn't read.
 */
import { booleanAttribute, Component, EventEmitter, inject, Input, Output } from '@angular/core';
import {
  type EstadoConductor,
  type EstadoDispositivo,
  estadoDisponibilidadColor,
  estadoIcon,
  estadoLabel,
} from '@core/auth/driver-state';
import type { CssClasses } from '@core/base/form-fields';
import { ControlRowComponent, type RowOwner } from '@core/controls/control-row.component';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { IonIcon } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';

/** What a driver is doing, among the fields of a record; a click asks for another state. */
@Component({
  selector: 'estado-row',
  imports: [ControlRowComponent, ExpandButtonComponent, IonIcon],
  template: `
    <control-row [of]="this">
      <ion-icon img-icon class="control-icon" aria-hidden="true" [icon]="look" [style.color]="color" />
      <b class="control-value">{{ text }}</b>
      <input
        type="button"
        class="foreign-layer"
        aria-haspopup="dialog"
        [attr.aria-label]="text"
        [disabled]="isLocked"
        (click)="choose.emit($event)"
      />
      @if (!isLocked) {
        <expand-button slot="end" />
      }
    </control-row>
  `,
  styles: `
    b {
      font-weight: 600;
    }
  `,
})
export class EstadoRowComponent implements RowOwner {
  @Input({ required: true }) estado!: Partial<EstadoConductor & EstadoDispositivo>;
  /**
   * Written as a bare `locked` attribute it counts as true. It disables the button and takes away
   * the expand button.
   */
  @Input({ alias: 'locked', transform: booleanAttribute }) isLocked = false;
  @Output() readonly choose = new EventEmitter<Event>();

  readonly detail = false;
  readonly lines = 'none';
  readonly rowCss: CssClasses | null = null;
  private readonly translate = inject(TranslateService);

  get look(): string {
    return estadoIcon(this.estado);
  }
  get color(): string {
    // One object serves as both arguments, since `estado` joins the fields of driver and device.
    return `var(--ion-color-${estadoDisponibilidadColor(this.estado, this.estado)})`;
  }
  get text(): string {
    return estadoLabel(this.estado, this.estado, (key) => this.translate.instant(key));
  }
  resolveIcon = (name?: string): string | undefined => name;
}
