/** Where windows can't take turns, as on plain http, at least this one does one thing after the other. */
const last = new Map<string, Promise<unknown>>();

/** Work that hangs holds up nobody for longer, unless it is said to take more. */
const LONGEST_TURN_MS = 15_000;

const patienceEnds = (patience: number) =>
  new Promise<void>((resolve) => {
    const signal = AbortSignal.timeout(patience);
    if (signal.aborted) resolve();
    else signal.addEventListener('abort', () => resolve());
  });

/** Runs `work` when nothing else runs under the same name, in this window or another one of the browser. */
export async function inTurn<T>(
  name: string,
  work: () => Promise<T>,
  patience = LONGEST_TURN_MS,
): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (!locks) {
    const before = last.get(name)?.catch(() => undefined);
    const done = (before ? Promise.race([before, patienceEnds(patience)]) : Promise.resolve()).then(work);
    last.set(name, done);
    return done;
  }
  // The work itself runs here and not in the lock's own callback, which belongs to no zone.
  let release = () => {};
  await new Promise<void>((granted) => {
    const hold = () => {
      granted();
      return new Promise<void>((resolve) => (release = resolve));
    };
    locks.request(name, { signal: AbortSignal.timeout(patience) }, hold).catch(() => granted());
  });
  try {
    return await work();
  } finally {
    release();
  }
}

/** Runs what it is given one after the other, whatever has become of those before. */
export function oneByOne(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const done = last.then(work);
    last = done.catch(() => undefined);
    return done;
  };
}
