import { memoByText } from '@core/util/memo';
import dayjs from 'dayjs';

const inWords = memoByText((month, _language: string) => dayjs(month).format('MMMM YYYY'));

/** The month of a date in the console's language, "marzo 2024"; null without a date. */
export const monthText = (date: string | null | undefined): string | null =>
  date ? inWords(date.slice(0, 7), dayjs.locale()) : null;
