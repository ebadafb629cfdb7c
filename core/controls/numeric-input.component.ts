/*
 * Puts an Ionic input for numbers into a control row, while reading, writing and checking the
 * number are left to the base class. When locked, the shown text takes the input's place, but the
 * input stays in the page, hidden and read-only, so that its element is not created again on
 * unlocking. A fault from the base class takes precedence over the error text given from outside.
 * With `autoWidth`, a hidden copy of the shown text is added for measuring.
 */
import { Component } from '@angular/core';
import { IonInput } from '@ionic/angular';
import { HIDE_BINDING, refusesUnreadable, valueAccessor } from './abstract-control';
import { AbstractNumericControl } from './abstract-numeric-control';
import { ControlRowComponent } from './control-row.component';

/** A number with its row: icon, label, unit. */
@Component({
  selector: 'app-numeric-input',
  imports: [ControlRowComponent, IonInput],
  providers: [valueAccessor(() => NumericInputComponent), refusesUnreadable(() => NumericInputComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ng-content select="[slot-start]" />
      @if (isLocked) {
        @if (label) {
          <span class="control-label">{{ labelText }}</span>
        }
        <span class="control-value numeric-value">{{ shown }}</span>
      }
      <ion-input
        #field
        class="numeric-field"
        [autocapitalize]="autocapitalize"
        [autocomplete]="autocomplete"
        [autocorrect]="false"
        [autofocus]="autofocus"
        [clearInput]="clearInput"
        [clearOnEdit]="clearOnEdit"
        [color]="color"
        [counter]="counter"
        [counterFormatter]="counterFormatter"
        [debounce]="debounce"
        [disabled]="formDisabled"
        [enterkeyhint]="enterkeyhint"
        [errorText]="fault ? textOf('numeric.' + fault) : errorText"
        [fill]="fill"
        [helperText]="helperText"
        [hidden]="isLocked"
        [inputmode]="inputmode"
        [label]="labelText || undefined"
        [labelPlacement]="labelPlacement"
        [maxlength]="maxlength"
        [minlength]="minlength"
        [mode]="mode"
        [placeholder]="placeholderText"
        [readonly]="isLocked"
        [required]="required"
        [shape]="shape"
        [spellcheck]="spellcheck"
        [type]="type"
        (input)="onInput($event)"
        (ionBlur)="onIonBlur($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        (ionInput)="onIonInput($event)"
        (keydown)="keydown($event)"
      />
      @if (autoWidth) {
        <span #measure class="numeric-measure" aria-hidden="true">{{ shown }}</span>
      }
      <div slot="end" class="control-end"><ng-content select="[slot-end]" /></div>
    </control-row>
  `,
})
export class NumericInputComponent extends AbstractNumericControl {
  override calculateWidth(): void {
    super.calculateWidth();
    // The base class must run first, as the width copied here is the one that the host element has
    // after its call. The inner input does not get it otherwise. Without `autoWidth`, or while
    // there is no native element yet, nothing is copied.
    if (this.native && this.autoWidth) this.native.style.width = this.elementRef.nativeElement.style.width;
  }
}
