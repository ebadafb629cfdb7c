import { inject, Injectable } from '@angular/core';
import { PRESTACION_LLEGANDO } from '@core/constants/trips';
import { dataOf, typeOf } from '@core/realtime/notification-data';
import { NotificationsService } from '@core/realtime/notifications.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { serverClock } from '@core/util/server-clock';
import { goOnWith } from '@core/util/told';
import { filter } from 'rxjs';
import { type Arrival, arrivalOf } from '../reglas/display';
import { GatewayPayments } from '../pagar/gateway-payments';
import type { Prestacion, Servicio } from '../servicio.model';
import { ArrivalCountdowns, type LlegandoInterval } from './llegando';
import { TripPagesService } from './trip-pages.service';

const range = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

const TRIP_NOTIFICATIONS = [...range(2, 28), 30, 31, ...range(37, 41), 46, 55, 56];
/** Of a booking: made, changed or called off. */
const CALENDAR_NOTIFICATIONS = [4, 5, 7, 8, 30];
const PAYMENT_REFUSED = 25;
/** Offers to answer, a trip to follow, one to pay for. */
const MANDATORY_NOTIFICATIONS = [6, 16, 23];

/** What happens to trips while somebody works: taxis that arrive, notifications, changes made elsewhere. */
@Injectable()
export abstract class TripLiveService extends TripPagesService {
  private readonly countdowns = new ArrivalCountdowns(() => serverClock.now().getTime());
  /** Payments that were begun in this window. */
  readonly pagos = new GatewayPayments();

  private readonly push = inject(NotificationsService);
  /** The notifications that trips are the subject of; `owns` and `catchNotification` tell which. */
  readonly notificaciones = this.push.own({
    types: TRIP_NOTIFICATIONS,
    screen: 'app-servicio-detail',
    dataId: 'idServicio',
    announcedBy: ['app-solicitudes-rapidas'],
    mandatory: MANDATORY_NOTIFICATIONS,
    received: ({ idServicio }, notification) => {
      if (CALENDAR_NOTIFICATIONS.includes(typeOf(notification)))
        void this.copyToCalendars(Number(idServicio));
    },
    open: ({ idServicio }) => this.navegarServicio(Number(idServicio)),
  });

  constructor() {
    super();
    this.tellForeignChanges(inject(WebsocketService));
    this.push.notificationReceivedSubject.subscribe((one) => {
      if (typeOf(one) === PAYMENT_REFUSED) this.pagos.reached(dataOf(one)['idServicio'], 'over');
    });
  }

  /** The countdowns of arriving taxis by vehicle of a trip; one is there while its time runs. */
  get llegandoIntervals(): Readonly<Record<number, LlegandoInterval>> {
    return this.countdowns.intervals();
  }

  /** The time until an arriving taxi is there. */
  countdown({ idreg }: { idreg?: unknown }): string | undefined {
    return this.llegandoIntervals[Number(idreg)]?.time;
  }

  /** For every trip that a screen loads or gets anew. */
  checkLlegandoRemainingTime(servicio: Servicio): void {
    for (const prestacion of servicio.prestaciones ?? []) this.checkLlegando(servicio, prestacion);
  }

  private checkLlegando(servicio: Servicio, prestacion: Prestacion): void {
    const arrival = arrivalOf(servicio, prestacion);
    if (arrival) this.countdowns.start(arrival);
    else if (prestacion.estado !== PRESTACION_LLEGANDO) this.countdowns.stop(Number(prestacion.idreg));
  }

  createLlegandoInterval(idPrestacion: number, initial: string, duration: number): void {
    this.countdowns.start({ idPrestacion, initial, duration });
  }

  override clearCache(): Promise<true> {
    this.countdowns.stopAll();
    this.pagos.clear();
    return super.clearCache();
  }

  /** The taxis that are arriving now. Without an answer there are no countdowns, and nothing else is amiss. */
  async requestLlegandoDurations(): Promise<Arrival[]> {
    const asked = this.call<Arrival[] | undefined>('GET', 'servicios.llegandoDurations');
    return (await asked.catch(goOnWith())) ?? [];
  }

  private async copyToCalendars(idServicio: number): Promise<void> {
    const trip = this.calendars && (await this.getServicio(idServicio).catch(goOnWith()));
    if (trip) this.calendars?.updateReserva(trip);
  }

  /** Whoever edits a trip learns that somebody else has changed it. */
  private tellForeignChanges(ws: WebsocketService): void {
    const changes = ws.rowActionSubject.pipe(filter(({ entity }) => entity === 'servicios'));
    const subscription = changes.subscribe(({ data }) => {
      for (const row of [data].flat()) {
        if (row['idModifier'] === this.user.idreg) continue;
        ws.serviciosSubject.next({ ...row, idreg: Math.abs(row.idreg) });
      }
    });
    this.subscriptions.push(subscription);
  }

  // Nothing uses this at present.

  destroyLlegandoInterval(idPrestacion: number): void {
    this.countdowns.stop(idPrestacion);
  }
}
