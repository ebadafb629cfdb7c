import { TestBed } from '@angular/core/testing';
import { provideCore, settle } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { GeolocationPlugin, GeoPosition } from './geolocation.plugin';

type Watcher = (location: object) => void;

/** A phone whose watchers answer their identifier when the test says so. */
function phone({ isActive = true } = {}) {
  const watchers = new Map<string, Watcher>();
  const answers: (() => void)[] = [];
  const getCurrentPosition = vi.fn(async () => ({ timestamp: 1, coords: {} }));
  standOn('ios', {
    App: { addListener: () => undefined, getState: async () => ({ isActive }) },
    Geolocation: { getCurrentPosition },
    BackgroundGeolocation: {
      addWatcher: (_options: object, callback: Watcher) => {
        const id = `w${answers.length + 1}`;
        watchers.set(id, callback);
        return new Promise<string>((resolve) => answers.push(() => resolve(id)));
      },
      removeWatcher: async ({ id }: { id: string }) => void watchers.delete(id),
    },
  });
  TestBed.configureTestingModule({ providers: [provideCore()] });
  const plugin = TestBed.inject(GeolocationPlugin);
  const heard: (number | undefined)[] = [];
  plugin.backgroundGeolocationSubject.subscribe((position) => heard.push(position?.timestamp));
  return { plugin, watchers, answers, heard, getCurrentPosition };
}

describe('GeolocationPlugin', () => {
  afterEach(() => {
    vi.useRealTimers();
    leavePlatform();
  });

  it('keeps one watcher, the newest, and hears only that one', async () => {
    const { plugin, watchers, answers, heard } = phone();
    const first = plugin.startBackgroundGeolocation();
    await settle();
    const second = plugin.startBackgroundGeolocation();
    await settle();
    watchers.get('w1')!({ time: 1 });
    watchers.get('w2')!({ time: 2, bearing: 90 });
    answers.forEach((answer) => answer());
    await Promise.all([first, second]);
    expect([...watchers.keys()]).toEqual(['w2']);
    await plugin.stopBackgroundGeolocation();
    await plugin.stopBackgroundGeolocation();
    expect(watchers.size).toBe(0);
    expect(heard).toEqual([2, undefined]);
  });

  it('removes a watcher that arrives after the stop, without a word', async () => {
    const { plugin, watchers, answers, heard } = phone();
    const start = plugin.startBackgroundGeolocation();
    await settle();
    await plugin.stopBackgroundGeolocation();
    answers[0]();
    await start;
    expect(watchers.size).toBe(0);
    expect(heard).toEqual([]);
  });

  it('asks for one fix for all who wait', async () => {
    const { plugin, getCurrentPosition } = phone();
    const fixes = await Promise.all([plugin.getCurrentPosition({ timeout: 5 }), plugin.getCurrentPosition()]);
    expect(fixes[0]).toBe(fixes[1]);
    expect(getCurrentPosition.mock.calls).toEqual([[{ timeout: 5, enableHighAccuracy: true }]]);
  });

  it('knows where a watched device stands that gives no new fix', async () => {
    const { plugin, watchers, answers, getCurrentPosition } = phone();
    void plugin.startBackgroundGeolocation();
    await settle();
    answers[0]();
    watchers.get('w1')!({ time: 3 });
    getCurrentPosition.mockReturnValue(new Promise(() => undefined));
    vi.useFakeTimers();
    const fix = plugin.getCurrentPosition();
    await vi.advanceTimersByTimeAsync(2000);
    expect((await fix)?.timestamp).toBe(3);
  });

  it('takes the watcher for a fix in the background, and gives up after half a minute', async () => {
    const { plugin } = phone({ isActive: false });
    const fix = plugin.getCurrentPosition();
    await settle();
    const position = { timestamp: 7 } as GeoPosition;
    plugin.backgroundGeolocationSubject.next(position);
    expect(await fix).toBe(position);

    vi.useFakeTimers();
    const late = plugin.getCurrentPosition();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await late).toBeUndefined();
  });
});
