import { Directive, inject } from '@angular/core';
import * as tipo from '@core/constants/notifications';
import { PENDIENTE_PASARELA } from '@core/constants/payments';
import { AppPlugin } from '@core/plugins/app.plugin';
import { NotificationsService } from '@core/realtime/notifications.service';
import { type CachedNotification, dataOf } from '@core/realtime/notification-data';
import type { RowAction } from '@core/realtime/row-actions';
import { deepClone } from '@core/util/deep';
import { isUserInvolved } from '../reglas/involvement';
import { isCancelled } from '../reglas/times';
import type { Prestacion, Servicio } from '../servicio.model';
import { TripRecord } from './trip-record';

/** How long a change waits for another one that is being taken in. */
const NEXT_TRY = 300;
/** Time to read what a notification says before its page comes. */
const READING = 750;

/** Notifications that the trip's own screen tells in a toast. Of others it says nothing. */
const TOLD = [
  ...[tipo.ALERTA_TIPO_4, tipo.ALERTA_TIPO_5, tipo.ALERTA_TIPO_7, tipo.ALERTA_TIPO_8, tipo.ALERTA_TIPO_9],
  ...[tipo.ALERTA_TIPO_10, tipo.ALERTA_TIPO_11, tipo.ALERTA_TIPO_12, tipo.ALERTA_TIPO_13],
  ...[tipo.ALERTA_TIPO_14, tipo.ALERTA_TIPO_17, tipo.ALERTA_TIPO_19, tipo.ALERTA_TIPO_20],
  ...[tipo.ALERTA_TIPO_21, tipo.ALERTA_TIPO_22, tipo.ALERTA_TIPO_37, tipo.ALERTA_TIPO_38],
  ...[
    tipo.ALERTA_TIPO_39,
    tipo.ALERTA_TIPO_40,
    tipo.ALERTA_TIPO_41,
    tipo.ALERTA_TIPO_55,
    tipo.ALERTA_TIPO_56,
  ],
];

type Reaction = (notification: CachedNotification, enteredAgain: boolean) => unknown;

/** Second layer: what others do to the trip, without a reload and without taking anything from under the hands. */
@Directive()
export abstract class TripLive extends TripRecord {
  private readonly app = inject(AppPlugin);
  private wasInvolved = false;

  override get push(): NotificationsService {
    return this.injector.get(NotificationsService);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.app.stateChangedSubject, ({ isActive }) => isActive && void this.readAgain());
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    if (this.loaded) this.rowChanged();
  }

  // Changes

  /** The channel brings the whole trip: it is shown as it came. */
  override async onWsRowAction(action: RowAction): Promise<void> {
    const { entity, data } = action;
    // The key of a deleted trip comes negated.
    const found = [data].flat().find(({ idreg }) => Math.abs(Number(idreg)) === this.row.idreg);
    if (!found || entity !== this.model.schema.rowActionEntityName) return;
    if (found.idreg < 0 || !(found as unknown as Servicio).prestaciones) {
      return super.onWsRowAction(action);
    }
    if (this.refreshing) return void this.later(NEXT_TRY, () => void this.readAgain());
    this.service.preloadedRow = deepClone(found);
    await this.refreshRow(found.idreg);
  }

  protected override rowChanged(): void {
    super.rowChanged();
    const { row, service } = this;
    if (!row.prestaciones) return;
    service.checkLlegandoRemainingTime(row);
    void this.checkPendientesPasarela();
    const { isInvolved } = isUserInvolved(service.user, row);
    // It has become somebody else's trip. Under another page this one goes when it is in front again.
    if (this.wasInvolved && !isInvolved && this.isInFront) {
      this.wasInvolved = false;
      // Whoever gave it back knows.
      if (row.idModifier !== service.user.idreg) this.tellGone();
      void this.goBack();
    } else this.wasInvolved ||= isInvolved;
  }

  private tellGone(): void {
    const { row } = this;
    const message = isCancelled(row) ? 'notification.ALERTA_SERVICIO_CANCELADO' : 'servicio.enOtrasManos';
    void this.showAlert({
      ...{ header: 'common.Atencion', message },
      interpolateMessage: { idServicio: row.idreg },
    });
  }

  /** A payment that was begun here and left half-way is no payment. Another one may be open in another window. */
  async checkPendientesPasarela(): Promise<void> {
    const { row, service } = this;
    const isPending = row.prestaciones?.some(({ pagada }) => pagada === PENDIENTE_PASARELA);
    if (!service.user.isCliente || !isPending || !this.isInFront || service.busy.has(row.idreg)) return;
    if (!service.pagosEmpezados.has(row.idreg) || service.activePagarServicioPage(Number(row.idreg))) return;
    service.pagosEmpezados.delete(row.idreg);
    const undo = service.undoPendientesPasarela(row, false);
    await undo.catch((error: unknown) => console.warn('undoPendientesPasarela =>', error));
  }

  /** Time until an arriving taxi is there. */
  countdown({ idreg }: Prestacion): string | undefined {
    return this.service.llegandoIntervals[idreg as number]?.time;
  }

  // Notifications

  /** What changed comes on the channel; here it is only told. */
  override async notificationReceived(notification: CachedNotification): Promise<void> {
    const { mandatoryPending } = this.push;
    const isNext = !mandatoryPending || mandatoryPending.idreg === notification.idreg;
    if (!isNext || this.isGone) return;
    if (this.isInFront) return this.executeNotification(notification, false);
    // Under another page, such as its history, it only tells; pages that mind the same trip tell by themselves.
    const { attended, notification: event } = notification.notified;
    const { idNotificationType: type } = event;
    const isHeard = TOLD.includes(type) || type in this.reactions;
    if (this.isAboutRow(notification) && isHeard && !attended && !this.isMinded)
      await this.toastNotification(notification);
  }

  private get isMinded(): boolean {
    const id = Number(this.row.idreg);
    const { service } = this;
    return !!(
      service.activePagarServicioPage(id) ??
      service.activeTrackingServicioPage(id) ??
      service.activeOfertasListPage(id)
    );
  }

  override async executeNotification(notification: CachedNotification, enteredAgain: boolean): Promise<void> {
    const { attended, notification: event } = notification.notified;
    if (!this.isAboutRow(notification) || attended) return;
    const react = this.reactions[event.idNotificationType];
    if (react) await react(notification, enteredAgain);
    else if (TOLD.includes(event.idNotificationType)) await this.toastNotification(notification);
  }

  private readonly reactions: Readonly<Record<number, Reaction>> = {
    [tipo.ALERTA_TIPO_6]: this.opens('ofertas', (id) => this.service.activeOfertasListPage(id)),
    [tipo.ALERTA_SERVICIO_LLEGANDO]: this.opens('tracking', (id) =>
      this.service.activeTrackingServicioPage(id),
    ),
    [tipo.ALERTA_TIPO_16]: this.opens('tracking', (id) => this.service.activeTrackingServicioPage(id)),
    [tipo.ALERTA_TIPO_23]: this.opens('pagar', (id) => this.service.activePagarServicioPage(id)),
    [tipo.ALERTA_TIPO_24]: this.unlessPaying((one) => this.tellPaidToDriver(one)),
    [tipo.ALERTA_TIPO_29]: this.unlessPaying((one) => this.tellPaidToDriver(one)),
    [tipo.ALERTA_TIPO_25]: this.unlessPaying((one) =>
      this.showAlert({ header: 'pagarServicio.errorPago', message: String(dataOf(one)['errorFound'] ?? '') }),
    ),
    [tipo.ALERTA_TIPO_26]: this.unlessPaying(() =>
      this.showToast({ header: 'pagarServicio.servicioPagado' }),
    ),
    [tipo.ALERTA_TIPO_27]: async (one) => {
      this.later(500, () => void this.scrollToBottom());
      await this.toastNotification(one);
    },
    [tipo.ALERTA_SERVICIO_EDITADO]: (one) => {
      const field = this.translate.instant(String(dataOf(one)['field']));
      const message = this.translate.instant('notification.editMessageField', { field });
      return this.toastNotification(one, { message });
    },
  };

  /** Once: whoever comes back from there has seen it. */
  private opens(page: string, findOpen: (idServicio: number) => unknown): Reaction {
    return (notification, enteredAgain) => {
      const { row, push } = this;
      if (enteredAgain || findOpen(Number(row.idreg))) return;
      if (notification.notified.mandatory && !push.mandatoryPending) push.executeMandatory(notification);
      this.later(READING, () => {
        this.service.preloadedRow = page === 'pagar' ? null : deepClone(this.row);
        void this.navigate(['/servicio', row.idreg, page]);
      });
    };
  }

  /** The payment's page tells its own outcome. */
  private unlessPaying(tell: (notification: CachedNotification) => unknown): Reaction {
    return async (notification) => {
      if (this.service.activePagarServicioPage(Number(this.row.idreg))) return;
      void tell(notification);
      await this.push.markAsAttended(notification);
    };
  }

  private tellPaidToDriver(notification: CachedNotification) {
    const { pendiente, vehiculo } = dataOf(notification);
    const more = pendiente ? 'RevisePendientes' : '';
    return this.showAlert({
      header: 'common.Atencion',
      message: `pagarServicio.prestacionPagadaConductor${more}`,
      interpolateMessage: { vehiculo },
    });
  }
}
