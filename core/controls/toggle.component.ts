/*
 * Shows an on/off control as an Ionic toggle inside a control row, with the label text and
 * projected content within the toggle. State and behaviour come from the base class: `checked`
 * goes down to the toggle, and its blur, change and focus events go to inherited handlers, which
 * carry the user's choice towards the model.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { IonToggle } from '@ionic/angular';
import { HIDE_BINDING, valueAccessor } from './abstract-control';
import { ControlRowComponent } from './control-row.component';
import { TwoStateControl } from './two-state-control';

@Component({
  selector: 'app-toggle',
  imports: [ControlRowComponent, IonToggle],
  providers: [valueAccessor(() => ToggleComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ion-toggle
        #field
        [attr.alignment]="alignment"
        [checked]="checked"
        [class.ion-focusable]="!disabled"
        [color]="color"
        [disabled]="disabled || formDisabled"
        [enableOnOffLabels]="enableOnOffLabels"
        [justify]="justify"
        [labelPlacement]="labelPlacement"
        [mode]="mode"
        (ionBlur)="onIonBlur($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        ><span [class.ion-text-wrap]="textWrap">{{ labelText }}</span
        ><ng-content
      /></ion-toggle>
    </control-row>
  `,
})
export class ToggleComponent extends TwoStateControl {
  @Input() alignment: 'start' | 'center' = 'center';
  @Input({ transform: booleanAttribute }) enableOnOffLabels = false;
  @Input() justify: 'start' | 'end' | 'space-between' = 'space-between';
  @Input() labelPlacement: 'start' | 'end' | 'fixed' | 'stacked' = 'start';

  /**
   * Uses the same condition as the `ion-focusable` binding on the toggle in the template, so
   * change both together or row and toggle will disagree.
   */
  protected override get rowClasses(): CssClasses | undefined {
    return this.disabled ? undefined : { 'ion-focusable': true };
  }
}
