/** By this the client says that it has begun: its first screen shows. */
export class ClientStart {
  readonly #hear: () => Promise<void>;

  constructor(hear: () => Promise<void>) {
    this.#hear = hear;
  }

  begun() {
    return this.#hear();
  }
}
