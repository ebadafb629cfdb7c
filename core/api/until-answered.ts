import { DestroyRef, type Injector } from '@angular/core';
import { isRefusal } from './api-error';
import { SessionEndedError } from '../auth/session';
import { SessionScope } from '../base/session-scope';
import { pause } from '../util/pause';
import { goOnWith } from '../util/told';

/** Milliseconds until a server that has failed is asked the same again. */
export const ASK_AGAIN_AFTER_MS = 5_000;

/**
 * For what has to be known though nobody waits for it, as after a gap: asks until the back-end answers or refuses, for as
 * long as the asking screen is there, and its user. A question that ends empty, as while the server is away, has to
 * fail: `answered` sees to that.
 */
export async function untilAnswered<T>(
  { injector }: { readonly injector: Injector },
  ask: () => Promise<T>,
  isWanted = () => true,
): Promise<T | undefined> {
  const isOver = injector.get(SessionScope).watch();
  const screen = injector.get(DestroyRef);
  while (!isOver() && !screen.destroyed && isWanted()) {
    try {
      return await ask();
    } catch (error) {
      if (error instanceof SessionEndedError) return undefined;
      goOnWith()(error);
      if (isRefusal(error)) return undefined;
    }
    await pause(ASK_AGAIN_AFTER_MS);
  }
  return undefined;
}
