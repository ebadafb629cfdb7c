/*
 * Keeps one hidden browser page, driven over DevTools, and evaluates scripts in it to read the
 * clipboard or raise a notice. Both methods await the same stored promise of a session, so calls
 * that overlap share one page. No server stands behind its address: the requests of the page are
 * paused and answered from here.
 */
import { pageScript } from '../../page-script';
import type { DevtoolsPipe, DevtoolsSession } from './devtools-pipe';
import { raiseNotice } from './page-functions';

const ORIGIN = 'https://quendra.invalid';

/**
 * An invisible page with the two rights that the client itself must not have: reading the clipboard and raising
 * notices. It is made when first needed.
 */
export class ServicePage {
  private page?: Promise<DevtoolsSession>;

  constructor(private readonly pipe: DevtoolsPipe) {}

  async readClipboard(): Promise<string> {
    return (await this.open()).evaluate('navigator.clipboard.readText()');
  }

  async notify(title: string, text: string, icon: string): Promise<boolean> {
    return (await this.open()).evaluate(pageScript(raiseNotice, title, text, icon));
  }

  private open(): Promise<DevtoolsSession> {
    this.page ??= this.create();
    // Forgets a page that could not be made, so that the next call tries again; the caller still
    // sees the failure, as the promise returned is the rejected one.
    this.page.catch(() => (this.page = undefined));
    return this.page;
  }

  private async create(): Promise<DevtoolsSession> {
    const { browser } = this.pipe;
    const { targetId } = await browser.call<{ targetId: string }>('Target.createTarget', {
      url: 'about:blank',
      hidden: true,
    });
    const { sessionId } = await browser.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    const page = this.pipe.session(sessionId);
    page.on('Fetch.requestPaused', ({ requestId }: { requestId: string }) => {
      const responseHeaders = [{ name: 'Content-Type', value: 'text/html' }];
      page
        .call('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders })
        .catch(() => undefined);
    });
    // Listens before `Page.navigate` is sent, or the load event could pass unheard and `loaded`
    // would never settle.
    const loaded = new Promise<void>((resolve) => page.on('Page.loadEventFired', () => resolve()));
    await Promise.all([
      browser.call('Browser.grantPermissions', {
        origin: ORIGIN,
        permissions: ['notifications', 'clipboardReadWrite'],
      }),
      page.call('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      page.call('Page.enable'),
      // The clipboard answers only to a page that has the focus, or believes so.
      page.call('Emulation.setFocusEmulationEnabled', { enabled: true }),
    ]);
    // Must follow `Fetch.enable`: a name under `.invalid` never resolves, so only the paused
    // request can be answered.
    await page.call('Page.navigate', { url: `${ORIGIN}/` });
    await loaded;
    return page;
  }
}
