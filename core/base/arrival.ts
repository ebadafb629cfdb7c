/** Milliseconds in which buttons that have come under a resting pointer take no click. */
export const ARRIVAL_MS = 1_000;
/** Pixels that a hand moves while it presses. */
const TREMOR = 3;

/**
 * Buttons have come under a pointer: a second press there was meant for what lay there before. Calls back once the hand
 * has moved, or after a while. Answers how to stop it.
 */
export function whenSettled(settle: () => void, afterMs = ARRIVAL_MS): () => void {
  const stop = new AbortController();
  const timer = setTimeout(() => end(), afterMs);
  const end = () => {
    stop.abort();
    settle();
  };
  const look = ({ movementX, movementY }: PointerEvent) => Math.hypot(movementX, movementY) > TREMOR && end();
  document.addEventListener('pointermove', look, { signal: stop.signal });
  stop.signal.addEventListener('abort', () => clearTimeout(timer));
  return () => stop.abort();
}
