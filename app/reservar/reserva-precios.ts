/*
 * Asks the back-end whether the trip can take place on the chosen day, spreads the prices it
 * answers over the vehicles, and decides which kinds of price and which coupons can be chosen. A
 * change of day leads to `validateFechaRecogidaToBackend`, and its answer goes through
 * `takePrices` into the vehicles, the row and the pristine copy. Two flags steer this:
 * `validationRequired` says that the last answer no longer fits the trip, `validFechaRecogida`
 * that the day has been accepted. The price getters read the last answer, which stays in place
 * while a new question is open.
 */
import { Directive, inject } from '@angular/core';
import { type CuponUser, isImporte } from '@app/cupones/cupon.model';
import { CuponesService } from '@app/cupones/cupones.service';
import {
  choosePrice,
  isKept,
  offersPrecioCerrado,
  offersTarifa,
  type PriceTerms,
  priceTerms,
} from '@app/servicios/reglas/prices';
import { maxDate, minDate } from '@app/servicios/reglas/times';
import type { Prestacion } from '@app/servicios/servicio.model';
import {
  IMPORTE_PRECIO_CERRADO,
  IMPORTE_PRESUPUESTO,
  IMPORTE_TARIFA,
  IMPORTE_TAXIMETRO,
} from '@core/constants/trips';
import { openPage } from '@core/base/open-page';
import { serverClock } from '@core/util/server-clock';
import { timeOf } from '@core/util/timestamp';
import dayjs from 'dayjs';
import { ENDS, missingEnd } from './reglas/direcciones';
import { applyCupones, type DateAnswer, isApplied, offeredCupones, priced } from './reglas/precios';
import { vehicleKey } from './reglas/vehiculos';
import { Latest } from '@core/util/latest';
import { ReservaRecorrido } from './reserva-recorrido';

/**
 * Writes local time with its offset, such as 08:30:00+02:00 at the end; undefined passes through.
 */
const iso = (date: Date | undefined) => date && dayjs(date).format('YYYY-MM-DDTHH:mm:ssZ');

/** Fifth layer: the day, what it costs, and the client's coupons. */
@Directive()
export abstract class ReservaPrecios extends ReservaRecorrido {
  /**
   * Templates reach only members of the component, hence these copies of the constants.
   */
  readonly IMPORTE_TAXIMETRO = IMPORTE_TAXIMETRO;
  readonly IMPORTE_PRECIO_CERRADO = IMPORTE_PRECIO_CERRADO;
  readonly IMPORTE_TARIFA = IMPORTE_TARIFA;
  readonly IMPORTE_PRESUPUESTO = IMPORTE_PRESUPUESTO;

  private readonly cuponesService = inject(CuponesService);
  /** What is unfolded of the last step. */
  readonly servicioUI = { expand: { recogida: true, destino: true, cupones: true } };
  /** The back-end has accepted the day, and said what it costs. */
  validFechaRecogida = false;
  /** The day has been chosen, and what it costs is still being worked out. */
  protected asksFecha = false;
  /** Somebody has said it: what a way back begins with is only the present. */
  protected hasFecha = false;
  /** Why the back-end has refused it. */
  protected fechaRefusal = '';
  /** The day was chosen for a way that has come to nothing, and is asked about with the next one. */
  protected lacksWay = false;
  /**
   * Starting a new question doesn't clear it, so whether it still holds has to be read from
   * `validFechaRecogida`.
   */
  precioCerradoAndTarifa: DateAnswer = {};
  private readonly newestDate = new Latest();

  get minDate(): string | undefined {
    return iso(minDate(this.service.context(), this.row));
  }
  get maxDate(): string | undefined {
    return iso(maxDate(this.service.context()));
  }

  // The day

  /** Whoever books has chosen it, maybe before the page has settled. */
  onFechaRecogidaChange(): void {
    this.hasFecha = true;
    this.validationRequired = true;
    if ((this.isDuplicada || this.isVuelta) && timeOf(this.row.recogida) < serverClock.now().getTime()) {
      // A copy or a way back whose time has already passed isn't asked about. Beginning a new turn
      // without a question makes any answer still under way stale, so it can't accept the day
      // afterwards.
      this.newestDate.begin();
      this.validFechaRecogida = this.asksFecha = false;
      return;
    }
    this.setLlegadaEstimada();
    void this.validateFechaRecogidaToBackend();
  }

  slidechangeConfirmar(): void {
    // An address still being looked up counts as a change, although the row doesn't show it yet.
    const isOther = this.validationRequired || ENDS.some((end) => end in this.sought);
    // An accepted day is asked about again once something has changed, and so is one that had no
    // complete way before. A day that was refused for another reason isn't repeated here.
    if (!this.refreshing && ((isOther && this.validFechaRecogida) || this.lacksWay)) {
      void this.validateFechaRecogidaToBackend();
    }
  }

  /** Asks whether the trip can be, and for how much. Only the newest question counts. */
  override async validateFechaRecogidaToBackend(silent = false): Promise<void> {
    const isNewest = this.newestDate.begin();
    this.validFechaRecogida = false;
    this.asksFecha = true;
    this.fechaRefusal = '';
    let sent: Prestacion[] = [];
    const ask = async () => {
      // The question waits for addresses still being checked, because the row is sent with them.
      await this.addressesChecked();
      // Only a reservation needs both ends. When one is missing nothing is sent, and `lacksWay`
      // makes the confirming step ask later.
      this.lacksWay = this.isReserva && !!missingEnd(this.row);
      if (!isNewest() || this.lacksWay) return undefined;
      // Cleared just before sending, so if it is set again when the answer comes, something has
      // changed in between and the question is repeated.
      this.validationRequired = false;
      // Copies, since the vehicles themselves can be edited while the request is open;
      // `takePrices` compares the two.
      sent = this.availablePrestaciones.map((vehicle) => ({ ...vehicle }));
      return this.service.validateFecha<DateAnswer>(this.row, silent, (reason) => {
        if (isNewest()) this.fechaRefusal = reason;
      });
    };
    const answer = await this.whileLoading(ask());
    // A newer question has set the flags for itself by now, so a stale one leaves without touching
    // them.
    if (!isNewest() || this.destroyed) return;
    this.asksFecha = false;
    // What was chosen meanwhile may cost something else.
    if (answer && this.validationRequired) return this.validateFechaRecogidaToBackend(silent);
    // No answer, whether refused or not sent, leaves the validation still to be done.
    this.validationRequired = !answer;
    if (answer) this.takePrices(answer, sent);
    this.guide();
  }

  private takePrices(answer: DateAnswer, sent: readonly Prestacion[]): void {
    this.validFechaRecogida = true;
    this.precioCerradoAndTarifa = answer;
    for (const vehicle of this.availablePrestaciones) {
      const form = this.prestacionForm(vehicle);
      // Matched by key and not by position, as the list may have changed since it was sent.
      const asked = sent.find((one) => vehicleKey(one) === vehicleKey(vehicle));
      // A field counts as touched if its control is dirty or its value differs from the one sent:
      // an `importe` sent as 20 that now reads 25 is touched.
      const isTouched = (name: keyof Prestacion) =>
        !!form?.get(name)?.dirty || vehicle[name] !== asked?.[name];
      const price = priced(vehicle, answer, { addsSuplemento: this.editDestino, isTouched });
      if (!price) continue;
      this.setPrestacion(vehicle, price);
      // An offer alone is no change of the user's.
      const stored = this.pristine?.prestaciones?.find((one) => vehicleKey(one) === vehicleKey(vehicle));
      if (stored) stored.precioCerrado = price.precioCerrado;
    }
    const precioCerradoData = answer.precioCerradoData ?? null;
    this.row.precioCerradoData = precioCerradoData;
    // The pristine copy gets the same data as the row, so that the offer doesn't look like an edit
    // when changes are checked at the end.
    if (this.pristine) Object.assign(this.pristine, { precioCerradoData });
    this.row.cuponesUsers = offeredCupones(this.row, answer);
    this.checkForChanges();
  }

  // Prices

  get terms(): PriceTerms {
    return priceTerms(this.service.context(), this.row, this.precioCerradoAndTarifa);
  }
  get allowPresupuestos(): boolean {
    return this.isReserva && !!this.cliente && this.user.hasPermission('servicios.allowPresupuestos');
  }
  /** A quote has been made for the trip: its price is no longer chosen. */
  get hasPresupuesto(): boolean {
    // Judged by the first vehicle alone; a trip without vehicles has no quote.
    return !!this.row.prestaciones?.[0]?.idDetallePresupuesto;
  }
  get canEditImporte(): boolean {
    return this.user.hasPermission('servicios.edit.importe');
  }
  get totalServicio(): number {
    // An amount may be text from an input or missing: "12.5", null and 7 add up to 19.5.
    return this.availablePrestaciones.reduce((sum, { importe }) => sum + Number(importe ?? 0), 0);
  }
  get mostrarTotal(): boolean {
    const { usaTarifas, mostrarImportesAbonado } = this.terms;
    const mayKnow = mostrarImportesAbonado || this.user.isFlota || this.user.isCallCenter;
    // With a single vehicle the total would only repeat its amount.
    return usaTarifas && mayKnow && this.totalServicio > 0 && this.availablePrestaciones.length > 1;
  }
  mostrarPrecioCerrado(vehicle: Prestacion): boolean {
    return offersPrecioCerrado(this.terms, this.precioCerradoAndTarifa, vehicle);
  }
  mostrarPrecioTarifa(vehicle: Prestacion): boolean {
    return offersTarifa(this.terms, this.precioCerradoAndTarifa, vehicle);
  }
  mostrarImporte(vehicle: Prestacion): boolean {
    // The amount of a closed price can't be typed, whatever the user's permissions.
    const isOpen = this.validFechaRecogida && vehicle.tipoImporte !== IMPORTE_PRECIO_CERRADO;
    return isOpen && this.canEditImporte && this.mostrarPrecioTarifa(vehicle);
  }
  /** The kinds of price to choose among; none where there is no choice. */
  tiposImporte(vehicle: Prestacion): { value: number; id: string; display: string }[] {
    const meter = {
      value: IMPORTE_TAXIMETRO,
      id: 'IMPORTE_TAXIMETRO',
      display: 'prestacion.servicioTaximetro',
    };
    const closed = {
      value: IMPORTE_PRECIO_CERRADO,
      id: 'IMPORTE_PRECIO_CERRADO',
      display: 'prestacion.servicioPrecioCerrado',
    };
    const quote = {
      value: IMPORTE_PRESUPUESTO,
      id: 'IMPORTE_PRESUPUESTO',
      display: 'prestacion.presupuestar',
    };
    // Where a closed price is offered the choice is between it and the meter, otherwise between
    // the meter and a quote. Once a quote exists, the first case has no choices left and the
    // second only the quote.
    if (this.mostrarPrecioCerrado(vehicle)) return this.hasPresupuesto ? [] : [meter, closed];
    return this.hasPresupuesto ? [quote] : [meter, quote];
  }
  mostrarSelector(vehicle: Prestacion): boolean {
    if (this.mostrarPrecioCerrado(vehicle)) return true;
    return this.allowPresupuestos && this.validFechaRecogida && vehicle.tipoImporte !== IMPORTE_TARIFA;
  }

  togglePrecioCerrado(tipoImporte: number, vehicle: Prestacion): void {
    // One choice may change the price of several vehicles, so the whole list of kept ones goes in
    // and each returned price is applied to its own vehicle.
    const prices = choosePrice((this.row.prestaciones ?? []).filter(isKept), vehicle, tipoImporte);
    for (const [one, price] of prices) this.setPrestacion(one, price);
  }

  onIonBlurImporte(vehicle: Prestacion): void {
    // An emptied field becomes 0, total included; a typed 0 isn't blank and passes by.
    if (vehicle.importe == null || String(vehicle.importe) === '') {
      this.setPrestacion(vehicle, { importe: 0, total: 0 });
    }
  }

  // Coupons

  get cupones(): CuponUser[] {
    return (this.row.cuponesUsers ?? []) as CuponUser[];
  }
  get selectedCupones(): CuponUser[] {
    return this.cupones.filter(isApplied);
  }
  readonly isImporte = isImporte;

  toggleCupones(): void {
    this.servicioUI.expand.cupones = !this.servicioUI.expand.cupones;
  }

  /** Chooses among the client's coupons; who has none types the code of one. */
  async asignarCupon(): Promise<void> {
    const { row, cupones } = this;
    if (!cupones.length) {
      const added = await this.cuponesService.addCupon(row.idreg);
      // A coupon just added is applied without looking at its `checked` flag, unlike those chosen
      // from the list below.
      if (added) row.cuponesUsers = applyCupones(row, [added], () => true);
    } else {
      const selected = this.selectedCupones.map(({ idreg }) => idreg);
      const chosen = await openPage<CuponUser[]>(this, 'mi-perfil/cupones', {
        present: 'modal',
        inputs: { initializeMultiselect: { selected, idServicio: row.idreg } },
      });
      // Closing the list without an answer changes nothing, whereas an empty array is an answer
      // and is applied.
      if (chosen) row.cuponesUsers = applyCupones(row, chosen, ({ checked }) => !!checked);
    }
    this.edited();
  }
}
