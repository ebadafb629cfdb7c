import { nativePlugin } from './native-host';

interface ClientStart {
  /** The program runs: a screen that is late waits for the server. */
  running(): void;
  /** The first screen shows. */
  begun(): void;
  /** There is no screen to show. */
  failed(): void;
  /** Fetches the newest version; answers a sentence where none comes. */
  lookForVersion(): Promise<string | undefined>;
}

/** What the desktop window wants to know of the client's start, and does for its newer versions. */
export const clientStart = () => nativePlugin<ClientStart>('ClientStart');
