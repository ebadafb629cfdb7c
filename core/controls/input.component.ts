/*
 * Draws the kit's text field inside a control row and passes the settings a page gives on to it.
 * The row receives the component itself, and the field's input, change, focus and blur events go
 * to handlers that come from the base class. On the way from the field to the form, `fromView`
 * turns blank text into empty text and leaves the rest to the base class.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { HIDE_BINDING, valueAccessor } from './abstract-control';
import { AbstractTextControl } from './abstract-text-control';
import { ControlRowComponent } from './control-row.component';

/**
 * `formDisabled` switches the field off, whereas `disabled` only makes it read-only.
 */
@Component({
  selector: 'app-input',
  imports: [ControlRowComponent, IonInput],
  providers: [valueAccessor(() => InputComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ion-input
        #field
        [attr.aria-label]="ariaLabel"
        [attr.clear-input-icon]="clearInputIcon"
        [autocapitalize]="autocapitalize"
        [autocomplete]="autocomplete"
        [autocorrect]="autocorrect === true || autocorrect === 'on'"
        [autofocus]="autofocus"
        [clearInput]="clearInput"
        [clearOnEdit]="clearOnEdit"
        [color]="color"
        [counter]="counter"
        [counterFormatter]="counterFormatter"
        [debounce]="debounce"
        [disabled]="formDisabled"
        [enterkeyhint]="enterkeyhint"
        [errorText]="errorText"
        [fill]="fill"
        [helperText]="helperText"
        [inputmode]="inputmode"
        [label]="labelText || undefined"
        [labelPlacement]="labelPlacement"
        [max]="max"
        [maxlength]="maxlength"
        [min]="min"
        [minlength]="minlength"
        [mode]="mode"
        [multiple]="multiple"
        [pattern]="pattern"
        [placeholder]="placeholderText"
        [readonly]="readonly || disabled"
        [required]="required"
        [shape]="shape"
        [size]="size"
        [spellcheck]="spellcheck"
        [step]="step"
        [type]="type"
        (input)="onInput($event)"
        (ionBlur)="onIonBlur($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        (ionInput)="onIonInput($event)"
      />
      <div slot="end" class="control-end"><ng-content select="[slot-end]" /></div>
    </control-row>
  `,
})
export class InputComponent extends AbstractTextControl {
  @Input() autocapitalize = 'off';
  @Input() autocomplete: IonInput['autocomplete'] = 'off';
  /**
   * Both spellings are accepted, and the template reduces them to a boolean. Bound as it is, the
   * text 'off' would count as true.
   */
  @Input() autocorrect: boolean | 'on' | 'off' = 'off';
  /**
   * The transform lets the bare attribute `clearInput` count as true.
   */
  @Input({ transform: booleanAttribute }) clearInput = false;
  @Input() clearInputIcon?: string;
  @Input() max?: number | string;
  @Input() min?: number | string;
  @Input() multiple?: boolean;
  @Input() pattern?: string;
  @Input() size?: number;
  @Input() step?: string;
  @Input() type: IonInput['type'] = 'text';

  /** Blanks alone say nothing: a name of blanks is none. */
  override fromView(text: unknown): void {
    // Three blanks become '', but ' Ana ' goes on with its blanks, and a value that is no text
    // goes on unchanged.
    super.fromView(typeof text === 'string' && !text.trim() ? '' : text);
  }
}
