/*
 * Gives callers one calendar object, with or without a native plug-in behind it. The proxy looks a
 * member up in the plug-in first and falls back to the web form, where permission questions
 * resolve to 'denied', calendar operations reject, and echo returns its argument.
 */
import { nativePlugin } from './native-host';

export interface CalendarEvent {
  calendar: string;
  title: string;
  start: Date;
  end: Date;
  notes?: string;
  location?: { name: string; lat: number; lon: number };
  firstReminderMinutes?: number;
  secondReminderMinutes?: number;
}

/** A phone's calendars. */
interface OrvalenCalendarSide {
  checkPermission(): Promise<{ status: string }>;
  requestPermissions(): Promise<{ status: string }>;
  listCalendars(): Promise<{ results: { id: string; name: string }[] }>;
  createEvent(event: CalendarEvent): Promise<unknown>;
  listEvents(options: {
    calendars: string[];
    start: Date;
    end: Date;
  }): Promise<{ results: { uniqueId: string; title: string }[] }>;
  deleteEvent(options: { event: string }): Promise<unknown>;
  createCalendar(options: unknown): Promise<unknown>;
  updateEvent(options: unknown): Promise<unknown>;
  echo<T>(value: T): Promise<T>;
}

const MISSING = 'calendar plugin not available on web';

async function denied() {
  console.log(MISSING);
  return { status: 'denied' };
}

async function unavailable(options?: unknown): Promise<never> {
  // A call without options, such as listCalendars(), rejects without a log line.
  if (options) console.log(MISSING);
  throw new Error(MISSING);
}

const webForm: OrvalenCalendarSide = {
  checkPermission: denied,
  requestPermissions: denied,
  listCalendars: unavailable,
  createEvent: unavailable,
  listEvents: unavailable,
  deleteEvent: unavailable,
  createCalendar: unavailable,
  updateEvent: unavailable,
  async echo(value) {
    console.log('ECHO', value);
    return value;
  },
};

export const OrvalenCalendar: OrvalenCalendarSide = new Proxy(webForm, {
  // The lookup happens at each access and member by member, so a plug-in lacking updateEvent still
  // serves its other methods while updateEvent rejects.
  get: (form, name: keyof OrvalenCalendarSide) =>
    nativePlugin<OrvalenCalendarSide>('OrvalenCalendar')?.[name] ?? form[name],
});
