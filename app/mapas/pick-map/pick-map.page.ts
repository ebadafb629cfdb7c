/*
 * Finds one address and hands it back when the screen closes. Search text, a map click and the
 * device's position lead through the maps service to an answer: an address, several to choose
 * from, or a zone whose points are offered first. An address that is settled on goes through
 * setAddress, which brings current, the form and the marker into line. The marker's edit flag ties
 * the search to this: typing raises it, setAddress lowers it, and onSearchChanged does nothing
 * while it is down. Options may arrive before the map does, so initializeMap starts from the
 * position already held in current.
 */
import { Component, ElementRef, inject, Input, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { AppConfig } from '@core/config/app-config';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { NEW } from '@core/entity/entity-schema';
import { PageHeader } from '@core/pages/header/page-header.component';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { SearchText } from '@core/widgets/search-text.directive';
import {
  IonButton,
  IonContent,
  IonFooter,
  IonIcon,
  IonSearchbar,
  IonSpinner,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Direccion, MapClickAnswer, Prediction, ZonaPuntos } from '../direccion.model';
import type { PickMapOptions } from '../maps.model';
import { MapsService } from '../maps.service';
import { parseDireccion } from '../shared/address-fields';
import { addressable, isRead, type LatLngLiteral, toLatLngLiteral } from '../shared/lat-lng';
import { Latest } from '@core/util/latest';
import { goOnWith } from '@core/util/told';
import { MapComponent } from '../shared/map.component';
import { MapMarkerHandle } from '../shared/marker-handle';
import { continueIn, type PlaceGroup, PlaceListComponent } from '../shared/place-list.component';
import { chooseZonePoint, zonePoints } from '../shared/zone-point';

/** From here on streets have names. */
const STREET_ZOOM = 16;
/** Milliseconds until the form stands, with its button enabled. */
const FOLDING_MS = 100;

/**
 * The position found by geoLocalizame is passed in this shape too, without a placeId, so it is
 * looked up as a bare point.
 */
type Clicked = Pick<google.maps.MapMouseEvent, 'latLng'> & { placeId?: string | null };

/**
 * An empty direccion counts as missing, so { direccion: '', ubicacion: { direccion: 'Major, 1' } }
 * gives 'Major, 1'.
 */
const addressOf = ({ direccion, ubicacion }: Direccion) => direccion || ubicacion?.direccion;

/** One map and one marker, to find an address: by its text, by a click, or by where the device is. */
@Component({
  selector: 'app-pick-map',
  imports: [
    ...FormControlsBarrel,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonSearchbar,
    IonSpinner,
    IonToolbar,
    MapComponent,
    PageHeader,
    PlaceListComponent,
    ReactiveFormsModule,
    SearchText,
    TranslatePipe,
  ],
  templateUrl: './pick-map.page.html',
  styleUrl: '../shared/map-page.css',
})
export class PickMapPage extends AbstractComponent {
  private readonly maps = inject(MapsService);
  private readonly geolocation = inject(GeolocationPlugin);

  /**
   * Either the copy that setAddress makes or a bare point from the marker option, so writing the
   * form's texts into it leaves the caller's object alone.
   */
  current?: Direccion;
  title?: string;
  readOnly = false;
  hideDescripcion = false;
  hideDireccion = false;
  match = '';
  searchResults: Prediction[] = [];
  geocodeResults?: MapClickAnswer;
  loading = false;
  /** The device is asked where it is. */
  locating = false;
  /**
   * Unset until initializeMap runs; options can be applied before that, hence the guards around
   * its use.
   */
  marker?: MapMarkerHandle;
  readonly frm = new FormGroup({
    descripcion: new FormControl<string | null>(null),
    direccion: new FormControl<string | null>(null, Validators.required),
  });

  @ViewChild(MapComponent, { static: true }) map!: MapComponent;
  @ViewChild('searchbar') searchbar?: IonSearchbar;
  @ViewChild('accept', { read: ElementRef }) accept?: ElementRef<HTMLElement>;

  /**
   * One instance serves clicks, predictions and the geocoding of a chosen prediction, so the three
   * count as a single line of questions. Its callers take an empty answer as a sign to stop.
   */
  private readonly latest = new Latest(this);
  /** What the listed predictions were found for. */
  private searched?: string;

  readonly predictionText = ({ description }: Prediction) => description;
  readonly addressText = addressOf;

  constructor() {
    super();
    // On a page of its own the options wait with the service, for this screen and no other.
    if (this.maps.init) {
      this.initializeDireccion = this.maps.init;
      this.maps.init = undefined;
    }
    // Typed texts go straight into current. setAddress resets the form with emitEvent false, so
    // filling in a new address does not come through here.
    this.follow(this.frm.valueChanges, (texts) => {
      if (this.current) Object.assign(this.current, texts);
    });
  }

  /**
   * Field initialisers have run before the constructor body, so options applied from there are not
   * overwritten by the defaults. A missing readOnly means false, whereas a missing hideDescripcion
   * or hideDireccion leaves the present value.
   */
  @Input() set initializeDireccion(options: PickMapOptions | null | undefined) {
    if (!options) return;
    const { title, current, marker, readOnly, hideDescripcion, hideDireccion } = options;
    this.title = title;
    if (current) void this.setAddress(current);
    // Comes after current and replaces it, so the point wins when both are given. The new place
    // has no direccion, which keeps the screen invalid until an address is found, unless it is
    // read-only.
    if (marker) {
      this.current = { idUbicacion: NEW, ubicacion: { ...marker } };
      this.marker?.reset(marker);
      this.marker?.refresh();
    }
    this.readOnly = !!readOnly;
    if (hideDescripcion !== undefined) this.hideDescripcion = hideDescripcion;
    if (hideDireccion !== undefined) this.hideDireccion = hideDireccion;
  }

  // What the screen shows

  get heading(): string {
    const { current, title } = this;
    return (
      current?.descripcion ||
      current?.ubicacion?.descripcion ||
      title ||
      this.translate.instant('maps.select_direccion')
    );
  }

  get position(): LatLngLiteral | undefined {
    const read = toLatLngLiteral(this.current?.ubicacion);
    return isRead(read) ? read : undefined;
  }
  get currentLocation(): LatLngLiteral {
    return this.position ?? AppConfig.google.maps.defaultLocation;
  }

  get hasForm(): boolean {
    return !(this.readOnly && this.hideDescripcion && this.hideDireccion);
  }
  /**
   * Both a readable position and the place's own direccion are needed; text typed into the form
   * alone does not make the address valid. A read-only screen is never invalid.
   */
  get invalid(): boolean {
    return !this.readOnly && !(this.position && this.current?.ubicacion?.direccion);
  }
  /** Nobody knows what was typed. */
  protected findsNothing = false;

  get isListing(): boolean {
    return !!this.searchResults.length || !!this.geocodeResults;
  }
  get isDescripcionModfied(): boolean {
    return this.isModified('descripcion');
  }
  get isDireccionModfied(): boolean {
    return this.isModified('direccion');
  }
  /**
   * Compares the form with the place that was found. An empty side does not count as a change:
   * 'Major, 3' against 'Major, 1' is modified, a cleared field is not.
   */
  private isModified(field: 'descripcion' | 'direccion'): boolean {
    const [typed, found] = [this.frm.value[field], this.current?.ubicacion?.[field]];
    return !!typed && !!found && typed !== found;
  }

  /** A click's answers, by where they come from. */
  groups: PlaceGroup<Direccion>[] = [];
  /**
   * Keeps the answer for isListing and sorts its addresses into titled groups. Called without an
   * answer it empties both, which is how clearResults closes the list.
   */
  private listAddresses(answer?: MapClickAnswer): void {
    this.geocodeResults = answer;
    const group = (title: string, places?: Direccion[] | null) => ({
      title: this.translate.instant(title) as string,
      places: places ?? [],
    });
    const filled = [
      group('mis-direcciones.listTitle', answer?.direcciones),
      group('reservar.usadasEnMisServicios', answer?.servicios),
      group('reservar.nuevasDirecciones', answer?.google),
    ].filter(({ places }) => places.length);
    // A title helps only to tell groups apart, so a single filled group is shown without one; with
    // none filled the list is empty.
    this.groups = filled.length > 1 ? filled : filled.map(({ places }) => ({ places }));
  }

  private clearResults(): void {
    this.searchResults = [];
    this.findsNothing = false;
    this.listAddresses();
  }

  // The map

  initializeMap(): void {
    this.marker = new MapMarkerHandle('marker', this.map, { clickable: false }, this.position);
    this.marker.edit = true;
    this.follow(this.theme.changed, () => {
      this.marker!.icon = `assets/icon/${this.theme.mode}/recogida.svg`;
    });
    // Without a position the view falls back to the fleet's bounds, when there are any, and the
    // marker stays unplaced until a click or a search gives it a point.
    if (!this.position) {
      const town = this.maps.userFleetBounds;
      if (town) this.map.fitBounds(town);
      return;
    }
    this.map.googleMap!.setZoom(STREET_ZOOM);
    this.marker.refresh();
  }

  override focusToDo(): boolean {
    void this.searchbar?.setFocus();
    return !!this.searchbar;
  }

  /**
   * Takes a click in order of precedence: an open list is merely closed, a read-only map only
   * refreshes its marker, and otherwise the point is looked up. A zone asks for one of its points,
   * a single address is taken at once, and several are listed.
   */
  async onMapClick(clicked: Clicked): Promise<void> {
    const { marker } = this;
    if (this.isListing) {
      marker?.cancel();
      this.clearResults();
      return;
    }
    if (this.readOnly) {
      marker?.refresh();
      return;
    }
    // Moves the marker before the answer is known, so the paths that end without an address call
    // cancel.
    if (marker) marker.position = clicked.latLng ?? undefined;
    const asking = this.latest.ask(this.maps.geocodeMapClick(clicked));
    // Taken right after asking, so that an empty answer cancels the marker only while this is
    // still the newest question; otherwise it would disturb the marker of a later one.
    const isNewest = this.latest.mark();
    const answer = await asking;
    if (!answer) {
      // The address is still the one of before, and so is its place.
      if (isNewest()) marker?.cancel();
      return;
    }
    const { zona, length, direcciones, servicios, google: found } = answer;
    if (zona) {
      const point = await this.selectDireccionInfraestructura(zona);
      if (point) await this.setAddress(point);
      else marker?.cancel();
    } else if (!length) marker?.cancel();
    else if (length === 1) await this.setAddress((direcciones?.[0] ?? servicios?.[0] ?? found?.[0])!);
    else {
      // Ends editing before the search text is emptied, so that onSearchChanged ignores a change
      // that follows from it.
      if (marker) marker.edit = false;
      this.match = '';
      this.listAddresses(answer);
    }
  }

  async geoLocalizame(): Promise<void> {
    this.locating = true;
    const alert = await this.alertCtrl.create({
      header: this.translate.instant('reservar.geolocalizando'),
      subHeader: `${this.translate.instant('common.espere_un_momento')}...`,
      message: '<ion-spinner></ion-spinner>',
      backdropDismiss: false,
    });
    await alert.present();
    // A failure is caught here so that the alert, which the user cannot dismiss by its backdrop,
    // is still taken away below.
    const fix = await this.geolocation.getCurrentPosition({}, this.selector).catch(goOnWith());
    await alert.dismiss();
    this.locating = false;
    if (this.isSessionOver()) return;
    const position = addressable(fix);
    if (!position || !this.map.googleMap) {
      void this.showAlert({ message: 'reservar.error_geolocalizando' });
      return;
    }
    // An open list would make onMapClick just close it and drop the position, so the results go
    // first.
    this.clearResults();
    await this.onMapClick({ latLng: new google.maps.LatLng(position) });
  }

  // The search

  onSearchFocus(): void {
    if (this.goesOn) return;
    void this.searchbar?.getInputElement().then((input) => input.select());
  }

  /** Whoever types on a place goes on with its search. */
  protected goOn(): void {
    // Raised only while continueIn runs: onSearchFocus then leaves the text unselected, and the
    // next key adds to it instead of replacing it.
    this.goesOn = true;
    const field = this.elementRef.nativeElement.querySelector<HTMLInputElement>('ion-searchbar input');
    if (field) continueIn(field);
    this.goesOn = false;
  }
  private goesOn = false;

  /** Typing lists what it may be; only who says that it is all gets the single answer at once. */
  onSearchInput(text: string): void {
    this.match = text;
    if (this.marker) this.marker.edit = true;
    void this.search();
  }

  onSearchChanged(text?: string | null): void {
    // Once an address has been accepted the marker is no longer in edit, so a change of the search
    // text does not start another search.
    if (!this.marker?.edit) return;
    this.match = text ?? '';
    void this.search(true);
  }

  onSearchSubmit(): void {
    if (this.searchResults.length === 1) void this.onSearchResultSelected(this.searchResults[0]);
  }

  /**
   * Reuses the listed predictions when the trimmed text is the one they were found for. If 'Major'
   * has listed one prediction and is then confirmed, isAll selects it without asking again; with
   * an empty list the question is repeated.
   */
  private async search(isAll = false): Promise<void> {
    const text = this.match.trim();
    if (text !== this.searched || !this.searchResults.length) {
      this.clearResults();
      this.searched = text;
      if (isAll && this.marker) this.marker.position = undefined;
      if (!text) return this.latest.forget();
      const predictions = await this.latest.ask(this.maps.autocomplete(text));
      // Text may have changed during the wait; predictions for an earlier text must not be listed
      // under the new one.
      if (!predictions || this.searched !== text) return;
      this.searchResults = predictions;
      this.findsNothing = !predictions.length;
    }
    if (isAll) this.onSearchSubmit();
  }

  /**
   * Looks the prediction up by its text. A zone leads to a choice of point; when neither that nor
   * the answer yields an address, the search is cancelled and current stays.
   */
  async onSearchResultSelected({ description }: Prediction): Promise<void> {
    this.clearResults();
    const answer = await this.latest.ask(this.maps.geocodeAddress(description));
    if (!answer) return;
    const address = answer.zona
      ? await this.selectDireccionInfraestructura(answer.zona)
      : (answer.address ?? undefined);
    if (address) await this.setAddress(address);
    else this.cancelSearchSelection();
  }

  cancelSearchSelection(): void {
    if (this.marker) this.marker.edit = false;
    this.frm.controls.direccion.setValue(this.current?.ubicacion?.direccion ?? null);
  }

  /** Where one may be picked up in an airport or a station; one chosen there is called what the place is called. */
  async selectDireccionInfraestructura(zona: ZonaPuntos): Promise<Direccion | undefined> {
    const choice = await chooseZonePoint(this, zona, zonePoints(zona));
    // After a choice the point's own descripcion is blanked on a copy, so setAddress falls back to
    // that of its ubicacion. A sole point, taken without asking, keeps its descripcion.
    return choice?.asked ? { ...choice.point, descripcion: undefined } : choice?.point;
  }

  geocodeResultSelected(address: Direccion): void {
    this.clearResults();
    void this.setAddress(address);
  }

  // The address

  async setAddress(given: Direccion): Promise<true> {
    const { ubicacion } = given;
    // Texts missing on the address are taken from its place before parseDireccion makes the copy,
    // so the form and current start out equal.
    const address = parseDireccion({
      ...given,
      descripcion: given.descripcion || ubicacion?.descripcion,
      direccion: given.direccion || ubicacion?.direccion,
    });
    this.match = addressOf(address) ?? '';
    this.current = address;
    this.frm.reset(
      { descripcion: address.descripcion ?? null, direccion: address.direccion ?? null },
      { emitEvent: false },
    );
    this.clearResults();
    if (this.marker) {
      // Zooms in only from further out than 15: 14 or an unknown zoom becomes 16, while 15 and
      // closer stay as the user left them.
      if ((this.map.zoom ?? 0) < STREET_ZOOM - 1) this.map.googleMap?.setZoom(STREET_ZOOM);
      // The position getter reads current, so this has to follow its assignment above.
      this.marker.position = this.position;
      this.marker.accept();
      this.marker.edit = false;
      // What remains to be done is at hand for those who work from the keyboard.
      this.later(FOLDING_MS, () => this.accept?.nativeElement.shadowRoot?.querySelector('button')?.focus());
    }
    return true;
  }

  onFocusForm(): void {
    this.map.googleMap?.panTo(this.currentLocation);
  }

  /** Leaves with the address, or without one. */
  dismiss(address?: Direccion): Promise<void> {
    // Without an address the page closes with undefined, which MapsService.pick turns into false.
    return this.close(address);
  }
}
