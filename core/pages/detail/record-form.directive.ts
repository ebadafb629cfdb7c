import { Directive, Input, type OnChanges, SimpleChange } from '@angular/core';
import { ControlContainer, FormGroupDirective } from '@angular/forms';
import type { DetailForm } from './detail-form';

/** Binds a record page's form to the frame around its fields, so that the page needn't. */
@Directive({ providers: [{ provide: ControlContainer, useExisting: RecordFormDirective }] })
export class RecordFormDirective extends FormGroupDirective implements OnChanges {
  @Input({ required: true }) record!: Pick<DetailForm, 'frm'> & { isNew?: boolean; loaded?: boolean };

  /** Asked by the controls: on a new record, or one that is still to come, nothing is wrong before it was touched. */
  get isNew(): boolean {
    return !!this.record.isNew || this.record.loaded === false;
  }

  override ngOnChanges(): void {
    const form = this.record.frm;
    if (form === this.form) return;
    const change = new SimpleChange(this.form, form, !this.form);
    this.form = form;
    super.ngOnChanges({ form: change });
  }
}
