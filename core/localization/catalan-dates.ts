import dayjs from 'dayjs';
import ca from 'dayjs/locale/ca';

const names = 'gener febrer març abril maig juny juliol agost setembre octubre novembre desembre'.split(' ');

/** "març" by itself, "1 de març" and "1 d’abril" after a day. */
const months = (date: dayjs.Dayjs, format: string): string => {
  const name = names[date.month()];
  if (!/D +MMMM/.test(format)) return name;
  return /^[aeiou]/.test(name) ? `d’${name}` : `de ${name}`;
};

const lowerCase = (words?: readonly string[]) => words?.map((word) => word.toLowerCase());

// The library writes days and months as titles.
dayjs.locale(
  {
    ...ca,
    months: months as unknown as string[],
    monthsShort: lowerCase(ca.monthsShort),
    weekdays: lowerCase(ca.weekdays) as typeof ca.weekdays,
  },
  undefined,
  true,
);
