/*
 * Pins the mask arithmetic of `UserValidation`, first through the static methods on plain masks,
 * then through an instance that keeps its mask between calls.
 */
import { UserValidation } from './user-validation';

describe('UserValidation', () => {
  it.each([
    ['set drops bits it does not know', UserValidation.set(1, true, 16), 1],
    ['toggle clears when any bit is held', UserValidation.toggle(3, 1), 0],
    ['toggle sets all when none is held', UserValidation.toggle(3, 0), 3],
    ['substract leaves the others', UserValidation.substract(2, 7), 5],
    ['is on nothing', UserValidation.is(1, null), false],
    ['split of a text', UserValidation.split('3'), []],
    ['split', UserValidation.split(13), [1, 4, 8]],
    ['join', UserValidation.join([1, 4]), 5],
  ])('%s', (_name, result, expected) => {
    expect(result).toEqual(expected);
  });

  it('keeps a mask of its own', () => {
    const validation = new UserValidation(1);
    // 1 | 4 is 5, which holds the phone and Google bits but not 2, the e-mail bit.
    expect(validation.add(4)).toBe(5);
    expect([validation.phone, validation.email, validation.googleAuth]).toEqual([true, false, true]);
    // A text counts as a mask without bits, so it clears the 5.
    validation.value = 'x';
    expect(validation.value).toBe(0);
  });
});
