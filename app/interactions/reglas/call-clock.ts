import { humanDuration } from '@core/localization/human-duration';
import { HOUR_MS, timeOf, twoDigits } from '@core/util/timestamp';

const SECOND_MS = 1_000;

/**
 * Milliseconds since a session began, by its `created`: what stands behind the point is its own delay, by which the
 * clocks of many sessions tick apart.
 */
export function elapsedSince(created: string, now: number): number {
  const [moment, delay = 0] = created.split('.');
  return Math.max(0, now - timeOf(moment) - Number(delay));
}

/** "04:12", and from an hour on in words. */
export function clockText(elapsed: number): string {
  if (elapsed >= HOUR_MS) return humanDuration(elapsed / SECOND_MS);
  const seconds = Math.floor(elapsed / SECOND_MS);
  return [Math.floor(seconds / 60), seconds % 60].map(twoDigits).join(':');
}

/** Milliseconds until the clock shows something else, a little later for each session. */
export const untilNextTick = (elapsed: number, idreg: number): number =>
  SECOND_MS - (elapsed % SECOND_MS) + ((137 * idreg) % 850);
