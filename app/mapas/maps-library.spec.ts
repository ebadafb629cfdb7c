/*
 * Plays through the ways in which fetching the maps script can end, with fake timers and a stubbed
 * `google`. No real script has to arrive: the tests send its events and call its global callbacks
 * themselves.
 */
import { TestBed } from '@angular/core/testing';
import { AppConfig } from '@core/config/app-config';
import { provideCore } from '@core/testing/core-testing';
import { MapsLibrary } from './maps-library';

describe('The maps library', () => {
  let library: MapsLibrary;
  const script = () => document.head.querySelector<HTMLScriptElement>('script[src*=quendraMapsReady]');
  const arrive = (event: 'load' | 'error', found?: object) => {
    // Stubbed before the event, because the `load` handler looks for `google.maps` at once.
    vi.stubGlobal('google', found);
    script()!.dispatchEvent(new Event(event));
  };

  beforeEach(() => {
    vi.useFakeTimers();
    TestBed.configureTestingModule({ providers: provideCore() });
    AppConfig.google = { maps: { url: 'maps.js', key: 'k' } } as typeof AppConfig.google;
    library = TestBed.inject(MapsLibrary);
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  // A script that loads without `google.maps` fails at once; one that brings it but never calls
  // back fails after 30 seconds.
  it.each<[string, () => void, boolean]>([
    ['is refused', () => arrive('error'), false],
    ['is a page of the server', () => arrive('load'), false],
    ['never begins', () => (arrive('load', { maps: {} }), vi.advanceTimersByTime(30_000)), false],
    ['begins', () => (arrive('load', { maps: {} }), globalThis.quendraMapsReady!()), true],
  ])('that %s', async (_, happens, isThere) => {
    const loading = library.load();
    happens();
    expect([await loading, script()]).toEqual([isThere, null]);
    // Whoever asks after a failure has it fetched again.
    void library.load();
    // A success is remembered and adds no script; a failure is forgotten, so a new one appears.
    expect(!!script()).toBe(!isThere);
    script()?.remove();
  });

  it('tells open maps that its key is refused, and draws no further one', async () => {
    const heard = vi.fn();
    library.refused.subscribe(heard);
    const loading = library.load();
    globalThis.quendraMapsReady!();
    expect(await loading).toBe(true);
    // The refusal replaces the remembered success, so the next `load` gives false without a new
    // request.
    globalThis.gm_authFailure!();
    expect([heard.mock.calls.length, await library.load()]).toEqual([1, false]);
  });
});
