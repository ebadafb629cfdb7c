import { Directive } from '@angular/core';
import { FacturasService } from '@app/facturas/facturas.service';
import { InfoVuelosService } from '@app/info-vuelos/info-vuelos.service';
import { focusOn } from '@core/base/page-focus';
import { liesUnder } from '@core/base/panel-window';
import { InAppBrowserPlugin } from '@core/plugins/in-app-browser.plugin';
import type { ActionHost } from '../acciones/run';
import { runTripAction, runVehicleAction } from '../acciones/run';
import { isFacturableAutomaticamente } from '../reglas/billing';
import type { Prestacion, Servicio } from '../servicio.model';
import { tripDialogs } from '../shared/trip-dialogs';
import { TripLive } from './trip-live';

const PAYMENTS = ['servicios.payment.efectivo', 'servicios.payment.tpv'];
const WINDOWS = 'ion-modal, ion-alert, ion-popover, ion-action-sheet';
const VEHICLE = '[data-vehicle]';
const INVOICING = 'facturando';
/** Steps of those who dispatch; all others are the driver's. */
const GIVE = 'servicios.asignar';
const OFFICE_STEPS = ['servicios.confirmar', GIVE];

/** Third layer: what the buttons and lines of a trip do. */
@Directive()
export abstract class TripActing extends TripLive {
  private readonly dialogs = tripDialogs(this);
  /** The vehicle that the hands are about: the one whose row was opened, then that of the last action. */
  private inHand?: Prestacion['idreg'];

  override ionViewWillEnter(): void {
    this.inHand = this.service.openedVehicle;
    this.service.openedVehicle = undefined;
    super.ionViewWillEnter();
  }

  private get host(): ActionHost {
    return { servicios: this.service, dialogs: this.dialogs, leave: () => this.close() };
  }
  /** An action runs, or asks: `loading` is its name, with the vehicle's number where it is about one. */
  get isBusy(): boolean {
    return !!this.loading || this.service.busy.has(this.row.idreg);
  }

  async serviceDoAction(name: string): Promise<Servicio | false> {
    const answer = await this.run(name, () => runTripAction(this.host, name, this.row));
    this.takeHands();
    return answer;
  }

  async prestacionDoAction(name: string, prestacion: Prestacion): Promise<Servicio | false> {
    const marker = `${name}${prestacion.numVehiculo}`;
    const from = document.activeElement?.id;
    this.inHand = prestacion.idreg;
    const answer = await this.run(marker, () => runVehicleAction(this.host, name, this.row, prestacion));
    this.returnFocus(prestacion, answer ? undefined : from);
    const isInvoiced =
      PAYMENTS.includes(name) && isFacturableAutomaticamente(this.service.context(), this.row);
    if (answer && isInvoiced) await this.facturarServicio();
    return answer;
  }

  /** One at a time; what it answers, the record has taken up by itself. */
  protected async run(marker: string, work: () => Promise<Servicio | undefined>): Promise<Servicio | false> {
    if (this.loading) return false;
    this.loading = marker;
    try {
      return (await work()) ?? false;
    } catch (error) {
      // A sheet that closes without a choice has nothing to tell.
      if (error !== 'cancel') void this.showError({ error });
      return false;
    } finally {
      this.loading = false;
    }
  }

  /**
   * The hands begin on the next step of a trip: the user's own, or to give it to somebody. Whoever is about one of its
   * vehicles goes on there, or with the driver that another one waits for. A button that acts for somebody else is never
   * under a key that was meant for something before.
   */
  override focusToDo(): boolean {
    if (!this.loaded) return false;
    const cards = this.view().vehicles.map(({ prestacion }) => prestacion);
    const own = cards.find(({ idreg }) => idreg === this.inHand);
    const next =
      (own && this.nextStep(own)) ??
      cards.map((one) => this.nextStep(one, own ? [GIVE] : OFFICE_STEPS)).find((button) => !!button);
    // It waits for an answer.
    if (next?.disabled) return false;
    const isThere = focusOn(next) || focusOn(this.cardOf(own ?? cards[0]));
    if (isThere) document.activeElement?.scrollIntoView({ block: 'nearest' });
    return isThere;
  }

  /** The yellow button, where it is the user's own to press. */
  private nextStep(prestacion: Prestacion, steps = OFFICE_STEPS): HTMLButtonElement | null | undefined {
    const isMine = this.view().vehicles.some(
      (one) => one.prestacion.idreg === prestacion.idreg && one.isMine,
    );
    const own = steps.map((name) => `[id="${this.domId(name, prestacion.idreg ?? '')}"]`).join();
    return this.cardOf(prestacion)?.querySelector<HTMLButtonElement>(`.to-do${isMine ? '' : `:is(${own})`}`);
  }

  private cardOf(prestacion?: Prestacion): HTMLElement | null {
    return this.elementRef.nativeElement.querySelector(`[data-vehicle="${prestacion?.idreg}"]`);
  }

  /** The button under the hands may go with what somebody else has done: they stay on its vehicle. */
  protected override rowChanged(): void {
    const { activeElement: active } = document;
    const held = this.elementRef.nativeElement.contains(active) && active!.closest<HTMLElement>(VEHICLE);
    super.rowChanged();
    if (held) this.later(0, () => document.activeElement === document.body && focusOn(held));
  }

  /** After an action the hands are on the card that it has changed; one given up leaves them where they were. */
  private returnFocus(prestacion: Prestacion, from: string | undefined): void {
    const look = () => {
      const { activeElement: active } = document;
      if (liesUnder(this.elementRef.nativeElement, WINDOWS)) return void this.later(50, look);
      const card = this.cardOf(prestacion);
      if (active && active !== document.body && !card?.contains(active)) return;
      const same = from ? card?.querySelector<HTMLElement>(`[id="${from}"]`) : undefined;
      if (!focusOn(same)) this.focusToDo();
    };
    this.later(50, look);
  }

  async facturarServicio(): Promise<void> {
    if (!this.user.canFacturar) return;
    await this.run(INVOICING, async () => {
      const facturas = this.injector.get(FacturasService);
      const answer = await facturas.facturarServicioAutomaticamente(this.row).catch(() => undefined);
      if (!answer) return undefined;
      const message = answer.sendMail ? 'facturas.enviadoEmailConFacturas' : 'facturas.serviciosFacturados';
      void this.showAlert({ header: 'common.message', message });
      await this.readAgain();
      this.later(300, () => void this.scrollToBottom());
      return undefined;
    });
  }

  // What a vehicle's card changes

  async toggleEstadoConductor(prestacion: Prestacion): Promise<void> {
    const fueraTurno = prestacion.fueraTurno ? 0 : 1;
    await this.prestacionDoAction('servicios.edit.estadoConductor', { ...prestacion, fueraTurno });
  }

  async observacionesConductorIonBlur(prestacion: Prestacion): Promise<void> {
    // Whoever leaves meanwhile waits for it, and is asked only about what didn't get through.
    await (this.saveInProgress = this.sendRemarks(this.remarks.pending([prestacion])));
  }
  /** Asked for by whoever leaves with remarks that didn't get through. */
  override async saveChanges(): Promise<unknown> {
    return this.sendRemarks(this.remarks.pending(this.row.prestaciones));
  }
  private async sendRemarks(written: readonly Prestacion[]): Promise<boolean> {
    for (const one of written) {
      // Beside whatever else runs: the back-end's own order keeps them apart.
      const action = 'servicios.edit.observacionesConductor';
      const answer = await runVehicleAction(this.host, action, this.row, one);
      if (!answer) return false;
      this.remarks.stored(one);
    }
    return true;
  }

  viewFlotasAsignadas({ idreg }: Prestacion): void {
    void this.service.viewFlotasAsignadas(Number(idreg));
  }

  // The way

  navegarRecogida(): void {
    const { recogidaUbicacion } = this.row;
    if (recogidaUbicacion) void this.service.navegarApp(recogidaUbicacion);
  }

  /** Leads to the destination; one that is still missing is asked for on the booking page. */
  async resolveDestino(): Promise<void> {
    const { destinoIdUbicacion, destinoUbicacion } = this.row;
    if (destinoIdUbicacion) {
      if (destinoUbicacion) await this.service.navegarApp(destinoUbicacion);
      return;
    }
    const { actions } = this.view();
    if (actions.includes('servicios.modificar') || actions.includes('servicios.edit.destino')) {
      await this.serviceDoAction('servicios.modificar');
    }
  }

  getInfoVuelo(end: 'recogida' | 'destino'): void {
    const { recogida } = this.row;
    void this.injector.get(InfoVuelosService).openFlight(end, this.row[`${end}TrackingNum`], recogida);
  }

  openWindow(url: string): void {
    const optionsWindow = { width: 1000, height: 800 };
    void this.injector.get(InAppBrowserPlugin).openWindow({ url, optionsWindow });
  }
}
