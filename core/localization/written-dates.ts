import dayjs from 'dayjs';
import ca from 'dayjs/locale/ca';
import english from 'dayjs/locale/en-gb';
import es from 'dayjs/locale/es';

type Language = typeof es & { formats: { ll?: string } };

/** Sets how a language writes its dates, under the code by which the console knows it. */
const write = (language: Language) => dayjs.locale(language, undefined, true);

const names = 'gener febrer març abril maig juny juliol agost setembre octubre novembre desembre'.split(' ');

/** "març" by itself, "1 de març" and "1 d’abril" after a day. */
const months = (date: dayjs.Dayjs, format: string): string => {
  const name = names[date.month()];
  if (!/D +MMMM/.test(format)) return name;
  return /^[aeiou]/.test(name) ? `d’${name}` : `de ${name}`;
};

const lowerCase = (words?: readonly string[]) => words?.map((word) => word.toLowerCase());

// The library writes days and months as titles.
write({
  ...ca,
  months: months as unknown as string[],
  monthsShort: lowerCase(ca.monthsShort),
  weekdays: lowerCase(ca.weekdays),
});
write({ ...es, formats: { ...es.formats, ll: 'D MMM YYYY' } });
// Its own "en" is American: the month first, and hours in halves of a day.
write({ ...english, name: 'en' });
