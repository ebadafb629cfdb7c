import { inject, Injector } from '@angular/core';
import { PUNTO_LLEGADA, PUNTO_RECOGIDA } from '@app/infraestructuras/infraestructura.model';
import { pickPoint, SITES } from '@app/infraestructuras/shared/points';
import type { Direccion, MapClickAnswer, ParadaCercana, ZonaPuntos } from '@app/mapas/direccion.model';
import { MapsService } from '@app/mapas/maps.service';
import type { DirectionsOutcome } from '@app/mapas/maps.model';
import {
  extractDireccion,
  firstAddress,
  prefixDireccion,
  sanitizeDireccion,
} from '@app/mapas/shared/address-fields';
import { isRead, type LatLngLiteral, toLatLngLiteral } from '@app/mapas/shared/lat-lng';
import type { PlaceGroup } from '@app/mapas/shared/place-list.component';
import type { SearchAddressOptions, SoughtAddress } from '@app/mapas/shared/search-address.component';
import { zonePoints } from '@app/mapas/shared/zone-point';
import { isStaff } from '@app/servicios/reglas/context';
import { type MiDireccion, savedAddress } from '@app/mi-perfil/direcciones/direccion.model';
import { tripRoute } from '@app/servicios/shared/trip-route';
import { HANDS_REST_AFTER_MS, Typing } from '@core/base/typing';
import { UBICACION_GEOLOCALIZADA, UBICACION_MAPA, UBICACION_MI_DIRECCION } from '@core/constants/places';
import { PASAJERO_PERSONA, TIPO_SERVICIO_PARADA } from '@core/constants/trips';
import { deepAssign } from '@core/util/deep';
import { oneByOne } from '@core/util/in-turn';
import { Latest } from '@core/util/latest';
import { pause } from '@core/util/pause';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { timeOf } from '@core/util/timestamp';
import { goOnWith } from '@core/util/told';
import { type BookedTrip, PICKUP_FIXED } from './booked-trip';
import {
  accepted,
  candidate,
  direccionesFilter,
  distanceBetween,
  type End,
  ENDS,
  isFlightAccepted,
  missingEnd,
  nearParadas,
  nextEnd,
  otherEnd,
  routeEnd,
} from './reglas/ends';
import { TripEnd } from './trip-end';

/** An address that was found, and how where that is known only now. */
interface Found {
  direccion: Direccion;
  seleccion?: number;
}

/** How an address is chosen, and what finds it. */
type Asked = [seleccion: number | undefined, find: () => Promise<Found | undefined> | Found];

/** The address search in the middle of the form. */
export interface AddressSearch {
  end: End;
  options: SearchAddressOptions;
  answer(direccion?: unknown): void;
}

export function positionOf(place: unknown): LatLngLiteral | undefined {
  const position = toLatLngLiteral(place as LatLngLiteral);
  return isRead(position) ? position : undefined;
}

const found = (direccion: Direccion): Found => ({
  direccion,
  seleccion: direccion.ubicacion?.infraestructura || UBICACION_MAPA,
});

/** Where addresses come from besides search and map, in the order of their buttons. */
const SOURCES = [
  {
    id: 'UBICACION_MI_DIRECCION',
    code: UBICACION_MI_DIRECCION,
    icon: 'book-outline',
    text: 'reservar.direcciones',
  },
  ...SITES,
  {
    id: 'UBICACION_GEOLOCALIZACION',
    code: UBICACION_GEOLOCALIZADA,
    icon: 'compass-outline',
    text: 'reservar.localizarme',
  },
];

/** From where and to where a booking goes, by whichever way an address is found, and how far that is. */
export class Way {
  readonly sources = SOURCES;
  readonly markerRecogida = new TripEnd();
  readonly markerDestino = new TripEnd();
  private readonly maps = inject(MapsService);
  private readonly typing = inject(Typing);
  private readonly injector = inject(Injector);

  /** The end that the next click or button is about. */
  pick?: End;
  /** What a click on the map may have meant. */
  geocodeResults?: MapClickAnswer;
  resultGroups: PlaceGroup<Direccion>[] = [];
  search?: AddressSearch;
  /** The number of the flight that somebody arrives with is the next question. */
  asksFlight = false;

  /** The end whose points are asked for as soon as the hands rest. Whoever has typed on is asked before confirming. */
  asksPoint?: End;
  /** Addresses are checked one after the other, each against what the trip is by then. */
  private readonly inTurn = oneByOne();
  private readonly newestClick = new Latest();
  private readonly newestRoute = new Latest();

  constructor(
    readonly trip: BookedTrip,
    /** What follows: it looks different, or has both its ends, which may be others than before. */
    private readonly events: { drawn(): void; complete(): void },
  ) {}

  getMarker(end: End): TripEnd {
    return end === 'recogida' ? this.markerRecogida : this.markerDestino;
  }
  get isParada(): boolean {
    return this.trip.row.tipo === TIPO_SERVICIO_PARADA;
  }
  get validRecogida(): boolean {
    const { row, isOrdered, service } = this.trip;
    const isRequired = !!service.bookingSettings?.recogidaFlightNumberRequired;
    return !!row.recogidaIdUbicacion && (!isOrdered || isFlightAccepted(row, isRequired));
  }
  get validDestino(): boolean {
    return !!this.trip.row.destinoIdUbicacion;
  }
  get lacksFlight(): boolean {
    return !!this.trip.row.recogidaIdUbicacion && !this.validRecogida;
  }
  isFixed(end: End): boolean {
    return end === 'recogida' && this.trip.isPickupFixed;
  }
  /** An address is being looked up. */
  get isSought(): boolean {
    return ENDS.some((end) => this.getMarker(end).isSought);
  }
  /** Somebody has said where it is; whether taxis go there may still be asked. */
  isAnswered(end: End): boolean {
    const { isSought, zona } = this.getMarker(end);
    return !!this.trip.row[`${end}IdUbicacion`] || isSought || !!zona;
  }
  /** The end of which only the point is missing. */
  get pointless(): End | undefined {
    return ENDS.find((end) => this.getMarker(end).zona);
  }
  /** The end that the next address is for. */
  get openEnd(): End | undefined {
    return ENDS.find((end) => !this.isAnswered(end));
  }
  /** First one says which place the click on the map has meant. */
  get recorridoFormDisabled(): boolean {
    return !!this.geocodeResults;
  }
  get infraestructurasDisabled(): boolean {
    return this.isParada && this.pick !== 'destino';
  }
  get onClickDireccionBehavior(): 'auto' | 'always' | 'never' {
    return this.trip.service.bookingSettings?.onClickDireccionBehavior || 'auto';
  }
  get alwaysEditDireccion(): boolean {
    return this.onClickDireccionBehavior === 'always';
  }
  get nextPick(): End {
    return this.pick ?? this.openEnd ?? nextEnd(this.trip.row);
  }
  ubicacionChecked(code: number): boolean {
    return !!this.pick && this.getMarker(this.pick).seleccion.current === code;
  }
  /** An airport, station or port, or where one is, can't be both ends of a trip. */
  ubicacionDisabled(code: number): boolean {
    if (code === UBICACION_MI_DIRECCION) return false;
    const others = this.pick ? [otherEnd(this.pick)] : ENDS;
    return others.some((end) => this.getMarker(end).seleccion.current === code);
  }
  /** Both ends stand, and a click only shows the way again. */
  get readOnly(): boolean {
    return !this.pick && !missingEnd(this.trip.row);
  }
  get hidesSources(): boolean {
    return !this.pick && this.validRecogida && this.validDestino;
  }

  /** Nobody is asked for anything here any more. */
  rest(): void {
    this.search?.answer();
    this.geocodeResults = this.pick = this.asksPoint = undefined;
  }

  // What the screen says of an end

  placeText(end: End): string {
    const { row } = this.trip;
    const { sought, zona } = this.getMarker(end);
    return sought || zona?.descripcion || row[`${end}Direccion`] || row[`${end}Ubicacion`]?.direccion || '';
  }
  placeName(end: End): string {
    const { row } = this.trip;
    return row[`${end}Descripcion`] || row[`${end}Ubicacion`]?.descripcion || '';
  }
  readonly addressText = ({ direccion, ubicacion }: Direccion) => direccion || ubicacion?.direccion;
  emptyText(end: End): string {
    const isLocating = this.getMarker(end).seleccion.current === UBICACION_GEOLOCALIZADA;
    return isLocating ? 'reservar.geolocalizando' : `reservar.indique_direccion_${end}`;
  }

  // The map

  async onMapClick(event: { latLng?: google.maps.LatLng | null; placeId?: string | null }): Promise<void> {
    if (this.geocodeResults) return this.dropResults();
    if (this.readOnly) return this.events.drawn();
    const end = this.nextPick;
    const isNewest = this.newestClick.begin();
    const clicked = { placeId: event.placeId, latLng: event.latLng ?? undefined };
    const asked = this.maps.geocodeMapClick(clicked, { idCliente: this.trip.row.idCliente });
    const answer = await this.trip.whileLoading(firstValue(asked).catch(goOnWith(NO_VALUE)));
    if (answer === NO_VALUE || !isNewest()) return;
    const { length, zona, paradas } = answer;
    if (this.isParada && end === 'recogida') await this.selectParada(paradas, UBICACION_MAPA);
    else if (zona) await this.selectDireccionInfraestructura(end, UBICACION_MAPA, zona);
    else if (length === 1) await this.geocodeResultSelected(firstAddress(answer)!);
    else if (length) this.listResults(answer);
  }

  /** None of what the click may have meant. */
  dropResults(): void {
    this.geocodeResults = undefined;
    this.trip.page.guide();
  }

  private listResults(answer: MapClickAnswer): void {
    this.geocodeResults = answer;
    const groups = [
      { title: 'mis-direcciones.listTitle', places: answer.direcciones ?? [] },
      { title: 'reservar.usadasEnMisServicios', places: answer.servicios ?? [] },
      { title: 'reservar.nuevasDirecciones', places: answer.google ?? [] },
    ].filter(({ places }) => places.length);
    const { translate } = this.trip.service;
    this.resultGroups = groups.map(({ title, places }) => ({
      title: groups.length > 1 ? (translate.instant(title) as string) : undefined,
      places,
    }));
    this.trip.page.guide(true);
  }

  // Addresses

  /**
   * The one way to an address, wherever it comes from: what was accepted is remembered, what is found is tried, and
   * without a find, or refused, all is as before. Of two searches for one end the newest counts. The next question has
   * the focus as soon as one has chosen.
   */
  private choose(end: End, ...asked: Asked): Promise<boolean> {
    return (this.getMarker(end).checked = this.findAndCheck(end, ...asked));
  }

  private async findAndCheck(end: End, ...[seleccion, find]: Asked): Promise<boolean> {
    const { trip } = this;
    const marker = this.getMarker(end);
    const isNewest = marker.newest.begin();
    this.asksPoint = marker.sought = undefined;
    marker.seleccion.current = seleccion;
    const notes = trip.row[`${end}Observaciones`];
    const answer = await (async () => find())().catch(goOnWith());
    if (!isNewest() || trip.page.isLeft()) return false;
    let isAccepted = false;
    if (answer) {
      // Found in another way than by the search that was begun.
      if (this.search?.end === end) this.search.answer();
      const { direccion } = answer;
      marker.seleccion.current = answer.seleccion ?? seleccion;
      // At an airport the flight is the next question, at once.
      if (end === 'recogida') this.asksFlight = trip.isOrdered && marker.isAirport;
      if (!marker.isSought) this.goOnWhile(end, direccion.direccion ?? direccion.ubicacion?.direccion);
      marker.found = candidate(direccion);
      this.foresee();
      const check = async () => isNewest() && this.tryDireccion(end, direccion, isNewest, notes);
      isAccepted = await trip.whileLoading(this.inTurn(check));
      if (!isNewest()) return false;
      marker.found = undefined;
    }
    const hasGoneOn = marker.isSought;
    marker.sought = undefined;
    if (!isAccepted) this.cancelDireccion(end, hasGoneOn);
    trip.page.guide();
    return isAccepted;
  }

  private cancelDireccion(end: End, hasGoneOn: boolean): void {
    this.getMarker(end).cancel();
    this.geocodeResults = undefined;
    // Missing again, it may be what is asked for first.
    if (hasGoneOn) this.pick = this.search?.end ?? this.openEnd;
  }

  /** Settles when every address that was chosen is the trip's, or refused. */
  async settled(): Promise<void> {
    for (;;) {
      const sought = [this.markerRecogida, this.markerDestino].find(({ isSought }) => isSought);
      if (!sought || this.trip.page.isLeft()) return;
      await sought.checked;
    }
  }

  /** With the next question, while an address is being looked up. */
  private goOnWhile(end: End, text?: string | null): void {
    Object.assign(this.getMarker(end), { sought: text ?? '', chosenAt: Date.now() });
    this.trip.validationRequired = true;
    this.pick = this.openEnd;
    this.asksPoint = undefined;
    this.trip.page.guide(true);
  }

  private async tryDireccion(
    end: End,
    given: Direccion,
    isNewest: () => boolean,
    notes: unknown,
  ): Promise<boolean> {
    const { trip } = this;
    const direccion = candidate(given);
    const marker = this.getMarker(end);
    marker.position = positionOf(direccion.ubicacion);
    if (!this.validDistanciaMinima(end, direccion)) return false;
    const asked = { direccion, step: end, seleccion: marker.seleccion.current, servicio: trip.row };
    const answer = await trip.service.validateDireccion<Partial<Found> & { valid?: boolean }>(asked);
    if (!answer?.valid || !isNewest() || trip.page.isLeft()) return false;
    if (this.isFixed(end)) {
      void trip.dialogs.showAlert({ header: 'common.Atencion', message: PICKUP_FIXED });
      return false;
    }
    deepAssign(direccion, answer.direccion ?? {});
    // What the driver is to know may have been written while the address was checked.
    const { [`${end}Observaciones` as const]: written } = trip.row;
    if (written !== notes) direccion.observaciones = written;
    await this.setDireccion(direccion, end, answer.seleccion);
    return true;
  }

  /** Where a taxi has brought somebody, none may pick them up: whoever plans the way back hears it first. */
  async picksUp(): Promise<boolean> {
    const { page, row, service } = this.trip;
    const direccion = candidate(sanitizeDireccion(extractDireccion(row, 'recogida'), 'recogida'));
    const asked = { direccion, step: 'recogida', seleccion: row.recogidaSeleccion, servicio: row };
    const answer = await this.trip.whileLoading(service.validateDireccion<{ valid?: boolean }>(asked));
    return !!answer?.valid || page.isLeft();
  }

  /** It is the trip's from now on. */
  private async setDireccion(direccion: Direccion, end: End, answered?: number): Promise<void> {
    const marker = this.getMarker(end);
    const { isAirport, seleccion } = marker;
    marker.accept(answered || (seleccion.current ?? UBICACION_MAPA));
    if (direccion.idDireccion) seleccion.idMiDireccion = direccion.idDireccion;
    marker.zona = undefined;
    this.trip.set(prefixDireccion(accepted(direccion, seleccion.current!), end));
    this.geocodeResults = undefined;
    this.pick = this.search?.end ?? this.openEnd;
    if (end === 'recogida' && !isAirport) this.asksFlight = marker.isAirport;
    if (!this.readOnly) this.events.drawn();
    await this.checkRecorrido();
  }

  private validDistanciaMinima(end: End, direccion: Direccion): boolean {
    const { dialogs, isOrdered, row, service } = this.trip;
    if (!isOrdered) return true;
    if (!service.bookingSettings) return false;
    const minimum = Number(service.bookingSettings.metrosDistanciaMinima) || 0;
    if ((distanceBetween(row, end, direccion) ?? Infinity) >= minimum) return true;
    void dialogs.showAlert({
      header: 'common.error',
      message: 'config.min_distancia_reserva_error',
      interpolateMessage: { distance: `${Math.round(minimum)}m` },
    });
    return false;
  }

  /** Says which end is meant; where there is nothing yet, or always, also asks for it. */
  async focusDireccion(end: End): Promise<void> {
    if (this.geocodeResults) return;
    this.pick = end;
    this.getMarker(otherEnd(end)).edit = false;
    this.getMarker(end).focus();
    const { row } = this.trip;
    const isMissing = this.onClickDireccionBehavior === 'auto' && !row[`${end}IdUbicacion`];
    if (this.alwaysEditDireccion || isMissing) {
      await this.textSearchDireccion(end, { initText: row[`${end}Ubicacion`]?.direccion ?? undefined });
    }
  }

  async textSearchDireccion(end: End, { initText }: { initText?: string } = {}): Promise<boolean> {
    this.search?.answer();
    this.pick = end;
    const marker = this.getMarker(end);
    return this.choose(end, undefined, async () => {
      const { zona } = marker;
      marker.zona = undefined;
      const answer = await this.askAddress(end, { current: initText, searchOnInit: !!initText, zona });
      if (!answer || !('found' in answer)) return answer && found(answer);
      const { address, zona: site } = (await answer.found) ?? {};
      if (address) return found(address);
      const points = site ? zonePoints(site, end) : [];
      if (points.length === 1) return found(points[0]);
      if (points.length) {
        marker.zona = site!;
        if (this.typing.idle >= Date.now() - marker.chosenAt) this.asksPoint = end;
      } else void this.sayNotFound();
      return undefined;
    });
  }

  /** Whoever is typing on by then would answer with the next key what they haven't read. */
  private async sayNotFound(): Promise<void> {
    while (this.typing.idle < HANDS_REST_AFTER_MS) await pause(HANDS_REST_AFTER_MS / 10);
    if (!this.trip.page.isLeft()) await this.trip.dialogs.showAlert({ message: 'maps.genericError' });
  }

  private async askAddress(
    end: End,
    more: Partial<SearchAddressOptions>,
  ): Promise<Direccion | SoughtAddress | undefined> {
    const title = end === 'recogida' ? 'generic.recogida' : 'generic.destino';
    const { idCliente } = this.trip.row;
    const current = more.current ?? this.trip.row[`${end}Direccion`];
    return new Promise((resolve) => {
      const answer = (given?: unknown) => {
        // Another one may have taken its place.
        if (this.search === search) this.search = undefined;
        const address = given as Direccion | SoughtAddress | undefined;
        if (address && 'found' in address) this.goOnWhile(end, address.text);
        resolve(address);
      };
      const search = { end, options: { ...more, prefix: end, title, current, idCliente }, answer };
      this.search = search;
    });
  }

  /** Which point of a site it is can be said later: one goes on with the other end. */
  putOff({ end, options, answer }: AddressSearch): void {
    answer();
    this.getMarker(end).zona = options.zona;
  }

  geocodeResultSelected(direccion: Direccion): Promise<boolean> {
    this.geocodeResults = undefined;
    return this.choose(this.nextPick, UBICACION_MAPA, () => ({ direccion }));
  }

  /** What a button of the sources does. */
  async chooseSource(code: number): Promise<void> {
    const end = this.nextPick;
    if (code === UBICACION_MI_DIRECCION) await this.mostrarMisDirecciones(end);
    else if (code === UBICACION_GEOLOCALIZADA) await this.geoLocalizame(end);
    else await this.mostrarInfraestructuras(end, code);
  }

  async mostrarMisDirecciones(end: End): Promise<void> {
    const { row, service, usuario } = this.trip;
    const filter = direccionesFilter(row);
    const { seleccion } = this.getMarker(end);
    const selected = seleccion.current === UBICACION_MI_DIRECCION ? seleccion.idMiDireccion : undefined;
    const idCliente = row.idCliente ?? undefined;
    await this.choose(end, UBICACION_MI_DIRECCION, async () => {
      const saved = await service.pickRow<MiDireccion>({
        route: 'mi-perfil/mis-direcciones',
        canCreate: !!idCliente && !row.prestaciones?.some((one) => one.tipoPasajero === PASAJERO_PERSONA),
        filter,
        selected,
        cssClass: 'booking-chooser',
        requestOnInit: true,
        initialize: { idCliente, idDireccionUser: usuario?.['idDireccion'] },
        queryParamsForDetail: { idCliente },
      });
      return saved && { direccion: savedAddress(saved) };
    });
  }

  async mostrarInfraestructuras(end: End, code: number): Promise<void> {
    const tipo = end === 'recogida' ? PUNTO_RECOGIDA : PUNTO_LLEGADA;
    await this.choose(end, code, async () => {
      const direccion = await pickPoint(this.trip.service, code, tipo, { cssClass: 'booking-chooser' });
      return direccion && { direccion };
    });
  }

  /** In an airport, a station or a port taxis stop at certain points only. */
  async selectDireccionInfraestructura(end: End, code: number, zona: ZonaPuntos): Promise<boolean> {
    const points = zonePoints(zona, end);
    const isMoved = points.length === 1;
    const chosen = await this.choose(end, code, () =>
      this.chooseAmong(points, zona.descripcion, ({ ubicacion }) => ubicacion?.descripcion),
    );
    if (chosen && isMoved) {
      const message = 'reservar.reubicadoRecogidaInfraestructura';
      const interpolateMessage = { infraestructura: zona.descripcion };
      void this.trip.dialogs.showToast({ message, interpolateMessage, duration: 4000 });
    }
    return chosen;
  }

  async selectParada(paradas: readonly ParadaCercana[] | null | undefined, code: number): Promise<boolean> {
    const near = nearParadas(paradas, Number(this.trip.service.bookingSettings?.metrosDistanciaParada) || 0);
    if (near.length) {
      return this.choose('recogida', code, () => this.chooseAmong(near, 'reservar.selectParada'));
    }
    await this.trip.dialogs.showAlert({ header: 'common.error', message: 'reservar.noHayParadasCerca' });
    return false;
  }

  private async chooseAmong(
    points: readonly Direccion[],
    header: string,
    text: (point: Direccion) => string | null | undefined = ({ descripcion }) => descripcion,
  ): Promise<Found | undefined> {
    if (points.length === 1) return { direccion: points[0] };
    const buttons = points.map((direccion) => ({
      text: text(direccion) ?? '',
      handler: () => ({ direccion }),
    }));
    return this.trip.dialogs.showActionSheet<Found | undefined>(buttons, {
      header,
      cancelHandler: () => undefined,
    });
  }

  /** Where the device is; whoever says another address meanwhile has said where. */
  async geoLocalizame(end: End, { showAlert = true } = {}): Promise<boolean> {
    const isStand = this.isParada && end === 'recogida';
    const finding = this.findHere(showAlert);
    const choosing = this.choose(end, UBICACION_GEOLOCALIZADA, async () => {
      const here = await finding;
      const direccion = isStand || here.zona ? undefined : firstAddress(here);
      return direccion && { direccion };
    });
    const chosen = await choosing;
    const { dialogs, page } = this.trip;
    if (this.getMarker(end).checked !== choosing || page.isLeft()) return false;
    const here = await finding.catch(() => undefined);
    if (here && isStand) return this.selectParada(here.paradas, UBICACION_GEOLOCALIZADA);
    if (here?.zona) return this.selectDireccionInfraestructura(end, UBICACION_GEOLOCALIZADA, here.zona);
    if (chosen && showAlert) {
      const { descripcion, ubicacion } = firstAddress(here!)!;
      const isNamed = descripcion && descripcion !== ubicacion?.poblacion?.locality;
      const message = (isNamed ? descripcion : ubicacion?.direccion) ?? '';
      void dialogs.showAlert({ header: 'reservar.geolocalizado_en', message });
    } else if (!chosen) await this.resolveGeolocalizarme(end, showAlert);
    return chosen;
  }

  private async resolveGeolocalizarme(end: End, showAlert: boolean): Promise<void> {
    const { dialogs, isOrdered } = this.trip;
    const failed = { header: 'common.Atencion', message: 'tracking.geolocationFailed' };
    if (showAlert) await dialogs.showAlert(failed);
    if (!isOrdered && end === 'recogida')
      await dialogs.showAlert({ header: 'reservar.indique_direccion_recogida' });
  }

  /** Only whoever has asked for it waits: nobody who types is held up, and no key is lost. */
  private async findHere(isAsked: boolean): Promise<MapClickAnswer> {
    const { dialogs, row } = this.trip;
    const loader = isAsked ? await dialogs.presentLoader('reservar.geolocalizando') : undefined;
    try {
      return await this.maps.geocodeHere(row);
    } finally {
      await dialogs.dismissLoader(loader);
    }
  }

  /** Before the step shows: what is set, and what is still missing. */
  slidechangeRecorrido(): void {
    const { trip } = this;
    const { destinoIdUbicacion, recogidaIdUbicacion } = trip.row;
    this.pick = recogidaIdUbicacion ? missingEnd(trip.row) : undefined;
    this.updateMarkers();
    const isUnknown = !recogidaIdUbicacion && !destinoIdUbicacion;
    // An office asks for a taxi to where somebody else is.
    const isElsewhere = trip.isReserva || (trip.isOrdered && isStaff(trip.user));
    if (!isUnknown || !trip.isNew || isElsewhere || trip.isAsked('recogidaEnDireccionUsuario')) return;
    void this.geoLocalizame('recogida', { showAlert: false }).then(async (isFound) => {
      if (isFound && !this.search)
        await this.textSearchDireccion('destino', { initText: await this.listenForDestino() });
    });
  }

  /** A driver may say where the trip goes. */
  private async listenForDestino(): Promise<string | undefined> {
    if (!this.trip.isAsked('voice') || !this.trip.user.isConductor) return undefined;
    const { SpeechRecognitionService } = await import('@app/speech-recognition/speech-recognition.service');
    const textInformation = 'reservar.indique_direccion_destino';
    return this.injector.get(SpeechRecognitionService).start({ matchVoiceCommand: false, textInformation });
  }

  // How far it is

  /** The trip as it is: its way, or at least its ends. */
  updateMarkers(): void {
    const { row } = this.trip;
    for (const end of ENDS) {
      this.getMarker(end).place(positionOf(row[`${end}Ubicacion`]), row[`${end}Seleccion`]);
    }
    this.events.drawn();
  }

  async checkRecorrido(): Promise<void> {
    const { trip } = this;
    if (missingEnd(trip.row)) return;
    this.events.complete();
    const isNewest = this.newestRoute.begin();
    const route = await trip.whileLoading(this.showRecorrido());
    if (!isNewest() || trip.page.isLeft()) return;
    const { row } = trip;
    // The old way leads somewhere else.
    row.route = route ? tripRoute(route, row.route?.idreg) : undefined;
    if (!route) row.idRoute = null;
    this.events.drawn();
    trip.setLlegadaEstimada();
  }

  /** What a way is asked by: the words of the addresses, or where they lie. */
  private directions(of: (end: End) => unknown): google.maps.DirectionsRequest {
    const { isReserva, row } = this.trip;
    // A request leaves now, as any route does.
    const leavesLater = isReserva && this.maps.mapsSettings?.routes?.request?.useDepartureTime;
    const drivingOptions = { departureTime: new Date(timeOf(row.recogida)) };
    const ends = { origin: of('recogida'), destination: of('destino') };
    return { ...ends, ...(leavesLater && { drivingOptions }) } as google.maps.DirectionsRequest;
  }

  /** The way between addresses that are still being checked: asked for by then, it is there when they stand. */
  private foreseen?: { asked: string; found: Promise<DirectionsOutcome | false> };

  private foresee(): void {
    const row = { ...this.trip.row };
    for (const end of ENDS) {
      const { found, seleccion } = this.getMarker(end);
      if (found) Object.assign(row, prefixDireccion(accepted(found, seleccion.current!), end));
    }
    if (!ENDS.every((end) => routeEnd(row, end))) return;
    const request = this.directions((end) => routeEnd(row, end));
    const find = async () =>
      (await this.maps.googleApiReady()) && this.maps.directionsService(request, { isAhead: true });
    this.foreseen = { asked: JSON.stringify(request), found: find().catch(() => false) };
  }

  /** By the words of the addresses; what those don't find lies where it lies. */
  private async showRecorrido() {
    if (!(await this.maps.googleApiReady())) return undefined;
    const { dialogs, row } = this.trip;
    const byWords = this.directions((end) => routeEnd(row, end));
    const { foreseen } = this;
    this.foreseen = undefined;
    const ahead = foreseen?.asked === JSON.stringify(byWords) && (await foreseen.found);
    if (ahead && ahead.routes.length) return ahead.routes[0];
    for (const request of [byWords, this.directions((end) => toLatLngLiteral(row[`${end}Ubicacion`]))]) {
      const found = await this.maps.directionsService(request).catch(goOnWith(false));
      if (found && found.routes.length) return found.routes[0];
    }
    void dialogs.showAlert({ header: 'common.error', message: 'maps.genericError' });
    return undefined;
  }
}
