/*
 * Plays answers that settle at once against `Newest`, and counts how often it asks for another
 * reading instead of showing one; the order of the calls decides which moment is the later.
 */
import { nextMoment } from '@core/entity/row-store';
import { Newest } from './newest';

describe('the newest of a row', () => {
  const readAgain = vi.fn(() => Promise.resolve());
  const shown: string[] = [];
  let newest: Newest<string>;
  beforeEach(() => {
    readAgain.mockClear();
    shown.length = 0;
    newest = new Newest(readAgain);
  });
  const bringIn = (row: Promise<string>, at?: number) =>
    newest.bringIn(
      () => row,
      (one) => shown.push(one),
      at,
    );

  it('never gives way to what was asked for before', async () => {
    const before = nextMoment();
    expect(await bringIn(Promise.resolve('newer'))).toBe(true);
    expect(await bringIn(Promise.resolve('older'), before)).toBe(false);
    // The reading takes its moment right here, and `heard()` a later one before the answer is in,
    // so the answer is dropped.
    const late = bringIn(Promise.resolve('overtaken'));
    newest.heard();
    expect(await late).toBe(false);
    expect([shown, readAgain.mock.calls.length]).toEqual([['newer'], 2]);
  });

  it('comes one at a time, also after one that failed', async () => {
    const failing = bringIn(Promise.reject(new Error('refused')));
    // `isComing` is read first, while the failing one still holds the place; the second call is
    // turned away unread.
    expect([newest.isComing, await bringIn(Promise.resolve('beside it'))]).toEqual([true, false]);
    await expect(failing).rejects.toThrow('refused');
    expect([newest.isComing, await bringIn(Promise.resolve('next'))]).toEqual([false, true]);
    // Only the call that was turned away asked for another reading: the failure is thrown before
    // it gets there.
    expect([shown, readAgain.mock.calls.length]).toEqual([['next'], 1]);
  });

  it.each([
    ['nothing is heard meanwhile', { heard: 2, enough: 9 }, 3],
    ['it is enough', { heard: 9, enough: 2 }, 2],
  ])('is read until %s', async (_until, { heard, enough }, readings) => {
    let count = 0;
    const read = () => {
      // With `heard` 2 the third reading is the first quiet one; with `enough` 2 the second is
      // taken although something was heard.
      if (count++ < heard) newest.heard();
      return Promise.resolve(`reading ${count}`);
    };
    expect((await newest.read(read, (done) => done === enough)).row).toBe(`reading ${readings}`);
  });
});
