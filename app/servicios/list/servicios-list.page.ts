/*
 * Shows the vehicles of trips in a list and decides what is asked of the server for it. Rows come
 * from three places: the owner's own when embedded, the live cache, or a search, and request
 * chooses between them. Searches go through the shared search object, which gets its clauses here:
 * baseClauses adds own trips, kinds, clients and telephone, while searchContext supplies what
 * named and advanced searches need. Changes of kind, owner or client therefore set a field first
 * and ask again afterwards. The looks service describes the rows for tones, hints and attributes.
 */
import { Component, inject } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import type { Atributo } from '@app/atributos/atributo.model';
import { NotificationsButton } from '@app/notificaciones/shared/notifications-button.component';
import { TalkButtons } from '@app/voice-ip/shared/talk-buttons.component';
import { type ClauseSource } from '@core/entity/clauses';
import type { MenuActionEvent } from '@core/entity/app-entity.service';
import { NEW } from '@core/entity/entity-schema';
import { ListParts } from '@core/pages/list/list-parts';
import type { ListRequest } from '@core/pages/list/list-core';
import type { GroupTitle, RowTone } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import {
  type PredefinedSearch,
  type PrintSetting,
  SEARCH_ADVANCED,
} from '@core/pages/settings/list-settings';
import { tiposServicio } from '@core/constants/trips';
import { normalizePhoneNumber } from '@core/util/phone';
import { serverClock } from '@core/util/server-clock';
import { capitalize } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { fechaLimiteFacturacion } from '../reglas/billing';
import { isOfStaff } from '../reglas/context';
import { clienteName } from '../reglas/display';
import type { PrestacionRow } from '../servicio.model';
import { serviciosSchema } from '../servicios.schema';
import type { Hint } from './row-tone';
import type { RowLook } from './looks.service';
import {
  type BusquedaContext,
  type BusquedaServicios,
  busquedaClauses,
  namedSearchClauses,
  ownTripsClause,
  phoneSearch,
  restrictSearch,
} from './searches';
import { groupTitle, showLineOfNow } from './groups';
import { ListaViva } from './live-list';
import { ServicioCardComponent } from './servicio-card.component';
import {
  searchedTipos,
  tipoFilter,
  type Tipos,
  tiposByDefault,
  toggleTipo,
  validTipos,
  withTipos,
} from './kinds';

/** Shown as they come, whatever the order in which a search finds them. */
const SHOWN_ORDER = 'servicio.recogida,servicio.idreg';
/**
 * Both the label of the one print setting that print accepts and the title of the form it opens.
 */
const EXPORT = 'servicios.exportarExcel';
/** The list that a client's record opens, with rows of its own. */
const HISTORY = 'serviciosCliente';
/** How far down the screen the line of now rests: what is late or under way stays in sight above it. */
const NOW_AT = 1 / 3;

/** The list that everybody watches: each vehicle of each trip, live, or what a search finds. */
@Component({
  selector: 'app-servicios-list',
  imports: [...ListParts, IonButton, NotificationsButton, ServicioCardComponent, TalkButtons, TranslatePipe],
  templateUrl: './servicios-list.page.html',
  styles: `
    /* The names of towns need each pixel. */
    @media (pointer: fine) and (1024px <= width < 1280px) {
      :host {
        --side-menu: 212px;
      }
    }
    /* In a panel both towns have what marks leave, each its column. */
    @container list (width < 60rem) {
      :host ::ng-deep .list-tracks {
        --town: minmax(3rem, 1fr);
        --marks: 3rem;
      }
      :host ::ng-deep .list-tracks .list-row {
        column-gap: 5px;
      }
    }
    @container list (width < 44rem) {
      :host ::ng-deep .list-tracks .list-row {
        column-gap: var(--space-1);
      }
      .row-number {
        font-size: var(--text-label);
        text-align: end;
      }
    }
  `,
})
export class ServiciosListPage extends ListaViva {
  /**
   * The media query in the styles above begins at the same 1024 pixels.
   */
  override readonly menuBesideFrom = 1024;

  /** A driver sees his own trips alone. */
  propios = false;
  /**
   * What the buttons chose. It stays untouched while an advanced search has kinds of its own, so
   * it is there again afterwards.
   */
  private ownTipo = tiposByDefault();
  /** For which company the clients travel whose trips are shown. */
  empresa?: string;
  /**
   * Empty until the catalogue answers. Until then searchContext takes each attribute for one
   * without an index.
   */
  atributos: readonly Atributo[] = [];
  readonly ui = { searchbar: { expanded: false } };
  readonly tiposServicio = tiposServicio;

  private readonly catalogue = inject(AtributosService);
  /**
   * Made anew in displayState and used for each row by filterRowByTipo.
   */
  private isOfTipo?: ReturnType<typeof tipoFilter>;

  /** The kinds that show. While a search has chosen its own, these are they, and afterwards those of before. */
  get tipo(): Tipos {
    return this.tipoOfSearch ?? this.ownTipo;
  }
  set tipo(shown: Tipos) {
    // Written where the getter reads: into the search if that has kinds, otherwise into ownTipo.
    // Writing to ownTipo during such a search would change nothing on the screen.
    const { search } = this;
    if (this.tipoOfSearch) search.advancedSearch = withTipos(search.advancedSearch!, shown);
    else this.ownTipo = shown;
  }
  private get tipoOfSearch(): Tipos | undefined {
    // The mode is checked first, because an advanced search left over from before must not decide
    // the kinds of another mode.
    return this.preferences.searchMode === SEARCH_ADVANCED
      ? searchedTipos(this.search.advancedSearch)
      : undefined;
  }

  override get settingsStorageKey(): string {
    return 'serviciosListSettings';
  }
  /** What a card shows besides its first lines. */
  showsInCard(option: string): boolean {
    // An option that the settings don't know counts as shown; a stored false stays false.
    return this.preferences.currentSettings('view')?.options?.[option]?.value ?? true;
  }
  get user() {
    return this.service.user;
  }
  get isStaff(): boolean {
    return isOfStaff(this.user);
  }

  override ngOnInit(): void {
    // Followed before the inherited start, so that clients and telephone from the address can be
    // known when the first rows are asked for. A list that isn't routed leaves the address alone.
    if (this.isRouted) this.follow(this.route.queryParams, (params) => this.filterByQueryParams(params));
    super.ngOnInit();
    // Nothing waits for the catalogue: the list starts without it, and a failure goes on with no
    // attributes.
    void this.catalogue
      .requestDefinidos()
      .catch(goOnWith([]))
      .then((atributos) => (this.atributos = atributos));
    this.follow(this.service.executeAction, (action) => void this.executeMenuAction(action));
    // The callback reads rows when it is called, so it loads the attributes of what is shown by
    // then.
    this.catalogue.keepChips(this, () => this.looks.loadAtributos(this.rows));
  }

  protected override setUpOrder(): void {
    super.setUpOrder();
    this.list.orderBy!.pipe = SHOWN_ORDER;
  }

  // Rows and groups

  look = (row: PrestacionRow) => this.looks.of(row);

  override rowTone(row: PrestacionRow): RowTone | undefined {
    return this.look(row).tone;
  }

  /** Why the search has found the trip: each check asks for it. */
  foundBy(trip: RowLook): readonly Hint[] {
    // The answer is kept on the look together with the filter it was worked out for, and compared
    // by reference. It is worked out again when the filter is another object; one changed in place
    // would leave the old hints standing.
    const { filter } = this;
    if (trip.found?.filter !== filter) {
      const isFound = ({ code, texts }: Hint) => [code, ...texts].some((text) => this.filterProperty(text));
      trip.found = { filter, by: trip.hints.filter(isFound) };
    }
    return trip.found.by;
  }

  get isGroupByRecogida(): boolean {
    // A list without groups counts as one by day of pickup, so it has the line of now, too, and
    // its rows don't repeat the day.
    return !this.preferences.isGrouped || this.preferences.isGroupedBy('diaRecogida');
  }

  /** A row says its day, its state and its driver where the list isn't grouped by them. Of the texts, towns give way. */
  get tracks(): string {
    // Each pair holds the name of a grid area and its width, which come and go together: a name
    // without its width would shift the columns after it. With day, state and driver there are 13
    // names and 13 widths, grouped by day 12 of both. The space at the end of each entry parts it
    // from the next one.
    const { preferences } = this;
    const day = this.isGroupByRecogida ? ['', ''] : ['day ', '3.5rem '];
    const state = preferences.isGroupedBy('estado') ? ['', ''] : ['state ', '8px '];
    const driver = preferences.isGroupedBy('conductor')
      ? ['', '']
      : ['driver ', 'clamp(6.5rem, 11cqi, 9rem) '];
    // The styles set --town where the list is narrow; elsewhere the fallback holds and a town
    // stops growing at 13rem.
    const town = 'var(--town, minmax(3rem, 13rem))';
    return `'type ${state[0]}vehicle ${day[0]}hour from arrow to ${driver[0]}marks price payment number' / 18px ${state[1]}8px ${day[1]}3.5rem ${town} 14px ${town} ${driver[1]}var(--marks, minmax(3rem, 1fr)) 18px 18px 4.6rem`;
  }

  /** From where to where shares the first line evenly; for others than staff each place has a line. */
  get smallTracks(): string {
    // Each quoted line must name as many areas as there are widths, 8 for others than staff and 10
    // for staff, or CSS drops the whole template. For staff, from spans 1fr + 18px + 18px and to
    // spans 18px + 18px + 1fr, with the arrow between them: that makes the halves even. Where the
    // day takes its place on the second line, left moves to a third.
    const hasDay = !this.isGroupByRecogida;
    if (!this.isStaff) {
      const last = hasDay ? 'day driver' : 'driver driver';
      return `'type state hour from from number number number' 'type vehicle arrow to needs passed price payment' 'type left left ${last} driver driver driver' / 18px 8px 3rem minmax(0, 1fr) auto 22px 22px 22px`;
    }
    const [below, more] = hasDay ? ['day', " 'type . left left . . . . . .'"] : ['left', ''];
    return `'type state hour from from from arrow to to to' 'type vehicle ${below} driver driver needs passed price payment number'${more} / 18px 8px 3.4rem minmax(0, 1fr) 18px 18px 18px 18px 18px minmax(0, 1fr)`;
  }

  override formatGroup(group: RowGroup<PrestacionRow>): GroupTitle {
    const { service, localize, translate } = this;
    // groupTitle gets the wording as functions, so that translation and dates stay with the page.
    // The name is undefined where no grouping is set.
    return groupTitle(this.preferences.currentSettings('group')?.name, group, {
      day: (key) => `${capitalize(localize.localizedDateTime(key, 'dddd'))}, ${localize.longDate(key)}`,
      estado: (estado) => service.getTitleEstadoServicio(estado),
      estadoColor: (estado) => service.estadoColorServicio(estado),
      pendienteAsignar: () => translate.instant('servicioCard.pendienteAsignar') as string,
    });
  }

  override lineBefore(row: PrestacionRow, { rows }: RowGroup<PrestacionRow>, index: number): boolean {
    // On the first row of a group there is no row before, and showLineOfNow gets undefined for it.
    return this.isGroupByRecogida && showLineOfNow(row, rows[index - 1], this.service.context().now);
  }

  /** The hands begin on the first trip under the line of now: arrows lead on from there, and letters unfold the search. */
  override focusToDo(): boolean {
    const { groups } = this.shown;
    // lineBefore is asked with the place of the row within its group, as for the drawing. If no
    // row has the line above it, the focus goes where focusRow puts it.
    const next = groups
      .flatMap((group) => group.rows.filter((row, at) => this.lineBefore(row, group, at)))
      .at(0);
    return next ? !!this.stage?.focus(next) : this.focusRow();
  }

  scrollToLineOfNow(duration = 1000): void {
    // scrollTo answers whether it found the line. If not, the closest day is brought to the top
    // instead; without such a day nothing moves.
    if (!this.isGroupByRecogida || this.stage?.scrollTo('between', NOW_AT, duration)) return;
    if (this.closestDay) this.stage?.scrollTo({ group: this.closestDay }, 0, duration);
  }

  protected override displayState(): unknown {
    // Asked before the rows are filtered, not for each of them.
    this.isOfTipo = tipoFilter(this.service.context().user, this.tipo);
    // Names what the filtered rows depend on here: own trips, valid kinds and whether the user is
    // staff. Something new that filters rows belongs in this text, too.
    return `${this.propios} ${validTipos(this.tipo).join()} ${this.isStaff}`;
  }

  filterRowByTipo(row: PrestacionRow): boolean {
    // Before displayState has run there is no filter yet, and the row passes.
    return this.isOfTipo?.(row) ?? true;
  }

  // Buttons

  toggleTipoServicio(name: string): void {
    this.tipo = toggleTipo(this.tipo, name);
    // Rows of the cache are filtered here by kind, while a search has the kinds in its clauses and
    // must be asked anew.
    if (!this.usingCache) this.search.again();
  }

  toggleMisServicios(): void {
    // The field changes first, because baseClauses reads it when the search is put together again.
    this.propios = !this.propios;
    this.search.again();
  }

  override get searchInfo(): string {
    // Parts that are empty drop out, so without own trips or a client the inherited text stands
    // alone.
    const own = this.propios && (this.translate.instant('servicios.propios') as string);
    return [own, this.ofCliente, super.searchInfo].filter(Boolean).join(' ');
  }

  /** The client whose trips alone are shown, by name where one of them tells it. */
  private get ofCliente(): string | undefined {
    const { cache, clientes, translate } = this;
    // Of several clients the first gives the name. It is taken from empresa, then from a cached
    // trip of the client, and at last from the word for client and the number, as in 'cliente 12'.
    // A telephone number follows after a comma.
    const [idCliente] = clientes;
    if (!idCliente) return undefined;
    const cliente = cache.rows.find(({ servicio }) => servicio.idCliente === idCliente)?.servicio.cliente;
    const name = this.empresa || clienteName(cliente);
    const shown = name || `${translate.instant('role.cliente')} ${idCliente}`;
    return `${translate.instant('common.de')} ${[shown, this.telefono].filter(Boolean).join(', ')}`;
  }

  goServiciosPendientesConfirmar(): void {
    const time = ({ servicio }: PrestacionRow) => servicio.recogida;
    // Sorted as a copy, so the shared list keeps its order. Times are compared as text, earliest
    // first. With none pending, first is undefined and selectRow does nothing.
    const [first] = [...this.pendientes.prestacionesPendientesConfirmar].sort((a, b) =>
      time(a).localeCompare(time(b)),
    );
    this.selectRow(first);
  }

  async executeMenuAction({ name, page }: MenuActionEvent): Promise<void> {
    const { service } = this;
    // An action that names a page is for that page alone; one without goes to the page in front.
    // Otherwise several open lists could bill for the same click.
    const isOwn = page ? page === this : this.isInFront;
    if (name !== 'facturarPrestaciones' || this.embeded || !isOwn || !service.facturas) return;
    service.loadingChanged.next(true);
    try {
      await service.facturas.facturarPrestaciones();
    } finally {
      // Runs after a failure as well, so that the loading sign doesn't stay on. The error still
      // reaches the caller.
      service.loadingChanged.next(false);
      void this.auditCacheServicios();
      // What was billed is none of what was to be billed any more.
      if (!this.usingCache) this.search.again();
    }
  }

  // Opening a trip

  override selectRow(row?: PrestacionRow | typeof NEW | null): void {
    if (!row || row === NEW) return;
    const { idreg } = row.servicio;
    // A row is a vehicle but what opens is its trip: the route takes the trip's idreg, and the
    // vehicle's goes along as openedVehicle. For trip 4 with vehicle 40 that is /servicio/4 with
    // 40 opened.
    const query = this.service.registerQuery(serviciosSchema);
    const extras = { inputs: { openedVehicle: row.idreg } };
    super.selectRow(row, { query, idreg, route: ['/servicio', idreg], extras });
  }

  // Searches

  override async request(options: ListRequest = {}): Promise<PrestacionRow[]> {
    // Embedded rows belong to the screen around them, so nothing is asked. The cache comes next,
    // and the server last.
    if (this.embeded) return this.rows;
    if (this.usingCache) {
      this.useCache();
      return this.rows;
    }
    const rows = await super.request(options);
    // Not waited for: the rows show at once and their attributes follow.
    void this.looks.loadAtributos(rows);
    return rows;
  }

  /**
   * The form is imported when it is asked for, so its code stays out of the list's own. info names
   * the caller if the words are still his number; otherwise it is undefined where the values yield
   * clauses and an empty text where they yield none.
   */
  protected override readonly advanced = {
    form: () =>
      import('./search/servicios-search.component').then((module) => module.ServiciosSearchComponent),
    clauses: (value: BusquedaServicios) => busquedaClauses(value, this.searchContext),
    info: (value: BusquedaServicios) => {
      // Whoever searches on in a caller's trips has to know whose they are.
      if (this.telefono && value.words === this.telefono)
        return `${this.translate.instant('common.de')} ${this.telefono}`;
      return busquedaClauses(value, this.searchContext) ? undefined : '';
    },
  };
  protected override predefinedClauses(entry: PredefinedSearch): ClauseSource {
    return namedSearchClauses(entry, this.searchContext);
  }
  protected override baseClauses(tipo = this.tipo): ClauseSource {
    // Without propios the clause is asked for with undefined. The kinds come as a parameter
    // because the export may bring its own.
    const [own] = ownTripsClause(this.propios ? this.user.proveedor?.idreg : undefined);
    return restrictSearch(
      this.search.combineClauses(super.baseClauses(), own),
      tipo,
      this.clientes,
      this.telefono,
    );
  }

  private get searchContext(): BusquedaContext {
    // Put together at each read, so the billing limit is worked out from the present time and
    // settings.
    const { settings, now } = this.service.context();
    return {
      fechaLimiteFacturacion: fechaLimiteFacturacion(settings.facturacion, now),
      words: (text) => this.search.buildSearchbarClauses(text),
      atributo: (entidad, path, name, value) => {
        // Entity and name must both match, as different entities may have attributes of the same
        // name. One that isn't indexed is searched through 'valores'.
        const isIndexed = this.atributos.some(
          (one) => one.entidad === entidad && one.attrName === name && !!one.indexado,
        );
        return isIndexed
          ? AtributosService.generateApiSerachClause(name, value, true, '', path)
          : AtributosService.generateApiSerachClause(name, value, false, 'valores', path);
      },
    };
  }

  filterByQueryParams({ idCliente, empresa, telefono }: Record<string, string | undefined>): void {
    // Kept even if a client comes along, for then baseClauses narrows his trips by the number.
    if (telefono) this.telefono = normalizePhoneNumber(telefono);
    if (!idCliente) return;
    // '12,x,0,7' gives 12 and 7, since what is no number and 0 are dropped. The same clients in
    // the same order ask nothing again.
    const clientes = idCliente.split(',').map(Number).filter(Boolean);
    if (clientes.join() === this.clientes.join()) return;
    Object.assign(this, { clientes, empresa });
    // Before the start it is enough to have set the fields: the first request finds them.
    if (this.initialized) this.search.again();
  }

  /** Its own cache has the trips of every client. */
  protected override ownerChanged(): void {}

  protected override cacheLoaded(): void {
    // A telephone without a client opens the search for its calls, and a client's history an
    // advanced search with the form's own values. Both need the cache to be what is shown, so a
    // search already chosen isn't replaced.
    const { clientes, telefono, usingCache } = this;
    if (usingCache && telefono && !clientes.length)
      void this.searchFor(phoneSearch(telefono, serverClock.now()));
    // What a client has travelled is over: the trips of today and later tell nothing of it.
    else if (usingCache && this.queryKey === HISTORY) void this.searchFor({});
    else super.cacheLoaded();
  }

  private async searchFor(values: BusquedaServicios): Promise<void> {
    // They say which fields hold telephone numbers.
    await this.preferences.settingsArrived();
    // The page may have been left while the settings were on their way.
    if (this.destroyed) return;
    this.preferences.updateListSchema();
    // The form's values come first and those handed in win over them.
    const form = this.list.filter?.frm?.value as object | undefined;
    this.search.requestAdvancedSearch({ ...form, ...values });
  }

  override print({ label }: PrintSetting): void {
    if (label !== EXPORT) throw new Error(`Print not implemented yet '${label}'`);
    const { search } = this;
    const componentProps = { title: EXPORT, buttonText: 'buttons.export' };
    const onDismiss = (_page: object, { data }: { data?: unknown }) => {
      // Closing the form without data exports nothing.
      const value = data as BusquedaServicios | undefined;
      if (!value) return;
      // Whoever chose the kinds there means those.
      const base = this.baseClauses(searchedTipos(value) ?? this.tipo);
      void this.service.exportarExcel(
        search.combineClauses(search.parseAdvancedSearch({ ...value }), base) ?? null,
      );
    };
    void search.showAdvancedSearch({ componentProps, onDismiss });
  }
}
