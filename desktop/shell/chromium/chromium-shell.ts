import { setTimeout as delay } from 'node:timers/promises';
import { pageScript } from '../../page-script';
import { isOwnAddress, isWebAddress } from '../../policy';
import type { Bridge, Client, OutsideWindow, Shell } from '../shell';
import { ClientPage, MAY_LEAVE } from './client-page';
import type { DevtoolsPipe, DevtoolsSession } from './devtools-pipe';
import { launchBrowser, type RunningBrowser } from './launch';
import { openPlain, type Place, placeOver, showBadge, showText } from './page-functions';
import { ServicePage } from './service-page';

interface Target {
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

/** The size of the first window, in the middle of the screen and never larger than it. */
export function firstPlace(room: { width: number; height: number }) {
  const [width, height] = [Math.min(1000, room.width), Math.min(800, room.height)];
  const middle = (all: number, own: number) => Math.round((all - own) / 2);
  return { width, height, left: middle(room.width, width), top: middle(room.height, height) };
}

/** A start that takes longer than this has failed. */
const START_WITHIN_MS = 30_000;

/** The desktop shell made of an installed Chromium, Chrome or Edge, started as an application window. */
export async function openChromium(path: string, client: Client): Promise<Shell> {
  const browser = await launchBrowser(path, client.userDataDir, client.dev);
  const { process } = browser;
  const ended = new Promise<void>((resolve) => process.once('exit', resolve).once('error', resolve));
  const shell = new ChromiumShell(browser, client);
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The browser gives no sign of life.')), START_WITHIN_MS);
  });
  try {
    await Promise.race([shell.start(), late]);
    return shell;
  } catch (error) {
    process.kill();
    await ended;
    throw new Error(`${path} opens no window. ${(error as Error).message}`);
  } finally {
    clearTimeout(timer);
  }
}

export class ChromiumShell implements Shell {
  readonly closed: Promise<void>;
  private readonly pipe: DevtoolsPipe;
  private readonly services: ServicePage;
  private readonly bridge: Bridge;
  /** The client's windows by their target, the oldest first. */
  private readonly clients = new Map<string, DevtoolsSession>();
  /** Windows of outside pages by their target, with those that such a page opens itself. */
  private readonly outside = new Map<string, OutsideTarget>();
  /** Who waits for a window that was asked for, in this order. */
  private readonly awaited: ((target: Target) => void)[] = [];
  /** The address for which a client page last asked for a window. */
  private asked = '';
  private userAgent = '';

  constructor(
    private readonly browser: RunningBrowser,
    private readonly client: Client,
  ) {
    this.pipe = browser.pipe;
    this.services = new ServicePage(this.pipe);
    this.bridge = client.bridge(this);
    this.closed = new Promise((resolve) => browser.process.once('exit', () => resolve()));
  }

  async start() {
    const { browser } = this.pipe;
    const firstPage = this.nextWindow();
    browser.on('Target.targetCreated', ({ targetInfo }: { targetInfo: Target }) => this.meet(targetInfo));
    browser.on('Target.targetInfoChanged', ({ targetInfo }: { targetInfo: Target }) => {
      const window = this.outside.get(targetInfo.targetId);
      if (window) window.url = targetInfo.url;
    });
    browser.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
      this.outside.get(targetId)?.end();
      this.outside.delete(targetId);
      if (this.clients.delete(targetId) && !this.clients.size) void this.close();
    });

    const [{ userAgent }, { targetId }] = await Promise.all([
      browser.call<{ userAgent: string }>('Browser.getVersion'),
      firstPage,
      browser.call('Target.setDiscoverTargets', { discover: true }),
      // Nothing for anyone, then the microphone for the client.
      browser.call('Browser.grantPermissions', { permissions: [] }),
      browser.call('Browser.grantPermissions', { origin: this.client.origin, permissions: ['audioCapture'] }),
    ]);
    this.userAgent = `${userAgent} QuendraDesktop/${this.client.version}`;
    if (!this.browser.hasPlace) await this.placeFirst(targetId);
    await this.loadClient(targetId, `${this.client.origin}/`);
  }

  /** A size given to the browser at its start would hold for every window, also for the smallest message. */
  private async placeFirst(targetId: string) {
    const { browser } = this.pipe;
    const page = await this.attach(targetId);
    const room = await page.evaluate<{ width: number; height: number }>(
      '({ width: screen.availWidth, height: screen.availHeight })',
    );
    const bounds = firstPlace(room);
    const { windowId } = await browser.call<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
    await browser.call('Browser.setWindowBounds', { windowId, bounds });
  }

  /** The window that stands for the console: the first one, or whichever has stayed longest. */
  private get main(): { id: string; page: DevtoolsSession } {
    const [oldest] = this.clients;
    if (!oldest) throw new Error('The window is closed.');
    return { id: oldest[0], page: oldest[1] };
  }

  async close() {
    const { process } = this.browser;
    this.clients.clear();
    const impatience = setTimeout(() => process.kill('SIGKILL'), 5000);
    // The browser may be gone before it answers.
    this.pipe.browser.call('Browser.close').catch(() => undefined);
    await this.closed;
    clearTimeout(impatience);
  }

  async focus() {
    const { browser } = this.pipe;
    const targetId = this.main.id;
    const { windowId, bounds } = await browser.call<{ windowId: number; bounds: { windowState: string } }>(
      'Browser.getWindowForTarget',
      { targetId },
    );
    if (bounds.windowState === 'minimized') {
      await browser.call('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    }
    await browser.call('Target.activateTarget', { targetId });
  }

  async reload() {
    await Promise.all(
      [...this.clients.values()].map((page) => page.call('Page.reload', { ignoreCache: true })),
    );
  }

  async mayLeave() {
    for (const page of this.clients.values()) {
      await this.focus();
      if (!(await page.evaluate<boolean>(MAY_LEAVE))) return false;
    }
    return true;
  }

  async setBadge(count: number) {
    await Promise.all([...this.clients.values()].map((page) => page.evaluate(pageScript(showBadge, count))));
  }

  readClipboard() {
    return this.services.readClipboard();
  }

  async notify(title: string, text: string) {
    const { type, body } = await this.client.serve(`${this.client.origin}/assets/appIcon.png`);
    const icon = `data:${type};base64,${body.toString('base64')}`;
    const clicked = await this.services.notify(title, text, icon);
    if (clicked) await this.focus();
    return clicked;
  }

  /**
   * What such a page learns, its address first of all, may open somebody's session. So it has a context of its own, of
   * which nothing reaches the disk.
   */
  async openOutside(url: string, size: { width: number; height: number }): Promise<OutsideWindow> {
    if (!isWebAddress(url)) throw new Error('Only web pages open in a window of their own.');
    const { browser } = this.pipe;
    const { browserContextId } = await browser.call<{ browserContextId: string }>(
      'Target.createBrowserContext',
    );
    const forget = () =>
      browser.call('Target.disposeBrowserContext', { browserContextId }).catch(() => undefined);
    try {
      await browser.call('Browser.grantPermissions', { permissions: [], browserContextId });
      const window = await this.openPlain(url, size, browserContextId);
      void window.closed.then(forget);
      return window;
    } catch (error) {
      await forget();
      throw error;
    }
  }

  /** Only a page can open a window without tabs, so there is an empty one at first. */
  private async openPlain(url: string, size: { width: number; height: number }, browserContextId: string) {
    const { browser } = this.pipe;
    const place = await this.main.page.evaluate<Place>(pageScript(placeOver, size.width, size.height));
    const [empty] = await Promise.all([
      this.nextWindow(),
      browser.call('Target.createTarget', { url: 'about:blank', browserContextId, ...place }),
    ]);
    const page = await this.attach(empty.targetId);
    const [{ targetId }] = await Promise.all([
      this.nextWindow(),
      page.evaluate(pageScript(openPlain, url, place)),
    ]);
    const window = new OutsideTarget(targetId, url, this.pipe);
    this.outside.set(window.id, window);
    await browser.call('Target.closeTarget', { targetId: empty.targetId });
    return window;
  }

  language() {
    return this.main.page.evaluate<string>('document.documentElement.lang');
  }

  async showMessage(title: string, message: string, detail: string, later = '') {
    for (;;) {
      const { page } = this.main;
      try {
        return await page.evaluate<void>(pageScript(showText, title, message, detail, later));
      } catch {
        // A page that is loaded anew shows it again.
        await delay(1000);
      }
    }
  }

  private nextWindow(): Promise<Target> {
    return new Promise((resolve, reject) => {
      const found = (target: Target) => {
        clearTimeout(timer);
        resolve(target);
      };
      const timer = setTimeout(() => {
        this.awaited.splice(this.awaited.indexOf(found), 1);
        reject(new Error('The window did not open.'));
      }, START_WITHIN_MS).unref();
      this.awaited.push(found);
    });
  }

  private async loadClient(targetId: string, address: string) {
    const page = await this.attach(targetId);
    this.clients.set(targetId, page);
    page.on('Page.windowOpen', ({ url }: { url: string }) => (this.asked = url));
    await new ClientPage(this.client, this.bridge, page, targetId).load(address, this.userAgent);
  }

  private async attach(targetId: string): Promise<DevtoolsSession> {
    const { sessionId } = await this.pipe.browser.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return this.pipe.session(sessionId);
  }

  /** Lets a new window live that was asked for, also by an outside page; every other one is closed. */
  private meet(target: Target) {
    if (target.type !== 'page' || target.url.startsWith('devtools://')) return;
    const found = this.awaited.shift();
    if (found) {
      found(target);
    } else if (target.openerId && this.outside.has(target.openerId)) {
      this.outside.set(target.targetId, new OutsideTarget(target.targetId, target.url, this.pipe));
    } else if (isOwnAddress(this.asked)) {
      const address = this.asked;
      void this.loadClient(target.targetId, address);
    } else {
      void this.pipe.browser.call('Target.closeTarget', { targetId: target.targetId });
    }
    this.asked = '';
  }
}

class OutsideTarget implements OutsideWindow {
  isClosed = false;
  readonly closed: Promise<void>;
  private settle = () => {};

  constructor(
    readonly id: string,
    public url: string,
    private readonly pipe: DevtoolsPipe,
  ) {
    this.closed = new Promise((resolve) => (this.settle = resolve));
  }

  end() {
    this.isClosed = true;
    this.settle();
  }

  async close() {
    if (!this.isClosed) await this.pipe.browser.call('Target.closeTarget', { targetId: this.id });
  }
}
