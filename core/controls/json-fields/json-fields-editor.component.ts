/*
 * Edits a JSON object through one typed field per definition. A value from the form or from
 * `jsonValue` is parsed into `sourceValues`, and the fields are rebuilt from that and the sorted
 * definitions, whichever of the two arrives. A user's change takes the other way: a handler reads
 * the event, `updateField` merges the fields into `sourceValues`, and the result goes to the form
 * and then to the listeners of `jsonValueChange`. A number that can't be read stays in its field
 * as typed, makes the control invalid and keeps the section from being folded.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  EventEmitter,
  inject,
  Input,
  Output,
} from '@angular/core';
import { ControlValueAccessor, FormsModule, ValidationErrors, Validator } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { IonCheckbox, IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { HIDE_BINDING, INVALID, refusesUnreadable, valueAccessor } from '../abstract-control';
import { DatetimeComponent } from '../datetime/datetime.component';
import { editedText, NumericSettings, readNumber } from '../numeric-text';
import { focusedNative, selectOnEntry } from '../text-field';
import {
  besideIcon,
  definitionOf,
  iconStyle,
  JsonFieldDefinition,
  JsonFieldView,
  JsonValueChangeEvent,
  JsonValues,
  sortDefinitions,
} from './json-field';
import { parseJsonFieldsValue, stringifyJsonFieldsValue } from './json-fields-value';

/**
 * In Angular's notation: at least one digit before the decimal sign, and none to ten after it.
 */
const NUMBER: NumericSettings = { format: 'decimal', digitsInfo: '1.0-10', symbol: '' };

/**
 * `value` is what is stored and `shown` what is typed: after "abc" in a number field they are null
 * and "abc", with `unreadable` set.
 */
interface EditorField extends JsonFieldView {
  /** What stands in the field: "1.0" on the way to "1.05" is not to be tidied into "1". */
  shown: string;
  /** What stands there is no number. */
  unreadable?: boolean;
}

/** The attributes of a record as typed fields; keys that no definition names go back as they came. */
@Component({
  selector: 'app-json-fields-editor',
  imports: [
    DatetimeComponent,
    ExpandedDirective,
    FormsModule,
    IonCheckbox,
    IonInput,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  providers: [
    valueAccessor(() => JsonFieldsEditorComponent),
    refusesUnreadable(() => JsonFieldsEditorComponent),
  ],
  viewProviders: [HIDE_BINDING],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '[attr.title]': 'null' },
  templateUrl: './json-fields-editor.component.html',
})
export class JsonFieldsEditorComponent extends AbstractComponent implements ControlValueAccessor, Validator {
  @Input() formControlName = '';
  @Input() set definitions(definitions: readonly JsonFieldDefinition[] | null | undefined) {
    this.sorted = sortDefinitions(definitions);
    this.rebuildFields();
  }
  get definitions(): JsonFieldDefinition[] {
    return this.sorted;
  }
  /**
   * Takes the same way as a value written by the form, and reports no change back.
   */
  @Input() set jsonValue(value: unknown) {
    this.writeValue(value);
  }
  /** Hands JSON text to the form, not the object. */
  @Input({ transform: booleanAttribute }) stringifyValue = true;
  /** Leaves empty fields out of the object; as `stringifyValue` when it isn't given. */
  @Input() omitEmptyFields?: boolean;
  /**
   * When false, the first change drops the keys that no definition names.
   */
  @Input({ transform: booleanAttribute }) preserveUnknownFields = true;
  /** Translation key. */
  @Input() title?: string;
  /** While the section is closed, its set fields stand in place of the title. */
  @Input({ transform: booleanAttribute }) showSelectedFieldsInTitle = false;
  @Input() set showSelectedAtributosInTitle(show: boolean) {
    this.showSelectedFieldsInTitle = show;
  }
  @Input({ transform: booleanAttribute }) expandable = true;
  /**
   * Undefined leaves the section as it is.
   */
  @Input() set expandedOnInit(open: boolean | undefined) {
    if (this.expandable && open !== undefined) this.open = open;
  }
  @Input() expandedContentHeight: number | 'unset' = 'unset';
  @Input({ transform: booleanAttribute }) colorized = false;
  @Input({ transform: booleanAttribute }) disabled = false;
  /**
   * Writes the same state as `disabled` and the form's own switch; the last one set holds.
   */
  @Input({ transform: booleanAttribute }) set enabled(enabled: boolean) {
    this.disabled = !enabled;
  }
  @Input() mode: 'ios' | 'md' = 'md';
  @Input() lines: 'full' | 'inset' | 'none' = 'none';

  @Output() readonly jsonValueChange = new EventEmitter<JsonValueChangeEvent>();

  fields: EditorField[] = [];
  /**
   * The whole object, including keys without a field. Each change is merged into it, so it must be
   * up to date before the fields are rebuilt.
   */
  sourceValues: JsonValues = {};
  parseError?: unknown;

  protected readonly besideIcon = besideIcon;
  protected readonly iconStyle = iconStyle;
  protected readonly invalid = INVALID.join(' ');
  private sorted: JsonFieldDefinition[] = [];
  private open = true;
  /**
   * Does nothing until a form registers, so the editor also works with `jsonValue` alone.
   */
  private change: (value: unknown) => void = () => {};
  private touched: () => void = () => {};
  private readonly redraw = inject(ChangeDetectorRef);

  private get hasUnreadable(): boolean {
    return this.fields.some(({ unreadable }) => unreadable);
  }
  /**
   * A section that can't be folded counts as open, whatever `open` holds.
   */
  get expanded(): boolean {
    return !this.expandable || this.open;
  }
  get allFieldsUnchecked(): boolean {
    return !this.fields.some(({ type, value }) => type === 'boolean' && value === true);
  }
  /**
   * Goes by truthiness: false, 0 and empty text are left out.
   */
  get selectedFields(): EditorField[] {
    return this.fields.filter(({ value }) => !!value);
  }
  get isClosed(): boolean {
    return this.disabled || !this.expanded;
  }

  writeValue(value: unknown): void {
    try {
      this.sourceValues = parseJsonFieldsValue(value);
      this.parseError = undefined;
    } catch (error) {
      // Text that can't be parsed gives empty fields and is kept as `parseError`; the error isn't
      // thrown at the form.
      this.sourceValues = {};
      this.parseError = error;
    }
    this.rebuildFields();
  }
  validate(): ValidationErrors | null {
    // The rest of it can be read, and takes what others say.
    return this.hasUnreadable ? { unreadable: 'in part' } : null;
  }
  registerOnChange(change: (value: unknown) => void): void {
    this.change = change;
  }
  registerOnTouched(touched: () => void): void {
    this.touched = touched;
  }
  setDisabledState(disabled: boolean): void {
    this.disabled = disabled;
    // The form calls this without changing an input, so an OnPush view has to be marked by hand.
    this.redraw.markForCheck();
  }

  toggleExpanded(): void {
    // What has to be mended stays in sight.
    if (this.expandable && !this.hasUnreadable) this.open = !this.open;
    this.redraw.markForCheck();
  }

  booleanFieldChange(field: JsonFieldView, event: Event): void {
    this.updateField(field, !!(event.target as { checked?: boolean }).checked, event);
  }

  /** The browser's own date field would speak the browser's language, and take 3/4 for another day. */
  dateFieldChange(field: JsonFieldView, value: unknown): void {
    // The date field hands over a value without an event, and listeners expect one.
    this.updateField(field, value, new Event('change'));
    this.markAsTouched();
  }

  scalarFieldChange(field: EditorField, event: Event): void {
    const text = (event.target as { value?: string | number | null }).value;
    // Kept apart from the value: for "1.0" the stored number is 1, while the field goes on showing
    // "1.0".
    field.shown = String(text ?? '');
    if (field.type === 'number') {
      const number = readNumber(text, NUMBER, this.localize);
      field.unreadable = Number.isNaN(number);
      // The form gets null for unreadable text, so `unreadable` alone tells it from an empty
      // field. It is set before this call, as the form may validate during it.
      this.updateField(field, field.unreadable ? null : number, event);
    } else this.updateField(field, text || null, event);
  }

  updateField(field: JsonFieldView, value: unknown, event: Event): void {
    // The field and the form both stay as they were.
    if (this.disabled) return;
    field.value = value;
    const values = this.resolveValues();
    // Stored before anyone is told: a form or listener that answers by setting definitions has the
    // fields rebuilt from the new values. The copy keeps this object apart from the one handed on
    // below.
    this.sourceValues = { ...values };
    this.change(stringifyJsonFieldsValue(values, this.stringifyValue));
    this.jsonValueChange.emit({
      source: 'field-change',
      field: this.definitionOf(field),
      value,
      values: { ...values },
      originalEvent: event,
    });
    this.redraw.markForCheck();
  }

  /** Keys that no definition names keep their place. */
  resolveValues(): JsonValues {
    // With { x: 1, a: null } and one field `a` set to true the result is { x: 1, a: true }. A key
    // that was left out before and is filled again goes to the end.
    const values = this.preserveUnknownFields ? { ...this.sourceValues } : {};
    for (const field of this.fields) {
      if (this.shouldOmit(field)) delete values[field.key];
      else values[field.key] = field.value;
    }
    return values;
  }

  /**
   * When empty fields are left out, an unticked box goes as well, but a number 0 stays.
   */
  shouldOmit({ type, value }: JsonFieldView): boolean {
    if (!(this.omitEmptyFields ?? this.stringifyValue)) return false;
    return type === 'boolean' ? value !== true : value === null || value === '';
  }

  rebuildFields(): void {
    const unreadable = this.fields.filter((field) => field.unreadable);
    this.fields = this.sorted.map((definition) => {
      // A missing key and a stored null look the same from here on.
      const value = this.sourceValues[definition.key] ?? null;
      // After "abc" the form holds null and may write that back; the old field is then kept with
      // its text. A real value, such as 5, replaces it.
      const typed = value === null && unreadable.find(({ key }) => key === definition.key);
      return typed || { ...definition, value, shown: this.shownText(value) };
    });
    this.redraw.markForCheck();
  }

  private shownText(value: unknown): string {
    return typeof value === 'number' ? editedText(value, NUMBER, this.localize) : String(value ?? '');
  }

  /** What one of its fields is called, and how it would show a value. */
  partOf(key: string | number) {
    // Keys are compared strictly, so a numeric key finds no field and the result is undefined.
    const field = this.sorted.find((one) => one.key === key);
    return (
      field && {
        fieldTitle: String(this.translate.instant(field.label)),
        textFor: (value: unknown) => this.shownText(value),
      }
    );
  }

  definitionOf(field: JsonFieldView): JsonFieldDefinition {
    return definitionOf(field);
  }

  markAsTouched(): void {
    this.touched();
  }

  /** As in every other field, the first key replaces what was there. */
  select(event: Event): void {
    selectOnEntry(focusedNative(event));
  }
}
