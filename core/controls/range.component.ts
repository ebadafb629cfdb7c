/*
 * Puts Ionic's range slider into a control row as a form control, for one number or, with two
 * knobs, for a pair of lower and upper. The inputs go down through the template, and the slider's
 * change, focus and blur events go up to handlers inherited from AbstractControl. The template
 * binds no value to the slider, so toView has to carry the model's value there.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { deepAssign } from '@core/util/deep';
import { IonIcon, IonRange } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { add, remove } from 'ionicons/icons';
import { AbstractControl, HIDE_BINDING, valueAccessor } from './abstract-control';
import { ControlRowComponent } from './control-row.component';

// The template refers to both icons by name, so they have to be registered before the first slider
// is drawn.
addIcons({ add, remove });

type RangeValue = number | { lower: number; upper: number };

@Component({
  selector: 'app-range',
  imports: [ControlRowComponent, IonIcon, IonRange],
  providers: [valueAccessor(() => RangeComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <div class="range-with-info">
        @if (info) {
          <small>{{ infoText }}</small>
        }
        <ion-range
          #field
          [debounce]="debounce"
          [disabled]="disabled || formDisabled"
          [dualKnobs]="dualKnobs"
          [attr.aria-label]="labelText ? null : infoText || null"
          [label]="labelText || undefined"
          [labelPlacement]="labelPlacement"
          [max]="max"
          [min]="min"
          [mode]="mode"
          [pin]="pin"
          [snaps]="snaps"
          [step]="step"
          [ticks]="ticks"
          (ionBlur)="onIonBlur($event)"
          (ionChange)="onIonChange($event)"
          (ionFocus)="onIonFocus($event)"
          (focusin)="describe($event)"
        >
          <ng-content />
          @if (plusMinus) {
            <ion-icon slot="start" name="remove" aria-hidden="true" />
            <ion-icon slot="end" name="add" aria-hidden="true" />
          }
          @if (pin && !dualKnobs) {
            <span slot="end" class="range-figure" aria-hidden="true">{{ value }}</span>
          }
        </ion-range>
      </div>
    </control-row>
  `,
})
export class RangeComponent extends AbstractControl<RangeValue> {
  @Input() debounce = 0;
  @Input({ transform: booleanAttribute }) dualKnobs = false;
  /** Translation key of a short text above the slider. */
  @Input() info?: string;
  @Input() labelPlacement: 'start' | 'end' | 'fixed' | 'stacked' = 'start';
  @Input() max = 100;
  @Input() min = 0;
  /**
   * The figure at the slider's end depends on this too, but shows with one knob only: a pair would
   * be printed as an object.
   */
  @Input({ transform: booleanAttribute }) pin = true;
  @Input({ transform: booleanAttribute }) plusMinus = true;
  @Input({ transform: booleanAttribute }) snaps = true;
  @Input() step = 1;
  @Input({ transform: booleanAttribute }) ticks = false;
  @Input() override value?: RangeValue | null = 0;

  /** Several inputs in one record, for example `{ min, max, step }`. */
  @Input() set options(options: object | null | undefined) {
    // The values are set on the component itself, past the inputs' transforms: a flag must be a
    // real boolean here, as the string 'false' would count as true. Null and undefined change
    // nothing.
    if (options) deepAssign(this, options);
  }

  get infoText(): string {
    return this.textOf(this.info);
  }

  /** The text above is read with the slider, which has a name of its own. */
  describe(event: Event): void {
    // The path begins at the innermost element, so this is the focused knob inside the slider's
    // shadow root; event.target would name only the slider around it.
    const [knob] = event.composedPath() as Element[];
    // Without a label the info text is already the slider's aria-label, and a description would
    // repeat it.
    if (this.info && this.labelText) knob.setAttribute('aria-description', this.infoText);
  }

  /**
   * Pairs are compared by identity: a new object with the same bounds is written again, the same
   * object is not.
   */
  override toView(): void {
    if (this.control && this.control.value !== this.value) this.control.value = this.value;
  }

  /** The slider's colours are its own; `color` is the start icon's alone. */
  protected override propagateColor(): void {}
}
