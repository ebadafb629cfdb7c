/*
 * Exercises the fallback that queues work in a map kept by the module. The map outlives each test,
 * so the tests use different names.
 */
import { pause } from './pause';
import { inTurn } from './in-turn';

describe('inTurn, where windows have no locks', () => {
  it('does one thing after the other, also after one that failed', async () => {
    const done: string[] = [];
    // Does nothing until the first work has started, which happens only after `inTurn` has
    // returned; hence the pause before it is called.
    let finish = (_: string) => {};
    const first = inTurn('one', () => new Promise<string>((resolve) => (finish = resolve)));
    const second = inTurn('one', async () => {
      done.push('second');
      throw new Error('failed');
    });
    const third = inTurn('one', async () => done.push('third'));
    await pause();
    expect(done).toEqual([]);
    finish('first');
    expect(await first).toBe('first');
    await expect(second).rejects.toThrow('failed');
    await third;
    expect(done).toEqual(['second', 'third']);
  });

  it('waits for work that hangs only so long', async () => {
    // An already aborted signal ends the patience at once, instead of after fifteen seconds.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort());
    void inTurn('hangs', () => new Promise(() => undefined));
    expect(await inTurn('hangs', async () => 'done')).toBe('done');
    vi.restoreAllMocks();
  });
});
