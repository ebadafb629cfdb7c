import { firstValue, NO_VALUE } from '@core/util/streams';
import type { ObservableInput } from 'rxjs';

/** Where every question takes the place of the one before: an answer that comes after the next question is nobody's. */
export class Latest {
  private question = 0;

  constructor(private readonly host: { loading: boolean }) {}

  /** The answer; nothing when it failed, which has been told, or when something else was asked meanwhile. */
  async ask<Answer>(request: ObservableInput<Answer>): Promise<Answer | undefined> {
    const question = ++this.question;
    this.host.loading = true;
    const answer = await firstValue(request).catch(() => NO_VALUE);
    if (question !== this.question) return undefined;
    this.host.loading = false;
    return answer === NO_VALUE ? undefined : (answer as Answer);
  }

  /** Nobody waits any more for what was asked. */
  forget(): void {
    this.question++;
    this.host.loading = false;
  }
}
