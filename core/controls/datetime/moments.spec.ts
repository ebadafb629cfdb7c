/*
 * Pins down how typed dates and times are read, how moments behave across clock changes, and which
 * days and hours count as offered. Tables of typed text run through the readers with a word list
 * and a date to read from, and the results are compared as formatted text, or as undefined where
 * nothing can be read. Cases that depend on today freeze the clock first and release it
 * afterwards, because the readers ask for the current moment themselves. The wall clock cases set
 * the time zone instead, since their dates matter only where clocks change.
 */
import dayjs from 'dayjs';
import { isDayOffered, isInRange, isTimeOffered, stepMinutes, weeksOf } from './offered-dates';
import { comingHour, type DateWords, type Looks, readDate, readDateOrTime, readTime } from './typed-moment';
import { asWritten, existing, isoOf, joined, momentOf, now, readMoment } from '@core/util/wall-clock';

const day = (text: string) => readMoment(text, 'YYYY-MM-DD');
/**
 * Lets undefined through, so that a text that can't be read compares as undefined instead of
 * throwing.
 */
const write = (moment: ReturnType<typeof day> | undefined) => moment?.format('YYYY-MM-DD');

const spanish: DateWords = {
  monthFirst: false,
  months: 'enero febrero marzo abril mayo junio julio agosto septiembre octubre noviembre diciembre'.split(
    ' ',
  ),
  weekdays: ['domingo', 'lunes', 'martes', 'miércoles', 'jueves', 'viernes', 'sábado'],
  soon: ['hoy', 'mañana', 'pasado mañana'],
  others: ['de', 'del'],
};
/**
 * Its "de" is inherited from the Spanish list and also covers the "d" of "d’abril", since a filler
 * word may be cut short.
 */
const catalan = {
  ...spanish,
  months: ['gener', 'febrer', 'març', 'abril'],
  soon: ['avui', 'demà', 'demà passat'],
};
/**
 * With the month first, "0420" is split into 04 and 20 and then swapped. "20th" falls apart into
 * 20 and "th", which has to be a known filler or the whole date is refused.
 */
const american = {
  monthFirst: true,
  months: ['January', 'February', 'March', 'April'],
  weekdays: ['Sunday', 'Monday'],
  soon: ['today', 'tomorrow'],
  others: ['th'],
};

describe('a typed date', () => {
  // "mar" is March in "viernes, 20 mar" but Tuesday in "mar. 20 ene", because words are read from
  // the last one back and the first month found wins. "lunes 20" fails since 20 March 2026 is a
  // Friday. "204" fails because figures without marks need four, six or eight digits.
  it.each<[string, string | undefined, DateWords?]>([
    ['20', '2026-03-20'],
    ['20/4', '2026-04-20'],
    ['2004', '2026-04-20'],
    ['200427', '2027-04-20'],
    ['20042027', '2027-04-20'],
    ['20.4.27', '2027-04-20'],
    ['14-3-75', '1975-03-14'],
    ['2027-04-20', '2027-04-20'],
    ['20 de abril de 2027', '2027-04-20'],
    ['viernes, 20 mar', '2026-03-20'],
    ['mar. 20 ene', '2026-01-20'],
    ['mar. 06/04/2027', '2027-04-06'],
    ['lunes 20', undefined],
    ['1 d’abril de 2026', '2026-04-01', catalan],
    ['4/20/2027', '2027-04-20', american],
    ['0420', '2026-04-20', american],
    ['April 20th, 2027', '2027-04-20', american],
    ['29/2/2028', '2028-02-29'],
    ['29/2/2027', undefined],
    ['31/4', undefined],
    ['20/13', undefined],
    ['20/4/202', undefined],
    ['20/4/2027/1', undefined],
    ['204', undefined],
    ['18:10', undefined],
    ['20 de brumario', undefined],
    ['', undefined],
  ])('"%s" over March 2026 is %s', (text, date, words = spanish) => {
    expect(write(readDate(text, day('2026-03-14'), words))).toBe(date);
  });

  it('without its year is the next one to come, when the last one is long past', () => {
    const near = day('2026-12-30');
    // From 30 December, 2 January of the same year lies 362 days back, more than 183, so it moves
    // to 2027. 1 October is only 90 days back and stays.
    expect(['2/1', '20/12', '1/10'].map((text) => write(readDate(text, near, spanish)))).toEqual([
      '2027-01-02',
      '2026-12-20',
      '2026-10-01',
    ]);
  });
});

describe('where a time is asked for as well', () => {
  // Five minutes off the frozen clock, so 00:35 in a result shows that the hour came from this
  // moment and not from now.
  const near = readMoment('2026-03-14 00:35', 'YYYY-MM-DD HH:mm');
  // A Saturday.
  beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-14T00:30'), toFake: ['Date'] }));
  afterEach(() => void vi.useRealTimers());

  // "18.10" is tried as a time first, while "31.10" can't be an hour and becomes a date. "2 abr
  // 1830" is split because 1830 is no acceptable year, whereas "2 abril 2027" stays whole.
  it.each([
    ['18:10', '2026-03-14 18:10'],
    ['1810', '2026-03-14 18:10'],
    ['18.10', '2026-03-14 18:10'],
    ['8.30', '2026-03-14 08:30'],
    ['0905', '2026-03-14 09:05'],
    ['905', '2026-03-14 09:05'],
    ['9h', '2026-03-14 09:00'],
    ['6 h', '2026-03-14 06:00'],
    ['18h10', '2026-03-14 18:10'],
    ['6 pm', '2026-03-14 18:00'],
    ['18', '2026-03-18 00:35'],
    ['18/10', '2026-10-18 00:35'],
    ['31.10', '2026-10-31 00:35'],
    ['18102027', '2027-10-18 00:35'],
    ['dom. 18/10/2026', '2026-10-18 00:35'],
    ['2 1830', '2026-03-02 18:30'],
    ['2 8', '2026-03-02 08:00'],
    ['2.4 1830', '2026-04-02 18:30'],
    ['2/4 18:30', '2026-04-02 18:30'],
    ['2 de abril 18:30', '2026-04-02 18:30'],
    ['2 abr 1830', '2026-04-02 18:30'],
    ['2 abril 2027', '2027-04-02 00:35'],
    ['181027', '2027-10-18 00:35'],
    ['mañana', '2026-03-15 00:35'],
    ['mañana 8', '2026-03-15 08:00'],
    ['pasado mañana 1830', '2026-03-16 18:30'],
    ['lun 8', '2026-03-16 08:00'],
    ['viernes 20:15', '2026-03-20 20:15'],
    ['18:', undefined],
    ['25:10', undefined],
    ['2 25:10', undefined],
    ['1830 2/1', undefined],
    ['8 mañana', undefined],
  ])('"%s" is %s', (text, expected) => {
    const typed = readDateOrTime(text, near, spanish, 'ahead');
    // An hour typed alone brings no date, so the day of the field stands in.
    const { date = near, time } = typed ?? {};
    const moment = typed && joined(date, time ? near.hour(time.hour).minute(time.minute) : near);
    expect(moment?.format('YYYY-MM-DD HH:mm')).toBe(expected);
  });
});

it('a word that begins another one is read as well', () => {
  const read = ['demà', 'demà passat'].map((text) => readDate(text, now(), catalan)?.diff(now(), 'day'));
  expect(read).toEqual([1, 2]);
});

describe('what is missing of a typed date', () => {
  const at = (text: string) => readMoment(text, 'YYYY-MM-DD HH:mm');
  afterEach(() => void vi.useRealTimers());

  // For "back", 31 December seen from 4 January is 361 days ahead, over the 31 allowed, so it
  // drops a year; 28 January is 24 ahead and stays. "45" first becomes 2045, within 20 years of
  // 2027, and then drops a century.
  it.each<[Looks, string, string, string]>([
    ['ahead', '2026-03-31', '2', '2026-04-02'],
    ['ahead', '2026-03-31', '30', '2026-03-30'],
    ['ahead', '2027-01-04', '31/12', '2027-12-31'],
    ['back', '2027-01-04', '31/12', '2026-12-31'],
    ['back', '2027-01-04', '31/12/2027', '2027-12-31'],
    ['back', '2027-01-04', '28/1', '2027-01-28'],
    ['back', '2026-12-30', '2/1', '2027-01-02'],
    ['back', '2026-07-10', '2/12', '2025-12-02'],
    ['back', '2027-01-04', '12/3/45', '1945-03-12'],
    [undefined, '2027-01-04', '31/12', '2026-12-31'],
    [undefined, '2026-12-30', '2/1', '2027-01-02'],
  ])('in a field that looks %s is found from %s: "%s" is %s', (looks, today, text, date) => {
    vi.useFakeTimers({ now: new Date(`${today}T23:50`), toFake: ['Date'] });
    expect(write(readDate(text, now(), spanish, looks))).toBe(date);
  });

  it('an hour that has long gone by is tomorrow’s', () => {
    vi.useFakeTimers({ now: new Date('2026-03-31T23:50'), toFake: ['Date'] });
    // At 23:50, 00:30 is 23 whole hours gone, past the limit of 12, and moves to the next day;
    // 22:00 is one hour gone and stays.
    const hours = ['2026-03-31 00:30', '2026-03-31 22:00'].map((hour) => comingHour(at(hour)));
    expect(hours.map((hour) => hour.format('DD HH:mm'))).toEqual(['01 00:30', '31 22:00']);
  });
});

// The hour takes as few figures as it can: "930" gives 9 and 30, but "1030" must give 10. Twelve
// wraps to 0 before the afternoon's 12 is added.
it.each([
  ['9', 9, 0],
  ['930', 9, 30],
  ['1030', 10, 30],
  ['10:30', 10, 30],
  ['10.30', 10, 30],
  ['10h30', 10, 30],
  ['0:05', 0, 5],
  ['3 pm', 15, 0],
  ['12:15 am', 0, 15],
])('the typed time "%s" is %d:%d', (text, hour, minute) => expect(readTime(text)).toEqual({ hour, minute }));

it.each(['', '24:00', '10:60', '10:3', '25', '13 pm', 'soon', '10:30:00'])('"%s" is no time', (text) =>
  expect(readTime(text)).toBeUndefined(),
);

describe('the wall clock', () => {
  // Madrid skips from 02:00 to 03:00 on 29 March 2026 and repeats the hour from 02:00 on 25
  // October.
  beforeEach(() => void vi.stubEnv('TZ', 'Europe/Madrid'));
  afterEach(() => void vi.unstubAllEnvs());

  it('knows no day on which the clocks change', () => {
    const format = 'YYYY-MM-DD HH:mm';
    for (const text of ['2026-03-29 02:05', '2026-10-25 02:30', '2026-07-01 00:00']) {
      const moment = readMoment(text, format);
      expect(moment.format(format)).toBe(text);
      expect(asWritten(isoOf(moment)).format(format)).toBe(text);
    }
    // Plain arithmetic on the wall clock: a local Madrid time would land on 03:30 here.
    expect(readMoment('2026-03-29 01:30', format).add(1, 'hour').format('HH:mm')).toBe('02:30');
  });

  it('shows no hour that the clocks leave out', () => {
    const shown = ['2026-03-29 01:59', '2026-03-29 02:30', '2026-10-25 02:30'].map((text) =>
      existing(momentOf(text)),
    );
    // Only the skipped 02:30 is pushed on by an hour; the repeated one in October does exist and
    // is kept.
    expect(shown.map((moment) => moment.format('HH:mm'))).toEqual(['01:59', '03:30', '02:30']);
  });

  it('tells others the distance from Greenwich, and reads theirs', () => {
    const local = dayjs('2026-07-01T10:30:00');
    expect(isoOf(readMoment('2026-07-01 10:30', 'YYYY-MM-DD HH:mm'))).toBe(
      local.format('YYYY-MM-DDTHH:mm:ssZ'),
    );
    expect(momentOf(local.toISOString()).format('HH:mm')).toBe('10:30');
    // A date without a time is midnight on the wall, not midnight in Greenwich, which would be
    // 02:00 in Madrid.
    expect(momentOf('2026-07-01').format('YYYY-MM-DD HH:mm')).toBe('2026-07-01 00:00');
  });

  it('joins the date of one moment with the time of another', () => {
    const [date, time] = ['2026-03-14 23:58', '2026-03-15 00:03'].map((text) =>
      readMoment(text, 'YYYY-MM-DD HH:mm'),
    );
    expect(joined(date, time).format('YYYY-MM-DD HH:mm')).toBe('2026-03-14 00:03');
  });
});

describe('what is offered', () => {
  // Limits are compared by whole days, so a minimum at noon still leaves the 14th open. Month
  // values count from 1.
  it.each([
    [{ min: '2026-03-14T12:00:00' }, true],
    [{ min: '2026-03-15' }, false],
    [{ max: '2026-03-14' }, true],
    [{ max: '2026-03-13T23:59:59' }, false],
    [{ dayValues: '13,15' }, false],
    [{ monthValues: [3], yearValues: 2026 }, true],
    [{ isDateEnabled: (date: string) => date !== '2026-03-14' }, false],
  ])('with %j the 14th of March: %s', (offered, isOpen) => {
    expect(isDayOffered(day('2026-03-14'), offered)).toBe(isOpen);
  });

  it('limits months as a whole, and hours one by one', () => {
    expect(isInRange(day('2026-03-01'), { min: '2026-03-14' }, 'month')).toBe(true);
    expect(isTimeOffered(readMoment('09:00', 'HH:mm'), { hourValues: '8,10' })).toBe(false);
    // With fewer than two minutes listed there is no distance to take, and the step falls back to
    // 1.
    expect([stepMinutes('0,15,30,45'), stepMinutes('0'), stepMinutes(undefined)]).toEqual([15, 1, 1]);
  });

  it('shows six weeks of every month, from the first day of a week on', () => {
    // With Monday first, 1 February 2026 is a Sunday and goes back six days. February 2027 starts
    // on a Monday and fills just four weeks, yet still gets six.
    for (const [month, first] of [
      ['2026-02-01', '2026-01-26'],
      ['2027-02-01', '2027-02-01'],
      ['2026-08-01', '2026-07-27'],
    ]) {
      const weeks = weeksOf(day(month), 1);
      expect([weeks.length, weeks.flat().length, write(weeks[0][0])]).toEqual([6, 42, first]);
    }
  });
});
