import { Component, Input } from '@angular/core';
import { domId } from '@core/util/dom-id';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type ActionButton, TRIP_BUTTONS, VEHICLE_BUTTONS, vehicleButtonColor } from '../actions/buttons';
import type { VehicleActionName } from '../reglas/vehicle-actions';
import type { VehicleView } from '../reglas/view';
import type { TripActions } from './trip-acting';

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
    @let running = actions.loading === name + (vehicle?.prestacion?.numVehiculo ?? '');
    <button
      type="button"
      [attr.aria-busy]="running || null"
      [attr.data-tone]="tone"
      [class]="'trip-action ' + kind"
      [disabled]="actions.isBusy"
      [id]="domId(name, vehicle?.prestacion?.idreg ?? undefined)"
      (click)="press()"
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
  @Input({ required: true }) actions!: TripActions;
  /** The action's name, which is the key of its text. */
  @Input({ required: true }) name!: string;
  /** Without one it is about the whole trip. */
  @Input() vehicle?: VehicleView;
  /** What waits for the console, the step that comes next, what takes something back, or one among others. */
  @Input() kind: 'to-do' | 'next' | 'last' | '' = '';
  protected readonly domId = domId;

  protected get look(): ActionButton | undefined {
    const buttons: Readonly<Record<string, ActionButton>> = this.vehicle ? VEHICLE_BUTTONS : TRIP_BUTTONS;
    return buttons[this.name];
  }
  protected get tone(): ActionButton['color'] {
    if (!this.vehicle) return this.look?.color;
    return this.kind === 'to-do'
      ? undefined
      : vehicleButtonColor(this.name as VehicleActionName, this.vehicle.isMine);
  }
  protected press(): void {
    const { actions, name, vehicle } = this;
    void (vehicle ? actions.prestacionDoAction(name, vehicle.prestacion) : actions.serviceDoAction(name));
  }
}
