import {
  booleanAttribute,
  AfterViewInit,
  Component,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  OnDestroy,
  Output,
  ViewChild,
} from '@angular/core';
import { ControlContainer, ControlValueAccessor, FormGroup } from '@angular/forms';
import { LocalizeService } from '@core/localization/localize.service';
import { IonInput, IonLabel } from '@ionic/angular';
import { Subscription } from 'rxjs';
import { HIDE_BINDING, presentUnlessFalse, valueAccessor } from './abstract-control';
import { focusedNative, NativeText, selectOnEntry, writeKeepingCaret } from './text-field';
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
} from './numeric-text';

const WIDTH_DELAY = 300;
const CARET_ROOM = 11;

/** The number field alone, for an item or a table cell that the page lays out itself. */
@Component({
  selector: 'numeric-input',
  imports: [IonInput, IonLabel],
  providers: [valueAccessor(() => BareNumericInputComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    @if (readonly) {
      <ion-label class="numeric-value" [color]="color">{{ shown }}</ion-label>
    }
    <ion-input
      #field
      class="numeric-field"
      [attr.aria-label]="placeholder || null"
      [autocapitalize]="autocapitalize"
      [autocomplete]="autocomplete"
      [autocorrect]="false"
      [autofocus]="autofocus"
      [clearInput]="clearInput"
      [clearOnEdit]="clearOnEdit"
      [color]="color"
      [debounce]="debounce"
      [disabled]="disabled"
      [enterkeyhint]="enterkeyhint"
      [hidden]="readonly"
      [inputmode]="inputmode"
      [maxlength]="maxlength"
      [minlength]="minlength"
      [mode]="mode"
      [placeholder]="placeholder"
      [readonly]="readonly"
      [required]="required ?? false"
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
  `,
})
export class BareNumericInputComponent implements ControlValueAccessor, AfterViewInit, OnDestroy {
  @Input() formControlName = '';
  @Input() autocapitalize = 'off';
  @Input() autocomplete: IonInput['autocomplete'] = 'off';
  @Input({ transform: booleanAttribute }) autofocus = false;
  @Input({ transform: booleanAttribute }) autoWidth = false;
  @Input({ transform: booleanAttribute }) clearInput = false;
  @Input() clearOnEdit?: boolean;
  @Input() color?: string;
  @Input() debounce = 0;
  @Input({ transform: booleanAttribute }) disabled = false;
  @Input() enterkeyhint?: IonInput['enterkeyhint'];
  @Input() format: NumericFormat = 'decimal';
  @Input() inputmode: IonInput['inputmode'] = 'decimal';
  @Input() maxlength?: number;
  @Input() minlength?: number;
  @Input() mode?: 'ios' | 'md';
  /** Plain text: nothing is translated here. */
  @Input() placeholder = '';
  @Input({ transform: booleanAttribute }) readonly = false;
  @Input({ transform: presentUnlessFalse }) required?: boolean;
  @Input({ transform: booleanAttribute }) spellcheck = false;
  @Input() symbol = '';
  @Input() type: IonInput['type'] = 'text';

  @Input() set digits(digits: string) {
    this.digitsInfo = checkDigitsInfo(digits);
  }

  @Output() readonly ionFocus = new EventEmitter<Event>();
  @Output() readonly ionBlur = new EventEmitter<Event>();
  @Output() readonly ionInput = new EventEmitter<Event>();
  /** Every committed change, also to the same number. */
  @Output() readonly ionChange = new EventEmitter<Event>();

  @ViewChild('field', { static: true }) control?: IonInput;
  @ViewChild('measure') private measure?: ElementRef<HTMLElement>;

  private readonly localize = inject(LocalizeService);
  private readonly container = inject(ControlContainer);
  private readonly host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  value?: number | null = 0;
  digitsInfo = '1.0-2';
  shown = '';
  isFocused = false;

  private change: (model: number | null) => void = () => {};
  private touched: () => void = () => {};
  private following?: Subscription;
  private native?: NativeText;
  private width?: ReturnType<typeof setTimeout>;

  get decimals(): number {
    return decimalsOf(this.digitsInfo);
  }
  get formControl() {
    return (this.container.control as FormGroup | null)?.get(this.formControlName);
  }

  ngAfterViewInit(): void {
    this.toView();
    this.follow();
  }

  ngOnDestroy(): void {
    this.following?.unsubscribe();
    clearTimeout(this.width);
  }

  writeValue(model: unknown): void {
    if (this.isFocused) return;
    this.fromModel(model);
    this.toView();
  }
  registerOnChange(change: (model: number | null) => void): void {
    this.change = change;
  }
  registerOnTouched(touched: () => void): void {
    this.touched = touched;
  }
  setDisabledState(disabled: boolean): void {
    this.disabled = disabled;
  }

  fromModel(model: unknown): void {
    this.value = fromNumericModel(model, this);
  }

  toView(editing = this.isFocused): void {
    const write = editing ? editedText : shownText;
    this.show(write(this.value, this, this.localize));
    this.calculateWidthSoon();
  }

  fromView(text: unknown): void {
    this.value = readNumber(text, this);
    this.shown = String(text ?? '');
  }

  toModel(): void {
    this.change(toNumericModel(this.value, this.format));
  }

  onIonFocus(event: Event): void {
    event.stopPropagation();
    this.isFocused = true;
    this.native = focusedNative(event);
    this.following?.unsubscribe();
    this.toView();
    selectOnEntry(this.native);
    this.ionFocus.emit(event);
  }

  onIonInput(event: Event): void {
    event.stopPropagation();
    this.fromView(this.control?.value);
    this.toModel();
    this.touched();
    this.ionInput.emit(event);
  }

  onIonChange(event: Event): void {
    event.stopPropagation();
    this.ionChange.emit(event);
    this.calculateWidthSoon();
  }

  onIonBlur(event: Event): void {
    event.stopPropagation();
    this.formControl?.updateValueAndValidity();
    this.isFocused = false;
    this.follow();
    this.toView();
    this.touched();
    this.ionBlur.emit(event);
  }

  keydown(event: KeyboardEvent): void {
    refuseSecondSeparator(event);
  }

  keyup(event: KeyboardEvent): void {
    const text = ownSeparator(event, this.localize);
    if (text !== undefined) this.show(text);
  }

  calculateWidth(): void {
    const text = this.measure?.nativeElement.getBoundingClientRect().width;
    if (this.autoWidth && text) this.host.style.width = `${text + CARET_ROOM}px`;
  }

  private show(text: string): void {
    this.shown = text;
    if (this.control) writeKeepingCaret(this.control, text, this.native);
  }

  private follow(): void {
    this.following?.unsubscribe();
    this.following = this.formControl?.valueChanges.subscribe((value) => this.writeValue(value));
  }

  private calculateWidthSoon(): void {
    clearTimeout(this.width);
    if (this.autoWidth) this.width = setTimeout(() => this.calculateWidth(), WIDTH_DELAY);
  }
}
