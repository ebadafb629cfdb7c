import type { AbstractControl, FormGroup, ValidationErrors } from '@angular/forms';
import dayjs from 'dayjs';

/** Valid when the first two controls of the group hold the same value, or none: a repeated password. */
export function matchValidator(group: AbstractControl): ValidationErrors | null {
  const pair = firstTwoValues(group);
  return pair && pair[0] !== pair[1] ? { mismatch: true } : null;
}

/** Invalid when the first two controls of the group are dates in the wrong order. */
export function dateRangeValidator(group: AbstractControl): ValidationErrors | null {
  const pair = firstTwoValues(group);
  return pair && isReversed(...pair) ? { mismatch: true } : null;
}

/** Whether a range ends before it begins; one with an open end doesn't. */
export function isReversed(from: unknown, to: unknown): boolean {
  const [start, end] = [from, to].map((value) => dayjs((value as string | undefined) ?? null));
  return start.isValid() && end.isValid() && start.isAfter(end);
}

function firstTwoValues(group: AbstractControl): [unknown, unknown] | null {
  const controls = (group as Partial<FormGroup> | null)?.controls;
  if (!controls || Array.isArray(controls)) return null;
  const [first, second] = Object.values(controls);
  return second && (first.value || second.value) ? [first.value, second.value] : null;
}
