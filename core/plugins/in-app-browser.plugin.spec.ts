import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { BrowserStatusUpdate, InAppBrowserPlugin } from './in-app-browser.plugin';

const open = () => {
  TestBed.configureTestingModule({ providers: [provideCore()] });
  return TestBed.inject(InAppBrowserPlugin);
};

function watch(browser: InAppBrowserPlugin) {
  const heard: (BrowserStatusUpdate | 'end')[] = [];
  browser
    .onStatusUpdate()
    .subscribe({ next: (update) => heard.push(update), complete: () => heard.push('end') });
  return heard;
}

describe('InAppBrowserPlugin', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => {
    vi.useRealTimers();
    leavePlatform();
  });

  it('tells each new address of the second window once, and its end', async () => {
    let window: object = { url: '', isClosed: false };
    const shell = {
      openWindow: vi.fn(async () => undefined),
      closeWindow: vi.fn(async () => undefined),
      getUrl: vi.fn(async () => window),
    };
    standOn('desktop', { OrvalenDesktopShell: shell });
    const browser = open();
    expect(await browser.close()).toBe(false);
    await browser.openWindow({ url: 'https://pay.test', optionsWindow: { width: 1000, height: 800 } });
    const heard = watch(browser);
    for (const url of ['https://pay.test/a', 'https://pay.test/a', 'https://pay.test/b']) {
      window = { url, isClosed: false };
      await vi.advanceTimersByTimeAsync(600);
    }
    shell.getUrl.mockRejectedValueOnce(new Error('busy'));
    await browser.openWindow({ url: 'https://other.test' });
    expect(shell.closeWindow).toHaveBeenCalledTimes(1);
    window = { url: '', isClosed: true };
    await vi.advanceTimersByTimeAsync(600);
    expect(heard).toEqual([
      { status: 'navigate', url: 'https://pay.test/a' },
      { status: 'navigate', url: 'https://pay.test/b' },
      { status: 'close' },
      'end',
    ]);
    const asked = shell.getUrl.mock.calls.length;
    await vi.advanceTimersByTimeAsync(1000);
    expect(shell.getUrl).toHaveBeenCalledTimes(asked);
    expect(await browser.close()).toBe(false);
  });

  it('opens a web page beside a plain browser page, and nothing else', async () => {
    standOn('web');
    const openWindow = vi.spyOn(window, 'open').mockReturnValue(null);
    const browser = open();
    const heard = watch(browser);
    await browser.openWindow({ url: 'https://flights.test' });
    await browser.openWindow({ url: 'javascript:alert(1)' });
    await vi.advanceTimersByTimeAsync(1000);
    expect(openWindow.mock.calls).toEqual([['https://flights.test/', '_blank', 'noopener']]);
    expect(heard).toEqual([]);
  });
});
