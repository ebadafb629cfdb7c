import type { ObservableInput } from 'rxjs';
import { goOnWith } from '@core/util/told';
import { firstValue, NO_VALUE } from './streams';

/** Of several questions under way the newest counts: an answer that comes after the next question is nobody's. */
export class Latest {
  private question = 0;

  /** Whoever shows that it is waiting does so until the newest question has its answer. */
  constructor(private readonly host?: { loading: boolean }) {}

  /** Begins a question; the answer says whether none has begun since. */
  begin(): () => boolean {
    this.question++;
    return this.mark();
  }

  /** Answers later whether nothing has begun since. */
  mark(): () => boolean {
    const mine = this.question;
    return () => mine === this.question;
  }

  /** The answer; nothing when it failed, which has been told, or when something else was asked meanwhile. */
  async ask<Answer>(request: ObservableInput<Answer>): Promise<Answer | undefined> {
    const isNewest = this.begin();
    this.wait(true);
    const answer = await firstValue(request).catch(goOnWith(NO_VALUE));
    if (!isNewest()) return undefined;
    this.wait(false);
    return answer === NO_VALUE ? undefined : answer;
  }

  /** Nobody waits any more for what was asked. */
  forget(): void {
    this.begin();
    this.wait(false);
  }

  private wait(loading: boolean) {
    if (this.host) this.host.loading = loading;
  }
}
