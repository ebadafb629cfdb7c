/*
 * Puts an Ionic checkbox into the common control row and hands itself to that row, which reads
 * icon, lock and colours from it. The ticked state, the label text and the focus, blur and change
 * handlers are inherited; added here are the layout inputs, the half-ticked state and the colour
 * of the text. The box is disabled when either the page's input or the form says so.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { HIDE_BINDING, valueAccessor } from './abstract-control';
import { ControlRowComponent } from './control-row.component';
import { TwoStateControl } from './two-state-control';

@Component({
  selector: 'app-checkbox',
  imports: [ControlRowComponent, IonCheckbox],
  providers: [valueAccessor(() => CheckboxComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ion-checkbox
        #field
        [checked]="checked"
        [color]="color"
        [disabled]="disabled || formDisabled"
        [indeterminate]="indeterminate"
        [justify]="justify"
        [labelPlacement]="labelPlacement"
        [mode]="mode"
        (ionBlur)="onIonBlur($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        ><span [class.ion-text-wrap]="textWrap">{{ labelText }}</span></ion-checkbox
      >
    </control-row>
  `,
})
export class CheckboxComponent extends TwoStateControl {
  @Input({ transform: booleanAttribute }) indeterminate = false;
  @Input() justify: 'start' | 'end' | 'space-between' = 'start';
  @Input() labelPlacement: 'start' | 'end' | 'fixed' | 'stacked' = 'end';

  /** The text takes the colour itself; the box has its own. */
  protected override propagateColor(): void {
    // Without a color, or before there is a row, no style is set.
    if (this.color) this.row?.style.setProperty('color', `var(--ion-color-${this.color})`);
  }
}
