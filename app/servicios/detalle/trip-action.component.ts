import { booleanAttribute, Component, Input } from '@angular/core';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { ActionButton } from '../acciones/buttons';

/** The button of an action: its name says what it does, and while it runs a spinner stands in its icon's place. */
@Component({
  selector: 'trip-action',
  imports: [IonSpinner, RowIcon, TranslatePipe],
  styles: `
    :host {
      display: contents;
    }
  `,
  template: `
    <button
      type="button"
      [attr.aria-busy]="running || null"
      [attr.data-tone]="tone"
      [class]="'trip-action ' + kind"
      [disabled]="disabled"
      [id]="buttonId"
    >
      @if (running) {
        <ion-spinner name="lines-small" aria-hidden="true" />
      } @else {
        <i [rowIcon]="look?.src ?? look?.icon"></i>
      }
      {{ name | translate }}
    </button>
  `,
})
export class TripAction {
  /** Translation key; for actions it is their name. */
  @Input({ required: true }) name!: string;
  @Input({ required: true }) buttonId!: string;
  @Input() look?: ActionButton;
  @Input() tone?: ActionButton['color'];
  @Input() kind: 'framed' | 'to-do' | '' = '';
  @Input({ transform: booleanAttribute }) disabled = false;
  @Input({ transform: booleanAttribute }) running = false;
}
