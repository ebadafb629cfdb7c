import { isRefusal } from './api-error';
import { SessionEndedError } from '../auth/session';
import { pause } from '../util/pause';
import { goOnWith } from '../util/told';

/** Milliseconds until a server that has failed is asked the same again. */
export const ASK_AGAIN_AFTER_MS = 5_000;

/**
 * For what has to be known though nobody waits for it, as after a gap: asks until the back-end answers or refuses. A
 * question that ends empty, as while the server is away, has to fail: `answered` sees to that.
 */
export async function untilAnswered<T>(ask: () => Promise<T>): Promise<T | undefined> {
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (error instanceof SessionEndedError) return undefined;
      goOnWith()(error);
      if (isRefusal(error)) return undefined;
    }
    await pause(ASK_AGAIN_AFTER_MS);
  }
}
