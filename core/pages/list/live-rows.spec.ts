import { pause } from '@core/util/pause';
import { LiveRows } from './live-rows';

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
