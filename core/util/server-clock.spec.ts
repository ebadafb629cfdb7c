/*
 * Checks that the page's clock shows Madrid's time whatever the zone of the desk and however wrong
 * its own clock. The tests run once per desk: the environment gives the zone, fake timers set the
 * device's `Date`, and a greeting or the date of an answer then corrects the clock. `serverClock`
 * and the kept zone are shared between tests, so what one leaves behind is reset or overwritten.
 */
import { existing, momentOf } from './wall-clock';
import { serverClock } from './server-clock';
import { keepTimeOf, minuteText, timeOf } from './timestamp';

const HOUR = 3_600_000;
/** What the office's clock shows shortly before, and an hour and a half later. */
const NIGHTS: [string, string, string, string][] = [
  ['an ordinary midnight', '2027-01-12T22:40:00Z', '2027-01-12 23:40', '2027-01-13 01:10'],
  ['the end of a month', '2027-02-28T22:40:00Z', '2027-02-28 23:40', '2027-03-01 01:10'],
  ['New Year', '2026-12-31T22:40:00Z', '2026-12-31 23:40', '2027-01-01 01:10'],
  ['the hour that is left out', '2027-03-28T00:10:00Z', '2027-03-28 01:10', '2027-03-28 03:40'],
  ['the hour that comes twice', '2027-10-31T00:40:00Z', '2027-10-31 02:40', '2027-10-31 03:10'],
  ['its second time', '2027-10-31T01:10:00Z', '2027-10-31 02:10', '2027-10-31 03:40'],
];
/** Where a desk is, and how many hours its clock is ahead. */
const DESKS: [string, number][] = [
  ['Europe/Madrid', 0],
  ['Europe/London', 0],
  ['UTC', 0],
  ['America/Argentina/Buenos_Aires', 0],
  ['Europe/Madrid', 24],
];

describe.each(DESKS)('at a desk in %s whose clock is %d hours ahead', (zone, ahead) => {
  beforeEach(() => {
    vi.stubEnv('TZ', zone);
    keepTimeOf('Europe/Madrid');
  });
  afterEach(() => {
    keepTimeOf(undefined);
    vi.unstubAllEnvs();
    vi.useRealTimers();
  });

  it.each(NIGHTS)('%s is the office’s', (_night, moment, shown, later) => {
    const start = Date.parse(moment);
    // Only `Date` is faked: `performance.now()` runs on, and the clock compares the two to notice
    // that the device was set anew.
    vi.useFakeTimers({ now: start + ahead * HOUR, toFake: ['Date'] });
    // Until the channel greets, the date of an answer counts.
    serverClock['greetedAt'] = undefined;
    serverClock.answered(new Date(start).toUTCString());
    expect([serverClock.at().slice(0, 16), serverClock.today()]).toEqual([shown, shown.slice(0, 10)]);
    serverClock.told(`${shown}:00`);
    // The greeting has just been told, so this date of 1970 must be ignored; if it counted, the
    // checks below would fail.
    serverClock.answered(new Date(0).toUTCString());
    vi.setSystemTime(start + (ahead + 1.5) * HOUR);
    expect([serverClock.at().slice(0, 16), serverClock.today()]).toEqual([later, later.slice(0, 10)]);
    expect(serverClock.now().getTime()).toBe(start + 1.5 * HOUR);
  });

  it('a stored time is shown and reckoned with as it is written', () => {
    const texts = ['2027-03-28 01:30', '2027-03-28 03:30', '2027-10-31 01:30', '2027-10-31 03:30'];
    expect(texts.map((text) => minuteText(new Date(timeOf(text))))).toEqual(texts);
    expect(texts.map((text) => existing(momentOf(text)).format('YYYY-MM-DD HH:mm'))).toEqual(texts);
    const [early, late, before, after] = texts.map(timeOf);
    // In March 02:00 to 03:00 is left out, so 01:30 to 03:30 lasts one hour; in October it comes
    // twice, which makes three.
    expect([late - early, after - before]).toEqual([HOUR, 3 * HOUR]);
  });

  it('goes on rightly when the computer puts its own clock right', () => {
    const start = Date.parse('2027-01-12T11:00:00Z');
    vi.useFakeTimers({ now: start + ahead * HOUR, toFake: ['Date'] });
    serverClock.told('2027-01-12 12:00:00');
    // `Date` jumps back and `performance.now()` does not, so the page seems to have been opened
    // days earlier; the greeting stops counting and the answer sets the clock.
    vi.setSystemTime(start - 48 * HOUR);
    serverClock.answered(new Date(start).toUTCString());
    expect(serverClock.at()).toBe('2027-01-12 12:00:00');
  });
});
