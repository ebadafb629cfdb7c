import type { ServedFile } from '../client-files';

/** What the main process brings: the client, the rules of its window, and the plug-ins that it may call. */
export interface Client {
  origin: string;
  version: string;
  /** Where the window's own data stays between runs. */
  userDataDir: string;
  dev: boolean;
  /** The `Content-Security-Policy` of every response. */
  contentPolicy: string;
  serve(address: string): Promise<ServedFile>;
  bridge(shell: Shell): Bridge;
}

/** The page's way to the main process. */
export interface Bridge {
  /** Runs in the main frame before the page's own scripts; `send` and `receive` carry JSON text. */
  pageScript(send: string, receive: string): string;
  /** Each load of the page connects anew; `reply` reaches that load only. */
  connect(reply: (message: unknown) => void): Connection;
}

export interface Connection {
  /** Takes what the page sent, as it came: anything may call the bridge. */
  receive(text: string): void;
  end(): void;
}

export interface OutsideWindow {
  readonly url: string;
  readonly isClosed: boolean;
  close(): Promise<void>;
}

/**
 * What the main process needs of a desktop shell. The window opens at its remembered place (at first 1000 x 800, or
 * what the screen has room for), serves only its own origin, grants nothing but the microphone and never leaves the client.
 */
export interface Shell {
  /** Settles when the window is gone and the shell has ended. */
  readonly closed: Promise<void>;
  close(): Promise<void>;
  /** Brings the window to the front. */
  focus(): Promise<void>;
  reload(): Promise<void>;
  /** Asks about anything unsaved; false when the user wants to stay. */
  mayLeave(): Promise<boolean>;
  /** Shows a count on the window's icon; 0 clears it. */
  setBadge(count: number): Promise<void>;
  readClipboard(): Promise<string>;
  /** Raises a desktop notice; answers whether the user clicked it. */
  notify(title: string, text: string): Promise<boolean>;
  /** Opens a web page in a window without bridge or rights, of which nothing stays on the disk. */
  openOutside(url: string, size: { width: number; height: number }): Promise<OutsideWindow>;
  /**
   * A message over the page that takes no focus; settles when the user has closed it. With `later`, the text of a second
   * button, it can be put aside: a small mark brings it back.
   */
  showMessage(title: string, message: string, detail: string, later?: string): Promise<void>;
  /** The language of the page, as "es". */
  language(): Promise<string>;
}
