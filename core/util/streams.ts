import { type Observable, type ObservableInput, from, isObservable, take } from 'rxjs';

/** What `firstValue` gives for a stream that ended without saying anything, as requests do offline. */
export const NO_VALUE = Symbol('no value');

/** The first value of a stream; `NO_VALUE` when it ends empty, so that nobody waits for ever. */
export function firstValue<T>(stream: ObservableInput<T>): Promise<T | typeof NO_VALUE> {
  return new Promise((resolve, reject) => {
    from(stream)
      .pipe(take(1))
      .subscribe({ next: resolve, error: reject, complete: () => resolve(NO_VALUE) });
  });
}

export type MaybeAsync<T> = T | PromiseLike<T> | Observable<T>;

/** Hooks and handlers may answer a value, a promise or a stream: here all of them are a promise. */
export async function toAsync<T>(value: MaybeAsync<T>): Promise<T | undefined> {
  if (!isObservable(value)) return value;
  const first = await firstValue(value);
  return first === NO_VALUE ? undefined : first;
}
