/** The parts that a date-time value has. */
export type Presentation = 'date' | 'date-time' | 'month' | 'month-year' | 'time' | 'time-date' | 'year';

export const hasDatePart = (presentation: Presentation): boolean => presentation !== 'time';
export const hasTimePart = (presentation: Presentation): boolean => presentation.includes('time');

/** The least that one chooses in the calendar; nothing where there is none. */
export function datesOf(presentation: Presentation): 'days' | 'months' | 'years' | undefined {
  if (presentation === 'time') return undefined;
  if (presentation === 'year') return 'years';
  return presentation.startsWith('month') ? 'months' : 'days';
}
