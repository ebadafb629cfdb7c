/**
 * A question asked once for everybody who wants the answer. After `clear` the next caller asks again, and an
 * answer still on its way reaches those who waited for it but no longer counts as the known one.
 */
export class SharedRequest<T, Args extends unknown[] = []> {
  private request?: Promise<T>;

  constructor(
    private readonly ask: (...args: Args) => Promise<T>,
    /** Keeps an answer that still counts. */
    private readonly keep: (answer: T, ...args: Args) => void,
  ) {}

  get(...args: Args): Promise<T> {
    if (this.request) return this.request;
    const request = this.ask(...args).then(
      (answer) => {
        if (this.request === request) this.keep(answer, ...args);
        return answer;
      },
      (error: unknown) => {
        if (this.request === request) this.clear();
        throw error;
      },
    );
    return (this.request = request);
  }

  clear(): void {
    this.request = undefined;
  }
}
