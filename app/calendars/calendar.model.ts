import type { EntityRow } from '@core/entity/entity-schema';
import type { CalendarEvent } from '@core/plugins/calendar';

/** A calendar that the user wants bookings in, by its name: on each of their phones it is looked for anew. */
export interface Calendario extends EntityRow {
  idUser?: number;
  calendario: string;
}

/** A calendar of this phone. */
export interface DeviceCalendar {
  id: string;
  name: string;
}

/** What is to be done with a booking in each of the calendars. */
export interface CalendarTask {
  action: 'create' | 'update' | 'delete';
  /** Earlier events of the booking are found by it. */
  title: string;
  location: NonNullable<CalendarEvent['location']>;
  notes: string;
  startDate: Date;
  endDate: Date;
  data: { idServicio: number; estado: number };
}
