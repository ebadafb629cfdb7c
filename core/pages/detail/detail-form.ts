import { Directive, Input } from '@angular/core';
import {
  type AbstractControl,
  FormArray,
  FormControl,
  FormGroup,
  UntypedFormControl,
  UntypedFormGroup,
} from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import type { CssClasses } from '@core/base/form-fields';
import type { EntityModel } from '@core/entity/entity-model';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { isSameContent } from '@core/entity/same-content';
import { deepAssign, deepMerge, type DeepMergeOptions } from '@core/util/deep';
import { Subject, type Subscription } from 'rxjs';
import { groupRowByForm, unGroupRowByForm } from './flat-row';
import { differs, differsFromPristine, normalizeToMySQL, pristineCopy } from './pristine';
import type { RecordRules } from './record-rules';
import type { FieldsInWords } from './replacing';

type Listener<Args extends unknown[], Message> = ((...args: Args) => void) | Subject<Message>;

/** How a row that was read again reaches the form. */
export interface RowPatchOptions {
  /** A control that the user has changed keeps the user's value. */
  preserveChanges?: boolean;
  /** The user's changes are in it: controls take it, and stay changed. */
  isJoined?: boolean;
  /** "clone" rebuilds the lists of the form; "combine" patches their rows by key, adds new ones, removes none. */
  arrayMerge?: 'clone' | 'combine';
  arrayCombine?: DeepMergeOptions['arrayCombine'];
  /** Dotted path of what is being patched. */
  path?: string;
  createForm?: (row: EntityRow) => FormGroup;
  formCreated?: Listener<[form: FormGroup, row: unknown], { form: FormGroup; row: unknown }>;
  formRemoved?: Listener<[index: number, row: unknown], { index: number; row: unknown }>;
}

/** A record page's form and row: each follows the other, and both know what the user has changed. */
@Directive()
export abstract class DetailForm<Row extends EntityRow = EntityRow> extends AbstractComponent {
  abstract get model(): EntityModel<Row>;
  @Input() row = {} as Row;
  frm: UntypedFormGroup = new UntypedFormGroup({});
  pristine?: Row;
  /** What its fields show, let be changed and ask for, where a table says so. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- each record's own
  readonly rules?: RecordRules<any, any, any>;
  fieldWords?: FieldsInWords;
  hasChanges = false;
  /** The row is shown and its pristine copy taken. */
  loaded = false;
  /** The page has been entered. */
  initialized = false;

  protected formChanges?: Subscription;

  get primaryKey(): string {
    return this.model.primaryKey;
  }
  get isNew(): boolean {
    return this.keyOf(this.row) === NEW;
  }

  protected keyOf(row: object | null | undefined): number | string | null | undefined {
    return (row as Record<string, number | string | null> | undefined)?.[this.primaryKey];
  }

  override ngOnDestroy(): void {
    this.unsubscribeFormValueChanges();
    super.ngOnDestroy();
  }

  /** From here on, what changes in the form changes in the row. */
  subscribeFormValueChanges(): void {
    this.unsubscribeFormValueChanges();
    this.rules?.apply();
    this.formChanges = this.frm.valueChanges.subscribe(() => {
      const value = this.formValue();
      deepAssign(this.row, value);
      if (!this.rules?.follow()) this.formChanged(value);
    });
  }

  unsubscribeFormValueChanges(): void {
    this.formChanges?.unsubscribe();
    this.formChanges = undefined;
  }

  /** What the form holds, in the shape of the row. */
  protected formValue(): Row {
    const { frm } = this;
    return this.model.detail.flatRow ? this.unGroupRowByForm(frm.value, frm) : frm.value;
  }
  /** The row in the shape of the form. */
  protected formRow(row: Row): Row {
    return this.model.detail.flatRow ? this.groupRowByForm(row, this.frm) : row;
  }
  groupRowByForm(row: Row, form: FormGroup): Row {
    return groupRowByForm(row, form);
  }
  unGroupRowByForm(value: Row, form: FormGroup): Row {
    return unGroupRowByForm(value, form);
  }

  formChanged(_value: Row): void {
    if (this.loaded) this.checkForChanges();
  }

  setPristineRow(row?: Row | null): void {
    this.pristine = row ? pristineCopy(row) : undefined;
    this.rules?.apply();
    this.checkForChanges();
  }

  checkForChanges(): void {
    const { pristine, row, frm } = this;
    this.hasChanges = this.model.detail.checkChangesComparingPristineRow
      ? !!pristine && !!row && (differsFromPristine(pristine, row) || holdsUnreadable(frm))
      : !frm.pristine;
  }

  markAsDirty(): void {
    this.frm.markAsDirty();
    this.checkForChanges();
  }

  /** What somebody has chosen counts like what is typed; what the page works out doesn't. */
  takeChoice(values: object): void {
    this.frm.patchValue(values);
    for (const name of Object.keys(values)) this.frm.controls[name]?.markAsDirty();
    this.markAsDirty();
  }

  /** The page has filled in something for the user, such as a password from its dialog. */
  protected isFilledIn(stored: Row): boolean {
    return Object.entries(this.formValue()).some(([name, value]) =>
      differs(stored[name as keyof Row], value),
    );
  }

  /** Controls that hold what is stored have nothing left to be saved. */
  protected markAsStored(form: FormGroup, stored: object): void {
    for (const [name, control] of Object.entries(form.controls)) {
      const value = (stored as Record<string, unknown>)[name];
      if (control instanceof FormGroup) this.markAsStored(control, value ?? {});
      else if (control instanceof FormControl && control.dirty && !control.hasError('unreadable'))
        if (!differs(value, control.value)) control.markAsPristine({ onlySelf: true });
    }
  }

  /** A new row counts as unsaved only once the user has touched its form; who may only read isn't asked. */
  hasUnsavedChanges(): boolean {
    return this.hasChanges && !(this.isNew && this.frm.pristine) && !this.rules?.isLocked;
  }

  canSaveChanges(): boolean {
    return this.frm.valid && !this.rules?.isLocked;
  }

  hasError(path: string, errorName = 'required'): boolean {
    return this.initialized && this.loaded && this.controlHasError(this.frm, path, this.isNew, errorName);
  }

  cssError(path: string, classes?: CssClasses): CssClasses | null {
    return this.initialized && this.loaded ? this.controlCssError(this.frm, path, this.isNew, classes) : null;
  }

  patchFormGroup(form: FormGroup, value: unknown, options: RowPatchOptions = {}): FormGroup {
    if (!value || typeof value !== 'object') return form;
    for (const [key, member] of Object.entries(value)) {
      const control = form.controls[key];
      const path = options.path ? `${options.path}.${key}` : key;
      const nested = this.mergeRefreshRowOptions(options, { path });
      if (control instanceof FormGroup) this.patchFormGroup(control, member, nested);
      else if (control instanceof FormArray) this.patchFormArray(control, member, nested);
      else if (control instanceof FormControl) this.patchFormControl(control, member, nested);
    }
    return form;
  }

  patchFormControl(
    control: UntypedFormControl,
    value: unknown,
    { isJoined, preserveChanges = true, path }: RowPatchOptions = {},
  ): UntypedFormControl {
    if (value && typeof value === 'object' && !isFlat(value)) {
      throw new Error(`Error intentant establir un valor no compatible amb un FormControl a '${path}'.`);
    }
    const takes = isJoined && differs(value, control.value) && control.getError('unreadable') !== true;
    if (value === control.value || (preserveChanges && control.dirty && !takes)) return control;
    const { pristine } = control;
    control.setValue(value);
    if (pristine) {
      control.markAsPristine();
      control.updateValueAndValidity({ emitEvent: false });
    }
    return control;
  }

  patchFormArray(array: FormArray, value: unknown, given: RowPatchOptions = {}): FormArray {
    const { isJoined: _, ...options } = given;
    const { arrayMerge = 'clone' } = options;
    const rows = Array.isArray(value) ? (value as EntityRow[]) : [];
    if (arrayMerge === 'clone') {
      if (array.dirty && options.preserveChanges !== false) return this.combineLists(array, rows, options);
      for (let index = array.length - 1; index >= 0; index--) {
        const removed: unknown = array.at(index).value;
        array.removeAt(index);
        tell(options.formRemoved, [index, removed], { index, row: removed });
      }
      for (const row of rows) this.appendRow(array, row, options);
    } else if (arrayMerge === 'combine') {
      for (const row of rows) {
        const form = this.getFormGroupRow(array, row);
        if (form) this.patchFormGroup(form, row, options);
        else this.appendRow(array, row, options);
      }
    } else {
      throw new Error(`Not implemented resolution '${arrayMerge as string}' for patchFormArray.`);
    }
    return array;
  }

  /** Where the user is editing a list, both sides keep the rows that they have added, changed and removed. */
  private combineLists(array: FormArray, rows: EntityRow[], options: RowPatchOptions): FormArray {
    const loaded = this.pristine?.[options.path as keyof Row] as EntityRow[] | undefined;
    if (!Array.isArray(loaded)) return array;
    const known = new Set(loaded.map((row) => this.keyOf(row)));
    for (const row of rows) {
      const isAdded = !known.has(this.keyOf(row));
      const isTwin = ({ value }: AbstractControl) => value.idreg === NEW && isSameContent(value, row);
      const form = this.getFormGroupRow(array, row) ?? (isAdded && array.controls.find(isTwin));
      if (form) this.patchFormGroup(form as FormGroup, row, options);
      else if (isAdded) this.appendRow(array, row, options);
    }
    const present = new Set(rows.map((row) => this.keyOf(row)));
    for (let index = array.length - 1; index >= 0; index--) {
      const { value, dirty } = array.at(index);
      if (dirty || !known.has(this.keyOf(value)) || present.has(this.keyOf(value))) continue;
      array.removeAt(index);
      tell(options.formRemoved, [index, value], { index, row: value });
    }
    return array;
  }

  private appendRow(array: FormArray, row: EntityRow, options: RowPatchOptions) {
    const path = `${options.path ?? ''}[${row?.idreg}]`;
    const form = options.createForm?.(row) ?? new UntypedFormGroup({});
    array.push(this.patchFormGroup(form, row, this.mergeRefreshRowOptions(options, { path })));
    tell(options.formCreated, [form, row], { form, row });
  }

  /** The group of a form's list that edits the row, also while the row has no key yet. */
  getFormGroupRow(array: FormArray, row: EntityRow): FormGroup | undefined {
    const key = this.keyOf(row);
    return (array.controls as FormGroup[]).find(({ controls: { idreg, idregNew } }) => {
      const stored = key !== NEW && idreg?.value === key;
      return stored || (idregNew?.value != null && idregNew.value === row.idregNew);
    });
  }

  mergeRefreshRowOptions(options: RowPatchOptions, overrides: RowPatchOptions): RowPatchOptions {
    const { createForm, formCreated, formRemoved, ...rest } = options;
    return { createForm, formCreated, formRemoved, ...deepMerge(rest, overrides) };
  }

  // Nothing uses these at present.

  readonly NEW = NEW;

  normalizeToMySQL<T>(value: T): T {
    return normalizeToMySQL(value);
  }

  /** An emptied field counts as untouched: for controls that may stay empty, such as a new password. */
  markEmptyAsPristine(event: unknown, name: string): void {
    const { detail } = (event ?? {}) as { detail?: { value?: unknown } };
    if (!detail?.value) (this as unknown as Record<string, AbstractControl>)[name]?.markAsPristine();
  }
}

/** What can't be read is in no row, and has been typed all the same. */
const holdsUnreadable = (control: AbstractControl): boolean =>
  control.invalid &&
  (control.hasError('unreadable') ||
    Object.values((control as FormGroup).controls ?? {}).some((inner) => holdsUnreadable(inner)));

const FLAT = ['string', 'number', 'boolean', 'bigint', 'undefined'];
const isFlat = (value: object) =>
  !Array.isArray(value) &&
  Object.values(value).every((member) => member === null || FLAT.includes(typeof member));

function tell<Args extends unknown[], M>(listener: Listener<Args, M> | undefined, args: Args, message: M) {
  if (listener instanceof Subject) listener.next(message);
  else listener?.(...args);
}
