import { UpperCasePipe } from '@angular/common';
import { ChangeDetectorRef, Component, inject, Input, ViewChild, ViewEncapsulation } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { InfoVuelosService } from '@app/info-vuelos/info-vuelos.service';
import { HumanDurationPipe } from '@app/mapas/shared/human-duration.pipe';
import { MapComponent } from '@app/mapas/shared/map.component';
import { PlaceListComponent } from '@app/mapas/shared/place-list.component';
import { SearchAddressComponent } from '@app/mapas/shared/search-address.component';
import { MiPerfilService } from '@app/mi-perfil/mi-perfil.service';
import { clienteName } from '@app/servicios/reglas/display';
import { isCancelled } from '@app/servicios/reglas/times';
import { metaFieldPrefix, readTrazabilidad } from '@app/servicios/reglas/trazabilidad';
import { newcomers } from '@app/servicios/reglas/vehicles';
import type { Servicio } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { TalkButtons } from '@app/voice-ip/shared/talk-buttons.component';
import { RowGoneError } from '@core/api/api-error';
import { QUESTIONS } from '@core/base/page-focus';
import { CONDUCTOR_OCUPADO } from '@core/constants/drivers';
import { UBICACION_AEROPUERTO } from '@core/constants/places';
import { TIPO_SERVICIO_PARADA, TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { FIVE_MINUTES } from '@core/controls/datetime/offered-dates';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { LocalizePipe } from '@core/localization/localize.pipe';
import type { Timer } from '@core/base/abstract-component';
import type { AlertOptions } from '@core/base/abstract-base-class';
import { mayTakeFocus } from '@core/base/panel-window';
import { expectKeys, keepKeysUntil, takeKeys } from '@core/base/type-ahead';
import { FIELDS, Typing } from '@core/base/typing';
import { NEW } from '@core/entity/entity-schema';
import {
  AbstractDetailComponent,
  KeptBack,
  type SaveRowOptions,
} from '@core/pages/detail/abstract-detail.component';
import type { RowPatchOptions } from '@core/pages/detail/detail-form';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { PageHeader } from '@core/pages/header/page-header.component';
import { rowActionsOf } from '@core/realtime/row-actions';
import { WebsocketService } from '@core/realtime/websocket.service';
import { deepClone } from '@core/util/deep';
import { serverClock } from '@core/util/server-clock';
import { fullName } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom, ReplaySubject, Subject } from 'rxjs';
import { BookedTrip, PICKUP_FIXED, type ReservarInitialization } from './booked-trip';
import { BookingPrice } from './booking-price.component';
import { BookingVehicle } from './booking-vehicle.component';
import { type End, ENDS, otherEnd } from './reglas/ends';
import { Price } from './price';
import { reservasSchema } from './reservas.schema';
import { stopFor, typed } from './step-keys';
import { Vehicles } from './vehicles';
import { type AddressSearch, Way } from './way';
import { WayMap } from './way-map';

const TITLES = new Map([
  [TIPO_SERVICIO_RESERVA, 'reservar.reserva'],
  [TIPO_SERVICIO_SOLICITUD, 'reservar.solicitud'],
  [TIPO_SERVICIO_PARADA, 'home.servicio_parada'],
]);

export const SLIDE_PRESTACIONES = 0;
export const SLIDE_RECORRIDO = 1;
export const SLIDE_CONFIRMAR = 2;

/** What lay over the page gives the focus back within this time. */
const FOCUS_BACK_WITHIN_MS = 600;
const LOOK_EVERY_MS = 60;
const FIELD_DRAWN_WITHIN_MS = 600;
/** The last page goes before the next one comes. */
const PAGE_GONE_AFTER_MS = 300;
/** Whoever types without looking presses the next key within this time. */
const NEXT_KEY_WITHIN_MS = 300;

const DROP = { header: 'reservar.cancelarReserva', message: 'reservar.cancelarReservaMessage' };

const wayOf = (row: Servicio) => ENDS.map((end) => row[`${end}IdUbicacion`]).join();

/**
 * A trip in three steps: who travels, from where to where, when and for how much. It is put together from parts, each
 * with what it knows; here are the steps, the keys and the end, and what follows from what.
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
  host: { class: 'guided', '(pointerdown)': 'hasChosen = true', '(keydown.tab)': 'hasChosen = true' },
  encapsulation: ViewEncapsulation.None,
})
export class ReservarPage extends AbstractDetailComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  override readonly schema = reservasSchema;
  readonly trip = new BookedTrip(
    {
      record: () => ({ row: this.row, frm: this.frm, pristine: this.pristine }),
      noted: () => firstValueFrom(this.noted, { defaultValue: undefined }),
      edited: () => this.loaded && this.markAsDirty(),
      guide: (goesOn) => this.guide(goesOn),
      isLeft: () => this.destroyed,
    },
    this,
  );
  readonly vehicles = new Vehicles(this.trip);
  readonly way = new Way(this.trip, {
    drawn: () => this.map.draw(),
    // There is no step after this one that would ask what it costs.
    complete: () => this.trip.isOrdered || void this.price.validateFechaRecogidaToBackend(),
  });
  readonly map = new WayMap(this.way);
  readonly price = new Price(this.trip, this.vehicles, () => this.way.settled());

  readonly steps = ['vehiculo', 'recorrido', 'confirmacion'];
  readonly stepNames = ['generic.vehiculo', 'maps.recorrido', 'servicios.confirmar'];
  readonly stepIcons = ['car-sport', 'location', 'checkmark-circle'];
  protected readonly clienteName = clienteName;
  protected readonly ends = ENDS;
  protected readonly UBICACION_AEROPUERTO = UBICACION_AEROPUERTO;
  protected readonly metaFieldPrefix = metaFieldPrefix;
  protected readonly MINUTES = FIVE_MINUTES;
  slideIndex = SLIDE_PRESTACIONES;
  /** What the header's cross closes is asked about first. */
  protected readonly headed = {
    presence: this.presence,
    contrastarTitulos: false,
    close: () => this.cancelarReserva(),
  };

  private readonly typing = inject(Typing);
  private readonly redraw = inject(ChangeDetectorRef);
  @ViewChild(SearchAddressComponent) private searchField?: SearchAddressComponent;

  constructor() {
    super();
    const ws = inject(WebsocketService);
    // Only in the trips' room one hears what others do.
    this.follow(rowActionsOf(ws, 'servicios'), () => undefined);
    this.follow(serverClock.corrected, () => this.trip.renewPresent());
    this.follow(ws.serviciosSubject, (trip) => void this.onServicioNotifiedByWebsocket(trip));
  }

  @Input() set initialization(initialization: ReservarInitialization | null | undefined) {
    this.trip.initial = initialization ?? {};
    this.callCenter ||= this.trip.initial.callCenter === true;
  }

  get title(): string {
    return TITLES.get(this.row.tipo) ?? 'home.servicio_calle';
  }
  /** With several callers one reads in every step whose booking it is. */
  get forWhom(): string {
    const { trip, vehicles } = this;
    const [vehicle] = vehicles.availablePrestaciones;
    if (!vehicle || trip.user.isCliente) return '';
    return fullName(vehicles.pasajero(vehicle, 0)) || clienteName(trip.cliente);
  }
  get helpEntity(): string {
    return `reservar-${this.steps[this.slideIndex]}`;
  }
  get canConfirm(): boolean {
    const { price, vehicles, way } = this;
    const isValid = this.frm.valid && vehicles.validPrestaciones && way.validRecogida && way.validDestino;
    const isBusy = this.trip.loading || this.isSaving;
    return isValid && price.validFechaRecogida && (this.isNew || this.hasChanges) && !isBusy;
  }

  // Loading

  override async requestRow(options: LoadRowOptions = {}): Promise<Servicio> {
    // The screen that handed it over goes on showing its own.
    return deepClone(await super.requestRow(options));
  }

  override async resolveRow(options: LoadRowOptions = {}): Promise<Servicio> {
    const row = await super.resolveRow(options);
    return this.isNew || row.idreg === NEW ? row : this.trip.resolved(row);
  }
  override adding = (row: Servicio) => {
    const { service, trip } = this;
    trip.initial = { cliente: this.takeFrom(service, 'cliente'), ...trip.initial };
    return trip.adding(row);
  };
  override opening = (row: Servicio) => this.trip.opening(row);
  override mapping = (row: Servicio) => this.trip.mapping(row);

  override async getRow(options: LoadRowOptions = {}): Promise<Servicio> {
    const row = await super.getRow(options);
    if (this.destroyed) return row;
    const { trip, vehicles, way } = this;
    vehicles.loadPrestaciones();
    const isCopy = this.isNew && (trip.isDuplicada || trip.isVuelta);
    if (!row.prestaciones?.length) vehicles.insertPrestacion();
    trip.initTrazabilidad();
    way.updateMarkers();
    if (isCopy) void way.checkRecorrido();
    else if (!this.isNew) void this.checkStored();
    else if (trip.initial.persona) vehicles.initializePersona(trip.initial.persona);
    else vehicles.fillPasajero();
    void this.opened.then(() => this.begin(isCopy));
    return row;
  }

  private readonly noted = new ReplaySubject<void>(1);

  override setPristineRow(row?: Servicio | null): void {
    super.setPristineRow(row);
    this.noted.next();
  }

  /** What a stored trip costs today; one that was opened for its destination then asks for that. */
  private async checkStored(): Promise<void> {
    await this.price.validateFechaRecogidaToBackend();
    if (this.trip.isAsked('editDestino') && !this.destroyed) await this.way.focusDireccion('destino');
  }

  private begin(isCopy: boolean): void {
    const { price, trip } = this;
    const { recogidaSeleccion, destinoSeleccion } = this.row;
    // The flight is another one.
    const fliesBack = trip.isVuelta && [recogidaSeleccion, destinoSeleccion].includes(UBICACION_AEROPUERTO);
    const isKnown = isCopy || trip.isReserva || trip.isAsked('recogidaEnDireccionUsuario');
    const isRoute = fliesBack || (this.isNew && !isKnown) || trip.isAsked('editDestino');
    if (isRoute && this.slideEnabled(SLIDE_RECORRIDO)) this.slideTo(SLIDE_RECORRIDO);
    else this.guide(true);
    if (trip.isVuelta && !fliesBack) void price.validateFechaRecogidaToBackend(true);
    if (trip.isVuelta) void this.checkWayBack();
  }

  private async checkWayBack(): Promise<void> {
    if (await this.way.picksUp()) return;
    this.slideTo(SLIDE_RECORRIDO);
    await this.way.focusDireccion('recogida');
  }

  /** Nothing lies over the page any more. */
  private opened = Promise.resolve();

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.uncovered.next();
    this.opened = this.dismissLoader(this.takeFrom(this.service, 'reservarLoader'));
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.uncovered.complete();
    this.noted.complete();
  }

  /**
   * Somebody else has changed the trip. What was begun here stays, on top of what the other one has stored; otherwise
   * there is nothing to stay for.
   */
  async onServicioNotifiedByWebsocket({ idreg }: { idreg: unknown }): Promise<void> {
    if (idreg !== this.row.idreg || this.isSaving) return;
    void this.showAlert({ header: 'common.Atencion', message: 'servicio.externalModified' });
    // Something is typed, or being chosen, that would go with the page.
    if (this.way.search || this.hasUnsavedChanges() || !this.isInFront) {
      await this.readAgain();
      if (!this.isGone && this.hasUnsavedChanges())
        void this.showToast({ message: 'reservar.cambiosConservados', duration: 5000 });
      return;
    }
    this.frm.markAsPristine();
    this.setPristineRow(null);
    await this.close();
  }

  /** What others have stored reaches vehicles, references, map and price as well. */
  protected override mergeRefreshed(newest: Servicio, options: RowPatchOptions): void {
    const { frm, price, row, trip, vehicles, way } = this;
    const isSameCliente = newest.idCliente === row.idCliente;
    if (isSameCliente) Object.assign(newest, readTrazabilidad(trip.trazabilidadFields, newest.trazabilidad));
    const before = wayOf(row);
    const gone = vehicles.goneFrom(newest);
    const isLate = trip.takesPickupBack(newest);
    price.giveBack(newest);
    super.mergeRefreshed(newest, options);
    if (gone) this.tellGone(gone);
    if (isLate && this.isSaving) this.isSentLate = true;
    else if (isLate) void this.showAlert({ header: 'common.Atencion', message: PICKUP_FIXED });
    if (row.idCliente !== newest.idCliente) void trip.resolveAtributosDefinitions(row);
    else if (!isSameCliente) {
      trip.removeTrazabilidad();
      row.trazabilidad = newest.trazabilidad;
      trip.initTrazabilidad();
    }
    vehicles.loadPrestaciones();
    if (vehicles.availablePrestaciones.length !== Number(frm.value.numVehiculos))
      vehicles.renumerarVehiculos();
    way.updateMarkers();
    if (this.isSaving && !isLate) return;
    if (isLate || wayOf(row) !== before) void way.checkRecorrido();
    void price.validateFechaRecogidaToBackend();
  }

  /** The pickup was given back just as it was to be saved: first one has to read that. */
  private isSentLate = false;

  /** Somebody else has taken vehicles out of the booking: whoever changes it must not count on them. */
  private tellGone(vehiculos: string): void {
    const message = { message: 'reservar.vehiculosQuitados', interpolateMessage: { vehiculos } };
    void this.showAlert({ header: 'common.Atencion', ...message });
  }

  // Steps

  slideEnabled(index: number): boolean {
    if (index === SLIDE_PRESTACIONES) return true;
    const { vehicles, way } = this;
    if (!vehicles.validPrestaciones) return false;
    return index === SLIDE_RECORRIDO || (index === SLIDE_CONFIRMAR && !way.openEnd && !way.lacksFlight);
  }
  nextSlide(): void {
    if (this.slideIndex < SLIDE_CONFIRMAR) this.slideTo(this.slideIndex + 1);
  }
  previousSlide(): void {
    if (this.slideIndex) this.slideTo(this.slideIndex - 1);
  }

  slideTo(index: number): void {
    if (!this.slideEnabled(index)) return;
    const { price, trip, vehicles, way } = this;
    way.rest();
    this.slideIndex = index;
    const { expand } = price.servicioUI;
    expand.recogida = expand.destino = trip.user.isCliente;
    vehicles.fold();
    if (index === SLIDE_RECORRIDO) way.slidechangeRecorrido();
    // What others have stored is priced as it comes in.
    if (index === SLIDE_CONFIRMAR && !this.refreshing) price.slidechangeConfirmar();
    this.guide(true);
  }

  // The keyboard

  /**
   * Puts the focus on the next question: at once when the last one was answered (`goesOn`), whatever is still being worked
   * out, and otherwise only where nobody has begun anything. For a moment it stays with it: what lay over the page gives
   * the focus back to where it was.
   */
  guide(goesOn = false): void {
    clearTimeout(this.guiding);
    // Confirmed, it goes on by itself: the keys are meant for the next one.
    const host = this.elementRef.nativeElement;
    if (this.presence.isCovered || !(host.contains(document.activeElement) || mayTakeFocus(host))) return;
    let until = Infinity;
    const { activeElement: from } = document;
    this.hasChosen = false;
    const look = () => {
      // Somebody types by now, or has gone elsewhere: the next key is for what they have chosen.
      const isTyping = document.activeElement !== from && document.activeElement?.matches(FIELDS);
      if (isTyping || this.hasChosen) goesOn = false;
      if (this.focusNext(goesOn)) {
        goesOn = false;
        until = Math.min(until, Date.now() + FOCUS_BACK_WITHIN_MS);
      }
      if (Date.now() < until) this.guiding = this.later(LOOK_EVERY_MS, look);
    };
    // The very next key is for the next question, which has to be there.
    if (goesOn) this.redraw.detectChanges();
    this.zone.runOutsideAngular(() => (goesOn ? look() : (this.guiding = this.later(0, look))));
    if (!goesOn || this.way.search || this.vehicles.isPicking) return;
    // A field that is still being drawn gets its keys a moment later.
    const patience = Date.now() + FIELD_DRAWN_WITHIN_MS;
    void keepKeysUntil(() => !goesOn || Date.now() > patience).then((isThere) => {
      if (isThere) void takeKeys(this.elementRef.nativeElement);
    });
  }
  private guiding?: Timer;
  /** By pointer or Tab, since the focus was last put on a question. */
  protected hasChosen = false;

  /** The next question, and not whatever comes first. */
  override focusToDo(): boolean {
    return this.focusNext(true);
  }

  private focusNext(goesOn: boolean): boolean {
    const host = this.elementRef.nativeElement;
    const { asksPoint, search } = this.way;
    const isAsked = search || this.vehicles.isPicking;
    if (isAsked || host.closest('[aria-hidden=true]') || document.querySelector(QUESTIONS)) return false;
    const { activeElement: active } = document;
    const isFree = !active || active === document.body || active.matches('.map-ground');
    if (asksPoint && !goesOn) {
      // Somebody may be about to type on.
      if (this.typing.idle < NEXT_KEY_WITHIN_MS) return false;
      this.zone.run(() => void this.way.textSearchDireccion(asksPoint));
      return true;
    }
    if (!isFree && !goesOn) return true;
    const next = host.querySelector<HTMLButtonElement>(`.step:not([inert]) ${this.nextQuestion}`);
    next?.focus();
    return !!next && !next.disabled;
  }

  private get nextQuestion(): string {
    const { price, trip, vehicles, way } = this;
    switch (this.slideIndex) {
      case SLIDE_PRESTACIONES:
        return vehicles.validPrestaciones ? '#nextSlideToRecorrido' : '.passenger button';
      case SLIDE_RECORRIDO: {
        if (way.geocodeResults) return 'place-list button';
        const end = way.pick ?? way.openEnd;
        if (way.asksFlight || (!end && way.lacksFlight)) return '#recogidaTrackingNum input';
        if (end) return `#${end}`;
        return trip.isOrdered ? '#nextSlideToConfirmar' : '#iniciar';
      }
      default: {
        // A day that was chosen stands, also while an address is missing by which it could be judged.
        if (price.lacksFecha || (trip.isVuelta && !price.hasFecha)) return '#fechaRecogida button';
        const empty = trip.trazabilidadFields.findIndex((name) => !this.frm.value[metaFieldPrefix + name]);
        return empty >= 0 ? `.reference:nth-of-type(${empty + 1}) input` : '#saveRowButton';
      }
    }
  }

  /** The day stands: on with what is asked beside it, whatever it will cost. */
  protected onFechaAccepted(): void {
    this.price.onFechaRecogidaChange();
    this.guide(true);
  }

  /** A figure says how many taxis it takes. */
  private setVehicles(count: number): void {
    const { trip, vehicles } = this;
    if (!trip.isOrdered || count > vehicles.maxVehiculos) return;
    while (vehicles.availablePrestaciones.length < count) vehicles.addPrestacion();
    while (vehicles.availablePrestaciones.length > count) vehicles.removePrestacion();
  }

  /** The first step's questions are reached by arrows and letters; Enter on a need goes on. */
  protected onStepKey(event: KeyboardEvent): void {
    const from = event.target as HTMLElement;
    const isWriting =
      from.closest('textarea') || (from.closest('input') && !/^Arrow(Up|Down)$/.test(event.key));
    const isForNext = !!from.closest('#nextSlideToRecorrido') && !!typed(event);
    if (isWriting || isForNext || event.ctrlKey || event.altKey || event.metaKey) return;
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
    const key = typed(event);
    if (!key || this.way.geocodeResults) return;
    event.preventDefault();
    void this.way.textSearchDireccion(end, { initText: '' });
    this.redraw.detectChanges();
    this.searchField?.begin(key);
  }

  /**
   * What is typed on "next" is for the next question: the step before has taken a key that was meant for this one. That is
   * an address, and then the day, which begins with a figure.
   */
  protected onNextKey(event: KeyboardEvent): void {
    const key = typed(event);
    if (!key || (this.slideIndex === SLIDE_RECORRIDO && !/\d/.test(key))) return;
    this.nextSlide();
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    // The letter has fallen into the field that has opened.
    if (this.way.search) event.preventDefault();
  }

  /** Whoever types past the points of a station has gone on with the other end. */
  protected onPointKey(event: KeyboardEvent, search: AddressSearch): void {
    const next = otherEnd(search.end);
    const isPoint = search.options.zona && !(event.target as HTMLElement).matches('input');
    if (!isPoint || !typed(event) || this.way.isAnswered(next)) return;
    this.way.putOff(search);
    this.onEndKey(event, next);
  }

  protected onFlightEnter(event: Event): void {
    event.preventDefault();
    this.way.asksFlight = false;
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

  override async saving(row: Servicio): Promise<Servicio> {
    if (this.isCalledOff) throw new RowGoneError('servicio.canceladoMientras');
    if (this.isSentLate) {
      this.isSentLate = false;
      throw new RowGoneError(PICKUP_FIXED);
    }
    // A trip names its passengers: who travels for the first time comes before it.
    if (!(await this.isOnlyWayBack(row))) throw new KeptBack();
    const passengers = this.injector.get(MiPerfilService);
    for (const link of newcomers(row.prestaciones)) {
      const { telefono } = link.persona!;
      link.idPersona = await passengers.keep(link.persona!, this.sought.get(telefono));
      // By the next try there may be somebody.
      this.sought.delete(telefono);
    }
    // What was offered last is what the price stands for, unless it was agreed before.
    const { precioCerradoData = row.precioCerradoData } = this.price;
    return this.trip.savingTrazabilidad(this.service.savingReserva({ ...row, precioCerradoData }));
  }

  /** Two may plan the way back of one trip at once: then two taxis would come. */
  private async isOnlyWayBack({ idServicioAnterior }: Servicio): Promise<boolean> {
    // What was sent without an answer may be that other one.
    if (!this.isNew || !idServicioAnterior || this.uncertain) return true;
    const there = await this.service.getServicio(idServicioAnterior).catch(goOnWith(undefined));
    const other = there?.servicioSiguiente;
    if (!other || isCancelled(other)) return true;
    const { idreg, recogida } = other;
    return this.showAlert({
      header: 'common.Atencion',
      message: 'reservar.vueltaYaProgramada',
      interpolateMessage: { idreg, recogida: this.localize.mediumDateHour(recogida) },
      YesNo: true,
      isRisky: true,
    });
  }

  override async saveRow(row?: Servicio | null, options: SaveRowOptions = {}): Promise<Servicio | number> {
    const { isNew, service, trip } = this;
    const answer = (await super.saveRow(row ?? this.row, options))!;
    // The vehicles have keys of their own now.
    this.vehicles.loadPrestaciones();
    if (options.navigateBackOnSave === false) return answer;
    if (!isNew) {
      service.calendars?.updateReserva(this.row);
      await this.close();
      return answer;
    }
    service.calendars?.createReserva(this.row);
    if (typeof answer !== 'number' && answer.puedeProgramarVuelta && !this.presence.isCovered) {
      await this.alertProgramarVuelta(answer);
      return answer;
    }
    const done = trip.isReserva ? 'reserva.reservaRealizada' : 'reserva.solicitudRealizada';
    if (trip.isOrdered) {
      const booked = typeof answer !== 'number' && service.booked(answer, this.way.placeText('recogida'));
      void this.showToast({ header: done, duration: 6000, ...booked });
    }
    await this.close();
    const id = typeof answer === 'number' ? answer : answer.idreg;
    if (!trip.isOrdered) this.goOn(() => service.navegarServicio(Number(id)));
    return answer;
  }

  /** Only "confirm" orders a taxi. */
  get dropQuestion() {
    return this.isNew ? DROP : undefined;
  }

  /** Whoever leaves with a booking that can't be made is asked whether to drop it. */
  override canSaveChanges(): boolean {
    return super.canSaveChanges() && this.canConfirm && !this.isCalledOff;
  }
  /** Others have cancelled it meanwhile: it was no cancelled trip that somebody began to change. */
  private get isCalledOff(): boolean {
    return !this.isNew && isCancelled(this.row);
  }

  /** Addresses that are still being looked up have been typed, too. */
  override hasUnsavedChanges(): boolean {
    return !this.isGivenUp && (super.hasUnsavedChanges() || this.confirms || this.way.isSought);
  }
  private isGivenUp = false;

  /** What has to be said of a booking below another one is said when it is in front again: no key answers it unread. */
  override async showAlert(options: AlertOptions): Promise<boolean> {
    if (this.presence.isCovered && !this.destroyed) {
      this.tellUnbooked();
      await firstValueFrom(this.uncovered, { defaultValue: undefined });
    }
    return !this.destroyed && super.showAlert(options);
  }
  private readonly uncovered = new Subject<void>();

  /** Whoever has confirmed it, and serves somebody else by now, hears that it needs them once more. */
  private tellUnbooked(): void {
    const interpolateMessage = { nombre: this.forWhom };
    void this.showToast({ message: 'reservar.sinReservar', interpolateMessage, duration: 8000 });
  }

  /** Whether all is said, though not all of it is checked. */
  get isConfirming(): boolean {
    return this.isSaving || this.confirms;
  }
  private confirms = false;
  protected get canPressConfirm(): boolean {
    const { price, trip, vehicles, way } = this;
    const isBeingChecked = trip.loading && price.asksFecha && !way.openEnd && vehicles.validPrestaciones;
    // What is missing is asked for then.
    const isMissing = !!way.pointless || !!way.openEnd;
    return this.canConfirm || ((isBeingChecked || isMissing) && !this.isConfirming);
  }

  /**
   * Books as soon as everything said has been checked, and otherwise leads to what is missing. What goes wrong is told by
   * the page; whoever presses "confirm" has nothing more to do about it.
   */
  protected async confirm(): Promise<void> {
    if (this.isConfirming) return;
    this.confirms = true;
    if (this.trip.loading) this.seekNewcomers();
    await this.trip.allAnswered();
    this.confirms = false;
    if (this.destroyed) return;
    const { pointless } = this.way;
    if (!this.canConfirm && this.presence.isCovered) this.tellUnbooked();
    if (this.canConfirm) {
      await this.saveRow().catch(goOnWith());
    } else if (pointless) {
      this.slideTo(SLIDE_RECORRIDO);
      void this.way.textSearchDireccion(pointless);
    } else if (this.slideEnabled(SLIDE_CONFIRMAR)) this.guide(true);
    else this.slideTo(SLIDE_RECORRIDO);
  }

  /** Whether anybody has the number of who travels for the first time is asked while the price is. */
  private seekNewcomers(): void {
    const passengers = this.injector.get(MiPerfilService);
    this.sought.clear();
    for (const { persona } of newcomers(this.row.prestaciones)) {
      const found = passengers.findPasajeroCliente(null, persona!.telefono ?? '', NEW);
      // Told when the booking is saved, should it come to that.
      found.catch(() => undefined);
      this.sought.set(persona!.telefono, found);
    }
  }
  private readonly sought = new Map<unknown, ReturnType<MiPerfilService['findPasajeroCliente']>>();

  async alertProgramarVuelta(trip: Servicio): Promise<void> {
    const wants =
      !trip.idServicioAnterior &&
      (await this.showAlert({
        header: 'reservar.quiere_programar_vuelta',
        ...this.service.booked(trip, this.way.placeText('recogida')),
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
    setTimeout(() => this.isSessionOver() || void open(), PAGE_GONE_AFTER_MS);
  }

  /** A driver sets off: his own state says so too. Whoever puts a ride right that was begun before stays as they are. */
  async iniciar(): Promise<void> {
    const { isNew } = this;
    // Otherwise the driver has read why, and is still free.
    if (!(await this.saveRow().catch(goOnWith())) || !isNew) return;
    await this.trip.user.updateProveedor({ disponible: CONDUCTOR_OCUPADO, fueraServicio: false });
  }

  async cancelarReserva(): Promise<void> {
    if (this.isNew && !(await this.showAlert({ ...DROP, YesNo: true, isRisky: true }))) return;
    this.frm.markAsPristine();
    this.isGivenUp = true;
    await this.close();
  }

  getInfoVuelo(end: End): Promise<void> {
    const { row } = this;
    return this.injector.get(InfoVuelosService).openFlight(end, row[`${end}TrackingNum`], row.recogida);
  }
}
