import {
  booleanAttribute,
  AfterViewInit,
  Directive,
  DoCheck,
  ElementRef,
  EventEmitter,
  forwardRef,
  Input,
  OnDestroy,
  Output,
  Provider,
  Type,
  ViewChild,
} from '@angular/core';
import {
  ControlValueAccessor,
  FormGroup,
  NG_VALIDATORS,
  NG_VALUE_ACCESSOR,
  NgControl,
  Validator,
  Validators,
} from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import type { CssClasses } from '@core/base/form-fields';
import { Subscription } from 'rxjs';
import { controlEvent } from './control-event';

/** What a control needs of the screen kit's field that it wraps. */
export interface ControlField {
  value?: unknown;
  disabled?: boolean;
}

/** What the record around a control says of its field; another object whenever that may have changed. */
export interface ControlRule {
  shown: boolean;
  fixed: boolean;
  required?: boolean;
}

/** An attribute without a value counts as set; only a bound false does not. */
function presentUnlessFalse(value: unknown): boolean {
  return value !== false;
}

export const valueAccessor = (control: () => Type<ControlValueAccessor>): Provider => ({
  provide: NG_VALUE_ACCESSOR,
  useExisting: forwardRef(control),
  multi: true,
});

/** Keeps a form from being saved while one of its fields holds what can't be read. */
export const refusesUnreadable = (control: () => Type<Validator>): Provider => ({
  provide: NG_VALIDATORS,
  useExisting: forwardRef(control),
  multi: true,
});

/**
 * The screen kit's fields look for a form binding of their own and would find the one on the control
 * around them. Each control hides it from its view.
 */
export const HIDE_BINDING: Provider = { provide: NgControl, useValue: null };

/** The screen kit takes a field for invalid by these classes; the first two are the framework's own. */
export const INVALID = ['ng-invalid', 'ng-touched', 'ion-invalid', 'ion-touched'];

/**
 * The contract of every form control: binds one field to one form control of the page's form by name and
 * converts between the value in the form (model) and the value in the field (view). A control adds its own
 * conversion by overriding `fromModel`, `toView`, `fromView` and `toModel`.
 *
 * While the field has the focus the control does not follow the form, so that nothing moves under the
 * user's fingers; what the page writes in that time comes through `writeValue` alone.
 */
@Directive()
export abstract class AbstractControl<V = unknown, F extends ControlField = ControlField>
  extends AbstractComponent
  implements ControlValueAccessor, AfterViewInit, DoCheck, OnDestroy
{
  @Input() formControlName = '';
  /** True or false marks or clears the row by itself; a text names the control whose errors count. */
  @Input() invalid: boolean | string = '';
  /** On a new record an error shows once the field was touched or changed; a record's frame knows it too. */
  @Input({ transform: booleanAttribute }) isNew = false;
  @Input() label?: string;
  @Input() placeholder?: string;
  @Input() icon?: string;
  @Input({ transform: presentUnlessFalse }) required = false;
  @Input() itemColor?: string;
  @Input() color?: string;
  @Input({ transform: booleanAttribute }) disabled = false;
  @Input() mode?: 'ios' | 'md';
  @Input({ transform: booleanAttribute }) detail = false;
  @Input() lines: 'full' | 'inset' | 'none' = 'none';

  @Input({ transform: booleanAttribute }) set enabled(enabled: boolean) {
    this.disabled = !enabled;
  }

  @Output() readonly ionFocus = new EventEmitter<Event>();
  @Output() readonly ionBlur = new EventEmitter<Event>();
  /** A change that the user made, once it is in the form. */
  @Output() readonly valueChanged = new EventEmitter<Event>();

  @ViewChild('field', { static: true, read: ElementRef }) private fieldElement?: ElementRef<HTMLElement>;
  /** The screen kit's field. */
  @ViewChild('field', { static: true }) control?: F;

  value?: V | null;
  lastValue?: V | null;
  isFocused = false;
  initialized = false;
  /** Disabled through the form; the `disabled` input is the page's. */
  protected formDisabled = false;

  protected change: (model: unknown) => void = () => {};
  protected touched: () => void = () => {};
  /** Asks the form to check the field again, for a control that checks its own value. */
  protected validityChanged: () => void = () => {};
  rowCss: CssClasses | null = null;
  private following?: Subscription;
  private wrong = false;
  private fieldName = '';
  private rule?: ControlRule;

  override ngOnInit(): void {
    super.ngOnInit();
    this.initialized = true;
  }

  /** What screen readers hear of the row's look: that the field is wrong, and what it is called. */
  ngDoCheck(): void {
    this.obey(this.ruleNow);
    this.rowCss = this.cssError();
    const field = this.fieldElement?.nativeElement;
    if (!field) return;
    const wrong = !!this.rowCss?.['error'];
    if (wrong !== this.wrong) {
      this.wrong = wrong;
      for (const name of INVALID) field.classList.toggle(name, wrong);
    }
    const name = this.ariaLabel;
    if (name !== this.fieldName) {
      this.fieldName = name;
      this.nameField(field, name);
    }
  }

  private get ruleNow(): ControlRule | undefined {
    const { formDirective, path } = this.controlContainer ?? {};
    const form = formDirective as { ruleFor?(name: string): ControlRule | undefined } | null | undefined;
    return form?.ruleFor?.(path?.length ? [...path, this.formControlName].join('.') : this.formControlName);
  }

  /** Nothing is wrong with what nobody sees. */
  protected get isHidden(): boolean {
    return this.ruleNow?.shown === false;
  }

  protected obey(rule: ControlRule | undefined): void {
    if (rule === this.rule) return;
    if (rule || this.rule?.fixed) this.disabled = !!rule?.fixed;
    if (rule?.required !== undefined) this.required = rule.required;
    this.elementRef.nativeElement.hidden = rule?.shown === false;
    this.rule = rule;
  }

  /** The name of a field whose label the kit doesn't show. */
  protected get ariaLabel(): string {
    return this.label ? '' : this.textOf(this.placeholder);
  }

  protected nameField(field: HTMLElement, name: string): void {
    field.setAttribute('aria-label', name);
  }

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    this.propagateColor();
    this.start();
    // Numbers and dates are written in the user's language.
    this.follow(this.translate.onLangChange, () => {
      if (!this.isFocused) this.toView();
    });
  }

  /** Shows the model and begins to follow the form, once the page has settled. */
  protected start(): void {
    this.later(0, () => {
      this.toView();
      this.subscribeFormControlChanges();
    });
  }

  override ngOnDestroy(): void {
    this.unsubscribeFormControlChanges();
    super.ngOnDestroy();
  }

  // Conversion

  fromModel(value: unknown): void {
    this.value = value as V;
  }

  toView(): void {
    if (this.control) this.control.value = this.value;
  }

  fromView(value: unknown): void {
    this.value = value as V;
  }

  toModel(): void {
    this.change(this.value);
  }

  /** A value of the form as the field would show it; nothing where its text is the page's own. */
  textFor(value: unknown): string | undefined {
    return typeof value === 'object' && value ? undefined : String(value ?? '');
  }

  // Form binding

  /** Another value counts as told, unless one of the user's is still on its way: that one will be. */
  writeValue(value: unknown): void {
    const { value: before } = this;
    const isTold = Object.is(before, this.lastValue);
    this.fromModel(value);
    if (!Object.is(this.value, before)) this.lastValue = isTold ? this.value : undefined;
    this.toView();
  }

  registerOnChange(change: (model: unknown) => void): void {
    this.change = change;
  }

  registerOnTouched(touched: () => void): void {
    this.touched = touched;
  }

  registerOnValidatorChange(changed: () => void): void {
    this.validityChanged = changed;
  }

  setDisabledState(disabled: boolean): void {
    this.formDisabled = disabled;
  }

  subscribeFormControlChanges(): void {
    if (this.isFocused || this.following) return;
    this.following = this.formControl?.valueChanges.subscribe((value) => this.followValue(value));
  }

  /** Another control of the same value, or a page's check of it, has spoken. */
  protected followValue(value: unknown): void {
    this.writeValue(value);
  }

  unsubscribeFormControlChanges(): void {
    this.following?.unsubscribe();
    this.following = undefined;
  }

  async setFocus(): Promise<void> {}

  // Events of the field. They end here and go on as the control's own, so that a page hears each once.

  onIonFocus(event: Event): void {
    event.stopPropagation();
    this.isFocused = true;
    this.unsubscribeFormControlChanges();
    this.toView();
    this.ionFocus.emit(event);
  }

  onIonBlur(event: Event): void {
    event.stopPropagation();
    this.formControl?.updateValueAndValidity();
    this.isFocused = false;
    this.subscribeFormControlChanges();
    this.toView();
    this.touched();
    this.ionBlur.emit(event);
  }

  /**
   * A committed change; it also travels on to listeners on the control itself. It is in the form at once: on a
   * busy machine the next press, on "save" for one, comes before any timer.
   */
  onIonChange(event: Event): void {
    this.fromView(this.viewValue(event));
    this.toModel();
    if (this.isFocused) this.touched();
    this.emitIonChangeEvent(event);
  }

  /** What the user takes out is a change like any other, also with the focus elsewhere. */
  clear(): void {
    this.value = null;
    this.toModel();
    this.toView();
    this.touched();
    this.later(0, () => {
      this.lastValue = null;
      this.valueChanged.emit(controlEvent('ionChange', this));
    });
  }

  /** The Delete key empties a field that can be emptied. */
  protected clearOnDelete(event: KeyboardEvent): void {
    if (event.key.toLowerCase() === 'delete' && this.canClear) this.clear();
  }
  get canClear(): boolean {
    return false;
  }

  protected viewValue(event: Event): unknown {
    return (event.target as ControlField | null)?.value;
  }

  emitIonChangeEvent(event: Event): void {
    this.later(0, () => {
      if (Object.is(this.value, this.lastValue)) return;
      this.lastValue = this.value;
      if (this.isFocused) this.valueChanged.emit(event);
    });
  }

  // Look

  /** Nobody may write here. */
  get isLocked(): boolean {
    return this.disabled || this.formDisabled;
  }

  get labelText(): string {
    return this.textOf(this.label);
  }
  /** What the field is called on its page. */
  get fieldTitle(): string {
    return this.labelText || this.textOf(this.placeholder);
  }
  /** The page says so, or the form. */
  get isRequired(): boolean {
    return this.required || !!this.formControl?.hasValidator(Validators.required);
  }

  get placeholderText(): string {
    if (this.value || !this.placeholder) return '';
    return this.textOf(this.placeholder) + (this.required ? ' *' : '');
  }

  cssError(): CssClasses | null {
    const group = this.formControl?.parent;
    if (!(group instanceof FormGroup)) return this.rowClasses ?? null;
    // The mark "?" keeps a disabled control, which is no part of the group's value, from being reported.
    const source =
      typeof this.invalid === 'boolean' ? this.invalid : this.invalid || `${this.formControlName}?`;
    const form = this.controlContainer?.formDirective as { isNew?: boolean } | null | undefined;
    return this.controlCssError(group, source, this.isNew || form?.isNew, this.rowClasses);
  }

  resolveIcon(name?: string): string | undefined {
    if (!name) return undefined;
    return name.includes('/') || !name.includes('.') ? name : `assets/icon/${name}`;
  }

  protected get row(): HTMLElement | null {
    return this.elementRef.nativeElement.querySelector('.control');
  }

  /** Classes that the row carries besides the error mark. */
  protected get rowClasses(): CssClasses | undefined {
    return undefined;
  }

  /** Colours the row; a later change of `color` does not repeat it. */
  protected propagateColor(): void {
    if (!this.color) return;
    this.row?.style.setProperty('--color', `var(--ion-color-${this.color})`);
  }

  protected textOf(key?: string): string {
    return key ? this.translate.instant(key) : '';
  }
}
