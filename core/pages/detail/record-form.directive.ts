import {
  Directive,
  type DoCheck,
  Input,
  type OnChanges,
  type OnDestroy,
  SimpleChange,
  type SimpleChanges,
} from '@angular/core';
import { ControlContainer, type FormControlName, FormGroupDirective } from '@angular/forms';
import { ChangeMarks } from './change-marks';
import type { DetailForm } from './detail-form';
import type { FieldState } from './field-rules';
import type { FieldsInWords } from './replacing';

/** What the form needs of its record page. */
type FormRecord = Pick<DetailForm, 'frm'> &
  Partial<Pick<DetailForm, 'fieldWords' | 'isNew' | 'loaded' | 'pristine' | 'rules'>>;
/** What a control tells of itself. */
interface Speaking {
  fieldTitle?: string;
  textFor?(value: unknown): string | undefined;
  /** One of the fields in it. */
  partOf?(name: string | number): Speaking | undefined;
}

/** What is said of fields that keep a record from being saved. */
export const EMPTY = 'common.falta';
export const WRONG = 'common.revise';

const READ_ONLY = { shown: true, fixed: true };

/** Binds a record page's form to the frame around its fields, so that the page needn't. */
@Directive({ providers: [{ provide: ControlContainer, useExisting: RecordFormDirective }] })
export class RecordFormDirective
  extends FormGroupDirective
  implements DoCheck, FieldsInWords, OnChanges, OnDestroy
{
  @Input({ required: true }) record!: FormRecord;
  private readonly marks = new ChangeMarks(this);

  /** Asked by the controls: on a new record, or one that is still to come, nothing is wrong before it was touched. */
  get isNew(): boolean {
    return !!this.record.isNew || this.record.loaded === false;
  }

  /** Asked by the controls: what the record's rules say of their field. */
  ruleFor(name: string): Partial<FieldState> | undefined {
    const { rules } = this.record;
    return rules?.field(name) ?? (rules?.isLocked ? READ_ONLY : undefined);
  }

  /** What keeps the record from being saved: fields that are empty, or else those that are wrong, by their names. */
  get waitsFor(): { text: string; fields: string } | undefined {
    const wrong = this.directives.filter(({ invalid }) => invalid);
    const empty = wrong.filter((field) => field.hasError('required'));
    const names = (empty.length ? empty : wrong).map(
      ({ valueAccessor }) => (valueAccessor as Speaking | null)?.fieldTitle,
    );
    const fields = [...new Set(names)].filter(Boolean).join(', ');
    return fields ? { text: empty.length ? EMPTY : WRONG, fields } : undefined;
  }

  inWords(...[control, values, part]: Parameters<FieldsInWords['inWords']>) {
    const whole = this.directives.find((one) => one.control === control)?.valueAccessor as
      Speaking | undefined;
    const field = part === undefined ? whole : whole?.partOf?.(part);
    return field?.fieldTitle
      ? { title: field.fieldTitle, texts: values.map((value) => field.textFor?.(value)) }
      : undefined;
  }

  override ngOnChanges(_changes?: SimpleChanges): void {
    this.record.fieldWords = this;
    const form = this.record.frm;
    if (form === this.form) return;
    const change = new SimpleChange(this.form, form, !this.form);
    this.form = form;
    super.ngOnChanges({ form: change });
    this.marks.follow(form);
  }

  ngDoCheck(): void {
    if (this.record.loaded && !this.record.isNew) this.marks.stored(this.record.pristine);
  }

  /** A field that no longer shows takes its own conditions along: what it held isn't wrong for them any more. */
  override removeControl(field: FormControlName): void {
    super.removeControl(field);
    field.control?.updateValueAndValidity({ emitEvent: false });
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.marks.end();
  }
}
