import { booleanAttribute, Directive, EventEmitter, Input, Output } from '@angular/core';
import { AbstractControl } from './abstract-control';
import { focusedNative, NativeText, selectOnEntry, TextField, writeKeepingCaret } from './text-field';

/** A control into which one types: the model follows every keystroke. */
@Directive()
export abstract class AbstractTextControl<V = string> extends AbstractControl<V, TextField> {
  @Input({ transform: booleanAttribute }) autofocus = false;
  @Input() clearOnEdit?: boolean;
  @Input({ transform: booleanAttribute }) counter = false;
  @Input() counterFormatter?: (length: number, maxLength: number) => string;
  @Input() debounce?: number;
  @Input() enterkeyhint?: 'enter' | 'done' | 'go' | 'next' | 'previous' | 'search' | 'send';
  @Input() errorText?: string;
  @Input() fill?: 'outline' | 'solid';
  @Input() helperText?: string;
  @Input() inputmode?: 'none' | 'text' | 'tel' | 'url' | 'email' | 'numeric' | 'decimal' | 'search';
  @Input() labelPlacement: 'start' | 'end' | 'floating' | 'stacked' | 'fixed' = 'start';
  @Input() maxlength?: number;
  @Input() minlength?: number;
  @Input({ transform: booleanAttribute }) readonly = false;
  @Input() shape?: 'round';
  @Input({ transform: booleanAttribute }) spellcheck = false;

  /** Every keystroke, after it is in the form. */
  @Output() readonly ionInput = new EventEmitter<Event>();

  protected native?: NativeText;

  async getInputElement(): Promise<NativeText | undefined> {
    return (this.native ??= await this.control?.getInputElement?.());
  }

  override async setFocus(): Promise<void> {
    await this.control?.setFocus?.();
  }

  protected override nameField(field: HTMLElement, name: string): void {
    super.nameField(field, name);
    // The kit hands the name on once; a later one, in another language, is on us.
    void this.getInputElement().then((native) => native?.setAttribute('aria-label', name));
  }

  override toView(): void {
    this.show(this.value);
  }

  protected show(text: unknown): void {
    if (this.control) writeKeepingCaret(this.control, text, this.native);
  }

  override onIonFocus(event: Event): void {
    this.native = focusedNative(event) ?? this.native;
    super.onIonFocus(event);
    selectOnEntry(this.native);
  }

  onIonInput(event: Event): void {
    event.stopPropagation();
    this.fromView(this.viewValue(event));
    this.toModel();
    this.touched();
    this.ionInput.emit(event);
  }

  override onIonChange(event: Event): void {
    this.emitIonChangeEvent(event);
  }
}
