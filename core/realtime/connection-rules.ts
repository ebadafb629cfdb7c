/** What decides whether the channel should be open. */
export interface Circumstances {
  isAuthenticated: boolean;
  hasNetwork: boolean;
  /** The application is in front. */
  isActive: boolean;
  isAndroid: boolean;
  /** There is a connection, or an attempt at one. */
  isOpen: boolean;
}

/** Android would cut the connection of an application in the background by itself, and later than is good. */
export function nextMove(now: Circumstances): 'open' | 'close' | 'stay' {
  if (now.isActive && now.hasNetwork && now.isAuthenticated) return now.isOpen ? 'stay' : 'open';
  return now.isAndroid ? 'close' : 'stay';
}

const FIRST_DELAY_MS = 1_000;
/** Whoever waits for trips can't wait long for a server that answers again. */
const LONGEST_DELAY_MS = 4_000;

/** Milliseconds to the next attempt. All consoles lose a restarting server at once: chance spreads their return. */
export function retryDelay(failures: number, chance = Math.random()): number {
  return Math.min(LONGEST_DELAY_MS, FIRST_DELAY_MS * 2 ** failures) * (0.5 + chance);
}
