import type { AbstractControl, FormGroup, ValidationErrors } from '@angular/forms';
import { momentOf } from './wall-clock';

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
  const [start, end] = [from, to].map((value) => momentOf((value as string | undefined) ?? ''));
  return start.isValid() && end.isValid() && start.isAfter(end);
}

/** Invalid for an international account number whose check digits don't fit. Other ways to write one are left alone. */
export function accountNumberValidator({ value }: AbstractControl): ValidationErrors | null {
  const number = String(value ?? '')
    .replace(/[\s-]/g, '')
    .toUpperCase();
  if (!/^[A-Z]{2}\d{2}[A-Z\d]{11,30}$/.test(number)) return null;
  const digits = (number.slice(4) + number.slice(0, 4)).replace(/[A-Z]/g, (letter) =>
    String(letter.charCodeAt(0) - 55),
  );
  const rest = [...digits].reduce((left, digit) => (left * 10 + Number(digit)) % 97, 0);
  return rest === 1 ? null : { accountNumber: true };
}

function firstTwoValues(group: AbstractControl): [unknown, unknown] | null {
  const controls = (group as Partial<FormGroup> | null)?.controls;
  if (!controls || Array.isArray(controls)) return null;
  const [first, second] = Object.values(controls);
  return second && (first.value || second.value) ? [first.value, second.value] : null;
}
