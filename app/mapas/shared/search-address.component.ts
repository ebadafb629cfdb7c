import { Component, type ElementRef, inject, Input, ViewChild } from '@angular/core';
import { AbstractComponent, type Timer } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { toAsync } from '@core/util/streams';
import { TranslatePipe } from '@ngx-translate/core';
import type { Direccion, GeocodeAnswer, Prediction, ZonaPuntos } from '../direccion.model';
import { MapsService } from '../maps.service';
import { Latest } from '@core/util/latest';
import { goOnWith } from '@core/util/told';
import { continueIn, PlaceListComponent } from './place-list.component';
import { zonePoints } from './zone-point';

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
  /** What was found already: only the point is left to be chosen. */
  zona?: ZonaPuntos;
}

/** What a panel answers at once: the words that were chosen, and the place that they turn out to be. */
export interface SoughtAddress {
  text: string;
  found: Promise<GeocodeAnswer | undefined>;
}

const SEARCH_AFTER_MS = 800;
/** Milliseconds in which one sees what was found: a second Enter by then was not meant for it. */
const GLANCE_MS = 300;

/** Finds an address by its text; closes with it. */
@Component({
  selector: 'app-search-address',
  imports: [PageHeader, PlaceListComponent, TranslatePipe],
  styleUrl: './search-address.component.css',
  // Plain elements: what the kit draws can't be typed into before it is drawn.
  template: `
    @if (!embeded) {
      <page-header exit="close" [page]="this" [title]="title | translate" />
    }
    <form [class.waiting]="loading" (submit)="onSearchSubmit($event)">
      <input
        #field
        type="search"
        autocomplete="off"
        enterkeyhint="search"
        spellcheck="false"
        [attr.aria-label]="'maps.search_address' | translate"
        [placeholder]="'maps.search_address' | translate"
        [value]="match"
        (input)="onInput(field.value)"
        (keydown.arrowDown)="onArrowDown($event)"
      />
    </form>
    <p role="status" [textContent]="(findsNothing ? 'common.sinCoincidencias' : '') | translate"></p>
    <place-list
      #places
      [groups]="[
        { title: points.length ? zoneName : undefined, places: points.length ? points : searchResults },
      ]"
      [match]="match"
      [text]="textOf"
      (chosen)="onChosen($event)"
      (left)="field.focus()"
      (written)="goOn()"
    />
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
  /** Nobody knows what was typed. */
  protected findsNothing = false;
  loading = false;
  initialized = false;

  @ViewChild('field', { static: true }) private field!: ElementRef<HTMLInputElement>;

  @ViewChild(PlaceListComponent, { static: true }) private places!: PlaceListComponent<unknown>;

  private pause?: Timer;
  private readonly latest = new Latest(this);
  private readonly entered = new Latest();
  /** What the listed predictions were found for. */
  private searched?: string;
  private answer: Promise<Prediction[] | undefined> = Promise.resolve(undefined);
  /** How many steps down a list somebody has gone who doesn't wait for it. */
  private ahead = 0;
  /** Where taxis stop at the place that was found. */
  protected points: Direccion[] = [];
  protected zoneName?: string;
  protected readonly textOf = (place: Prediction | Direccion) =>
    'description' in place ? place.description : (place.ubicacion?.descripcion ?? place.descripcion);

  @Input() set initializeDireccion(options: SearchAddressOptions | null | undefined) {
    const { prefix, current, title, idCliente, searchOnInit, zona } = options ?? {};
    this.prefix = prefix || this.prefix;
    this.match = current || this.match;
    this.title = title || this.title;
    this.idCliente = idCliente || this.idCliente;
    this.searchOnInit ||= !!searchOnInit;
    if (zona) this.selectDireccionInfraestructura(zona);
  }

  get searchDebounce(): number {
    return this.maps.mapsSettings?.searchDebounce || SEARCH_AFTER_MS;
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.initialized = true;
    // Whoever types already goes on.
    if (document.activeElement !== this.field.nativeElement && !this.points.length) {
      this.focus();
      this.field.nativeElement.select();
    }
    if (this.searchOnInit && this.match) void this.onSearchChanged();
  }

  focus(): void {
    this.field.nativeElement.focus();
  }

  /** Somebody has begun to type elsewhere, and goes on here. */
  begin(letter: string): void {
    const field = this.field.nativeElement;
    field.value = letter;
    this.focus();
    this.onInput(letter);
  }

  /** Whoever types on a place goes on with its search; past the points of a station, with whatever follows. */
  protected goOn(): void {
    if (!this.points.length) continueIn(this.field.nativeElement);
  }

  /** Looks for the text once the typing pauses. */
  protected onInput(text: string): void {
    this.match = text;
    this.findsNothing = false;
    this.points = [];
    this.ahead = 0;
    clearTimeout(this.pause);
    this.pause = this.later(this.searchDebounce, () => void this.onSearchChanged());
  }

  async onSearchChanged(): Promise<void> {
    clearTimeout(this.pause);
    const text = this.match.trim();
    if (text === this.searched && text) return;
    this.searched = text;
    if (!text) {
      this.searchResults = [];
      return this.latest.forget();
    }
    this.answer = toAsync(this.maps.autocomplete(text));
    const predictions = await this.latest.ask(this.answer);
    if (this.searched !== text) return;
    this.searchResults = predictions ?? [];
    this.findsNothing = predictions?.length === 0;
    // What found nothing, or failed, can be asked again.
    if (!predictions?.length) this.searched = undefined;
    if (this.ahead) this.later(0, () => this.goAhead());
  }

  private goAhead(): void {
    if (this.ahead) this.places.focusAt(this.ahead - 1);
    this.ahead = 0;
  }

  private get isListed(): boolean {
    return !!this.points.length || (this.searched === this.match.trim() && !this.loading);
  }

  protected onArrowDown(event: Event): void {
    event.preventDefault();
    if (this.isListed) return this.places.focusAt(0);
    this.ahead++;
    void this.onSearchChanged();
  }

  /** Enter doesn't wait for the pause; where there is one answer, it takes it, and otherwise leads onto the first. */
  onSearchSubmit(event?: Event): void {
    event?.preventDefault();
    void this.keyboard.hide();
    if (this.ahead) this.answerAhead(this.ahead - 1);
    else if (!this.points.length) void this.takeOnlyOrLead();
  }

  private async takeOnlyOrLead(): Promise<void> {
    const text = this.match.trim();
    const isNewest = this.entered.begin();
    const glance = this.isListed ? 0 : GLANCE_MS;
    await this.onSearchChanged();
    const found = await this.answer.catch(goOnWith());
    const isMeant = () => isNewest() && !this.destroyed && text === this.match.trim();
    if (!isMeant()) return;
    if (found?.length === 1) return this.onSearchResultSelected(found[0]);
    this.later(glance, () => {
      if (isMeant() && document.activeElement === this.field.nativeElement) this.places.focusAt(0);
    });
  }

  protected onChosen(place: Prediction | Direccion): void {
    if ('description' in place) void this.onSearchResultSelected(place);
    else void this.close(place);
  }

  /** Takes the first that is found, or the one so many steps below. */
  private answerAhead(at: number): void {
    this.answerSoon(
      this.match.trim(),
      this.answer.then((found) => found?.[at]),
    );
  }

  private answerSoon(text: string, chosen: Promise<Prediction | undefined>): void {
    const { idCliente } = this;
    const place = (found: Prediction) =>
      this.maps.geocodeAddress(found.description, { preserveDireccion: true, idCliente });
    const found = chosen.then((first) => first && toAsync(place(first)));
    const answer: SoughtAddress = { text, found: found.catch(goOnWith()) };
    void this.close(answer);
  }

  async onSearchResultSelected(place: Prediction): Promise<void> {
    const { description } = place;
    const { idCliente } = this;
    // The screen around a panel goes on at once.
    if (this.presence.shown === 'embedded') return this.answerSoon(description, Promise.resolve(place));
    // The list stays, and with it the focus, until there is an answer.
    const asked = this.maps.geocodeAddress(description, { preserveDireccion: true, idCliente });
    const answer = await this.latest.ask(asked);
    if (answer?.zona) this.selectDireccionInfraestructura(answer.zona);
    else if (answer?.address) await this.close(answer.address);
    else if (answer) this.findNothing();
  }

  /** A place that nobody finds is an empty list. */
  private findNothing(): void {
    this.searchResults = [];
    this.findsNothing = true;
    this.searched = undefined;
    this.focus();
  }

  /** The one point of an airport or a station, or the list of them: what a point is called belongs to it. */
  selectDireccionInfraestructura(zona: ZonaPuntos): void {
    const points = zonePoints(zona, this.prefix);
    if (points.length === 1) return void this.close(points[0]);
    this.points = points;
    this.zoneName = zona.descripcion;
    this.later(0, () => this.places.focusAt(0));
  }
}
