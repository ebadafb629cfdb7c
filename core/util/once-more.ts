/**
 * Work that everybody may ask for, done one at a time. Whoever asks while it runs gets it done once more, since what
 * they know of may have come too late for it, and waits for that.
 */
export function onceMore(work: () => Promise<void>): () => Promise<void> {
  let isWanted = false;
  let running: Promise<void> | undefined;
  const run = async () => {
    try {
      while (isWanted) {
        isWanted = false;
        await work();
      }
    } finally {
      running = undefined;
    }
  };
  return () => {
    isWanted = true;
    return (running ??= run());
  };
}
