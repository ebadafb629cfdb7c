/*
 * Rejects with each kind of failure and checks that the replacement value comes back every time,
 * while the number of warnings depends on whether the user knows of the failure.
 */
import { goOnWith, markTold } from './told';

describe('what goes on without an answer', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  // Clears the count but keeps the silent mock; otherwise one row's warning would count in the
  // next.
  afterEach(() => warn.mockClear());

  it.each<[string, unknown, (failure: unknown) => void, number]>([
    ['a fault reaches the log', new Error('fault'), () => undefined, 1],
    ['a failure without a record, too', undefined, markTold, 1],
    ['what the user has read does not', { api_code: 500 }, markTold, 0],
    ['nor does a choice not to choose', 'cancel', () => undefined, 0],
  ])('%s', async (_name, failure, before, logged) => {
    before(failure);
    expect(await Promise.reject(failure).catch(goOnWith('kept'))).toBe('kept');
    expect(warn).toHaveBeenCalledTimes(logged);
  });
});
