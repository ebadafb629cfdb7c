import { Component, computed, inject, Input, signal, ViewEncapsulation } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { AtributosService } from '@app/atributos/atributos.service';
import { TalkButtons } from '@app/voice-ip/shared/talk-buttons.component';
import { ATTR_ENTIDAD, REQUIRED_OF } from '@core/constants/attributes';
import { DatetimeComponent } from '@core/controls/datetime/datetime.component';
import { FIVE_MINUTES } from '@core/controls/datetime/offered-dates';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import type { EntitySchema } from '@core/entity/entity-schema';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { ConnectionStrip } from '@core/pages/connection-strip.component';
import { AppDetailComponent } from '@core/pages/detail/app-detail.component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SideMenu } from '@core/pages/menu/side-menu.component';
import { AppPlugin } from '@core/plugins/app.plugin';
import type { CachedNotification } from '@core/realtime/notification-data';
import { NotificationsService } from '@core/realtime/notifications.service';
import type { RowAction } from '@core/realtime/row-actions';
import { deepClone } from '@core/util/deep';
import { Latest } from '@core/util/latest';
import { serverClock } from '@core/util/server-clock';
import { fullName } from '@core/util/text';
import { HOUR_MS, timeOf } from '@core/util/timestamp';
import { goOnWith } from '@core/util/told';
import { ChangingButtons } from '@core/widgets/changing-buttons.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonButton, IonContent, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { startWith } from 'rxjs';
import { type ActionHost, runVehicleAction } from '../actions/run';
import { clienteName, isComing } from '../reglas/display';
import { isUserInvolved } from '../reglas/involvement';
import { arrivalAfter, arrivalMoved, isCancelled } from '../reglas/times';
import { isToldLate } from '../reglas/trip-feed';
import { readOnly } from '../reglas/view';
import type { Prestacion, Servicio } from '../servicio.model';
import { serviciosSchema } from '../servicios.schema';
import { ServiciosService } from '../servicios.service';
import { tripDialogs } from '../shared/trip-dialogs';
import { DriverRemarks } from './driver-remarks';
import { tripCard } from './presentation';
import { TripActions } from './trip-acting';
import { tripButtonKind } from './arranged-actions';
import { TripAction } from './trip-action.component';
import { TripEdits } from './trip-edits';
import { TripHands } from './trip-hands';
import { TripInvoices } from './trip-invoices.component';
import { TripNews } from './trip-news';
import { TripVehicle } from './trip-vehicle.component';

/** Of a trip only its times are written in place: everything else changes by actions. */
const schema: EntitySchema<Servicio> = {
  ...serviciosSchema,
  detail: {
    ...serviciosSchema.detail,
    frm: new FormGroup({
      recogida: new FormControl<string | null>(null, Validators.required),
      llegada: new FormControl<string | null>(null),
    }),
  },
};

/** What a notification says is read before its page comes. */
const READ_AFTER_MS = 750;
/** What has been added at the end of the page is there by then. */
const DRAWN_AFTER_MS = 300;

/** One trip, with all that can happen to it, as staff, drivers and clients each see it. */
@Component({
  selector: 'app-servicio-detail',
  imports: [
    ChangingButtons,
    ConnectionStrip,
    DatetimeComponent,
    IonButton,
    IonContent,
    IonIcon,
    JsonFieldsViewerComponent,
    LocalizePipe,
    PageHeader,
    ReactiveFormsModule,
    RowIcon,
    SideMenu,
    TalkButtons,
    TranslatePipe,
    TripAction,
    TripInvoices,
    TripVehicle,
  ],
  templateUrl: './servicio-detail.page.html',
  styleUrl: './servicio-detail.page.css',
  // One look for the trip's card and those of its vehicles.
  encapsulation: ViewEncapsulation.None,
})
export class ServicioDetailPage extends AppDetailComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  override readonly schema = schema;
  override readonly menuBesideFrom = 1024;
  protected readonly atributos = inject(AtributosService);

  protected readonly Cliente = ATTR_ENTIDAD.Cliente;
  protected readonly MINUTES = FIVE_MINUTES;
  protected readonly clienteName = clienteName;
  protected readonly fullName = fullName;
  protected readonly tripButtonKind = tripButtonKind;

  /** The row changes in place: this counts its changes. */
  private readonly version = signal(0);
  protected readonly view = computed(() => {
    this.version();
    const { row, service } = this;
    const view = service.view(row);
    // What is gone can still be read.
    return tripCard(this.isGone ? readOnly(view) : view, row, service.user.isCliente);
  });
  private wasInvolved = false;

  private readonly trip = () => this.row;
  private readonly host: ActionHost = {
    servicios: this.service,
    dialogs: tripDialogs(this),
    leave: () => this.close(),
  };
  private readonly hands = new TripHands(
    {
      element: this.elementRef.nativeElement,
      later: (milliseconds, work) => this.later(milliseconds, work),
      takeHands: () => this.takeHands(),
    },
    () => this.view().vehicles,
  );
  readonly actions = new TripActions(
    this.trip,
    this.host,
    (act, prestacion) => this.hands.during(act, prestacion),
    async () => {
      await this.readAgain();
      this.showEnd(DRAWN_AFTER_MS);
    },
  );
  readonly edits = new TripEdits(this.service, this.trip, this.actions);
  readonly remarks = new DriverRemarks((prestacion) => {
    // Beside whatever else runs: the back-end's own order keeps them apart.
    const action = 'servicios.edit.observacionesConductor';
    // Whoever leaves meanwhile waits for it, and is asked only about what didn't get through.
    return (this.saveInProgress = runVehicleAction(this.host, action, this.row, prestacion));
  });
  private readonly news = new TripNews(this.service, this.push, () => Number(this.row.idreg), {
    toast: (notification, options) => this.toastNotification(notification, options),
    showAlert: (options) => this.showAlert(options),
    open: (page) =>
      this.later(READ_AFTER_MS, () => {
        const letter = { preloadedRow: page === 'pagar' ? null : deepClone(this.row) };
        void this.openWith(this.service, letter, () => this.navigate(['/servicio', this.row.idreg, page]));
      }),
    scrollToBottom: () => this.showEnd(500),
  });

  protected override readonly menuActions = {
    cambiarTipoServicio: () => this.edits.cambiarTipoServicio(),
    cambiarEstadoServicio: () => this.edits.cambiarEstadoServicio(),
    cancelarServicio: () => this.actions.serviceDoAction('servicios.cancelar'),
    cambiarCliente: () => this.edits.changeCliente(),
    navigateServiciosCliente: () => {
      const { idreg, idCliente, cliente } = this.row;
      const queryParams = { idCliente, empresa: clienteName(cliente) };
      return this.navigate(['/servicio', idreg, 'servicios'], { queryParams });
    },
  };

  override get push(): NotificationsService {
    return this.injector.get(NotificationsService);
  }
  override get menuId(): string {
    return 'servicio-detail';
  }
  override get headerName(): string {
    return this.loaded ? String(this.row.idreg) : '';
  }
  protected get titleEstadoServicio(): string {
    const { row, service, translate } = this;
    return this.view().awaitsQuoteAnswer
      ? (translate.instant('presupuesto.pendienteAceptar') as string)
      : service.getTitleEstadoServicio(row.estado || 0);
  }

  // From opening to leaving

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.injector.get(AppPlugin).stateChangedSubject, ({ isActive }) => {
      if (isActive) void this.readAgain();
    });
    this.follow(this.atributos.cacheCleared.pipe(startWith(true)), () => {
      // The trip can be worked with before the words for its requirements are there. Drivers see those of all fleets.
      this.atributos.requestAtributosJsonFields(REQUIRED_OF, undefined, 'union').catch(goOnWith());
    });
  }

  override opening(servicio: Servicio): Servicio {
    const { recogida, route } = servicio;
    servicio.llegada ||= arrivalAfter(recogida, route?.duration);
    return servicio;
  }

  /** Whose row the trip was opened from. */
  @Input() set openedVehicle(idreg: Prestacion['idreg']) {
    this.hands.own = idreg;
  }
  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    if (this.loaded) this.rowChanged();
  }
  override focusToDo(): boolean {
    return this.loaded && this.hands.focusToDo();
  }

  /** Times are sent as they are chosen: only remarks that didn't get through can be lost. */
  override hasUnsavedChanges(): boolean {
    return this.remarks.areOpen;
  }
  override saveChanges(): Promise<unknown> {
    return this.remarks.save(this.row.prestaciones);
  }

  private showEnd(milliseconds: number): void {
    this.later(milliseconds, () => void this.scrollToBottom());
  }

  // Changes

  /** The channel brings the whole trip: it is shown as it came. */
  override async onWsRowAction(action: RowAction): Promise<void> {
    const { entity, data } = action;
    const found = [data].flat().find(({ idreg }) => idreg === this.row.idreg);
    const told = found as unknown as Servicio | undefined;
    const isWhole = !!told?.prestaciones && !isToldLate(told, this.row);
    if (!found || !isWhole || entity !== this.model.schema.rowActionEntityName)
      return super.onWsRowAction(action);
    if (this.refreshing) return this.readAgain();
    await this.openWith(this.service, { preloadedRow: deepClone(found) }, () => this.refreshRow(found.idreg));
  }

  /** The side menu may have come while the form was settling. */
  override setPristineRow(row?: Servicio | null): void {
    super.setPristineRow(row);
    if (row) this.announceRow();
  }
  /** Whatever has changed the row takes the form up again afterwards. */
  override subscribeFormValueChanges(): void {
    super.subscribeFormValueChanges();
    this.rowChanged();
  }
  protected override async readAgain(): Promise<void> {
    await super.readAgain();
    if (!this.destroyed) this.rowChanged();
  }

  private rowChanged(): void {
    const { row, service } = this;
    this.hands.keep();
    this.version.update((count) => count + 1);
    if (!row.prestaciones) return;
    service.checkLlegandoRemainingTime(row);
    void this.checkPendientesPasarela();
    const { isInvolved } = isUserInvolved(service.user, row);
    // It has become somebody else's trip. Under another page this one goes when it is in front again.
    if (this.wasInvolved && !isInvolved && this.isInFront) {
      this.wasInvolved = false;
      const message = isCancelled(row) ? 'notification.ALERTA_SERVICIO_CANCELADO' : 'servicio.enOtrasManos';
      const interpolateMessage = { idServicio: row.idreg };
      // Whoever gave it back knows.
      if (row.idModifier !== service.user.idreg)
        void this.showAlert({ header: 'common.Atencion', message, interpolateMessage });
      void this.goBack();
    } else this.wasInvolved ||= isInvolved;
  }

  /** A payment that was begun here and left half-way is no payment. */
  async checkPendientesPasarela(): Promise<void> {
    const { row, service } = this;
    const isLeft = service.user.isCliente && service.pagos.holding(row) === 'over';
    if (!isLeft || !this.isInFront || service.busy.has(row.idreg)) return;
    if (service.activePagarServicioPage(Number(row.idreg))) return;
    service.pagos.reached(row.idreg, 'open');
    await service.undoPendientesPasarela(row, false).catch(goOnWith());
  }

  // Notifications

  override async notificationReceived(notification: CachedNotification): Promise<void> {
    const { mandatoryPending } = this.push;
    const isNext = !mandatoryPending || mandatoryPending.idreg === notification.idreg;
    if (!isNext || this.isGone) return;
    if (this.isInFront) await this.executeNotification(notification, false);
    else if (this.isOpenNews(notification)) await this.news.tellBelow(notification);
  }
  override async executeNotification(notification: CachedNotification, enteredAgain: boolean): Promise<void> {
    if (this.isOpenNews(notification)) await this.news.executeNotification(notification, enteredAgain);
  }
  private isOpenNews(notification: CachedNotification): boolean {
    return this.isAboutRow(notification) && !notification.notified.attended;
  }

  // Times

  async onFechaRecogidaChange(): Promise<void> {
    const { recogida, llegada } = this.frm.value as Pick<Servicio, 'recogida' | 'llegada'>;
    const { duration } = this.row.route ?? {};
    const from = this.pristine?.recogida ?? recogida;
    const hourAgo = serverClock.now().getTime() - HOUR_MS;
    if (
      timeOf(recogida) < hourAgo &&
      timeOf(from) >= hourAgo &&
      !(await this.asks('servicios.recogidaPasada', recogida))
    ) {
      return this.showTimes();
    }
    if (this.row.prestaciones?.some(isComing) && !(await this.asks('servicios.recogidaEnCamino', recogida))) {
      return this.showTimes();
    }
    const arrival = duration
      ? arrivalAfter(recogida, duration)
      : llegada && arrivalMoved(llegada, from, recogida);
    await this.sendTimes('servicios.edit.recogida', { recogida, llegada: arrival });
  }

  /** Mostly the day was forgotten, or the taxi has set off while one was choosing. */
  private asks(message: string, recogida: string): Promise<boolean> {
    return this.showAlert({
      header: 'common.Atencion',
      message,
      interpolateMessage: { recogida: this.localize.mediumDateHour(recogida) },
      YesNo: true,
      isRisky: true,
    });
  }

  async onFechaLlegadaChange(): Promise<void> {
    // An arrival before the pickup is told at the field.
    if (this.frm.controls['llegada'].invalid) return;
    await this.sendTimes('servicios.edit.llegada', { llegada: this.frm.value.llegada });
  }

  /** Sent beside whatever else runs, one after the other; in the end the field says what is agreed. */
  private async sendTimes(action: string, times: Partial<Servicio>): Promise<void> {
    if (!this.initialized || !this.loaded || this.refreshing) return;
    const isLatest = this.times.begin();
    // From here on the back-end's word counts.
    this.frm.markAsPristine();
    await this.service.servicioDoAction(action, { idreg: this.row.idreg, ...times }).catch(goOnWith());
    if (!isLatest()) return;
    // Refused, or others have agreed on another one meanwhile.
    await this.readAgain();
    if (!isLatest() || this.destroyed) return;
    this.showTimes();
  }

  private showTimes(): void {
    const { recogida, llegada } = this.pristine!;
    this.frm.patchValue({ recogida, llegada }, { emitEvent: false });
    this.frm.markAsPristine();
  }
  private readonly times = new Latest();
}
