import { Directive } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import type { EntityRow } from '@core/entity/entity-schema';
import { deepAssign } from '@core/util/deep';
import { DetailForm, type RowPatchOptions } from './detail-form';
import { pristineCopy } from './pristine';
import { join, type Joining, joiningOf } from './rebase';
import { Replacing } from './replacing';

/** A record page's row and form take in what others have stored, around what was typed here. */
@Directive()
export abstract class DetailJoining<Row extends EntityRow = EntityRow> extends DetailForm<Row> {
  isSaving = false;
  protected readonly replacing = new Replacing(this);

  protected get joining(): Joining | undefined {
    return joiningOf(this.model.detail.joining, this.row);
  }

  /** What the row came with when it was last read. */
  protected came: Columns = {};

  /** Row and form become what the newest row and the user's changes make together. */
  protected mergeRefreshed(newest: Row, options: RowPatchOptions): void {
    fillEmptied(newest, this.came, this.frm, !!this.model.detail.flatRow);
    this.came = columnsOf(newest);
    const { arrayMerge = 'clone', arrayCombine, preserveChanges = true } = options;
    const { frm, pristine, row } = this;
    const isTouched = frm.dirty;
    const isChanged =
      preserveChanges && !!pristine && (isTouched || this.isSaving || this.isFilledIn(pristine));
    let joined = newest;
    if (isChanged) {
      const { clashes, value } = join(row, pristine, newest, this.joining);
      this.replacing.note(clashes);
      joined = value;
      // What was typed and put back is no change.
      this.markAsStored(frm, this.formRow(pristine));
    }
    const shown = this.formRow(this.withOwnLists(joined, newest));
    this.patchFormGroup(frm, shown, { ...options, isJoined: isChanged });
    // A control that takes a value makes the form forget what was changed outside of its controls.
    if (isTouched) frm.markAsDirty();
    frm.updateValueAndValidity();
    const restore = takeOut(row, joined, newest, frm);
    deepAssign(row, newest, {
      arrayMerge,
      ...(arrayCombine && { arrayCombine }),
      supressTargetPropertiesMissingOnSource: true,
    });
    // What counts as unsaved from now on is measured against the row as the server has it.
    const stored = pristine && pristineCopy(row);
    for (const putBack of restore) putBack();
    deepAssign(row, this.formValue());
    if (!stored) return;
    this.pristine = stored;
    // Nor is what the back-end has taken by now.
    this.markAsStored(frm, this.formRow(stored));
    this.checkForChanges();
  }

  /**
   * A row of one of the record's lists, as it was written in a window of its own, on what it has become meanwhile. What
   * the window doesn't carry stays.
   */
  protected rewritten<Line extends EntityRow>(
    list: keyof Row & string,
    written: Partial<Line>,
    before: Line,
    current: Line,
  ): Line {
    const joining = joiningOf(this.joining?.within?.[list], this.row);
    const mine = { ...before, ...written };
    const { clashes, value } = join([mine], [before], [current], joining, [list]);
    this.replacing.note(clashes);
    return value[0];
  }

  /** Lists that the form itself holds join by their controls. */
  private withOwnLists(joined: Row, newest: Row): Row {
    const lists = Object.entries(this.frm.controls).filter(([, control]) => control instanceof FormArray);
    const own = lists.map(([name]) => [name, newest[name as keyof Row]] as const);
    return own.length ? { ...joined, ...Object.fromEntries(own) } : joined;
  }

  override setPristineRow(row?: Row | null): void {
    super.setPristineRow(row);
    this.replacing.forget();
  }
}

/** The columns of a row, and of the rows that it points to. */
interface Columns {
  [name: string]: Columns | undefined;
}

const isRow = (value: unknown): value is Record<string, unknown> =>
  !!value && typeof value === 'object' && 'idreg' in value;

export const columnsOf = (row: object): Columns =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, isRow(value) ? columnsOf(value) : undefined]),
  );

/** Some servers leave out what is empty: a column that the row had and comes without holds nothing any more. */
function fillEmptied(row: object, came: Columns, form: FormGroup, isFlat: boolean): void {
  const now = row as Record<string, unknown>;
  for (const [name, control] of Object.entries(form.controls)) {
    if (!(control instanceof FormGroup)) {
      if (name in came) now[name] ??= null;
    } else if (isFlat) fillEmptied(row, came, control, isFlat);
    else if (isRow(now[name])) fillEmptied(now[name], came[name] ?? {}, control, isFlat);
  }
}

/**
 * Members that no control holds and the user has changed, such as lists of linked rows; out of the merge's way. Answers
 * what puts them back.
 */
function takeOut(row: object, joined: object, newest: object, form: FormGroup): (() => void)[] {
  const [mine, both, now] = [row, joined, newest] as Record<string, unknown>[];
  return Object.keys(mine).flatMap((name) => {
    const control = form.controls[name];
    const members = [mine[name], both[name], now[name]] as const;
    // A group holds only some of its record.
    if (control instanceof FormGroup && members.every((member) => member && typeof member === 'object'))
      return takeOut(...(members as [object, object, object]), control);
    const value = both[name];
    if (control || value === now[name]) return [];
    delete mine[name];
    return [() => (mine[name] = value)];
  });
}
