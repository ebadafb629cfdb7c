import { booleanAttribute, Directive, Input } from '@angular/core';
import { AbstractControl, ControlField } from './abstract-control';

interface CheckedField extends ControlField {
  checked?: boolean;
}

type State = string | number | boolean;

/** A field that is on or off, over model values of the page's choice: 1 and 0 unless it says otherwise. */
@Directive()
export abstract class TwoStateControl extends AbstractControl<State, CheckedField> {
  @Input() trueValue: State = 1;
  @Input() falseValue: State = 0;
  @Input({ transform: booleanAttribute }) textWrap = true;
  @Input({ transform: booleanAttribute }) checked = false;

  /** The user's hand goes first: a write while the field has the focus is dropped. */
  override writeValue(value: unknown): void {
    if (!this.isFocused) super.writeValue(value);
  }

  /** What was dropped meanwhile shows now, once a change on its way has reached the form. */
  override onIonBlur(event: Event): void {
    super.onIonBlur(event);
    this.later(0, () => {
      if (this.formControl) this.writeValue(this.formControl.value);
    });
  }

  get isTrueValue(): boolean {
    return this.isOn(this.value);
  }

  private isOn(value: unknown): boolean {
    const { trueValue, falseValue } = this;
    const strict =
      typeof trueValue === 'string' || (typeof trueValue === 'number' && trueValue !== 1 && falseValue !== 0);
    return strict ? value === trueValue : !!value === !!trueValue;
  }

  override textFor(value: unknown): string {
    return this.textOf(this.isOn(value) ? 'buttons.yes' : 'buttons.no');
  }

  override fromView(checked: unknown): void {
    if (checked === null || checked === undefined) this.value = null;
    else this.value = checked ? this.trueValue : this.falseValue;
  }

  override toModel(): void {
    if (this.value === null || this.value === undefined) this.change(null);
    else this.change(this.isTrueValue ? this.trueValue : this.falseValue);
  }

  override toView(): void {
    const on = this.value !== null && this.value !== undefined && this.isTrueValue;
    this.checked = on;
    if (this.control && this.control.checked !== on) this.control.checked = on;
  }

  protected override viewValue(event: Event): unknown {
    return (event.target as CheckedField | null)?.checked;
  }
}
