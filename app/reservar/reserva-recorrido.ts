import { Directive, inject } from '@angular/core';
import {
  PUNTO_LLEGADA,
  PUNTO_RECOGIDA,
  type ZonaUbicacion,
} from '@app/infraestructuras/infraestructura.model';
import type { Direccion, MapClickAnswer, ParadaCercana, ZonaPuntos } from '@app/mapas/direccion.model';
import { prefixDireccion } from '@app/mapas/shared/address-fields';
import { isRead, type LatLngLiteral, toLatLngLiteral } from '@app/mapas/shared/lat-lng';
import type { PlaceGroup } from '@app/mapas/shared/place-list.component';
import type { SearchAddressOptions, SoughtAddress } from '@app/mapas/shared/search-address.component';
import { zonePoints } from '@app/mapas/shared/zone-point';
import type { MiDireccion } from '@app/mi-perfil/direcciones/direccion.model';
import type { Servicio } from '@app/servicios/servicio.model';
import {
  UBICACION_AEROPUERTO,
  UBICACION_GEOLOCALIZADA,
  UBICACION_MAPA,
  UBICACION_MI_DIRECCION,
  UBICACION_PUERTO,
  UBICACION_TREN,
} from '@core/constants/places';
import { PASAJERO_PERSONA, TIPO_SERVICIO_PARADA } from '@core/constants/trips';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { Typing } from '@core/base/typing';
import { deepAssign } from '@core/util/deep';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { firstValueFrom } from 'rxjs';
import {
  accepted,
  candidate,
  direccionesFilter,
  distanceBetween,
  type End,
  ENDS,
  firstAddress,
  isFlightAccepted,
  missingEnd,
  nearParadas,
  nextEnd,
  otherEnd,
  savedAddress,
} from './reglas/direcciones';
import { ReservaMapa } from './reserva-mapa';
import { Latest } from '@core/util/latest';

/** An address that was found, and how where that is known only now. */
interface Found {
  direccion: Direccion;
  seleccion?: number;
}

interface Checked {
  valid?: boolean;
  direccion?: Partial<Direccion>;
  seleccion?: number;
}

/** The address search in the middle of the form. */
export interface AddressSearch {
  end: End;
  options: SearchAddressOptions;
  answer(direccion?: unknown): void;
}

const found = (direccion: Direccion): Found => ({
  direccion,
  seleccion: direccion.ubicacion?.infraestructura || UBICACION_MAPA,
});

/** Where addresses come from besides search and map, in the order of their buttons. */
const SOURCES = [
  { id: 'UBICACION_MI_DIRECCION', code: UBICACION_MI_DIRECCION, icon: 'book', text: 'reservar.direcciones' },
  {
    id: 'UBICACION_AEROPUERTO',
    code: UBICACION_AEROPUERTO,
    icon: 'airplane',
    text: 'infraestructuras.aeropuertos',
  },
  { id: 'UBICACION_PUERTO', code: UBICACION_PUERTO, icon: 'boat', text: 'infraestructuras.puertos' },
  { id: 'UBICACION_TREN', code: UBICACION_TREN, icon: 'train', text: 'infraestructuras.trenes' },
  {
    id: 'UBICACION_GEOLOCALIZACION',
    code: UBICACION_GEOLOCALIZADA,
    icon: 'compass',
    text: 'reservar.localizarme',
  },
];

/** Fourth layer: from where and to where, by whichever way an address is found. */
@Directive()
export abstract class ReservaRecorrido extends ReservaMapa {
  readonly UBICACION_AEROPUERTO = UBICACION_AEROPUERTO;
  readonly sources = SOURCES;
  private readonly geolocation = inject(GeolocationPlugin);

  /** The end that the next click or button is about. */
  pick?: End;
  /** Both ends stand, and a click only shows the way again. */
  readOnly = false;
  /** What a click on the map may have meant. */
  geocodeResults?: MapClickAnswer;
  resultGroups: PlaceGroup<Direccion>[] = [];
  search?: AddressSearch;
  /** The number of the flight that somebody arrives with is the next question. */
  protected asksFlight = false;

  /** The words of an address that has been chosen and is still being looked up or checked: nobody waits for that. */
  readonly sought: Partial<Record<End, string>> = {};
  /** Airports, stations and ports that were found for an end: which of their points is the next question about it. */
  protected readonly zonas: Partial<Record<End, ZonaPuntos>> = {};
  /** The end whose points are asked for as soon as the hands rest. Whoever has typed on is asked before confirming. */
  protected asksPoint?: End;
  /** When each end was chosen. */
  private readonly chosenAt: Record<End, number> = { recogida: 0, destino: 0 };
  protected readonly typing = inject(Typing);
  /** Addresses are checked one after the other, each against what the trip is by then. */
  private lastCheck: Promise<unknown> = Promise.resolve();
  private readonly choosing: Partial<Record<End, Promise<boolean>>> = {};

  private readonly newestAddress: Record<End, Latest> = { recogida: new Latest(), destino: new Latest() };
  private readonly newestClick = new Latest();

  get isParada(): boolean {
    return this.row.tipo === TIPO_SERVICIO_PARADA;
  }
  get validRecogida(): boolean {
    const isRequired = !!this.service.bookingSettings?.recogidaFlightNumberRequired;
    return !!this.row.recogidaIdUbicacion && (!this.isOrdered || isFlightAccepted(this.row, isRequired));
  }
  get validDestino(): boolean {
    return !!this.row.destinoIdUbicacion;
  }
  /** Somebody has said where it is; whether taxis go there may still be asked. */
  isAnswered(end: End): boolean {
    return !!this.row[`${end}IdUbicacion`] || end in this.sought || end in this.zonas;
  }
  get isWayAnswered(): boolean {
    return ENDS.every((end) => this.isAnswered(end));
  }
  /** The end of which only the point is missing. */
  protected get pointless(): End | undefined {
    return ENDS.find((end) => this.zonas[end]);
  }
  /** The end that the next address is for. */
  protected get openEnd(): End | undefined {
    return ENDS.find((end) => !this.isAnswered(end));
  }
  /** What a click on the map may have meant is chosen first. */
  get recorridoFormDisabled(): boolean {
    return !!this.geocodeResults;
  }
  get infraestructurasDisabled(): boolean {
    return this.isParada && this.pick !== 'destino';
  }
  get onClickDireccionBehavior(): 'auto' | 'always' | 'never' {
    return this.service.bookingSettings?.onClickDireccionBehavior || 'auto';
  }
  protected get nextPick(): End {
    return this.pick ?? this.openEnd ?? nextEnd(this.row);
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
  get hidesSources(): boolean {
    return !this.pick && this.validRecogida && this.validDestino;
  }

  async onMapClick(event: { latLng?: google.maps.LatLng | null; placeId?: string | null }): Promise<void> {
    if (this.geocodeResults) return this.dropResults();
    if (this.readOnly) return this.showAll();
    const end = this.nextPick;
    const isNewest = this.newestClick.begin();
    const clicked = { placeId: event.placeId, latLng: event.latLng ?? undefined };
    const asked = this.maps.geocodeMapClick(clicked, { idCliente: this.row.idCliente });
    const answer = await this.whileLoading(firstValue(asked).catch(() => NO_VALUE));
    if (answer === NO_VALUE || !isNewest()) return;
    const { length, zona, paradas } = answer as MapClickAnswer;
    if (this.isParada && end === 'recogida') await this.selectParada(paradas, UBICACION_MAPA);
    else if (zona) await this.selectDireccionInfraestructura(end, UBICACION_MAPA, zona);
    else if (length === 1) await this.geocodeResultSelected(firstAddress(answer as MapClickAnswer)!);
    else if (length) this.listResults(answer as MapClickAnswer);
  }

  /** None of what the click may have meant. */
  protected dropResults(): void {
    this.geocodeResults = undefined;
    this.guide();
  }

  private listResults(answer: MapClickAnswer): void {
    this.geocodeResults = answer;
    const groups = [
      { title: 'mis-direcciones.listTitle', places: answer.direcciones ?? [] },
      { title: 'reservar.usadasEnMisServicios', places: answer.servicios ?? [] },
      { title: 'reservar.nuevasDirecciones', places: answer.google ?? [] },
    ].filter(({ places }) => places.length);
    this.resultGroups = groups.map(({ title, places }) => ({
      title: groups.length > 1 ? (this.translate.instant(title) as string) : undefined,
      places,
    }));
    this.guide(true);
  }

  // Addresses

  /**
   * The one way to an address, wherever it comes from: what was accepted is remembered, what is found is tried, and
   * without a find, or refused, all is as before. Of two searches for one end the newest counts. The next question has
   * the focus as soon as one has chosen.
   */
  private choose(
    end: End,
    seleccion: number | undefined,
    find: () => Promise<Found | undefined> | Found,
  ): Promise<boolean> {
    return (this.choosing[end] = this.findAndCheck(end, seleccion, find));
  }

  private async findAndCheck(...[end, seleccion, find]: Parameters<typeof this.choose>): Promise<boolean> {
    const isNewest = this.newestAddress[end].begin();
    delete this.sought[end];
    this.asksPoint = undefined;
    const { seleccion: chosen } = this.getMarker(end);
    chosen.current = seleccion;
    const notes = this.row[`${end}Observaciones`];
    let answer: Found | undefined;
    try {
      answer = await find();
    } catch (error) {
      console.warn(`${this.selector}: no address =>`, error);
    }
    if (!isNewest() || this.destroyed) return false;
    let isAccepted = false;
    if (answer) {
      // Found in another way than by the search that was begun.
      if (this.search?.end === end) this.search.answer();
      const { direccion } = answer;
      chosen.current = answer.seleccion ?? seleccion;
      // At an airport the flight is the next question, at once.
      if (end === 'recogida') this.asksFlight = this.isOrdered && chosen.current === UBICACION_AEROPUERTO;
      if (!(end in this.sought)) this.goOnWhile(end, direccion.direccion ?? direccion.ubicacion?.direccion);
      isAccepted = await this.inTurn(
        async () => isNewest() && this.tryDireccion(end, direccion, isNewest, notes),
      );
      if (!isNewest()) return false;
    }
    const hasGoneOn = end in this.sought;
    delete this.sought[end];
    if (!isAccepted) {
      this.cancelDireccion(end);
      // Missing again, it may be what is asked for first.
      if (hasGoneOn) this.pick = this.search?.end ?? this.openEnd;
    }
    this.guide();
    return isAccepted;
  }

  private inTurn<T>(check: () => Promise<T>): Promise<T> {
    const checked = this.lastCheck.then(check);
    this.lastCheck = checked.catch(() => undefined);
    return this.whileLoading(checked);
  }

  /** Settles when every address that was chosen is the trip's, or refused. */
  protected async addressesChecked(): Promise<void> {
    for (;;) {
      const sought = ENDS.filter((end) => end in this.sought);
      if (!sought.length || this.destroyed) return;
      await Promise.all(sought.map((end) => this.choosing[end]));
    }
  }

  /** With the next question, while an address is being looked up. */
  private goOnWhile(end: End, text?: string | null): void {
    this.sought[end] = text ?? '';
    this.pick = this.openEnd;
    this.asksPoint = undefined;
    this.chosenAt[end] = Date.now();
    this.guide(true);
  }

  cancelDireccion(end: End): void {
    this.getMarker(end).cancel();
    this.geocodeResults = undefined;
  }

  private async tryDireccion(
    end: End,
    given: Direccion,
    isNewest: () => boolean,
    notes: unknown,
  ): Promise<boolean> {
    const direccion = candidate(given);
    const place = toLatLngLiteral(direccion.ubicacion as LatLngLiteral);
    const marker = this.getMarker(end);
    marker.position = isRead(place) ? place : undefined;
    if (!this.validDistanciaMinima(end, direccion)) return false;
    const answer = await this.validateDireccion(end, direccion);
    if (!answer?.valid || !isNewest() || this.destroyed) return false;
    deepAssign(direccion, answer.direccion ?? {});
    const isKnown = marker.seleccion.current === UBICACION_AEROPUERTO;
    marker.accept(answer.seleccion || (marker.seleccion.current ?? UBICACION_MAPA));
    this.validationRequired = true;
    // What the driver is to know may have been written while the address was checked.
    const { [`${end}Observaciones` as const]: written } = this.row;
    if (written !== notes) direccion.observaciones = written;
    await this.setDireccion(direccion, end, isKnown);
    return true;
  }

  private validDistanciaMinima(end: End, direccion: Direccion): boolean {
    if (!this.isOrdered) return true;
    const { bookingSettings } = this.service;
    if (!bookingSettings) return false;
    const minimum = Number(bookingSettings.metrosDistanciaMinima) || 0;
    if ((distanceBetween(this.row, end, direccion) ?? Infinity) >= minimum) return true;
    void this.showAlert({
      header: 'common.error',
      message: 'config.min_distancia_reserva_error',
      interpolateMessage: { distance: `${Math.round(minimum)}m` },
    });
    return false;
  }

  private validateDireccion(step: End, direccion: Direccion): Promise<Checked | undefined> {
    const seleccion = this.getMarker(step).seleccion.current;
    return this.service.validateDireccion<Checked>({ direccion, step, seleccion, servicio: this.row });
  }

  private async setDireccion(direccion: Direccion, end: End, isKnown: boolean): Promise<void> {
    const { seleccion } = this.getMarker(end);
    if (direccion.idDireccion) seleccion.idMiDireccion = direccion.idDireccion;
    const fields = prefixDireccion(accepted(direccion, seleccion.current!), end) as Partial<Servicio>;
    delete this.zonas[end];
    Object.assign(this.row, fields);
    this.frm.patchValue(fields, { emitEvent: false });
    this.geocodeResults = undefined;
    this.pick = this.search?.end ?? this.openEnd;
    this.readOnly = !missingEnd(this.row);
    if (end === 'recogida' && !isKnown) this.asksFlight = fields.recogidaSeleccion === UBICACION_AEROPUERTO;
    this.edited();
    if (!this.readOnly) this.showAll();
    await this.checkRecorrido();
  }

  /** Says which end is meant; where there is nothing yet, or always, also asks for it. */
  async focusDireccion(end: End): Promise<void> {
    if (this.recorridoFormDisabled) return;
    this.pick = end;
    this.readOnly = false;
    const marker = this.getMarker(end);
    this.getMarker(otherEnd(end)).edit = false;
    marker.edit = true;
    if (marker.position) this.map?.googleMap?.panTo(marker.position);
    const behavior = this.onClickDireccionBehavior;
    const current = this.row[`${end}Ubicacion`]?.direccion;
    if (behavior === 'always' || (behavior === 'auto' && !this.row[`${end}IdUbicacion`])) {
      await this.textSearchDireccion(end, { initText: current ?? undefined });
    }
  }

  async textSearchDireccion(end: End, { initText }: { initText?: string } = {}): Promise<boolean> {
    this.search?.answer();
    this.pick = end;
    return this.choose(end, undefined, async () => {
      const zona = this.zonas[end];
      delete this.zonas[end];
      const answer = await this.askAddress(end, { current: initText, searchOnInit: !!initText, zona });
      if (!answer || !('found' in answer)) return answer && found(answer);
      const { address, zona: site } = (await answer.found) ?? {};
      if (address) return found(address);
      const points = site ? zonePoints(site, end) : [];
      if (points.length === 1) return found(points[0]);
      if (points.length) {
        this.zonas[end] = site!;
        if (this.typing.idle >= Date.now() - this.chosenAt[end]) this.asksPoint = end;
      } else void this.showAlert({ message: 'maps.genericError' });
      return undefined;
    });
  }

  private async askAddress(
    end: End,
    more: Partial<SearchAddressOptions>,
  ): Promise<Direccion | SoughtAddress | undefined> {
    const title = end === 'recogida' ? 'generic.recogida' : 'generic.destino';
    const { idCliente } = this.row;
    const current = more.current ?? this.row[`${end}Direccion`];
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
    const { row, usuario } = this;
    const filter = direccionesFilter(row, PASAJERO_PERSONA);
    const { seleccion } = this.getMarker(end);
    const selected = seleccion.current === UBICACION_MI_DIRECCION ? seleccion.idMiDireccion : undefined;
    const idCliente = row.idCliente ?? undefined;
    await this.choose(end, UBICACION_MI_DIRECCION, async () => {
      const saved = await this.service.pickRow<MiDireccion>({
        route: 'mi-perfil/mis-direcciones',
        canCreate: !!idCliente && !row.prestaciones?.some((one) => one.tipoPasajero === PASAJERO_PERSONA),
        ...{ filter, selected, cssClass: 'booking-chooser', requestOnInit: true },
        initialize: { idCliente, idDireccionUser: usuario?.['idDireccion'] },
        queryParamsForDetail: { idCliente },
      });
      return saved && { direccion: savedAddress(saved) };
    });
  }

  async mostrarInfraestructuras(end: End, code: number): Promise<void> {
    const tipo = end === 'recogida' ? PUNTO_RECOGIDA : PUNTO_LLEGADA;
    await this.choose(end, code, async () => {
      const point = await this.service.pickRow<ZonaUbicacion>({
        route: 'infraestructuras',
        title: SOURCES.find((source) => source.code === code)?.text,
        filter: {
          AND: [
            ['tipo', '=', tipo],
            ['zona.tipo', '=', code],
          ],
        },
        ...{ cssClass: 'booking-chooser', requestOnInit: true },
      });
      if (!point?.ubicacion) return undefined;
      const { descripcion, direccion, idreg } = point.ubicacion;
      return { direccion: { descripcion, direccion, idUbicacion: idreg, ubicacion: point.ubicacion } };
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
      void this.showToast({ message, interpolateMessage, duration: 4000 });
    }
    return chosen;
  }

  async selectParada(paradas: readonly ParadaCercana[] | null | undefined, code: number): Promise<boolean> {
    const near = nearParadas(paradas, Number(this.service.bookingSettings?.metrosDistanciaParada) || 0);
    if (near.length) {
      return this.choose('recogida', code, () => this.chooseAmong(near, 'reservar.selectParada'));
    }
    await this.showAlert({ header: 'common.error', message: 'reservar.noHayParadasCerca' });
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
    return this.showActionSheet<Found | undefined>(buttons, { header, cancelHandler: () => undefined });
  }

  /** Where the device is; whoever says another address meanwhile has said where. */
  async geoLocalizame(end: End, { showAlert = true } = {}): Promise<boolean> {
    let plain: Direccion | undefined;
    let zona: ZonaPuntos | null | undefined;
    let paradas: readonly ParadaCercana[] | null | undefined;
    const choosing = this.choose(end, UBICACION_GEOLOCALIZADA, async () => {
      const answer = await this.findHere(showAlert);
      if (this.isParada && end === 'recogida') paradas = answer.paradas ?? [];
      else zona = answer.zona;
      plain = zona || paradas ? undefined : firstAddress(answer);
      return plain && { direccion: plain };
    });
    const chosen = await choosing;
    if (this.choosing[end] !== choosing || this.destroyed) return false;
    if (paradas) return this.selectParada(paradas, UBICACION_GEOLOCALIZADA);
    if (zona) return this.selectDireccionInfraestructura(end, UBICACION_GEOLOCALIZADA, zona);
    if (chosen && plain && showAlert) void this.tellWhere(plain);
    if (!chosen) await this.resolveGeolocalizarme(end, showAlert);
    return chosen;
  }

  /** Only whoever has asked for it waits: nobody who types is held up, and no key is lost. */
  private async findHere(isAsked: boolean): Promise<MapClickAnswer> {
    const loader = isAsked ? await this.presentLoader('reservar.geolocalizando') : undefined;
    this.isLocating = !isAsked;
    try {
      const position = await this.geolocation.getCurrentPosition({}, this.selector);
      const { latitude: lat, longitude: lng } = position?.coords ?? {};
      if (lat === undefined || lng === undefined) throw new Error('No position');
      const { idCliente } = this.row;
      return await firstValueFrom(this.maps.geocodeCoordinates({ lat, lng }, { idCliente }));
    } finally {
      this.isLocating = false;
      await this.dismissLoader(loader);
    }
  }
  /** The pickup may be where the device is. */
  protected isLocating = false;

  private tellWhere({ descripcion, ubicacion }: Direccion) {
    const isNamed = descripcion && descripcion !== ubicacion?.poblacion?.locality;
    const message = (isNamed ? descripcion : ubicacion?.direccion) ?? '';
    return this.showAlert({ header: 'reservar.geolocalizado_en', message });
  }

  private async resolveGeolocalizarme(end: End, showAlert: boolean): Promise<void> {
    if (showAlert) await this.showAlert({ header: 'common.Atencion', message: 'tracking.geolocationFailed' });
    if (this.isOrdered || end !== 'recogida') return;
    await this.showAlert({ header: 'reservar.indique_direccion_recogida' });
  }

  /** Before the step shows: what is set, and what is still missing. */
  slidechangeRecorrido(): void {
    this.pick = this.row.recogidaIdUbicacion ? missingEnd(this.row) : undefined;
    this.readOnly = !missingEnd(this.row);
    this.updateMarkers();
    const isUnknown = !this.row.recogidaIdUbicacion && !this.row.destinoIdUbicacion;
    if (!isUnknown || !this.isNew || this.isReserva || this.recogidaEnDireccionUsuario) return;
    void this.geoLocalizame('recogida', { showAlert: false }).then(async (isFound) => {
      if (isFound && !this.search)
        await this.textSearchDireccion('destino', { initText: await this.listenForDestino() });
    });
  }

  /** A driver may say where the trip goes. */
  private async listenForDestino(): Promise<string | undefined> {
    if (!this.isAsked('voice') || !this.service.user.isConductor) return undefined;
    const { SpeechRecognitionService } = await import('@app/speech-recognition/speech-recognition.service');
    const textInformation = 'reservar.indique_direccion_destino';
    return this.injector.get(SpeechRecognitionService).start({ matchVoiceCommand: false, textInformation });
  }
}
