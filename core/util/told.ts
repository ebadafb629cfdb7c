/** Failures of which the user has read. They stay as they are; only this is known about them. */
const told = new WeakSet<object>();

/** Whoever shows a failure, or has the user bring it about, says so: nobody needs to tell it again. */
export function markTold(failure: unknown): void {
  if (failure && typeof failure === 'object') told.add(failure);
}

/** The user knows of it; "cancel" is what a closed action sheet answers. */
export const isTold = (failure: unknown): boolean =>
  failure === 'cancel' || (!!failure && typeof failure === 'object' && told.has(failure));

/**
 * For what goes on without an answer: `await work().catch(goOnWith([]))`. A failure of which the user has read ends
 * here; any other one is a fault, and reaches the log.
 */
export function goOnWith(): (failure: unknown) => undefined;
export function goOnWith<const Instead>(instead: Instead): (failure: unknown) => Instead;
export function goOnWith(instead?: unknown) {
  return (failure: unknown) => {
    if (!isTold(failure)) console.warn('Went on without an answer:', failure);
    return instead;
  };
}
