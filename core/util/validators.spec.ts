/*
 * Runs numbers through the validator: spacing and lower case don't matter, check digits must fit,
 * other shapes pass.
 */
import { FormControl } from '@angular/forms';
import { accountNumberValidator } from './validators';

it.each([
  ['ES79 2100 0813 6101 2345 6789', true],
  ['ES7921000813610123456780', false],
  ['gb29nwbk60161331926819', true],
  ['2100-0813', true],
  ['', true],
])('takes the account number "%s": %s', (number, isRight) => {
  expect(!accountNumberValidator(new FormControl(number))).toBe(isRight);
});
