import type { OutsideWindow, Shell } from '../shell/shell';

interface WindowRequest {
  url: string;
  optionsWindow?: { width?: number; height?: number };
}

interface NoticeRequest {
  title: string;
  message: string;
  /** The record that a click answers. */
  nu: unknown;
}

/** What the page may ask of its window: every method declared here can be called from the page. */
export class OrvalenDesktopShell {
  readonly #shell: Shell;
  #second?: OutsideWindow;

  constructor(shell: Shell) {
    this.#shell = shell;
  }

  exitApp() {
    void this.#shell.close();
  }

  getTextClipboard() {
    return this.#shell.readClipboard();
  }

  async openWindow({ url, optionsWindow }: WindowRequest) {
    const former = this.#second;
    // Open from now on: whoever pays in this window takes "closed" for the end of the payment.
    const opening = { url: '', isClosed: false, close: async () => {} };
    this.#second = opening;
    try {
      await former?.close();
      const window = await this.#shell.openOutside(url, { width: 1000, height: 800, ...optionsWindow });
      if (this.#second === opening) this.#second = window;
      else await window.close();
    } catch (error) {
      if (this.#second === opening) this.#second = undefined;
      throw error;
    }
  }

  async closeWindow() {
    const window = this.#second;
    this.#second = undefined;
    await window?.close();
  }

  getUrl() {
    const { url, isClosed } = this.#second ?? { url: '', isClosed: true };
    return { url, isClosed };
  }

  setBadge({ value }: { value: number }) {
    return this.#shell.setBadge(value);
  }

  async showNotification({ title, message, nu }: NoticeRequest) {
    return (await this.#shell.notify(plainText(title), plainText(message))) ? nu : undefined;
  }
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'", nbsp: ' ' };

/** Notices show text: the page's line breaks become lines, other marks go. */
export function plainText(html = ''): string {
  return html
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (_, name: string) => ENTITIES[name]);
}
