/*
 * Plays events into a TripFeed whose reader is a pair of variables: shown is what the user sees,
 * stored what the server would answer.
 */
import type { Servicio } from '../servicio.model';
import { TripFeed } from './trip-feed';

/**
 * The vehicle's time follows the trip's unless given; a negative idreg tells of a deletion.
 */
const trip = (at: string, estado: number, vehicleAt = at, idreg = 7) =>
  ({
    ...{ idreg, estado, updated: `2027-01-03 ${at}` },
    prestaciones: [{ idreg: 1, updated: `2027-01-03 ${vehicleAt}` }],
  }) as unknown as Servicio;

describe('what is told of trips', () => {
  let shown: Servicio | undefined;
  let stored: Servicio | undefined;
  let feed: TripFeed;
  beforeEach(() => {
    shown = stored = trip('10:00:05', 9);
    feed = new TripFeed({
      known: () => shown,
      read: () => Promise.resolve(stored),
      take: ([told]) => (shown = Number(told.idreg) < 0 ? undefined : told),
    });
  });

  // Late events carry state 1, so a wrongly accepted one would show.
  it.each([
    ['a newer event', trip('10:00:06', 10), 10],
    ['the same once more', trip('10:00:05', 9), 9],
    ['an older event', trip('10:00:04', 1), 9],
    ['an older one of a vehicle', trip('10:00:05', 1, '10:00:04'), 9],
  ])('takes the newest state after %s', async (_which, told, estado) => {
    feed.hear([told]);
    // One turn is enough, since the reading resolves at once.
    await Promise.resolve();
    expect(shown?.estado).toBe(estado);
  });

  // An answer that was read is taken without comparing times.
  it('believes the server where its clock has gone back', async () => {
    stored = trip('09:00:10', 10);
    feed.hear([stored]);
    await Promise.resolve();
    expect(shown).toBe(stored);
  });

  it('brings no deleted trip back, and takes no answer that something newer has overtaken', async () => {
    stored = undefined;
    feed.hear([trip('10:00:06', 9, '10:00:06', -7)]);
    feed.hear([trip('10:00:05', 1)]);
    await Promise.resolve();
    expect(shown).toBeUndefined();
    shown = trip('10:00:05', 9);
    stored = shown;
    feed = new TripFeed({
      known: () => shown,
      read: () => Promise.resolve(stored),
      take: ([told]) => (shown = told),
    });
    // Starts a reading that would answer with state 9; the newer event on the next line cancels it
    // before it arrives.
    feed.hear([trip('10:00:04', 1)]);
    feed.hear([trip('10:00:06', 10)]);
    await Promise.resolve();
    expect(shown.estado).toBe(10);
  });
});
