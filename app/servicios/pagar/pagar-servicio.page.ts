/*
 * Takes a trip from reading to payment: `getRow` fetches it, `setServicio` decides whether it can
 * be paid and with which cards, and the page closes when it can't. Choosing a card reads the trip
 * again, may offer stored cards and opens the gateway's window. From then on the window's
 * addresses and the incoming notifications work together: the first set `held` and the stage kept
 * in the service's `pagos`, the second end the payment. `pagado` must be set before the page goes,
 * or leaving settles the demand for payment as unpaid.
 */
import { Component, inject } from '@angular/core';
import { FacturasService } from '@app/facturas/facturas.service';
import { PaymentsService } from '@app/pagos/payments.service';
import { ApiService } from '@core/api/api.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { askText } from '@core/base/ask-text';
import * as tipo from '@core/constants/notifications';
import { PAGO_PASARELA } from '@core/constants/payments';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { PageHeader } from '@core/pages/header/page-header.component';
import { InAppBrowserPlugin } from '@core/plugins/in-app-browser.plugin';
import { NotificationsService } from '@core/realtime/notifications.service';
import { RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { type CachedNotification, dataOf, isAbout, typeOf } from '@core/realtime/notification-data';
import { readJson } from '@core/util/json';
import { goOnWith } from '@core/util/told';
import { IonButton, IonContent, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';
import { paidToDriver } from '../detail/trip-news';
import { isBilledOncePaidByApp } from '../reglas/billing';
import type { Servicio, TripEmpresa, TripFlota } from '../servicio.model';
import { ServiciosService } from '../servicios.service';
import type { GatewayStage } from './gateway-payments';
import { amountDue, gatewayAddress, type GatewayCard, gatewayCards, isAllPaid } from './pago';

/**
 * Pays a finished trip in a gateway's own window. The window says nothing of the outcome: that comes as a notification,
 * before or after the window has closed.
 */
const STORED_CARDS = 'stored-cards';
/** A trip's change waits for the notification that comes with it. */
const NEWS_WITHIN_MS = 1000;

@Component({
  selector: 'app-pagar-servicio',
  imports: [IonButton, IonContent, IonIcon, IonSpinner, LocalizePipe, PageHeader, TranslatePipe],
  templateUrl: './pagar-servicio.page.html',
  styleUrl: './pagar-servicio.page.css',
})
export class PagarServicioPage extends AbstractComponent {
  readonly service = inject(ServiciosService);
  private readonly push = inject(NotificationsService);
  private readonly browser = inject(InAppBrowserPlugin);
  private readonly payments = inject(PaymentsService);

  row?: Servicio;
  empresa?: TripEmpresa;
  flota?: TripFlota;
  availableGateways: GatewayCard[] = [];
  selectedGateway?: GatewayCard;
  selectedPaymentCliente?: number;
  /**
   * A place in `propinas`, not the fraction. 0 is the first tip offered, so it is compared with
   * undefined and not tested for truth.
   */
  propinaIndex?: number;
  gatewayOpened = false;
  /** A payment that the back-end still waits for: nobody pays a second time meanwhile. */
  held?: Exclude<GatewayStage, 'over'>;
  /**
   * Also true when a change to the trip has ended the matter, since `completeMandatory` sets it
   * for both.
   */
  pagado = false;
  facturando = false;
  loading: false | 'cargandoTarjetasCliente' | 'cancelarProcesoPago' = false;
  /** Notifications may be faster than the trip. */
  private reading?: Promise<boolean>;
  private watching?: Subscription;
  /** The gateway's window says where it is; a browser's doesn't. */
  private isWatched = false;

  get propinas(): number[] {
    return (readJson(this.flota?.flotasConfig?.['propinas']) as number[] | null | undefined) ?? [];
  }
  /**
   * With tips of 0.05 and 0.1 and the second one chosen, 26 owed becomes 28.6. Before the trip has
   * been read it is 0.
   */
  get importe(): number {
    const tip = this.propinaIndex === undefined ? 0 : this.propinas[this.propinaIndex];
    return this.row ? amountDue(this.row, tip) : 0;
  }

  /**
   * The page listens before it asks for the trip, so that news arriving during the reading is not
   * missed. `reading` is kept because `notificationReceived` has to wait for it: without `row` it
   * couldn't tell whether the news is about this trip.
   */
  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.push.notificationReceivedSubject, (one) => void this.notificationReceived(one));
    this.follow(rowActionsOf(this.injector.get(RowActionChannel), 'servicios'), ({ data }) => {
      // The data may be one row or several; `flat` makes a list of either.
      const isMeant = [data].flat().some(({ idreg }) => idreg === this.row?.idreg);
      if (!isMeant || !this.held) return;
      // What the notification of a payment asks comes first.
      this.later(NEWS_WITHIN_MS, () => !this.pagado && void this.leaveUnless(this.getRow()));
    });
    this.reading = this.getRow();
    void this.leaveUnless(this.reading);
  }

  private async leaveUnless(canPay: Promise<boolean>): Promise<void> {
    if (!(await canPay) && !this.destroyed) await this.close();
  }

  override ngOnDestroy(): void {
    // The window goes first, while `row` and `held` still tell which stage to note for it.
    this.closeGateway();
    if (!this.pagado) this.settleMandatory(false);
    super.ngOnDestroy();
  }

  // The trip

  async getRow(): Promise<boolean> {
    const { service } = this;
    const id = Number(this.route.snapshot.params['idServicio']);
    const preloaded = this.takeFrom(service, 'preloadedRow') as Servicio | null | undefined;
    try {
      // `await` keeps a failure of `setServicio` inside this `try`. A failed reading answers
      // false, so that the callers leave the page.
      return await this.setServicio(preloaded?.idreg === id ? preloaded : await service.getServicio(id));
    } catch (error) {
      if (!this.destroyed) void this.tellFailure(error);
      return false;
    }
  }

  /**
   * Answers whether the page may stay, which is not the same as being free to pay: a held trip can
   * answer true and is stopped by `held` in `initPago`. `row` and `held` are set first, so they
   * belong to the new trip even where the answer is false. A stage of 'over' leaves `held` empty,
   * and the trip can be paid again.
   */
  async setServicio(servicio: Servicio): Promise<boolean> {
    this.row = servicio;
    const stage = this.service.pagos.holding(servicio);
    this.held = stage === 'over' ? undefined : stage;
    if (isAllPaid(servicio)) {
      void this.showToast({ header: 'pagarServicio.servicioEstaPagado', duration: 4000 });
      return false;
    }
    const { empresa, flota } = this.service.findEmpresaAndFlotaInequivocaPagoPorApp(servicio);
    if (!empresa) return false;
    Object.assign(this, { empresa, flota });
    // An enabled account of the company itself comes first. Without one, the fleet's setting must
    // allow paying by app before another account is asked for.
    const own = empresa.gatewaysCredentials?.find(({ enabled }) => !!enabled);
    if (!own && !flota?.flotasConfig?.canPagarPorApp) return false;
    // The platform collects for fleets without an account.
    const account = own ?? (await this.payments.requestAppGatewayCredentials());
    this.availableGateways = account
      ? gatewayCards(account).filter(({ action }) => this.service.user.hasPermission(action))
      : [];
    return true;
  }

  // Paying

  setPropina(index: number): void {
    this.propinaIndex = this.propinaIndex === index ? undefined : index;
  }

  /**
   * `loading` turns away a second tap during the requests. The trip is read afresh, since it may
   * have been paid or changed while the page stood open.
   */
  async initPago(card: GatewayCard): Promise<void> {
    if (this.loading || !this.row) return;
    // The last window is closed before the trip is read: if its addresses were seen and none told
    // of a payment, closing notes 'over', and `setServicio` then lets the trip go. Read first, a
    // pending trip would still count as 'open' and be held.
    this.closeGateway();
    this.loading = 'cargandoTarjetasCliente';
    const canPay = await this.getRow();
    this.loading = false;
    if (!canPay) return this.close();
    if (this.held || this.destroyed) return;
    const stored = await this.seleccionarMetodoAlmacenado(card);
    // False is a cancelled choice and undefined a new card, so the comparison is strict. A
    // notification may have settled the trip while the sheet was open, which `pagado` tells.
    if (stored === false || this.destroyed || this.pagado) return;
    // Both choices are kept for `resolveStoreIdentificador`, which offers to store a card after a
    // payment with a new one.
    this.selectedGateway = card;
    this.selectedPaymentCliente = stored;
    const { user } = this.service;
    this.openGateway(
      gatewayAddress(ApiService.url, this.row, {
        card,
        propinaIndex: this.propinaIndex,
        token: user.resolveToken(user.instant),
        idPaymentCliente: this.selectedPaymentCliente,
        idFlota: this.flota?.idreg,
      }),
    );
  }

  /** The key of a card that the client has kept; nothing for another one, and false when he pays by none. */
  async seleccionarMetodoAlmacenado(card: GatewayCard): Promise<number | false | undefined> {
    this.loading = 'cargandoTarjetasCliente';
    const { idGatewayCredentials, paymentCardId } = card;
    const { idCliente } = this.row!;
    const cards = await this.payments.paymentsCliente(
      idCliente,
      PAGO_PASARELA,
      idGatewayCredentials,
      paymentCardId,
    );
    this.loading = false;
    if (!cards?.length) return undefined;
    return this.showActionSheet<number | false | undefined>(
      [
        ...cards.map(({ idreg, descripcion, favorito }) => ({
          text: descripcion,
          ...(favorito ? { icon: 'star' } : {}),
          handler: () => Number(idreg),
        })),
        { text: 'payments.otro', handler: () => undefined },
      ],
      { id: STORED_CARDS, header: card.name, cancelHandler: () => false },
    );
  }

  /**
   * The stage is 'open' before the window is, so that a pending trip read again meanwhile counts
   * as held. `isWatched` starts anew, because each opening must show for itself whether addresses
   * come through.
   */
  openGateway(url: string): void {
    this.gatewayOpened = true;
    this.isWatched = false;
    this.reached('open');
    void this.browser.openWindow({ url, optionsWindow: { width: 1000, height: 800 } });
    // An address with 'pagorealizado' sets 'paid' and closes the window. One with 'pagoerroneo'
    // closes it while `held` is empty, so `closeGateway` notes 'over'. The outcome has to be set
    // before that call.
    this.watching = this.browser.onStatusUpdate().subscribe(({ status, url: address = '' }) => {
      // One address is enough for the whole opening, as the closing status may come without any.
      this.isWatched ||= !!address;
      if (address.includes('pagorealizado')) this.reached((this.held = 'paid'));
      // A window that says nothing may have been paid in.
      else if (status === 'close' && !this.isWatched) this.held = 'open';
      if (status === 'close' || /pagorealizado|pagoerroneo/.test(address)) this.closeGateway();
    });
  }

  private reached(stage: GatewayStage): void {
    this.service.pagos.reached(this.row?.idreg, stage);
  }

  /**
   * May be called with no window open. The subscription ends before the browser is closed, so the
   * status of this closing doesn't come back here.
   */
  closeGateway(): void {
    this.watching?.unsubscribe();
    if (!this.gatewayOpened) return;
    this.gatewayOpened = false;
    // 'over' needs grounds: addresses were seen and none told of a payment. Otherwise the stage
    // stays, and an unwatched window still counts as 'open'.
    if (this.isWatched && !this.held && !this.pagado) this.reached('over');
    void this.browser.close();
  }

  /**
   * Shares `loading` with `initPago`, so undoing and starting a payment exclude each other. After
   * a failure the page stays and the user can try again.
   */
  async cancelarProcesoPago(): Promise<void> {
    if (this.loading) return;
    this.loading = 'cancelarProcesoPago';
    try {
      await this.service.undoPendientesPasarela(this.row!);
      await this.close();
    } catch (error) {
      void this.tellFailure(error);
      // The way back is open again.
      this.closeGateway();
    } finally {
      this.loading = false;
    }
  }

  // The outcome

  async notificationReceived(notification: CachedNotification): Promise<void> {
    await this.reading;
    const data = dataOf(notification);
    if (this.destroyed || !this.isInFront || !isAbout(notification, 'idServicio', this.row?.idreg)) return;
    switch (typeOf(notification)) {
      case tipo.ALERTA_TIPO_23:
        return this.push.executeMandatory(notification, false);
      case tipo.ALERTA_TIPO_24:
        return this.interrupt(notification, () => this.showAlert({ header: notification.notified.alert }));
      case tipo.ALERTA_TIPO_25:
        // A failed payment frees the trip: with `held` empty a card can be chosen again, so the
        // page stays open.
        this.closeGateway();
        this.held = undefined;
        void this.showAlert({
          header: 'pagarServicio.errorPago',
          message: String(data['errorFound'] ?? 'common.unexpectedError'),
        });
        await this.push.markAsAttended(notification);
        return;
      case tipo.ALERTA_TIPO_26:
        return this.finishPago(notification);
      case tipo.ALERTA_TIPO_27:
        await this.push.markAsAttended(notification);
        return this.close();
      case tipo.ALERTA_TIPO_29:
        return this.interrupt(notification, () => this.showAlert(paidToDriver(notification)));
      case tipo.ALERTA_SERVICIO_EDITADO: {
        const field = this.translate.instant(String(data['field']));
        return this.interrupt(notification, () =>
          this.showAlert({
            header: 'common.Atencion',
            message: 'notification.editMessageField',
            interpolateMessage: { field },
          }),
        );
      }
    }
  }

  /** What was to be paid has changed: the reason stays to be read over the page below. */
  private interrupt(notification: CachedNotification, tell: () => unknown): Promise<void> {
    this.closeGateway();
    // Nobody is asked any more which card it is to be.
    this.actionSheetCtrl.dismiss(undefined, 'cancel', STORED_CARDS).catch(() => false);
    void tell();
    return this.completeMandatory(notification);
  }

  async finishPago(notification: CachedNotification): Promise<void> {
    // Set before the window closes, or `closeGateway` could note 'over' for a paid trip. The
    // invoice and the question about the card run side by side, and both end before
    // `completeMandatory` closes the page.
    this.pagado = true;
    this.closeGateway();
    await Promise.all([this.facturarServicio(), this.resolveStoreIdentificador(notification)]);
    await this.completeMandatory(notification);
  }

  /** Some companies want each trip's invoice at once. The payment stands whatever comes of it. */
  async facturarServicio(): Promise<void> {
    // `row` dates from before the payment: it tells whether an invoice is worth asking for, and
    // the trip read afresh decides. Both requests catch their failures, so that `finishPago` goes
    // on to settle.
    if (!this.service.user.canFacturar || !isBilledOncePaidByApp(this.row)) return;
    this.facturando = true;
    const servicio = await this.service.getServicio(Number(this.row!.idreg)).catch(goOnWith());
    if (isBilledOncePaidByApp(servicio)) {
      const facturas = this.injector.get(FacturasService);
      const answer = await facturas.facturarServicioAutomaticamente(servicio!).catch(goOnWith());
      if (answer?.billed) void this.showToast({ message: 'facturas.servicioFacturadoAutomaticamente' });
    }
    this.facturando = false;
  }

  /** The gateway has given the card a number: the client says whether it is kept. */
  async resolveStoreIdentificador(notification: CachedNotification): Promise<void> {
    const header = 'pagarServicio.servicioPagado';
    const { idPaymentCliente, brand } = dataOf(notification);
    // The question needs a gateway that gives numbers, a payment with a new card and a key in the
    // notification. Otherwise a notice of the payment is enough.
    if (!this.selectedGateway?.storeIdentifier || this.selectedPaymentCliente || !idPaymentCliente) {
      void this.showToast({ header });
      return;
    }
    const keeps = await this.showAlert({ header, message: 'pagarServicio.almacenarMethodo', YesNo: true });
    const descripcion = keeps ? await this.storeIdentificador(brand) : undefined;
    const id = Number(idPaymentCliente);
    try {
      // Refusing, or giving no description, removes the card's key instead of naming it.
      if (!descripcion) return void (await this.payments.eliminarIdentificador(id));
      await this.payments.storeIdentificador(id, descripcion);
      const { user } = this.service;
      const stored = await user.get();
      const count = Number((stored as { paymentsClientesCount?: number } | null)?.paymentsClientesCount ?? 0);
      // The count in the stored user is raised here as well; a missing one starts from 0 and
      // becomes 1.
      if (stored) await user.set({ ...stored, paymentsClientesCount: count + 1 });
    } catch (error) {
      await this.tellFailure(error, 'common.error');
    }
  }

  private async storeIdentificador(brand: unknown): Promise<string | undefined> {
    const name = this.payments.brandName(brand);
    const value = this.translate.instant('pagarServicio.card', { brand: name }) as string;
    const placeholder = this.translate.instant('pagar_servicio.descripcion') as string;
    return askText(this, {
      header: 'info_vuelo.Mensage',
      message: 'pagarServicio.textoDescripcion',
      input: { value: value.trim(), placeholder },
      maxlength: 50,
    });
  }

  /**
   * The demand is settled before the page closes, and `pagado` keeps `ngOnDestroy` from settling
   * it again as unpaid.
   */
  async completeMandatory(notification: CachedNotification): Promise<void> {
    this.settleMandatory(!!dataOf(notification)['pendiente']);
    this.pagado = true;
    await this.push.markAsAttended(notification);
    if (!this.destroyed) await this.close();
  }

  /** Only what asks for this trip's payment is this page's business. */
  private settleMandatory(settled: boolean): void {
    this.push.settleMandatory(settled, (one) => isAbout(one, 'idServicio', this.row?.idreg));
  }
}
