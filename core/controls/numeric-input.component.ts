import { booleanAttribute, Component, ElementRef, Input, ViewChild } from '@angular/core';
import { IonInput, IonLabel } from '@ionic/angular';
import { HIDE_BINDING, valueAccessor } from './abstract-control';
import { AbstractTextControl } from './abstract-text-control';
import { ControlRowComponent } from './control-row.component';
import {
  checkDigitsInfo,
  decimalsOf,
  editedText,
  fromNumericModel,
  NumericFormat,
  ownSeparator,
  readNumber,
  refuseSecondSeparator,
  shownText,
  toNumericModel,
  unselectedText,
} from './numeric-text';

const WIDTH_DELAY = 300;
const CARET_ROOM = 11;

/** A number in the user's language: formatted while one reads it, plain while one edits it. */
@Component({
  selector: 'app-numeric-input',
  imports: [ControlRowComponent, IonInput, IonLabel],
  providers: [valueAccessor(() => NumericInputComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ng-content select="[slot-start]" />
      @if (isReadOnly) {
        @if (label) {
          <ion-label class="numeric-caption">{{ labelText }}</ion-label>
        }
        <ion-label class="numeric-value" [color]="color">{{ shown }}</ion-label>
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
        [errorText]="errorText"
        [fill]="fill"
        [helperText]="helperText"
        [hidden]="isReadOnly"
        [inputmode]="inputmode"
        [label]="labelText || undefined"
        [labelPlacement]="labelPlacement"
        [maxlength]="maxlength"
        [minlength]="minlength"
        [mode]="mode"
        [placeholder]="placeholderText"
        [readonly]="isReadOnly"
        [required]="required"
        [shape]="shape"
        [spellcheck]="spellcheck"
        [type]="type"
        (ionBlur)="onIonBlur($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        (ionInput)="onIonInput($event)"
        (keydown)="keydown($event)"
        (keyup)="keyup($event)"
      />
      @if (autoWidth) {
        <span #measure class="numeric-measure" aria-hidden="true">{{ shown }}</span>
      }
      <div slot="end" class="row-end"><ng-content select="[slot-end]" /></div>
    </control-row>
  `,
})
export class NumericInputComponent extends AbstractTextControl<number> {
  @Input() autocapitalize = 'off';
  @Input() autocomplete: IonInput['autocomplete'] = 'off';
  @Input({ transform: booleanAttribute }) autoWidth = false;
  @Input({ transform: booleanAttribute }) clearInput = false;
  @Input() format: NumericFormat = 'decimal';
  @Input() symbol = '';
  @Input() type: IonInput['type'] = 'text';

  /** The number format "1.0-2": least integer digits, least and most decimals. */
  @Input() set digits(digits: string) {
    this.digitsInfo = checkDigitsInfo(digits);
  }

  @ViewChild('measure') private measure?: ElementRef<HTMLElement>;

  override inputmode: AbstractTextControl['inputmode'] = 'decimal';
  /** In display units: 21 for 21 %. Not a number when the typed text holds none. */
  override value?: number | null = 0;
  digitsInfo = '1.0-2';
  shown = '';

  get decimals(): number {
    return decimalsOf(this.digitsInfo);
  }
  get isReadOnly(): boolean {
    return this.readonly || this.disabled;
  }

  /** What is already typed stays as it stands: "12," must not become "12" under the user's fingers. */
  override writeValue(model: unknown): void {
    if (this.isFocused && model === toNumericModel(this.value, this.format)) return;
    super.writeValue(model);
  }

  override fromModel(model: unknown): void {
    this.value = fromNumericModel(model, this);
  }

  override toView(editing = this.isFocused): void {
    const write = editing ? editedText : shownText;
    this.shown = write(this.value, this, this.localize);
    this.show(this.shown);
    this.calculateWidthSoon();
  }

  override fromView(text: unknown): void {
    this.value = readNumber(text, this);
    this.shown = String(text ?? '');
  }

  override toModel(): void {
    this.change(toNumericModel(this.value, this.format));
  }

  override onIonChange(event: Event): void {
    super.onIonChange(event);
    this.calculateWidthSoon();
  }

  keydown(event: KeyboardEvent): void {
    refuseSecondSeparator(event);
  }

  keyup(event: KeyboardEvent): void {
    const text = ownSeparator(event, this.localize);
    if (text !== undefined) this.show((this.shown = text));
  }

  unselectedValue(): string {
    return this.native ? unselectedText(this.native) : this.shown;
  }

  private calculateWidthSoon(): void {
    if (this.autoWidth) this.later(WIDTH_DELAY, () => this.calculateWidth());
  }

  calculateWidth(): void {
    const text = this.measure?.nativeElement.getBoundingClientRect().width;
    if (!this.autoWidth || !text) return;
    const width = `${text + CARET_ROOM}px`;
    this.elementRef.nativeElement.style.width = width;
    if (this.native) this.native.style.width = width;
  }
}
