/*
 * Keeps events in the phone's own calendars in step with the user's bookings. Access is settled
 * first, then the names kept on the server are matched with the calendars of this phone, and what
 * matches is where events go. Bookings come in as tasks in a queue, which is worked through one at
 * a time and only while there is a matched calendar; otherwise it waits for the next match. An
 * update is done as a deletion followed by a new event.
 */
import { inject, Injectable } from '@angular/core';
import { ServiciosService } from '@app/servicios/servicios.service';
import type { Servicio } from '@app/servicios/servicio.model';
import type { TripCalendars } from '@app/servicios/servicio/trip-rules.service';
import { answered } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import {
  SERVICIO_CANCELADO_ADMIN,
  SERVICIO_CANCELADO_USUARIO,
  TIPO_SERVICIO_RESERVA,
} from '@core/constants/trips';
import { AppEntityService } from '@core/entity/app-entity.service';
import { OrvalenCalendar } from '@core/plugins/calendar';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { untilAnswered } from '@core/api/until-answered';
import { goOnWith } from '@core/util/told';
import dayjs from 'dayjs';
import type { Calendario, CalendarTask, DeviceCalendar } from './calendar.model';
import { buildTask } from './calendar-task';

/** Whether bookings are copied on this phone. */
const ANSWER = 'askedForCalendarBooking';
/** Minutes before the pickup. */
const REMINDERS = { firstReminderMinutes: 30, secondReminderMinutes: 5 };
/**
 * A booking in one of these states loses its event and gets no new one, even when it arrives as an
 * update.
 */
const CANCELLED = [SERVICIO_CANCELADO_USUARIO, SERVICIO_CANCELADO_ADMIN];

/** Copies the user's bookings into the calendars of their phone. Elsewhere it does nothing. */
@Injectable({ providedIn: 'root' })
export class CalendarsService extends AppEntityService implements TripCalendars {
  matchedCalendars: DeviceCalendar[] = [];
  /** What waits for its turn, in the order in which it happened. */
  readonly queue: CalendarTask[] = [];
  private readonly storage = inject(StoragePlugin);
  /**
   * True while the queue is being worked through, so that a second call doesn't run alongside the
   * first.
   */
  private executingTask = false;
  private calendarioObligatorioAlerted = false;

  constructor() {
    super();
    // Read here and not in a field, since the trips get this service handed over only once the
    // device has proved to be a phone.
    const servicios = inject(ServiciosService);
    const { devicePermissionsChecking, device } = this.user;
    devicePermissionsChecking.subscribe(({ name, callback }) => {
      if (name === 'calendar') void this.checkPermissions(callback);
    });
    // Elsewhere trips needn't be read again for a calendar that isn't there.
    device.isRealPhone.then(
      (isPhone) => isPhone && (servicios.calendars = this),
      () => undefined,
    );
  }

  get calendarioObligatorio(): boolean {
    return this.user.hasPermission('calendarios.calendarioObligatorio');
  }
  /** Until a calendar is chosen nothing is booked. */
  get calendarioRequired(): boolean {
    // Read from getters, so it has to be answered at once: hence the instant flag and not the
    // promise.
    return (
      !!this.user.device.instant.isRealPhone && this.calendarioObligatorio && !this.matchedCalendars.length
    );
  }

  // Access

  async checkPermissions(callback: () => void): Promise<void> {
    try {
      const { user } = this;
      const isMeant = user.isCliente || user.isAdmin || user.isConductor;
      if (isMeant && (await user.device.isRealPhone)) await this.askForCalendars();
    } catch (error) {
      console.warn('CalendarsService: no calendars =>', error);
    } finally {
      // Whoever asked waits for this call, so it is made for every outcome: no phone, a refusal,
      // an error.
      callback();
    }
  }

  private async askForCalendars(): Promise<void> {
    const answer = await this.storage.get<{ activar: boolean }>(ANSWER);
    // A stored no ends it here, and nobody is asked again.
    if (answer && !answer.activar) return;
    if (answer) {
      if (await this.hasAccess()) return this.load();
      // Taken back since: the question is open again.
      await this.storage.remove(ANSWER);
    }
    const isAndroid = await this.user.device.isAndroid;
    if (isAndroid) {
      // Android users are asked by the app before the system does it, and their answer is stored
      // first. Should the system then refuse, the stored yes meets no access at the next start, is
      // removed above, and the question comes anew.
      const activar = await this.alertCalendario();
      await this.storage.set(ANSWER, { activar });
      if (!activar) return;
    }
    const granted = (await this.requestReadWritePermission()) || (await this.hasAccess());
    // Elsewhere the system's own dialog is the question, so its outcome is what is stored.
    if (!isAndroid) await this.storage.set(ANSWER, { activar: granted });
    if (granted) await this.load();
    else await this.alertCalendarioObligatorio();
  }

  private async alertCalendario(): Promise<boolean> {
    const header = 'common.Atencion';
    if (!this.calendarioObligatorio) {
      return this.showAlert({ header, message: 'calendars.desea_utilizar_calendario', YesNo: true });
    }
    // Set before the alert, so that alertCalendarioObligatorio doesn't tell the same thing a
    // second time if access is then refused.
    this.calendarioObligatorioAlerted = true;
    await this.showAlert({ header, message: 'calendars.calendarioObligatorio' });
    return true;
  }

  async hasAccess(): Promise<boolean> {
    // A call that fails counts as no access, so callers need to handle only true and false.
    const { status } = await OrvalenCalendar.checkPermission().catch(goOnWith({ status: 'denied' }));
    return status === 'granted';
  }
  async requestReadWritePermission(): Promise<boolean> {
    const { status } = await OrvalenCalendar.requestPermissions().catch(goOnWith({ status: 'denied' }));
    return status === 'granted';
  }

  /** Whoever has to have a calendar is led to where one is chosen, and told why once. */
  async alertCalendarioObligatorio(): Promise<void> {
    if (!this.calendarioObligatorio) return;
    await this.navigate(['/mi-perfil/calendarios']);
    if (this.calendarioObligatorioAlerted) return;
    this.calendarioObligatorioAlerted = true;
    await this.showAlert({ header: 'common.Atencion', message: 'calendars.calendarioObligatorio' });
  }

  // Calendars

  /** Looks for the user's calendars on this phone. */
  async load(): Promise<void> {
    // A function and not a promise, since it may have to be asked again further down.
    const ask = () => answered(this.api.get<Calendario[]>('calendarios'));
    const rows = await ask().catch(goOnWith());
    if (rows) return this.match(rows);
    // Nobody is told to choose one who may have done so, and nobody waits for it at the door.
    void untilAnswered(this, ask).then((late) => late && this.match(late));
  }

  /**
   * Replaces the matched calendars as a whole and sets the queue going, so what has waited is
   * booked as soon as there is somewhere to put it.
   */
  private async match(rows: readonly Calendario[]): Promise<void> {
    const own = rows.length ? await this.getDeviceCalendars() : [];
    // The same name may be stored more than once, for instance from two phones. The set keeps a
    // booking from being entered twice in one calendar.
    const names = new Set(rows.map(({ calendario }) => calendario));
    // Ids belong to one phone, so names are compared. Of several calendars with the same name the
    // first one is taken, and a name this phone doesn't have gives undefined, which is filtered
    // out next.
    const found = [...names].map((name) => own.find((calendar) => calendar.name === name));
    this.matchedCalendars = found.filter((calendar) => !!calendar);
    if (!this.matchedCalendars.length) await this.alertCalendarioObligatorio();
    void this.executeQueue();
  }

  async getDeviceCalendars(): Promise<DeviceCalendar[]> {
    const { results } = await OrvalenCalendar.listCalendars().catch(goOnWith({ results: [] }));
    // Calendars without a name are left out, since a name is what gets stored and matched.
    return results.filter(({ name }) => name).map(({ id, name }) => ({ id, name }));
  }

  // Bookings

  createReserva(servicio: Servicio): void {
    this.processTask('create', servicio);
  }
  updateReserva(servicio: Servicio): void {
    this.processTask('update', servicio);
  }
  deleteReserva(servicio: Servicio): void {
    this.processTask('delete', servicio);
  }

  private processTask(action: CalendarTask['action'], servicio: Servicio): void {
    // Off the phone nothing may be queued, since nothing would ever take it out again.
    if (!this.user.device.instant.isRealPhone || servicio.tipo !== TIPO_SERVICIO_RESERVA) return;
    const text = (key: string, values?: object) => String(this.translate.instant(key, values));
    const task = buildTask(action, servicio, AppConfig.app.title, text);
    if (!task) return;
    // What waits is out of date: an update brings the whole booking, and finds what there is of it.
    const waiting = this.queue.findIndex(({ data }) => data.idServicio === task.data.idServicio);
    // Each waiting booking has one place in the queue. A create followed by an update becomes one
    // update with the newest data, and a delete stays a delete. A task that is already being
    // carried out has left the queue, so a newer one lines up behind it.
    if (waiting < 0) this.queue.push(task);
    else this.queue[waiting] = { ...task, action: action === 'delete' ? action : 'update' };
    void this.executeQueue();
  }

  private async executeQueue(): Promise<void> {
    if (this.executingTask) return;
    this.executingTask = true;
    try {
      // Both conditions are looked at again before each task, since calendars and queue can change
      // while one is awaited.
      while (this.matchedCalendars.length && this.queue.length) await this.executeTask(this.queue.shift()!);
    } finally {
      this.executingTask = false;
    }
  }

  private async executeTask(task: CalendarTask): Promise<void> {
    // Read anew for each task: a matched calendar may have been removed from the phone since.
    const known = await this.getDeviceCalendars();
    for (const calendar of this.matchedCalendars) {
      if (!known.some(({ id }) => id === calendar.id)) continue;
      // An update always clears the old event first, as there is no stored link from a booking to
      // its event.
      if (task.action !== 'create') await this.deleteReservaEvent(calendar, task);
      if (task.action === 'delete' || CANCELLED.includes(task.data.estado)) continue;
      const { title, startDate: start, endDate: end, notes, location } = task;
      const event = { calendar: calendar.id, title, start, end, notes, location, ...REMINDERS };
      // A refusal is only logged, so that the remaining calendars still get their event. The task
      // has left the queue and isn't tried again.
      await OrvalenCalendar.createEvent(event).catch((error: unknown) => this.warn(error));
    }
  }

  /**
   * The pickup may have been moved, so the old event is looked for around the new time. For 5
   * January that is from 5 December to 5 February.
   */
  private async deleteReservaEvent({ id }: DeviceCalendar, task: CalendarTask): Promise<void> {
    const start = dayjs(task.startDate).subtract(1, 'month').toDate();
    const end = dayjs(task.endDate).add(1, 'month').toDate();
    const found = OrvalenCalendar.listEvents({ calendars: [id], start, end });
    const { results } = await found.catch(goOnWith({ results: [] }));
    for (const { uniqueId, title } of results) {
      // Other people's events lie in the same span. The title carries the booking's number and
      // tells them apart.
      if (title !== task.title) continue;
      await OrvalenCalendar.deleteEvent({ event: uniqueId }).catch((error: unknown) => this.warn(error));
    }
  }

  private warn(error: unknown): void {
    console.warn('CalendarsService: the calendar refused =>', error);
  }
}
