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
  /** What stands in the field, as far as the form knows it. */
  private known?: string;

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
    this.known = textOf(text);
    if (this.control) writeKeepingCaret(this.control, text, this.native);
  }

  override get isLocked(): boolean {
    return super.isLocked || this.readonly;
  }

  /** The form follows what is typed. A text that it knows already may be a number without its last decimals. */
  private take(text: unknown): void {
    if (textOf(text) === this.known) return;
    this.known = textOf(text);
    this.fromView(text);
    this.toModel();
    this.touched();
  }

  override onIonFocus(event: Event): void {
    this.native = focusedNative(event) ?? this.native;
    super.onIonFocus(event);
    selectOnEntry(this.native);
  }

  /** The browser's own event: the kit's comes by a timer where a page wants fewer, and Tab may be quicker. */
  onInput(event: Event): void {
    this.take((event.target as NativeText).value);
  }

  onIonInput(event: Event): void {
    event.stopPropagation();
    this.take(this.viewValue(event));
    this.ionInput.emit(event);
  }

  override onIonChange(event: Event): void {
    this.emitIonChangeEvent(event);
  }
}

const textOf = (value: unknown): string => String(value ?? '');
