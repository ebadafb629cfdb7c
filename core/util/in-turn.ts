/** Where windows can't take turns, as on plain http, at least this one does one thing after the other. */
const last = new Map<string, Promise<unknown>>();

/** Milliseconds. A window that hangs holds up no other one for longer. */
const PATIENCE = 15_000;

/** Runs `work` when nothing else runs under the same name, in this window or another one of the browser. */
export async function inTurn<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (!locks) {
    const done = (last.get(name) ?? Promise.resolve()).catch(() => undefined).then(work);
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
    locks.request(name, { signal: AbortSignal.timeout(PATIENCE) }, hold).catch(() => granted());
  });
  try {
    return await work();
  } finally {
    release();
  }
}
