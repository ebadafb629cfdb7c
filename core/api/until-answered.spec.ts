/*
 * Checks when untilAnswered goes on asking and what makes it stop. The question is a mock that
 * gets no answer unless a test says otherwise, and fake timers carry the test over the pauses
 * between questions.
 */
import { type DestroyableInjector, Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { SessionScope } from '../base/session-scope';
import { NoAnswerError } from './api-error';
import { untilAnswered } from './until-answered';

describe('what has to be known', () => {
  const ask = vi.fn<() => Promise<string>>();
  let host: { injector: DestroyableInjector };

  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'warn').mockReturnValue();
    // The mock is shared, so calls and answers of the test before have to be cleared.
    ask.mockReset().mockRejectedValue(new NoAnswerError());
    TestBed.configureTestingModule({ providers: [provideCore()] });
    // An injector of its own can be destroyed as a screen would be, while the one of TestBed lives
    // on.
    host = { injector: Injector.create({ providers: [], parent: TestBed.inject(Injector) }) };
  });
  afterEach(() => vi.useRealTimers());

  it('is asked for until there is an answer', async () => {
    const answer = untilAnswered(host, ask);
    await vi.advanceTimersByTimeAsync(12_000);
    ask.mockResolvedValue('known');
    await vi.advanceTimersByTimeAsync(5_000);
    // Questions at 0, 5 and 10 seconds fail; the one at 15 finds the answer, which makes four.
    expect([await answer, ask.mock.calls.length]).toEqual(['known', 4]);
  });

  it.each<[string, () => unknown]>([
    ['the back-end refuses it', () => ask.mockRejectedValue({ api_code: 404 })],
    ['its screen has gone', () => host.injector.destroy()],
    ['its user has left, whoever sits here by then', () => TestBed.inject(SessionScope).end()],
  ])('is asked for no more once %s', async (_, happens) => {
    const answer = untilAnswered(host, ask);
    await vi.advanceTimersByTimeAsync(1_000);
    happens();
    await vi.advanceTimersByTimeAsync(5_000);
    // Counted only after 6 seconds, because a refusal is first seen by the question at 5. In the
    // other two cases that question is no longer asked. The minute that follows must add none.
    const { length } = ask.mock.calls;
    await vi.advanceTimersByTimeAsync(60_000);
    expect([await answer, ask.mock.calls.length]).toEqual([undefined, length]);
  });
});
