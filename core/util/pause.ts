/** Settles after so many milliseconds; without a number, once everything under way has had its turn. */
export const pause = (duration?: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, duration));

/** Settles once the screen shows what has just changed. */
export const painted = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
