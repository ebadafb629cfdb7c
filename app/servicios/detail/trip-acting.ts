import { FacturasService } from '@app/facturas/facturas.service';
import { InfoVuelosService } from '@app/info-vuelos/info-vuelos.service';
import { InAppBrowserPlugin } from '@core/plugins/in-app-browser.plugin';
import { type ActionHost, runTripAction, runVehicleAction } from '../actions/run';
import { isBilledOnceDriverIsPaid } from '../reglas/billing';
import type { Prestacion, Servicio } from '../servicio.model';

const PAYMENTS = ['servicios.payment.efectivo', 'servicios.payment.tpv'];
/** Not one of the trip's own actions: it makes invoices. */
export const FACTURAR = 'facturas.facturarServicio';

/** What the buttons of a trip do, one thing at a time. */
export class TripActions {
  /** The name of what runs, or asks, with the vehicle's number where it is about one. */
  loading: string | false = false;

  constructor(
    private readonly trip: () => Servicio,
    private readonly host: ActionHost,
    /** Does it with the hands on a vehicle's card, or on the trip. */
    private readonly inHand: <Answer>(act: () => Promise<Answer>, prestacion?: Prestacion) => Promise<Answer>,
    private readonly billed: () => Promise<unknown>,
  ) {}

  get isBusy(): boolean {
    return !!this.loading || this.host.servicios.busy.has(this.trip().idreg);
  }

  serviceDoAction(name: string): Promise<Servicio | false> {
    const act = () =>
      name === FACTURAR ? this.facturarServicio() : runTripAction(this.host, name, this.trip());
    return this.inHand(() => this.run(name, act));
  }

  async prestacionDoAction(name: string, prestacion: Prestacion): Promise<Servicio | false> {
    const act = () => runVehicleAction(this.host, name, this.trip(), prestacion);
    const answer = await this.inHand(() => this.run(`${name}${prestacion.numVehiculo}`, act), prestacion);
    if (!answer || !PAYMENTS.includes(name)) return answer;
    // The screen may still be taking up what it answers.
    const isInvoiced = isBilledOnceDriverIsPaid(this.host.servicios.context(), answer);
    if (isInvoiced) await this.run(FACTURAR, () => this.facturarServicio(answer));
    return answer;
  }

  toggleEstadoConductor(prestacion: Prestacion): Promise<Servicio | false> {
    const fueraTurno = prestacion.fueraTurno ? 0 : 1;
    return this.prestacionDoAction('servicios.edit.estadoConductor', { ...prestacion, fueraTurno });
  }

  /** What it answers, the record has taken up by itself. */
  async run(marker: string, work: () => Promise<Servicio | undefined>): Promise<Servicio | false> {
    if (this.loading) return false;
    this.loading = marker;
    try {
      return (await work()) ?? false;
    } catch (error) {
      void this.host.servicios.tellFailure(error);
      return false;
    } finally {
      this.loading = false;
    }
  }

  private async facturarServicio(newest?: Servicio): Promise<undefined> {
    const { servicios } = this.host;
    if (!servicios.user.canFacturar) return;
    // The client's VAT and terms may be others than when the trip was opened.
    const servicio = newest ?? (await servicios.getServicio(Number(this.trip().idreg)));
    const facturas = servicios.injector.get(FacturasService);
    const answer = await facturas.facturarServicioAutomaticamente(servicio);
    if (!answer) return;
    void facturas.tellBilled(answer);
    await this.billed();
  }

  // Where its places lead

  navegarRecogida(): void {
    const { recogidaUbicacion } = this.trip();
    if (recogidaUbicacion) void this.host.servicios.navegarApp(recogidaUbicacion);
  }

  /** Leads to the destination; one that is still missing is asked for on the booking page. */
  resolveDestino(): void {
    const { servicios } = this.host;
    const trip = this.trip();
    const { destinoIdUbicacion, destinoUbicacion } = trip;
    const mayAsk = ['servicios.modificar', 'servicios.edit.destino'].some((name) =>
      servicios.servicioCanAction(trip, name),
    );
    if (!destinoIdUbicacion && mayAsk) void this.serviceDoAction('servicios.modificar');
    else if (destinoIdUbicacion && destinoUbicacion) void servicios.navegarApp(destinoUbicacion);
  }

  getInfoVuelo(): void {
    const { recogida, recogidaTrackingNum } = this.trip();
    const flights = this.host.servicios.injector.get(InfoVuelosService);
    void flights.openFlight('recogida', recogidaTrackingNum, recogida);
  }

  openWindow(url: string): void {
    const optionsWindow = { width: 1000, height: 800 };
    void this.host.servicios.injector.get(InAppBrowserPlugin).openWindow({ url, optionsWindow });
  }
}
