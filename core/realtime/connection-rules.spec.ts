/*
 * Checks both rules on plain values: each row of the table changes at most three fields of one
 * usual situation, and the delays get a fixed chance in place of the random one.
 */
import { type Circumstances, nextMove, retryDelay } from './connection-rules';

const usual: Circumstances = {
  isAuthenticated: true,
  hasNetwork: true,
  isActive: true,
  isAndroid: false,
  isOpen: false,
};

describe('The rules of the connection', () => {
  it.each<[string, Partial<Circumstances>, ReturnType<typeof nextMove>]>([
    ['back in front, with nothing open', {}, 'open'],
    ['back in front while an attempt runs', { isOpen: true }, 'stay'],
    ['in the background', { isActive: false, isOpen: true }, 'stay'],
    ['in the background on Android', { isActive: false, isOpen: true, isAndroid: true }, 'close'],
    ['without network', { hasNetwork: false }, 'stay'],
    ['without network on Android', { hasNetwork: false, isAndroid: true }, 'close'],
    ['with nobody signed in', { isAuthenticated: false }, 'stay'],
  ])('%s', (_name, now, move) => expect(nextMove({ ...usual, ...now })).toBe(move));

  it('tries less and less often, and never all at once', () => {
    // A chance of 0.5 makes the factor 1 and leaves the bare delay: 1000 * 2 ** 2 is 4000, the
    // limit from then on.
    expect([0, 1, 2, 3, 20].map((failures) => retryDelay(failures, 0.5))).toEqual([
      1000, 2000, 4000, 4000, 4000,
    ]);
    // The factor runs from 0.5 to just under 1.5.
    expect([retryDelay(0, 0), retryDelay(0, 0.99)]).toEqual([500, 1490]);
  });
});
