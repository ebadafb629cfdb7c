/*
 * Checks how date and time texts travel between form and pickers: reading, joining, filling in the
 * present, and the minutes on offer.
 */
import dayjs from 'dayjs';
import { DatetimeValues, minuteStep, offeredMinutes, Presentation } from './datetime-values';

/**
 * Formats in the zone of the machine, so the expected offsets hold wherever the tests run.
 */
const at = (text: string) => dayjs(text).format('YYYY-MM-DDTHH:mm:ssZ');
const today = dayjs().format('YYYY-MM-DD');

describe('DatetimeValues', () => {
  // Seconds that the format lacks are dropped; unreadable and empty texts become null.
  it.each<[Presentation, string, string, string | null]>([
    ['date', 'YYYY-MM-DD', '2026-03-14', '2026-03-14'],
    ['date', 'DD/MM/YYYY', '14/03/2026', '14/03/2026'],
    ['date-time', 'YYYY-MM-DD HH:mm', '2026-03-14 10:32:45', '2026-03-14 10:32'],
    ['time', 'HH:mm', '09:05:30', '09:05'],
    ['date', 'YYYY-MM-DD', 'soon', null],
    ['time', 'HH:mm', '', null],
  ])('%s "%s" gives %j back to the form as %j', (presentation, format, model, stored) => {
    const values = new DatetimeValues(presentation, format);
    expect(values.model(values.withDate(model))).toBe(stored);
  });

  it('joins the date of one value with the time of another', () => {
    const both = new DatetimeValues('date-time', 'YYYY-MM-DD HH:mm');
    // Three minutes past midnight lands on the 14th, since the date comes from the first value
    // alone.
    expect(both.combine('2026-03-14T23:58:00', '2026-03-15T00:03:00')).toBe('2026-03-14 00:03');
    expect(both.isoOfCombined('2026-03-14', '2026-01-01T08:30:10')).toBe(at('2026-03-14T08:30:00'));
    expect(new DatetimeValues('date-time', 'YYYY-MM-DD').combine('2026-03-14', '2026-03-14T08:30')).toBe(
      '2026-03-14',
    );
  });

  it('starts an empty value at the present, as far as the format tells it', () => {
    expect(new DatetimeValues('date', 'YYYY-MM-DD').iso(null)).toBe(at(`${today}T00:00:00`));
    // The seconds are 0, as 'HH:mm' doesn't hold them.
    expect(new DatetimeValues('time', 'HH:mm').iso('')).toBe(at(dayjs().format('YYYY-MM-DDTHH:mm:00')));
  });

  it('steps by the distance of the allowed minutes, and always offers the one that is set', () => {
    // A single minute or none has no distance, and falls back to 1.
    expect([minuteStep('0,15,30,45'), minuteStep('0'), minuteStep(undefined)]).toEqual([15, 1, 1]);
    // 32 isn't allowed, but is set, so it is sorted in.
    expect(offeredMinutes('0,30', '2026-03-14T10:32:00')).toEqual([0, 30, 32]);
    expect(offeredMinutes(undefined, '2026-03-14T10:32:00')).toBeUndefined();
  });
});
