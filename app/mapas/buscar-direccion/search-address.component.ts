/*
 * Searches addresses while the user types and closes with the one chosen. Text from the search bar
 * goes to autocomplete, whose predictions fill the list; a chosen prediction is geocoded, and if
 * it lies in a zone with its own points, one of those is picked first. Both kinds of request go
 * through the same Latest, and searched remembers the text already asked for, so that repeated
 * events do not repeat the request.
 */
import { Component, inject, Input, ViewChild } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { SearchText } from '@core/widgets/search-text.directive';
import { IonContent, IonSearchbar, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Direccion, Prediction, ZonaPuntos } from '../direccion.model';
import { MapsService } from '../maps.service';
import { Latest } from '../shared/latest';
import { PlaceListComponent } from '../shared/place-list.component';
import { chooseZonePoint, zonePoints } from '../shared/zone-point';

export interface SearchAddressOptions {
  /** The end of the trip that is searched: "recogida", or any other. */
  prefix?: string;
  /** Text to begin with. */
  current?: string | null;
  /** Translation key. */
  title?: string;
  idCliente?: number | null;
  /** Look for the text at once. */
  searchOnInit?: boolean;
}

/**
 * Milliseconds the search bar waits after typing, used when the map settings give no value or 0.
 */
const DEBOUNCE = 800;

/** Finds an address by its text; closes with it. */
@Component({
  selector: 'app-search-address',
  imports: [IonContent, IonSearchbar, IonToolbar, PageHeader, PlaceListComponent, SearchText, TranslatePipe],
  styleUrl: '../shared/map-page.css',
  template: `
    <page-header exit="close" [page]="this" [title]="title | translate" [loading]="loading">
      <ion-toolbar class="map-search">
        <form (submit)="onSearchSubmit($event)">
          <ion-searchbar
            enterkeyhint="search"
            [debounce]="searchDebounce"
            [placeholder]="'maps.search_address' | translate"
            [(text)]="match"
            (ionInput)="onSearchChanged($event)"
            (ionChange)="onSearchChanged($event)"
            (keydown.arrowDown)="places.focusFirst(); $event.preventDefault()"
          />
        </form>
      </ion-toolbar>
    </page-header>
    <ion-content class="page-content">
      <place-list
        #places
        [groups]="[{ places: searchResults }]"
        [match]="match"
        [text]="predictionText"
        (chosen)="onSearchResultSelected($event)"
        (left)="searchbar.setFocus()"
      />
    </ion-content>
  `,
})
export class SearchAddressComponent extends AbstractComponent {
  private readonly maps = inject(MapsService);
  private readonly keyboard = inject(KeyboardPlugin);

  prefix = 'recogida';
  title = 'maps.search_address';
  idCliente?: number | null;
  match = '';
  searchOnInit = false;
  searchResults: Prediction[] = [];
  loading = false;
  initialized = false;

  @ViewChild(IonSearchbar, { static: true }) searchbar!: IonSearchbar;

  private readonly latest = new Latest(this);
  /** What the listed predictions were found for. */
  private searched?: string;
  readonly predictionText = ({ description }: Prediction) => description;

  /**
   * Empty or missing options keep the present values, so the defaults below survive a partial
   * object. Once searchOnInit is true, a later false does not undo it.
   */
  @Input() set initializeDireccion(options: SearchAddressOptions | null | undefined) {
    const { prefix, current, title, idCliente, searchOnInit } = options ?? {};
    this.prefix = prefix || this.prefix;
    this.match = current || this.match;
    this.title = title || this.title;
    this.idCliente = idCliente || this.idCliente;
    this.searchOnInit ||= !!searchOnInit;
  }

  get searchDebounce(): number {
    return this.maps.mapsSettings?.searchDebounce || DEBOUNCE;
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.later(0, async () => {
      // Focus first, then select the text, so that typing replaces what the search began with.
      await this.searchbar.setFocus();
      (await this.searchbar.getInputElement()).select();
    });
    // Until this is set, onSearchChanged returns at once; it therefore has to come before the call
    // on the next line.
    this.initialized = true;
    if (this.searchOnInit && this.match) void this.onSearchChanged();
  }

  /**
   * Serves both ionInput and ionChange, and without an event it takes the text from match. After
   * typing "Sol", leaving the field reports "Sol" again, which equals searched and is dropped.
   */
  async onSearchChanged(event?: CustomEvent<{ value?: string | null }>): Promise<void> {
    const text = (event ? event.detail.value : this.match)?.trim() ?? '';
    // Leaving the field for one of its answers asks for nothing new.
    if (!this.initialized || (text === this.searched && text)) return;
    // Stored before the request is awaited, so the same text arriving meanwhile does not ask
    // twice.
    this.searched = text;
    this.searchResults = [];
    // An emptied field clears the list and never reaches autocomplete.
    if (!text) return this.latest.forget();
    const predictions = await this.latest.ask(this.maps.autocomplete(text));
    if (!predictions?.length) {
      // What found nothing, or failed, can be asked again.
      if (this.searched === text) this.searched = undefined;
      return;
    }
    this.searchResults = predictions;
    void this.content?.scrollToTop();
  }

  onSearchSubmit(event?: Event): void {
    // Stops the browser from submitting the form and reloading the page. The search itself comes
    // from the input events, so the enter key only has to hide the keyboard.
    event?.preventDefault();
    void this.keyboard.hide();
  }

  async onSearchResultSelected({ description }: Prediction): Promise<void> {
    this.searchResults = [];
    // Forgotten along with the list, so that the same text can be searched again if this choice
    // leads to no address.
    this.searched = undefined;
    const { idCliente } = this;
    const answer = await this.latest.ask(
      this.maps.geocodeAddress(description, { preserveDireccion: true, idCliente }),
    );
    // A zone takes precedence over a plain address. If neither gives a result, or no point is
    // chosen, address is undefined and the page stays open.
    const address = answer?.zona
      ? await this.selectDireccionInfraestructura(answer.zona)
      : (answer?.address ?? undefined);
    if (address) await this.close(address);
  }

  /** Taken whole: what the point is called belongs to it. */
  async selectDireccionInfraestructura(zona: ZonaPuntos): Promise<Direccion | undefined> {
    // The points offered depend on which end of the trip is being searched.
    const points = zonePoints(zona, this.prefix);
    return (await chooseZonePoint(this, zona, points, ({ ubicacion }) => ubicacion?.descripcion))?.point;
  }
}
