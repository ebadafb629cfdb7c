/*
 * Shows the offers for one trip and lets a user, depending on permissions, accept one, cancel the
 * trip or send the offers out. The list comes from the base class and the trip is read beside it;
 * what can still be chosen depends on both. Submitting and sending share one path that blocks a
 * second action, reports failure and closes the page on success. Notifications about the trip
 * refresh or close the page, and leaving it settles the mandatory notification as answered or not.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, inject } from '@angular/core';
import { failureText } from '@core/api/api-error';
import { ALERTA_TIPO_2, ALERTA_TIPO_21, ALERTA_TIPO_6, ALERTA_TIPO_8 } from '@core/constants/notifications';
import { SERVICIO_PENDIENTE } from '@core/constants/trips';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { PageHeader } from '@core/pages/header/page-header.component';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { NotificationsService } from '@core/realtime/notifications.service';
import { type CachedNotification, isAbout, typeOf } from '@core/realtime/notification-data';
import { serverClock } from '@core/util/server-clock';
import { minuteText } from '@core/util/timestamp';
import { goOnWith } from '@core/util/told';
import {
  IonButton,
  IonContent,
  IonFooter,
  IonRadio,
  IonRadioGroup,
  IonSpinner,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { OfertasService } from '../ofertas.service';
import type { Oferta, Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';

/** Other dates for a booking that can't be served as asked: the staff proposes them, the client chooses. */
@Component({
  selector: 'app-ofertas-list',
  imports: [
    ...ListParts,
    IonButton,
    IonContent,
    IonFooter,
    IonRadio,
    IonRadioGroup,
    IonSpinner,
    IonToolbar,
    LocalizePipe,
    NgTemplateOutlet,
    PageHeader,
    TranslatePipe,
  ],
  templateUrl: './ofertas-list.page.html',
  styleUrl: './ofertas-list.page.css',
})
export class OfertasListPage extends AbstractListComponent<Oferta> {
  override readonly service = inject(OfertasService);
  private readonly servicios = inject(ServiciosService);
  private readonly push = inject(NotificationsService);

  servicio?: Servicio;
  /** The client's choice: an offer, or to call the booking off. */
  oferta?: number | 'cancelar';
  /**
   * Names the action under way and doubles as the lock: onSubmit and enviarOfertas do nothing
   * until it is false again.
   */
  perform: false | 'submit' | 'enviarOfertas' = false;
  /**
   * Remembers that the client has answered, so that ngOnDestroy does not settle the same
   * notification again as unanswered.
   */
  mandatoryCompleted = false;

  protected get accepts(): boolean {
    return this.service.user.hasPermission('servicios.aceptarOferta');
  }
  /** Whoever may do both sees the client's choice and the offers to work on. */
  protected get sends(): boolean {
    return this.service.user.hasPermission('servicios.enviarOfertas');
  }
  private get idServicio(): number {
    return Number(this.route.snapshot.params['idServicio']);
  }

  /** What the client can still choose; nothing once the booking has its answer. */
  protected get open(): readonly Oferta[] {
    const now = minuteText(serverClock.now());
    const isPending = this.servicio?.estado === SERVICIO_PENDIENTE;
    // Compared as text, which works because both sides run from year to minute. A "T" sorts after
    // a space, so without the replacement "2026-07-25T09:00" would count as later than "2026-07-25
    // 10:00".
    return isPending ? this.rows.filter(({ fecha }) => fecha.replace('T', ' ') > now) : [];
  }
  protected get canAccept(): boolean {
    // Cancelling needs no offer, but a chosen offer must still be open: one whose time has passed
    // since it was picked no longer counts.
    return this.oferta === 'cancelar' || this.open.some(({ idreg }) => idreg === this.oferta);
  }
  protected get hasEnded(): boolean {
    // Waits for both the trip and the list, since open is also empty while either is still
    // loading.
    return !!this.servicio && this.answered && !this.open.length;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.push.notificationReceivedSubject, (one) => void this.notificationReceived(one));
    // Runs beside the list's own loading. The page may be gone by the time it fails, and then no
    // alert is raised.
    this.readServicio().catch((error: unknown) => {
      if (!this.destroyed) void this.showAlert({ message: failureText(error) });
    });
  }

  override ngOnDestroy(): void {
    if (!this.mandatoryCompleted) this.settleMandatory(false);
    super.ngOnDestroy();
  }

  private async readServicio(): Promise<void> {
    const preloaded = this.takeFrom(this.servicios, 'preloadedRow') as Servicio | null | undefined;
    // Only a row for this very trip is taken over; any other, or none, leads to a read from the
    // service.
    const isHandedOver = preloaded?.idreg === this.idServicio;
    this.servicio = isHandedOver ? preloaded : await this.servicios.getServicio(this.idServicio);
  }

  /** The offer's page begins with the trip's own time. */
  override selectRow(row?: Oferta | 'new' | null, options?: SelectRowOptions): void {
    // The offer's page gets a clone, so nothing it does to the trip reaches this page's copy. If
    // the trip isn't loaded yet, the letter is empty and that page reads the trip itself.
    const letter = { preloadedRow: this.servicio && this.servicios.clone(this.servicio) };
    void this.openWith(this.servicios, letter, async () => super.selectRow(row, options));
  }

  async onSubmit(): Promise<void> {
    // Held in constants because a notification can clear the choice or replace the trip while the
    // request is running.
    const { oferta, servicio } = this;
    if (!oferta || !servicio || this.perform) return;
    await this.do('submit', () =>
      oferta === 'cancelar'
        ? this.servicios.servicioDoAction('servicios.cancelar', servicio)
        : this.servicios
            .aceptarOferta(servicio, { idServicio: this.idServicio, idOferta: oferta })
            .catch(async (error: unknown) => {
              await this.tellFailure(error);
              // They may have ended meanwhile.
              await this.readAgain();
              // Thrown on so that do() takes it as a failure; swallowed here, the refusal would be
              // settled as an answer and the page closed.
              throw error;
            }),
    );
  }

  async enviarOfertas(): Promise<void> {
    const { servicio } = this;
    if (servicio && !this.perform) {
      await this.do('enviarOfertas', () =>
        this.servicios.servicioDoAction('servicios.enviarOfertas', servicio),
      );
    }
  }

  /** Where it was refused, the page stays, to choose again. */
  private async do(marker: 'submit' | 'enviarOfertas', work: () => Promise<unknown>): Promise<void> {
    this.perform = marker;
    try {
      await work();
    } catch (error) {
      // Returning here skips the settling and closing below, yet the finally block still runs and
      // releases the lock.
      return void this.tellFailure(error);
    } finally {
      this.perform = false;
    }
    // Only the client's answer completes the mandatory notification; sending offers does not. It
    // has to come before close(), because ngOnDestroy settles as unanswered whatever is not marked
    // by then.
    if (marker === 'submit') this.completeMandatory();
    await this.close();
  }

  completeMandatory(): void {
    this.mandatoryCompleted = true;
    this.settleMandatory(true);
  }

  /** Only what speaks of this trip's offers is this page's business. */
  private settleMandatory(settled: boolean): void {
    this.push.settleMandatory(settled, (one) => typeOf(one) === ALERTA_TIPO_6 && this.isOurs(one));
  }

  private isOurs(notification: CachedNotification): boolean {
    return isAbout(notification, 'idServicio', this.idServicio);
  }

  async notificationReceived(notification: CachedNotification): Promise<void> {
    // Notifications about other trips are ignored, and so are those that arrive while the page is
    // not in front.
    if (!this.isOurs(notification) || !this.isInFront) return;
    const type = typeOf(notification);
    // The types differ in what they touch: the first reloads the offers and drops the choice, the
    // second reloads offers and trip but keeps the choice, and the last two close the page.
    if (type === ALERTA_TIPO_6) this.refreshOfertas();
    if (type === ALERTA_TIPO_2) await this.readAgain();
    if ([ALERTA_TIPO_8, ALERTA_TIPO_21].includes(type)) await this.close();
  }

  private async readAgain(): Promise<void> {
    this.letRun(this.request({ now: true }));
    // The trip in hand is passed on as the fallback for a failed read.
    this.servicio = await this.servicios.getServicio(this.idServicio).catch(goOnWith(this.servicio));
  }

  refreshOfertas(): void {
    // The choice is dropped with the old list, so the client has to pick again from the offers as
    // they now stand.
    this.oferta = undefined;
    this.letRun(this.request({ now: true }));
  }
}
