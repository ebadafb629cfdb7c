import { UpperCasePipe } from '@angular/common';
import { ChangeDetectorRef, Component, inject, ViewChild, ViewEncapsulation } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { InfoVuelosService } from '@app/info-vuelos/info-vuelos.service';
import type { Direccion } from '@app/mapas/direccion.model';
import { HumanDurationPipe } from '@app/mapas/shared/human-duration.pipe';
import { MapComponent } from '@app/mapas/shared/map.component';
import { PlaceListComponent } from '@app/mapas/shared/place-list.component';
import { SearchAddressComponent } from '@app/mapas/shared/search-address.component';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { TalkButtons } from '@app/voice-ip/shared/talk-buttons.component';
import { QUESTIONS } from '@core/base/page-focus';
import { CONDUCTOR_OCUPADO } from '@core/constants/drivers';
import { UBICACION_AEROPUERTO } from '@core/constants/places';
import { TIPO_SERVICIO_PARADA, TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { LocalizePipe } from '@core/localization/localize.pipe';
import type { Timer } from '@core/base/abstract-component';
import { expectKeys, keepKeysUntil, takeKeys } from '@core/base/type-ahead';
import { FIELDS } from '@core/base/typing';
import type { SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import type { RowPatchOptions } from '@core/pages/detail/detail-form';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { PageHeader } from '@core/pages/header/page-header.component';
import { fullName } from '@core/util/text';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { BookingPrice } from './booking-price.component';
import { BookingVehicle } from './booking-vehicle.component';
import { type End, ENDS, otherEnd } from './reglas/direcciones';
import { metaFieldPrefix, readTrazabilidad } from './reglas/trazabilidad';
import { ReservaPrecios } from './reserva-precios';
import type { AddressSearch } from './reserva-recorrido';
import { stopFor } from './step-keys';

const TITLES = new Map([
  [TIPO_SERVICIO_RESERVA, 'reservar.reserva'],
  [TIPO_SERVICIO_SOLICITUD, 'reservar.solicitud'],
  [TIPO_SERVICIO_PARADA, 'home.servicio_parada'],
]);

export const SLIDE_PRESTACIONES = 0;
export const SLIDE_RECORRIDO = 1;
export const SLIDE_CONFIRMAR = 2;

/** What gives the focus back when it has gone. */
/** Milliseconds within which what lay over the page gives the focus back. */
const A_MOMENT = 600;
/** Time for the last page to go before the next one comes. */
const NEXT_PAGE = 300;
/** Milliseconds within which whoever types without looking presses the next key. */
const A_BREATH = 300;

const wayOf = (row: Servicio) => ENDS.map((end) => row[`${end}IdUbicacion`]).join();

/**
 * A trip in three steps: who travels, from where to where, when and for how much. In layers, each on the one before:
 * the trip (`ReservaRecord`), its vehicles (`ReservaVehiculos`), the way (`ReservaMapa`), the addresses (`ReservaRecorrido`),
 * day and price (`ReservaPrecios`), and here the steps and the end.
 *
 * It is worked with a caller on the line: after each answer the focus is on the next question.
 */
@Component({
  selector: 'app-reservar',
  imports: [
    ...FormControlsBarrel,
    BookingPrice,
    BookingVehicle,
    ExpandButtonComponent,
    ExpandedDirective,
    HumanDurationPipe,
    IonContent,
    IonSpinner,
    LocalizePipe,
    MapComponent,
    PageHeader,
    PlaceListComponent,
    ReactiveFormsModule,
    RowIcon,
    SearchAddressComponent,
    TalkButtons,
    TranslatePipe,
    UpperCasePipe,
  ],
  templateUrl: './reservar.page.html',
  styleUrl: './reservar.page.css',
  host: { class: 'guided' },
  encapsulation: ViewEncapsulation.None,
})
export class ReservarPage extends ReservaPrecios {
  readonly steps = ['vehiculo', 'recorrido', 'confirmacion'];
  readonly stepNames = ['generic.vehiculo', 'maps.recorrido', 'servicios.confirmar'];
  readonly stepIcons = ['car-sport', 'location', 'checkmark-circle'];
  readonly ends = ENDS;
  /** The fields of a trip by its ends. */
  readonly idUbicacion = { recogida: 'recogidaIdUbicacion', destino: 'destinoIdUbicacion' } as const;
  readonly seleccion = { recogida: 'recogidaSeleccion', destino: 'destinoSeleccion' } as const;
  readonly trackingNum = { recogida: 'recogidaTrackingNum', destino: 'destinoTrackingNum' } as const;
  readonly observaciones = { recogida: 'recogidaObservaciones', destino: 'destinoObservaciones' } as const;
  readonly fullName = fullName;
  readonly metaFieldPrefix = metaFieldPrefix;
  protected readonly MINUTES = '0,5,10,15,20,25,30,35,40,45,50,55';
  slideIndex = SLIDE_PRESTACIONES;
  /** What the header's cross closes is asked about first. */
  protected readonly headed = {
    presence: this.presence,
    contrastarTitulos: false,
    close: () => this.cancelarReserva(),
  };

  private readonly redraw = inject(ChangeDetectorRef);
  @ViewChild(SearchAddressComponent) private searchField?: SearchAddressComponent;

  get title(): string {
    return TITLES.get(this.row.tipo) ?? 'home.servicio_calle';
  }
  get helpEntity(): string {
    return `reservar-${this.steps[this.slideIndex]}`;
  }
  get canConfirm(): boolean {
    const isValid = this.frm.valid && this.validPrestaciones && this.validRecogida && this.validDestino;
    return isValid && this.validFechaRecogida && (this.isNew || this.hasChanges) && !this.isBusy;
  }
  get isBusy(): boolean {
    return !!this.loading || this.isSaving;
  }

  override async getRow(options: LoadRowOptions = {}): Promise<Servicio> {
    const row = await super.getRow(options);
    if (this.destroyed) return row;
    this.loadPrestaciones(row);
    const isCopy = this.isNew && (this.isDuplicada || this.isVuelta);
    if (!row.prestaciones?.length) this.insertPrestacion();
    this.initTrazabilidad();
    this.updateMarkers();
    // Only a booking is for a day that can be refused.
    this.validFechaRecogida = !this.isReserva;
    if (isCopy) void this.checkRecorrido();
    else if (!this.isNew) void this.checkStored();
    else if (this.initial.persona) this.initializePersona(this.initial.persona);
    else this.fillPasajero();
    void this.opened.then(() => this.begin(isCopy));
    return row;
  }

  /** What a stored trip costs today; one that was opened for its destination then asks for that. */
  private async checkStored(): Promise<void> {
    await this.validateFechaRecogidaToBackend();
    if (this.editDestino && !this.destroyed) await this.focusDireccion('destino');
  }

  private begin(isCopy: boolean): void {
    const { recogidaSeleccion, destinoSeleccion } = this.row;
    // The flight is another one.
    const fliesBack = this.isVuelta && [recogidaSeleccion, destinoSeleccion].includes(UBICACION_AEROPUERTO);
    const isOnTheWay = this.isNew && !isCopy && !this.isReserva && !this.recogidaEnDireccionUsuario;
    const isRoute = fliesBack || isOnTheWay || this.editDestino;
    if (isRoute && this.slideEnabled(SLIDE_RECORRIDO)) this.slideTo(SLIDE_RECORRIDO);
    else this.guide(true);
    if (this.isVuelta && !fliesBack) void this.validateFechaRecogidaToBackend(true);
  }

  /** Nothing lies over the page any more. */
  private opened = Promise.resolve();

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    const { service } = this;
    this.opened = service.dismissLoader(service.reservarLoader);
    service.reservarLoader = undefined;
  }

  /** An address search that is open counts as begun. */
  protected override get isBegun(): boolean {
    return !!this.search || super.isBegun;
  }

  /** What others have stored reaches vehicles, references, map and price as well. */
  protected override mergeRefreshed(newest: Servicio, options: RowPatchOptions): void {
    const { row, frm } = this;
    const isSameCliente = newest.idCliente === row.idCliente;
    if (isSameCliente) {
      const values = readTrazabilidad(this.trazabilidadFields, newest.trazabilidad);
      const named = this.trazabilidadFields.map((name, at) => [metaFieldPrefix + name, values[at]]);
      Object.assign(newest, Object.fromEntries(named));
    }
    const way = wayOf(row);
    super.mergeRefreshed(newest, options);
    if (row.idCliente !== newest.idCliente) void this.resolveAtributosDefinitions(row);
    else if (!isSameCliente) {
      this.removeTrazabilidad();
      row.trazabilidad = newest.trazabilidad;
      this.initTrazabilidad();
    }
    this.loadPrestaciones(row);
    if (this.availablePrestaciones.length !== Number(frm.value.numVehiculos)) this.renumerarVehiculos();
    this.updateMarkers();
    if (this.isSaving) return;
    if (wayOf(row) !== way) void this.checkRecorrido();
    void this.validateFechaRecogidaToBackend();
  }

  // Steps

  slideEnabled(index: number): boolean {
    if (index === SLIDE_PRESTACIONES) return true;
    if (!this.validPrestaciones) return false;
    return (
      index === SLIDE_RECORRIDO || (index === SLIDE_CONFIRMAR && this.isWayAnswered && !this.lacksFlight)
    );
  }
  private get lacksFlight(): boolean {
    return !!this.row.recogidaIdUbicacion && !this.validRecogida;
  }
  nextSlide(): void {
    if (this.slideIndex < SLIDE_CONFIRMAR) this.slideTo(this.slideIndex + 1);
  }
  previousSlide(): void {
    if (this.slideIndex) this.slideTo(this.slideIndex - 1);
  }

  slideTo(index: number): void {
    if (!this.slideEnabled(index)) return;
    this.search?.answer();
    this.geocodeResults = undefined;
    this.pick = this.asksPoint = undefined;
    this.slideIndex = index;
    const { expand } = this.servicioUI;
    expand.recogida = expand.destino = this.user.isCliente;
    for (const vehicle of this.availablePrestaciones) this.prestacionUI(vehicle)!.expand.pasajero = false;
    if (index === SLIDE_RECORRIDO) this.slidechangeRecorrido();
    if (index === SLIDE_CONFIRMAR) this.slidechangeConfirmar();
    this.guide(true);
  }

  // The keyboard

  /**
   * Puts the focus on the next question: at once when the last one was answered (`goesOn`), whatever is still being worked
   * out, and otherwise only where nobody has begun anything. For a moment it stays with it: what lay over the page gives
   * the focus back to where it was.
   */
  override guide(goesOn = false): void {
    clearTimeout(this.guiding);
    let until = Infinity;
    const { activeElement: from } = document;
    const look = () => {
      // Somebody types by now.
      if (document.activeElement !== from && document.activeElement?.matches(FIELDS)) goesOn = false;
      if (this.focusNext(goesOn)) {
        goesOn = false;
        until = Math.min(until, Date.now() + A_MOMENT);
      }
      if (Date.now() < until) this.guiding = this.later(A_MOMENT / 10, look);
    };
    // The very next key is for the next question, which has to be there.
    if (goesOn) this.redraw.detectChanges();
    this.zone.runOutsideAngular(() => (goesOn ? look() : (this.guiding = this.later(0, look))));
    if (!goesOn || this.search) return;
    // A field that is still being drawn gets its keys a moment later.
    const patience = Date.now() + A_MOMENT;
    void keepKeysUntil(() => !goesOn || Date.now() > patience).then((isThere) => {
      if (isThere) void takeKeys(this.elementRef.nativeElement);
    });
  }
  private guiding?: Timer;

  /** The next question, and not whatever comes first. */
  override focusToDo(): boolean {
    return this.focusNext(true);
  }

  private focusNext(goesOn: boolean): boolean {
    const host = this.elementRef.nativeElement;
    if (this.search || host.closest('[aria-hidden=true]') || document.querySelector(QUESTIONS)) return false;
    const { activeElement: active } = document;
    const isFree = !active || active === document.body || active.matches('.map-ground');
    const { asksPoint } = this;
    if (asksPoint && !goesOn) {
      // Somebody may be about to type on.
      if (this.typing.idle < A_BREATH) return false;
      this.zone.run(() => void this.textSearchDireccion(asksPoint));
      return true;
    }
    if (!isFree && !goesOn) return true;
    const next = host.querySelector<HTMLButtonElement>(`.step:not([inert]) ${this.nextQuestion}`);
    next?.focus();
    return !!next && !next.disabled;
  }

  private get nextQuestion(): string {
    switch (this.slideIndex) {
      case SLIDE_PRESTACIONES:
        return this.validPrestaciones ? '#nextSlideToRecorrido' : '.passenger button';
      case SLIDE_RECORRIDO: {
        if (this.geocodeResults) return 'place-list button';
        const end = this.pick ?? this.openEnd;
        if (this.asksFlight || (!end && this.lacksFlight)) return '#recogidaTrackingNum input';
        if (end) return `#${end}`;
        return this.isOrdered ? '#nextSlideToConfirmar' : '#iniciar';
      }
      default: {
        // A day that was chosen stands, also while an address is missing by which it could be judged.
        const isRefused = !this.validFechaRecogida && !this.asksFecha && !this.lacksWay;
        if (isRefused || (this.isVuelta && !this.hasFecha)) return '#fechaRecogida button';
        const empty = this.trazabilidadFields.findIndex((name) => !this.frm.value[metaFieldPrefix + name]);
        return empty >= 0 ? `.reference:nth-of-type(${empty + 1}) input` : '#saveRowButton';
      }
    }
  }

  /** The day stands: on with what is asked beside it, whatever it will cost. */
  protected onFechaAccepted(): void {
    this.onFechaRecogidaChange();
    this.guide(true);
  }

  /** A figure says how many taxis it takes. */
  private setVehicles(count: number): void {
    if (!this.isOrdered || count > this.maxVehiculos) return;
    while (this.availablePrestaciones.length < count) this.addPrestacion();
    while (this.availablePrestaciones.length > count) this.removePrestacion();
  }

  /** The first step's questions are reached by arrows and letters; Enter on a need goes on. */
  protected onStepKey(event: KeyboardEvent): void {
    const from = event.target as HTMLElement;
    const isWriting =
      from.closest('textarea') || (from.closest('input') && !/^Arrow(Up|Down)$/.test(event.key));
    if (isWriting || event.ctrlKey || event.altKey || event.metaKey) return;
    if (/^[1-9]$/.test(event.key)) return this.setVehicles(Number(event.key));
    const goesOn = event.key === 'Enter' && !!from.closest('ion-checkbox, ion-toggle');
    const next = stopFor(event.key, event.currentTarget as HTMLElement, from);
    if (!goesOn && !next) return;
    event.preventDefault();
    if (goesOn) this.nextSlide();
    else next?.focus();
  }

  /** Whoever types on an address searches for another one: the letter falls into the field that opens. */
  protected onEndKey(event: KeyboardEvent, end: End): void {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (key.length > 1 || key === ' ' || ctrlKey || altKey || metaKey || this.recorridoFormDisabled) return;
    event.preventDefault();
    void this.textSearchDireccion(end, { initText: '' });
    this.redraw.detectChanges();
    this.searchField?.begin(key);
  }

  /** A figure typed on "next" is for the day: the step before has taken a key that was meant for this one. */
  protected onNextKey({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
    if (!/^\d$/.test(key) || ctrlKey || altKey || metaKey) return;
    this.nextSlide();
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  }

  /** Whoever types past the points of a station has gone on with the other end. */
  protected onPointKey(event: KeyboardEvent, { end, options, answer }: AddressSearch): void {
    const next = otherEnd(end);
    const isPoint = options.zona && !(event.target as HTMLElement).matches('input');
    if (!isPoint || event.key.length > 1 || event.key === ' ' || this.isAnswered(next)) return;
    answer();
    this.zonas[end] = options.zona;
    this.onEndKey(event, next);
  }

  /** With the mouse one says which end is meant, with the keyboard what it is to be. */
  protected onEndClick(event: MouseEvent, end: End): void {
    void (event.detail ? this.focusDireccion(end) : this.textSearchDireccion(end));
  }

  protected onFlightEnter(event: Event): void {
    event.preventDefault();
    this.asksFlight = false;
    this.guide(true);
  }

  /** From one reference to the next, and from the last to "confirm". */
  protected onReferenceEnter(event: Event): void {
    // The same press would book.
    event.preventDefault();
    const stops = [
      ...this.elementRef.nativeElement.querySelectorAll<HTMLElement>('.reference input, #saveRowButton'),
    ];
    stops[stops.indexOf(event.target as HTMLElement) + 1]?.focus();
  }

  // The end

  override async saveRow(row?: Servicio | null, options: SaveRowOptions = {}): Promise<Servicio | number> {
    const { isNew, service } = this;
    const answer = (await super.saveRow(row ?? this.row, options))!;
    // The vehicles have keys of their own now.
    this.loadPrestaciones(this.row);
    if (options.navigateBackOnSave === false) return answer;
    if (!isNew) {
      service.calendars?.updateReserva(this.row);
      await this.close();
      return answer;
    }
    service.calendars?.createReserva(this.row);
    if (typeof answer !== 'number' && answer.puedeProgramarVuelta) {
      await this.alertProgramarVuelta(answer);
      return answer;
    }
    const done = this.isReserva ? 'reserva.reservaRealizada' : 'reserva.solicitudRealizada';
    if (this.isOrdered) {
      const booked = typeof answer !== 'number' && service.booked(answer, this.placeText('recogida'));
      void this.showToast({ header: done, duration: 6000, ...booked });
    }
    await this.close();
    const id = typeof answer === 'number' ? answer : answer.idreg;
    if (!this.isOrdered) this.goOn(() => service.navegarServicio(Number(id)));
    return answer;
  }

  /** Whoever leaves with a booking that can't be made is asked whether to drop it. */
  override canSaveChanges(): boolean {
    return super.canSaveChanges() && this.canConfirm;
  }

  /** Whether all is said, though not all of it is checked. */
  protected get isConfirming(): boolean {
    return this.isSaving || this.confirms;
  }
  private confirms = false;
  protected get canPressConfirm(): boolean {
    const isBeingChecked = !!this.loading && this.asksFecha && this.isWayAnswered && this.validPrestaciones;
    // What is missing is asked for then.
    return this.canConfirm || ((isBeingChecked || !!this.pointless) && !this.isConfirming);
  }

  /**
   * Books as soon as everything said has been checked, and otherwise leads to what is missing. What goes wrong is told by
   * the page; whoever presses "confirm" has nothing more to do about it.
   */
  protected async confirm(): Promise<void> {
    if (this.isConfirming) return;
    this.confirms = true;
    await this.allAnswered();
    this.confirms = false;
    if (this.destroyed) return;
    const { pointless } = this;
    if (this.canConfirm) {
      await this.saveRow().catch((error: unknown) => console.warn(`${this.selector}: not saved =>`, error));
    } else if (pointless) {
      this.slideTo(SLIDE_RECORRIDO);
      void this.textSearchDireccion(pointless);
    } else if (this.slideEnabled(SLIDE_CONFIRMAR)) this.guide(true);
    else this.slideTo(SLIDE_RECORRIDO);
  }

  async alertProgramarVuelta(trip: Servicio): Promise<void> {
    const wants =
      !trip.idServicioAnterior &&
      (await this.showAlert({
        header: 'reservar.quiere_programar_vuelta',
        ...this.service.booked(trip, this.placeText('recogida')),
        YesNo: true,
        isRisky: true,
        cssClass: 'offers',
      }));
    // What is typed now is for the way back, and not for the page below.
    if (wants) expectKeys({ hasEnter: true, selector: 'app-reservar' });
    await this.close();
    if (wants) this.goOn(() => this.service.programarVuelta(trip));
  }

  /** With another page, once this one has gone. */
  private goOn(open: () => Promise<unknown>): void {
    setTimeout(() => this.isSessionOver() || void open(), NEXT_PAGE);
  }

  /** A driver sets off: his own state says so too. */
  async iniciar(): Promise<void> {
    try {
      await this.saveRow();
    } catch {
      // The driver has read why, and is still free.
      return;
    }
    await this.user.updateProveedor({ disponible: CONDUCTOR_OCUPADO, fueraServicio: false });
  }

  async cancelarReserva(): Promise<void> {
    const question = {
      header: 'reservar.cancelarReserva',
      message: 'reservar.cancelarReservaMessage',
      YesNo: true,
      isRisky: true,
    };
    if (this.isNew && !(await this.showAlert(question))) return;
    this.frm.markAsPristine();
    await this.close();
  }

  getInfoVuelo(end: End): Promise<void> {
    const { row } = this;
    return this.injector.get(InfoVuelosService).openFlight(end, row[`${end}TrackingNum`], row.recogida);
  }

  // What the screen shows

  paymentIcon(vehicle: Prestacion): string | undefined {
    return this.service.paymentIcon(vehicle, this.cliente);
  }
  protected get clienteName(): string {
    return fullName(this.usuario) || (this.empresa?.razonSocial ?? '');
  }
  protected placeText(end: End): string {
    const known = this.sought[end] ?? this.zonas[end]?.descripcion;
    return known || this.row[`${end}Direccion`] || this.row[`${end}Ubicacion`]?.direccion || '';
  }
  protected emptyText(end: End): string {
    const isSought = this.isLocating && end === 'recogida';
    return isSought ? 'reservar.geolocalizando' : `reservar.indique_direccion_${end}`;
  }
  protected placeName(end: End): string {
    return this.row[`${end}Descripcion`] || this.row[`${end}Ubicacion`]?.descripcion || '';
  }
  protected readonly addressText = ({ direccion, ubicacion }: Direccion) => direccion || ubicacion?.direccion;
}
