import { inject } from '@angular/core';
import { type CuponUser, isImporte } from '@app/cupones/cupon.model';
import { CuponesService } from '@app/cupones/cupones.service';
import {
  choosePrice,
  isQuoted,
  offersPrecioCerrado,
  offersTarifa,
  type PriceTerms,
  priceTerms,
} from '@app/servicios/reglas/prices';
import { maxDate, minDate } from '@app/servicios/reglas/times';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { openPage } from '@core/base/open-page';
import {
  IMPORTE_PRECIO_CERRADO,
  IMPORTE_PRESUPUESTO,
  IMPORTE_TARIFA,
  IMPORTE_TAXIMETRO,
} from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { deepClone } from '@core/util/deep';
import { Latest } from '@core/util/latest';
import { serverClock } from '@core/util/server-clock';
import { timeOf } from '@core/util/timestamp';
import dayjs from 'dayjs';
import type { BookedTrip } from './booked-trip';
import { missingEnd } from './reglas/ends';
import {
  applyCupones,
  type DateAnswer,
  isApplied,
  isSettled,
  keptCupones,
  knownCupones,
  priced,
  pricedFor,
  priceOf,
} from './reglas/pricing';
import { vehicleKey } from './reglas/vehicle-rows';
import type { Vehicles } from './vehicles';

const iso = (date: Date | undefined) => date && dayjs(date).format('YYYY-MM-DDTHH:mm:ssZ');

/** "waits" for a way: it was chosen for one that has come to nothing, and is asked about with the next. */
type Fecha = 'asked' | 'accepted' | 'refused' | 'waits';

/** The kinds of price, as one chooses among them. */
const METER = { value: IMPORTE_TAXIMETRO, id: 'IMPORTE_TAXIMETRO', display: 'prestacion.servicioTaximetro' };
const QUOTE = { value: IMPORTE_PRESUPUESTO, id: 'IMPORTE_PRESUPUESTO', display: 'prestacion.presupuestar' };
const CLOSED = {
  value: IMPORTE_PRECIO_CERRADO,
  id: 'IMPORTE_PRECIO_CERRADO',
  display: 'prestacion.servicioPrecioCerrado',
};

const isClosed = (vehicle: Prestacion | false): vehicle is Prestacion =>
  !!vehicle && vehicle.tipoImporte === IMPORTE_PRECIO_CERRADO;

/** The day of a booking, what it costs, and the client's coupons. */
export class Price {
  private readonly cuponesService = inject(CuponesService);
  /** What is unfolded of the last step. */
  readonly servicioUI = { expand: { recogida: true, destino: true, cupones: true } };
  /** How it stands with the day, once it was asked about. */
  private fecha?: Fecha;
  /** Somebody has said it: what a way back begins with is only the present. */
  hasFecha = false;
  /** Why the back-end has refused it. */
  fechaRefusal = '';
  precioCerradoAndTarifa: DateAnswer = {};
  /** What the closed price on offer was reckoned from; nothing while the stored one stands. */
  precioCerradoData?: unknown;
  /** By vehicle, what the price is for that it was given here. */
  private readonly pricedFor = new Map<string, string>();
  private readonly newestDate = new Latest();

  constructor(
    readonly trip: BookedTrip,
    readonly vehicles: Vehicles,
    /** Settles when both ends of the way are what they will be. */
    private readonly waySettled: () => Promise<void>,
  ) {}

  get minDate(): string | undefined {
    return iso(minDate(this.trip.service.context(), this.trip.row));
  }
  get maxDate(): string | undefined {
    return iso(maxDate(this.trip.service.context()));
  }

  // The day

  /** The back-end has accepted it, and said what it costs. Only a booking is for a day that can be refused. */
  get validFechaRecogida(): boolean {
    return this.fecha ? this.fecha === 'accepted' : !this.trip.isReserva;
  }
  get asksFecha(): boolean {
    return this.fecha === 'asked';
  }
  /** Another one has to be chosen. */
  get lacksFecha(): boolean {
    return !this.validFechaRecogida && !this.asksFecha && this.fecha !== 'waits';
  }

  private get lacksWay(): boolean {
    return this.trip.isReserva && !!missingEnd(this.trip.row);
  }

  /** Whoever books has chosen it, maybe before the page has settled. */
  onFechaRecogidaChange(): void {
    const { trip } = this;
    this.hasFecha = true;
    trip.validationRequired = true;
    if ((trip.isDuplicada || trip.isVuelta) && timeOf(trip.row.recogida) < serverClock.now().getTime()) {
      this.newestDate.begin();
      this.fecha = 'refused';
      return;
    }
    trip.setLlegadaEstimada();
    void this.validateFechaRecogidaToBackend();
  }

  slidechangeConfirmar(): void {
    if ((this.trip.validationRequired && this.validFechaRecogida) || this.fecha === 'waits') {
      void this.validateFechaRecogidaToBackend();
    }
  }

  /** Asks whether the trip can be, and for how much. Only the newest question counts. */
  async validateFechaRecogidaToBackend(silent = false): Promise<void> {
    const { trip } = this;
    const isNewest = this.newestDate.begin();
    this.fecha = 'asked';
    this.fechaRefusal = '';
    let sent: Prestacion[] = [];
    const ask = async () => {
      await this.waySettled();
      if (!isNewest() || this.lacksWay) return undefined;
      trip.validationRequired = false;
      sent = this.vehicles.availablePrestaciones.map((vehicle) => ({ ...vehicle }));
      return trip.service.validateFecha<DateAnswer>(trip.row, silent || trip.hasBegun, (reason) => {
        if (isNewest() && !trip.hasBegun) this.fechaRefusal = reason;
      });
    };
    // What is shown next is measured against the trip as it was stored.
    const asked = Promise.all([ask(), trip.page.noted()]);
    const [answer] = await trip.whileLoading(asked);
    if (!isNewest() || trip.page.isLeft()) return;
    // What was chosen meanwhile may cost something else.
    if (answer && trip.validationRequired) return this.validateFechaRecogidaToBackend(silent);
    trip.validationRequired = !answer;
    this.fecha = answer || trip.hasBegun ? 'accepted' : this.lacksWay ? 'waits' : 'refused';
    if (answer) this.takePrices(answer, sent);
    trip.page.guide();
  }

  private takePrices(answer: DateAnswer, sent: readonly Prestacion[]): void {
    const { trip, vehicles } = this;
    const { pristine, row } = trip.page.record();
    let precioCerradoData: unknown = answer.precioCerradoData ?? null;
    for (const vehicle of vehicles.availablePrestaciones) {
      const key = vehicleKey(vehicle);
      const isSame = (one: Prestacion) => vehicleKey(one) === key;
      const asked = sent.find(isSame);
      const isTouched = (name: keyof Prestacion) =>
        !!vehicles.prestacionForm(vehicle)?.get(name)?.dirty || vehicle[name] !== asked?.[name];
      const offered = priced(vehicle, answer, { addsSuplemento: trip.isAsked('editDestino'), isTouched });
      if (!offered) continue;
      const stored = pristine?.prestaciones?.find(isSame);
      const now = pricedFor(row, vehicle);
      const isAsStored = !!stored && stored.idreg !== NEW && pricedFor(pristine!, stored) === now;
      // What was agreed stands while it is for the same, also where one has come back to that, and what was driven always.
      const isAgreed = isQuoted(vehicle) || isSettled(vehicle);
      const stands = isAgreed || (this.pricedFor.get(key) ?? (isAsStored && now)) === now;
      const isBack = isAsStored && stored.tipoImporte === vehicle.tipoImporte;
      const agreed = stands ? vehicle : isBack && stored;
      const price = agreed ? { ...priceOf(agreed), precioCerrado: offered.precioCerrado } : offered;
      const closed = [agreed, isAsStored && stored].find(isClosed);
      if (closed) {
        price.precioCerrado = closed.importe;
        precioCerradoData = closed === vehicle ? this.precioCerradoData : undefined;
      }
      this.pricedFor.set(key, now);
      vehicles.setPrestacion(vehicle, price);
      // An offer alone is no change of the user's.
      if (stored) stored.precioCerrado = price.precioCerrado;
    }
    this.precioCerradoAndTarifa = answer;
    this.precioCerradoData = precioCerradoData;
    if (precioCerradoData !== undefined) {
      // A newer state of the trip is written into what the row holds.
      trip.write({ precioCerradoData: deepClone(precioCerradoData) });
      if (pristine) Object.assign(pristine, { precioCerradoData });
    }
    row.cuponesUsers = keptCupones(row, answer.cuponesUsers, pristine);
    trip.page.edited();
  }

  /** What others have driven or been paid for meanwhile costs what it does there, whatever was reckoned here. */
  giveBack({ prestaciones = [] }: Servicio): void {
    const stored = this.trip.page.record().pristine?.prestaciones ?? [];
    for (const vehicle of this.vehicles.availablePrestaciones) {
      const [now, before] = [prestaciones, stored].map((all) =>
        all.find((one) => vehicleKey(one) === vehicleKey(vehicle)),
      );
      if (now && before && isSettled(now)) this.vehicles.setPrestacion(vehicle, priceOf(before));
    }
  }

  // Prices

  get terms(): PriceTerms {
    return priceTerms(this.trip.service.context(), this.trip.row, this.precioCerradoAndTarifa);
  }
  /** A quote has been made for the trip: its price is no longer chosen. */
  get hasPresupuesto(): boolean {
    const [first] = this.trip.row.prestaciones ?? [];
    return !!first && isQuoted(first);
  }
  get totalServicio(): number {
    return this.vehicles.availablePrestaciones.reduce((sum, { importe }) => sum + Number(importe ?? 0), 0);
  }
  get mostrarTotal(): boolean {
    const { usaTarifas, mostrarImportesAbonado } = this.terms;
    const { isCallCenter, isFlota } = this.trip.user;
    const mayKnow = mostrarImportesAbonado || isFlota || isCallCenter;
    return usaTarifas && mayKnow && this.totalServicio > 0 && this.vehicles.availablePrestaciones.length > 1;
  }
  mostrarPrecioCerrado(vehicle: Prestacion): boolean {
    const { precioCerradoAndTarifa: offer, precioCerradoData } = this;
    // What was agreed is there, whatever is on offer today.
    const precioCerradoDisponible = offer.precioCerradoDisponible || precioCerradoData === undefined;
    return offersPrecioCerrado(this.terms, { ...offer, precioCerradoDisponible }, vehicle);
  }
  mostrarPrecioTarifa(vehicle: Prestacion): boolean {
    return offersTarifa(this.terms, this.precioCerradoAndTarifa, vehicle);
  }
  mostrarImporte(vehicle: Prestacion): boolean {
    const isOpen = this.validFechaRecogida && vehicle.tipoImporte !== IMPORTE_PRECIO_CERRADO;
    const mayEdit = this.trip.user.hasPermission('servicios.edit.importe');
    return isOpen && mayEdit && !isSettled(vehicle) && this.mostrarPrecioTarifa(vehicle);
  }
  /** The kinds of price to choose among; none where there is no choice. */
  tiposImporte(vehicle: Prestacion): (typeof QUOTE)[] {
    if (this.mostrarPrecioCerrado(vehicle)) return this.hasPresupuesto ? [] : [METER, CLOSED];
    return this.hasPresupuesto ? [QUOTE] : [METER, QUOTE];
  }
  mostrarSelector(vehicle: Prestacion): boolean {
    if (isSettled(vehicle)) return false;
    if (this.mostrarPrecioCerrado(vehicle)) return true;
    const { cliente, isReserva, user } = this.trip;
    const allowPresupuestos = isReserva && !!cliente && user.hasPermission('servicios.allowPresupuestos');
    return allowPresupuestos && this.validFechaRecogida && vehicle.tipoImporte !== IMPORTE_TARIFA;
  }

  togglePrecioCerrado(tipoImporte: number, vehicle: Prestacion): void {
    const { trip, vehicles } = this;
    const prices = choosePrice(vehicles.availablePrestaciones, vehicle, tipoImporte);
    for (const [one, price] of prices) vehicles.setPrestacion(one, price);
    // The answer under way is about the kind that was chosen before.
    trip.validationRequired ||= this.asksFecha;
  }

  onIonBlurImporte(vehicle: Prestacion): void {
    if (`${vehicle.importe ?? ''}` === '') this.vehicles.setPrestacion(vehicle, { importe: 0, total: 0 });
  }

  // Coupons

  get cupones(): CuponUser[] {
    return knownCupones(this.trip.row, this.precioCerradoAndTarifa.cuponesUsers);
  }
  get selectedCupones(): CuponUser[] {
    return this.cupones.filter(isApplied);
  }
  readonly isImporte = isImporte;

  toggleCupones(): void {
    const { expand } = this.servicioUI;
    expand.cupones = !expand.cupones;
  }

  /** Chooses among the client's coupons; who has none types the code of one. */
  async asignarCupon(): Promise<void> {
    const { trip } = this;
    const chosen = this.cupones.length ? await this.chooseCupones() : await this.addCupon();
    if (!chosen) return;
    const { pristine, row } = trip.page.record();
    row.cuponesUsers = applyCupones(row, chosen, ({ checked }) => !!checked, pristine);
    // The answer under way knows nothing of them.
    trip.validationRequired ||= this.asksFecha;
    trip.page.edited();
  }

  private chooseCupones() {
    const { row, service } = this.trip;
    const selected = this.selectedCupones.map(({ idreg }) => idreg);
    return openPage<CuponUser[]>(service, 'mi-perfil/cupones', {
      present: 'modal',
      inputs: { initializeMultiselect: { selected, idServicio: row.idreg } },
    });
  }

  private async addCupon(): Promise<CuponUser[] | undefined> {
    const added = await this.cuponesService.addCupon(this.trip.row.idreg);
    return added ? [{ ...added, checked: true }] : undefined;
  }
}
