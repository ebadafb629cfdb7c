/*
 * Pins that parts compare as numbers, so 1.10 meets 1.9, and that 1.2 falls short of 1.2.0.
 */
import { meetsVersion } from './version';

describe('meetsVersion', () => {
  it.each([
    ['2.0', '1.5', true],
    ['1.5.3', '1.6', false],
    ['1.10', '1.9', true],
    ['1.2', '1.2.0', false],
    ['1.2.0', '1.2', true],
    [7, 7, true],
  ])('%s meets %s: %s', (version, required, answer) => {
    expect(meetsVersion(version, required)).toBe(answer);
  });
});
