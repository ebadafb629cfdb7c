/*
 * Drives `LiveRows` with a back-end that fails, to bound how often it is asked. Timers never run
 * by themselves: `later` only queues their work in `waiting`, and each test runs it by hand.
 * `pause` lets the pending promises settle in between.
 */
import { pause } from '@core/util/pause';
import { LiveRows } from './live-rows';

it('asks no second time for what the back-end refuses', async () => {
  vi.spyOn(console, 'warn').mockReturnValue(undefined);
  const waiting: (() => void)[] = [];
  const refuse = vi.fn(async () => Promise.reject({ api_code: 404 }));
  const live = new LiveRows({
    query: () => undefined,
    recheck: refuse,
    renew: refuse,
    draw: () => {},
    later: (_milliseconds, work) => waiting.push(work),
  });
  await live.renew();
  live.recheckSoon([5]);
  // The length is read anew each round, so work queued by earlier work, such as another recheck,
  // would run and be counted too.
  for (let at = 0; at < waiting.length; at++) {
    waiting[at]();
    await pause();
  }
  expect(refuse).toHaveBeenCalledTimes(2);
});

it('A silent server is asked for all rows once more, however often the list hears that it has missed something', async () => {
  vi.spyOn(console, 'warn').mockReturnValue(undefined);
  const waiting: (() => void)[] = [];
  const renew = vi.fn(async () => {}).mockRejectedValueOnce(new Error('silent'));
  const live = new LiveRows({
    query: () => undefined,
    recheck: async () => {},
    renew,
    draw: () => {},
    later: (_milliseconds, work) => waiting.push(work),
  });
  const heard = [live.renew(), live.renew(), live.renew()];
  await pause();
  expect([renew.mock.calls.length, waiting.length]).toEqual([1, 1]);
  waiting.pop()!();
  await Promise.all(heard);
  expect(renew).toHaveBeenCalledTimes(2);
});
