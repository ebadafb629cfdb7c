/*
 * Draws a number field without label or row; parsing, formatting and validation are inherited.
 * Each keystroke goes through `onInput` into the form, and an `ionInput` that brings the same text
 * again changes nothing. When readonly, a span shows the formatted text and the field is merely
 * hidden, because the base class looks up `#field` statically and needs it outside any condition.
 */
import { Component } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { IonInput } from '@ionic/angular';
import { HIDE_BINDING, refusesUnreadable, valueAccessor } from './abstract-control';
import { AbstractNumericControl } from './abstract-numeric-control';

/** The number field alone, for an item or a table cell that the page lays out itself. */
@Component({
  selector: 'numeric-input',
  imports: [IonInput],
  providers: [
    valueAccessor(() => BareNumericInputComponent),
    refusesUnreadable(() => BareNumericInputComponent),
  ],
  viewProviders: [HIDE_BINDING],
  template: `
    @if (readonly) {
      <span class="numeric-value">{{ shown }}</span>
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
      [debounce]="debounce"
      [disabled]="disabled || formDisabled"
      [enterkeyhint]="enterkeyhint"
      [hidden]="readonly"
      [inputmode]="inputmode"
      [maxlength]="maxlength"
      [minlength]="minlength"
      [mode]="mode"
      [placeholder]="placeholder"
      [readonly]="readonly"
      [required]="required"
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
  `,
})
export class BareNumericInputComponent extends AbstractNumericControl {
  /** Plain text: nothing is translated here. */
  override placeholder = '';

  protected override get ariaLabel(): string {
    // The base class would run the placeholder through the translation.
    return this.placeholder;
  }

  /** The page colours its own row; this field only says that its number won't do. */
  override cssError(): CssClasses | null {
    // Read at every change check, without waiting for a touch: 120 as a percentage is beyond 100
    // and marks an unlocked field at once.
    return this.fault ? { error: true } : null;
  }

  /**
   * Stricter than the base, which lets a different number through during editing: here it is
   * dropped, not kept for the blur. A new `format` still redraws, since its setter bypasses this
   * override.
   */
  override writeValue(model: unknown): void {
    if (!this.isFocused) super.writeValue(model);
  }
}
