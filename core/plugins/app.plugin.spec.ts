/*
 * Drives AppPlugin on a simulated Android phone whose App plug-in merely keeps the handlers it is
 * given, so the test can fire them by hand. Each row sets the page address and the canGoBack
 * answer, then expects exitApp to be called once or not at all.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideCore, settle } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { AppPlugin } from './app.plugin';

describe('AppPlugin', () => {
  afterEach(leavePlatform);

  it.each([
    ['/home', true, true],
    ['/login', true, true],
    ['/flotas', true, false],
    ['/flotas', false, true],
  ])(
    "on %s, where the page can go back: %s, a phone's back button quits: %s",
    async (url, canGoBack, quits) => {
      const exitApp = vi.fn();
      const handlers = new Map<string, (event: unknown) => void>();
      standOn('android', {
        App: { exitApp, addListener: (event: string, handler: () => void) => handlers.set(event, handler) },
      });
      TestBed.configureTestingModule({ providers: [provideCore()] });
      const app = TestBed.inject(AppPlugin);
      vi.spyOn(TestBed.inject(Router), 'url', 'get').mockReturnValue(url);
      // Listening begins in a promise callback after construction, so before this wait the map
      // holds no handlers and the lookups below would fail.
      await settle();

      const states: unknown[] = [];
      app.stateChangedSubject.subscribe((state) => states.push(state));
      handlers.get('appStateChange')!({ isActive: false });
      expect(states).toEqual([{ isActive: false }]);

      handlers.get('backButton')!({ canGoBack });
      await settle();
      expect(exitApp).toHaveBeenCalledTimes(quits ? 1 : 0);
    },
  );
});
