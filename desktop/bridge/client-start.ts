/** What the client tells of its start, and asks about newer versions. */
interface Listener {
  /** Its program runs: from now on a screen that is late waits for the server. */
  running(): void;
  /** Its first screen shows. */
  begun(): Promise<void>;
  /** It has no screen to show, and says so. */
  failed(): Promise<void>;
  /** Looks for a newer client, also for one that was given up. Answers why none comes, or nothing when it does. */
  look(): Promise<string | undefined>;
}

export class ClientStart {
  readonly #listener: Listener;

  constructor(listener: Listener) {
    this.#listener = listener;
  }

  running() {
    this.#listener.running();
  }

  begun() {
    return this.#listener.begun();
  }

  failed() {
    return this.#listener.failed();
  }

  lookForVersion() {
    return this.#listener.look();
  }
}
