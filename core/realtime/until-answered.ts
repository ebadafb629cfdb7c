import { isRefusal } from '../api/api-error';
import { SessionEndedError } from '../auth/session';
import { pause } from '../util/pause';
import { goOnWith } from '../util/told';

const AGAIN_AFTER_MS = 5_000;

/** For what has to be known though nobody waits for it, as after a gap: asks until the back-end answers or refuses. */
export async function untilAnswered(ask: () => Promise<unknown>): Promise<void> {
  for (;;) {
    try {
      await ask();
      return;
    } catch (error) {
      if (error instanceof SessionEndedError) return;
      goOnWith()(error);
      if (isRefusal(error)) return;
    }
    await pause(AGAIN_AFTER_MS);
  }
}
