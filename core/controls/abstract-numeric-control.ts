import { booleanAttribute, Directive, ElementRef, Input, ViewChild } from '@angular/core';
import { ValidationErrors, Validator } from '@angular/forms';
import type { IonInput } from '@ionic/angular';
import { AbstractTextControl } from './abstract-text-control';
import {
  checkDigitsInfo,
  decimalsOf,
  editedText,
  fromNumericModel,
  inOwnMarks,
  mayBecomeNumber,
  NumericFormat,
  readNumber,
  shownText,
  toNumericModel,
  typedInAll,
} from './numeric-text';
import type { NativeText } from './text-field';

const WIDTH_AFTER_MS = 300;
/** Nobody means more than all of something, nor a fare of millions. */
const MOST: Readonly<Record<NumericFormat, number>> = {
  percent: 100,
  currency: 999_999.99,
  decimal: Infinity,
};
const CARET_ROOM = 11;

/**
 * A number in the user's language: formatted while one reads it, plain while one edits it. A text that holds no
 * number stays in the field and makes it invalid.
 */
@Directive()
export abstract class AbstractNumericControl extends AbstractTextControl<number> implements Validator {
  @Input() autocapitalize = 'off';
  @Input() autocomplete: IonInput['autocomplete'] = 'off';
  @Input({ transform: booleanAttribute }) autoWidth = false;
  @Input({ transform: booleanAttribute }) clearInput = false;
  /** With another one the field shows anew what the form holds. */
  @Input() set format(format: NumericFormat) {
    if (format === this.kind) return;
    const model = toNumericModel(this.value, this.kind);
    this.kind = format;
    if (this.isUnreadable || model === null) return;
    super.writeValue(model);
    this.validityChanged();
  }
  get format(): NumericFormat {
    return this.kind;
  }
  @Input() symbol = '';
  @Input() type: IonInput['type'] = 'text';

  /** The number format "1.0-2": least integer digits, least and most decimals. */
  @Input() set digits(digits: string) {
    this.digitsInfo = checkDigitsInfo(digits);
  }

  @ViewChild('measure') private measure?: ElementRef<HTMLElement>;

  override inputmode: AbstractTextControl['inputmode'] = 'decimal';
  /** In display units: 21 for 21 %. Not a number when the typed text holds none. */
  override value?: number | null = null;
  digitsInfo = '1.0-2';
  private kind: NumericFormat = 'decimal';
  shown = '';
  /** What the user typed for `shown`, with marks of their own choice. */
  private typed = '';
  /** Another window is in front, and has taken the focus from this one, but not from the field. */
  private isAway = false;

  get decimals(): number {
    return decimalsOf(this.digitsInfo);
  }
  get isUnreadable(): boolean {
    return Number.isNaN(this.value);
  }

  /** What is wrong with the number; its text stands under "numeric". */
  get fault(): 'unreadable' | 'beyond' | undefined {
    if (this.isUnreadable) return 'unreadable';
    return !this.isLocked && Math.abs(this.value ?? 0) > MOST[this.format] ? 'beyond' : undefined;
  }

  validate(): ValidationErrors | null {
    const { fault } = this;
    return fault && !this.isHidden ? { [fault]: true } : null;
  }

  /** What is already typed stays as it stands: "12," must not become "12" under the user's fingers. */
  override writeValue(model: unknown): void {
    if (this.isFocused && model === toNumericModel(this.value, this.format)) return;
    super.writeValue(model);
  }

  protected override followValue(value: unknown): void {
    if (!this.isUnreadable || value !== null) super.followValue(value);
  }

  override fromModel(model: unknown): void {
    this.value = fromNumericModel(model, this);
  }

  override textFor(value: unknown): string {
    return shownText(fromNumericModel(value, this), this, this.localize);
  }

  override onIonFocus(event: Event): void {
    super.onIonFocus(event);
    this.isAway = false;
  }

  override onIonBlur(event: Event): void {
    this.isAway = this.native === document.activeElement;
    super.onIonBlur(event);
  }

  override toView(editing = this.isFocused): void {
    // Whoever comes back to "12" goes on with "12", and not with "12.00".
    if (this.isAway && readNumber(this.typed, this, this.localize) === this.value) return;
    // What can't be read stays to be mended.
    if (!this.isUnreadable) {
      const write = editing ? editedText : shownText;
      this.shown = this.typed = write(this.value, this, this.localize);
      this.show(this.shown);
    }
    this.calculateWidthSoon();
  }

  override fromView(text: unknown): void {
    const now = String(text ?? '');
    this.typed = typedInAll(this.typed, this.shown, now);
    this.value = readNumber(this.typed, this, this.localize);
    this.shown = inOwnMarks(this.typed, this, this.localize);
    if (this.shown !== now) this.show(this.shown);
  }

  override toModel(): void {
    this.change(toNumericModel(this.value, this.format));
  }

  override onIonChange(event: Event): void {
    super.onIonChange(event);
    this.calculateWidthSoon();
  }

  keydown(event: KeyboardEvent): void {
    const { value, selectionStart, selectionEnd } = event.target as NativeText;
    if (!/^[.,]$/.test(event.key)) return;
    const text =
      value.slice(0, selectionStart ?? undefined) + event.key + value.slice(selectionEnd ?? value.length);
    if (!mayBecomeNumber(text)) event.preventDefault();
  }

  calculateWidth(): void {
    const text = this.measure?.nativeElement.getBoundingClientRect().width;
    if (!this.autoWidth || !text) return;
    this.elementRef.nativeElement.style.width = `${text + CARET_ROOM}px`;
  }

  private calculateWidthSoon(): void {
    if (this.autoWidth) this.later(WIDTH_AFTER_MS, () => this.calculateWidth());
  }
}
