/*
 * Shows the vehicles of trips in a list and keeps track of the search that fills it. usingCache
 * says whether the live rows or those of a search show, and preferences.searchMode says which kind
 * of search; refreshRequest reads the mode to repeat it. The ways into a search clear usingCache
 * before they ask. Clauses pass through combineBaseClauses, which adds kinds and clients, and
 * searchContext brings in the driver's own trips. searchInfo is the text that tells the user what
 * is being shown, so it is set along with the search.
 */
import { Component, inject } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import type { Atributo } from '@app/atributos/atributo.model';
import { NotificationsButton } from '@app/notificaciones/shared/notifications-button.component';
import { TalkButtons } from '@app/voice-ip/shared/talk-buttons.component';
import { type ApiSearchClause, type ClauseSource } from '@core/entity/clauses';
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
  SEARCH_CACHE,
  SEARCH_WORDS,
} from '@core/pages/settings/list-settings';
import { tiposServicio } from '@core/constants/trips';
import { normalizePhoneNumber } from '@core/util/phone';
import { serverClock } from '@core/util/server-clock';
import { capitalize, uncapitalize } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { fechaLimiteFacturacion } from '../reglas/billing';
import { isOfStaff } from '../reglas/context';
import { clienteName } from '../reglas/display';
import type { PrestacionRow } from '../servicio.model';
import { serviciosSchema } from '../servicios.schema';
import type { Hint } from './aspecto';
import type { RowLook } from './aspectos.service';
import {
  type BusquedaContext,
  type BusquedaServicios,
  busquedaClauses,
  namedSearchClauses,
  ownTripsClause,
  phoneSearch,
  restrictSearch,
} from './busquedas';
import { groupTitle, showLineOfNow } from './grupos';
import { ListaViva } from './lista-viva';
import { ServicioCardComponent } from './servicio-card.component';
import {
  searchedTipos,
  tipoFilter,
  type Tipos,
  tiposByDefault,
  toggleTipo,
  validTipos,
  withTipos,
} from './tipos';

/** Shown as they come, whatever the order in which a search finds them. */
const SHOWN_ORDER = 'servicio.recogida,servicio.idreg';
/**
 * Serves as the label that print accepts and as the title of the form.
 */
const EXPORT = 'servicios.exportarExcel';
/** How far down the screen the line of now rests: what is late or under way stays in sight above it. */
const NOW_AT = 1 / 3;

/** The list that everybody watches: each vehicle of each trip, live, or what a search finds. */
@Component({
  selector: 'app-servicios-list',
  imports: [...ListParts, IonButton, NotificationsButton, ServicioCardComponent, TalkButtons, TranslatePipe],
  templateUrl: './servicios-list.page.html',
})
export class ServiciosListPage extends ListaViva {
  override readonly menuBesideFrom = 1024;

  /** A driver sees his own trips alone. */
  propios = false;
  /**
   * The choice made with the buttons, which outlasts an advanced search that has its own kinds.
   */
  private ownTipo = tiposByDefault();
  /**
   * The caller's number, normalized from the address. Once the cache has loaded it becomes a
   * search, and beforeRequestAdvancedSearch recognizes that search by it.
   */
  telefono?: string;
  /** For which company the clients travel whose trips are shown. */
  empresa?: string;
  /**
   * Filled when the catalogue answers; until then attributes are searched as not indexed.
   */
  atributos: readonly Atributo[] = [];
  readonly ui = { searchbar: { expanded: false } };
  readonly tiposServicio = tiposServicio;

  private readonly catalogue = inject(AtributosService);
  /**
   * Set by displayState ahead of the filtering, so that the user and the kinds aren't looked up
   * for each row.
   */
  private isOfTipo?: ReturnType<typeof tipoFilter>;

  /** The kinds that show. While a search has chosen its own, these are they, and afterwards those of before. */
  get tipo(): Tipos {
    return this.tipoOfSearch ?? this.ownTipo;
  }
  set tipo(shown: Tipos) {
    // While the search has kinds of its own the getter reads those, so the change has to go there.
    // The search is replaced by a new object, not changed in place by this line.
    if (this.tipoOfSearch) this.advancedSearch = withTipos(this.advancedSearch!, shown);
    else this.ownTipo = shown;
  }
  private get tipoOfSearch(): Tipos | undefined {
    // In another mode an advanced search that is still remembered has no say.
    return this.preferences.searchMode === SEARCH_ADVANCED ? searchedTipos(this.advancedSearch) : undefined;
  }

  override get settingsStorageKey(): string {
    return 'serviciosListSettings';
  }
  /** What a card shows besides its first lines. */
  showsInCard(option: string): boolean {
    // Without a stored value the part is shown.
    return this.preferences.currentSettings('view')?.options?.[option]?.value ?? true;
  }
  get user() {
    return this.service.user;
  }
  get isStaff(): boolean {
    return isOfStaff(this.user);
  }

  override ngOnInit(): void {
    // The address is read before the inherited start: filterByQueryParams then finds initialized
    // unset and just stores the clients or the number.
    if (this.isRouted) this.follow(this.route.queryParams, (params) => this.filterByQueryParams(params));
    super.ngOnInit();
    // The list doesn't wait for the attributes, and without an answer it goes on with none.
    void this.catalogue
      .requestDefinidos()
      .catch(goOnWith([]))
      .then((atributos) => (this.atributos = atributos));
    this.follow(this.service.executeAction, (action) => void this.executeMenuAction(action));
    // Once the catalogue has emptied its cache, the attributes of the rows now shown have to be
    // loaded again.
    this.follow(this.catalogue.cacheCleared, () => void this.aspectos.loadAtributos(this.rows));
  }

  protected override setUpOrder(): void {
    super.setUpOrder();
    // Set after the inherited set-up, which the assertion relies on to have made orderBy.
    this.list.orderBy!.pipe = SHOWN_ORDER;
  }

  // Rows and groups

  look = (row: PrestacionRow) => this.aspectos.of(row);

  override rowTone(row: PrestacionRow): RowTone | undefined {
    return this.look(row).tone;
  }

  /** Why the search has found the trip: each check asks for it. */
  foundBy(trip: RowLook): readonly Hint[] {
    const { filter } = this;
    // Hints are matched once for a filter and kept on the look. The comparison is by reference, so
    // a new filter object has them matched again. A hint counts if its code or one of its texts
    // fits.
    if (trip.found?.filter !== filter) {
      const isFound = ({ code, texts }: Hint) => [code, ...texts].some((text) => this.filterProperty(text));
      trip.found = { filter, by: trip.hints.filter(isFound) };
    }
    return trip.found.by;
  }

  get isGroupByRecogida(): boolean {
    // No grouping is treated like the one by day: the line of now is drawn, and rows leave out
    // their day.
    return !this.preferences.isGrouped || this.preferences.isGroupedBy('diaRecogida');
  }

  /** A row says its day where the list isn't grouped by it. */
  get tracks(): string {
    // The name of the area and its width are added together, which keeps names and columns equal
    // in number: 14 of both when grouped by day, 15 with the day. An area without a column would
    // push the later ones out of place.
    const day = this.isGroupByRecogida ? ['', ''] : ['day ', '3.5rem '];
    return `'type state vehicle ${day[0]}hour from arrow to driver left passed needs price payment number' / 18px 8px 8px ${day[1]}3rem minmax(2.4rem, 6rem) 14px minmax(2.4rem, 6rem) minmax(6.5rem, 9rem) 3.5rem 18px minmax(2.5rem, 1fr) 18px 18px 5rem`;
  }

  /** Towns have short names for staff alone: for others each has a line. */
  get smallTracks(): string {
    // The lines of one template must have the same number of areas: 9 for staff in two lines, 8
    // for others in three. A name repeated side by side spans those columns, so number takes three
    // of them on the first line. A change to one line needs the same count in the others and in
    // the widths.
    return this.isStaff
      ? "'type state hour from arrow to number number number' 'type vehicle left driver driver needs passed price payment' / 18px 8px 3rem minmax(0, 1fr) 14px minmax(0, 1fr) 18px 18px 18px"
      : "'type state hour from from number number number' 'type vehicle arrow to needs passed price payment' 'type left left driver driver driver driver driver' / 18px 8px 3rem minmax(0, 1fr) auto 18px 18px 18px";
  }

  override formatGroup(group: RowGroup<PrestacionRow>): GroupTitle {
    const { service, localize, translate } = this;
    // The functions hand over wording and colours, which need the page's services. A day is titled
    // with its weekday first, in a capital, and then the long date.
    return groupTitle(this.preferences.currentSettings('group')?.name, group, {
      day: (key) => `${capitalize(localize.localizedDateTime(key, 'dddd'))}, ${localize.longDate(key)}`,
      estado: (estado) => service.getTitleEstadoServicio(estado),
      estadoColor: (estado) => service.estadoColorServicio(estado),
      pendienteAsignar: () => translate.instant('servicioCard.pendienteAsignar') as string,
    });
  }

  override lineBefore(row: PrestacionRow, { rows }: RowGroup<PrestacionRow>, index: number): boolean {
    // The row before is looked up within the group, so the first row has none.
    return this.isGroupByRecogida && showLineOfNow(row, rows[index - 1], this.service.context().now);
  }

  /** The hands begin on the first trip under the line of now: arrows lead on from there, and letters unfold the search. */
  override focusToDo(): boolean {
    const { groups } = this.shown;
    // The same test that draws the line finds the row under it; the first hit is taken. With no
    // such row the focus falls to focusRow.
    const next = groups
      .flatMap((group) => group.rows.filter((row, at) => this.lineBefore(row, group, at)))
      .at(0);
    return next ? !!this.stage?.focus(next) : this.focusRow();
  }

  scrollToLineOfNow(duration = 1000): void {
    // A line that is found rests a third of the way down and ends the matter. Otherwise the
    // heading of the closest day goes to the top, if there is one.
    if (!this.isGroupByRecogida || this.stage?.scrollTo('between', NOW_AT, duration)) return;
    if (this.closestDay) this.stage?.scrollTo({ group: this.closestDay }, 0, duration);
  }

  protected override displayState(): unknown {
    // Asked before the rows are filtered, not for each of them.
    this.isOfTipo = tipoFilter(this.service.context().user, this.tipo);
    // This text stands for what decides on the rows besides the rows themselves. Kinds go in as
    // validTipos gives them.
    return `${this.propios} ${validTipos(this.tipo).join()} ${this.isStaff}`;
  }

  filterRowByTipo(row: PrestacionRow): boolean {
    // Lets the row through as long as no filter has been made.
    return this.isOfTipo?.(row) ?? true;
  }

  // Buttons

  toggleTipoServicio(name: string): void {
    this.tipo = toggleTipo(this.tipo, name);
    // From the cache the kinds are filtered on the spot. A search had them in its clauses, so the
    // server has to answer again.
    if (!this.usingCache) this.refreshRequest();
  }

  toggleMisServicios(): void {
    // The flag comes first, since both the text and the clauses read it: ownInfo for the words in
    // front, searchContext for the driver's id.
    this.propios = !this.propios;
    this.searchInfo = this.ownInfo();
    this.refreshRequest();
  }

  ownInfo(info = ''): string {
    const own = this.propios && (this.translate.instant('servicios.propios') as string);
    // Whose trips come first, then the client, then what was searched. What is missing leaves no
    // gap, as empty parts are dropped before the joining.
    return [own, this.ofCliente, info].filter(Boolean).join(' ');
  }

  /** The client whose trips alone are shown, by name where one of them tells it. */
  private get ofCliente(): string | undefined {
    const { cache, clientes, translate } = this;
    // Stands for the first client if there are several. The name given in the address goes first,
    // then that of a cached trip; the number is the last resort, as in 'cliente 12'.
    const [idCliente] = clientes;
    if (!idCliente) return undefined;
    const cliente = cache.rows.find(({ servicio }) => servicio.idCliente === idCliente)?.servicio.cliente;
    const name = this.empresa || clienteName(cliente);
    return `${translate.instant('common.de')} ${name || `${translate.instant('role.cliente')} ${idCliente}`}`;
  }

  goServiciosPendientesConfirmar(): void {
    const time = ({ servicio }: PrestacionRow) => servicio.recogida;
    // A copy is sorted, for the list of pending ones belongs to others. The text of the time
    // decides, so the earliest pickup opens; an empty list gives undefined, which selectRow passes
    // over.
    const [first] = [...this.pendientes.prestacionesPendientesConfirmar].sort((a, b) =>
      time(a).localeCompare(time(b)),
    );
    this.selectRow(first);
  }

  async executeMenuAction({ name, page }: MenuActionEvent): Promise<void> {
    const { service } = this;
    // With a page in the event it must be this one; without, the list in front answers. An
    // embedded list stays out of it in either case.
    const isOwn = page ? page === this : this.isInFront;
    if (name !== 'facturarPrestaciones' || this.embeded || !isOwn || !service.facturas) return;
    service.loadingChanged.next(true);
    try {
      await service.facturas.facturarPrestaciones();
    } finally {
      // Taken off again whether the billing went through or failed. The audit of the cached trips
      // follows in both cases and isn't waited for.
      service.loadingChanged.next(false);
      void this.auditCacheServicios();
    }
  }

  // Opening a trip

  override selectRow(row?: PrestacionRow | typeof NEW | null): void {
    if (!row || row === NEW) return;
    // Two numbers are in play: the trip's idreg makes the route, the vehicle's tells which one to
    // open there.
    const { idreg } = row.servicio;
    const query = this.service.registerQuery(serviciosSchema);
    const extras = { inputs: { openedVehicle: row.idreg } };
    super.selectRow(row, { query, idreg, route: ['/servicio', idreg], extras });
  }

  // Searches

  override async request(options: ListRequest = {}): Promise<PrestacionRow[]> {
    // The order counts: an embedded list asks nobody, even if a search mode is set. After that the
    // cache answers without the server, and what is left goes to the inherited request.
    if (this.embeded) return this.rows;
    if (this.usingCache) {
      this.useCache();
      return this.rows;
    }
    const rows = await super.request(options);
    // The attributes arrive later than the rows, which are returned without them.
    void this.aspectos.loadAtributos(rows);
    return rows;
  }

  refreshRequest(): void {
    // Repeats what is in force. Cache, advanced and words have names of their own; whatever else
    // the mode says is a predefined search, found again through the settings.
    const { searchMode } = this.preferences;
    if (searchMode === SEARCH_CACHE) this.useCache();
    else if (searchMode === SEARCH_ADVANCED) this.requestAdvancedSearch();
    else if (searchMode === SEARCH_WORDS) this.filterToBackend(this.matchSearch);
    else this.letRun(this.findFromListSettings(this.preferences.currentSettings('search')));
  }

  override findFromListSettings(
    entry?: PredefinedSearch | typeof SEARCH_CACHE | null,
  ): Promise<PrestacionRow[] | undefined> {
    // Without an entry nothing changes, neither mode nor rows, and the promise gives undefined.
    if (!entry) return Promise.resolve(undefined);
    if (entry === SEARCH_CACHE) {
      this.useCache();
      return Promise.resolve(this.rows);
    }
    // From here on rows come from the server. Left set, request would answer out of the cache.
    this.usingCache = false;
    const { info } = entry.search ?? {};
    // The entry's info is worked out first and then translated; without one the text stays empty
    // and just owner and client are told.
    const text = info ? (this.translate.instant(String(this.service.evalOrExpr(info))) as string) : '';
    // The entry's name becomes the mode, which is how refreshRequest later comes to its last
    // branch and repeats this search.
    this.preferences.searchMode = entry.name;
    this.searchInfo = this.ownInfo(uncapitalize(text));
    return this.find(namedSearchClauses(entry, this.searchContext), { combineSearchbarClauses: false });
  }

  override filterToBackend(text?: string | null): void {
    // Empty words don't leave the cache by themselves.
    if (text) this.usingCache = false;
    // The clause for own trips is undefined in effect while propios is off, as the context then
    // has no idProveedor.
    const [extra] = ownTripsClause(this.searchContext.idProveedor);
    super.filterToBackend(text, { extra, searchInfo: this.ownInfo() });
  }
  protected override addWords(text: string): void {
    // Words typed over the cache remember it as what to return to, with its text and its clauses.
    // This has to happen before usingCache is cleared, for afterwards it can't be told where the
    // words began.
    if (this.usingCache) {
      const [own] = ownTripsClause(this.searchContext.idProveedor);
      this.inForce = { mode: SEARCH_CACHE, info: this.searchInfo, search: this.combineBaseClauses(own) };
    }
    this.usingCache = false;
    super.addWords(text);
  }
  protected override leaveWords(): void {
    // Goes back to what the words were laid over. Nothing remembered counts as the cache; a search
    // is restored by the inherited method.
    if ((this.inForce?.mode ?? SEARCH_CACHE) === SEARCH_CACHE) this.useCache();
    else super.leaveWords();
  }

  override showAdvancedSearch(): void {
    void this.openSearch();
  }

  private async openSearch(
    componentProps?: Record<string, unknown>,
    onDismiss?: (value: BusquedaServicios) => unknown,
  ): Promise<void> {
    // The form is loaded at its first opening, and later imports get the same module.
    const { ServiciosSearchComponent: component } = await import('./busqueda/servicios-search.component');
    super.showAdvancedSearch({
      component,
      componentProps,
      onDismiss: onDismiss && ((_page, { data }) => data && void onDismiss(data)),
    });
  }

  override requestAdvancedSearch(): void {
    // Cleared before the inherited request, which would otherwise end in the cached rows.
    this.usingCache = false;
    super.requestAdvancedSearch();
  }
  override beforeRequestAdvancedSearch(): void {
    // The words of the search are compared with the number from the address: as long as they are
    // the same, the text names the number instead of the general wording.
    const { advancedSearch, telefono, translate } = this;
    // Whoever searches on in a caller's trips has to know whose they are.
    const isOfNumber = !!telefono && advancedSearch?.['words'] === telefono;
    const info = isOfNumber
      ? `${translate.instant('common.de')} ${telefono}`
      : (translate.instant('listSettings.usandoBusquedaAvanzada') as string);
    this.searchInfo = this.ownInfo(info);
  }
  override parseAdvancedSearch(value: BusquedaServicios): ApiSearchClause | undefined {
    return busquedaClauses(value, this.searchContext);
  }

  override combineBaseClauses(clauses?: ClauseSource): ApiSearchClause | undefined {
    // Every search combined here is held to the shown kinds and the chosen clients, whichever
    // clauses it brings.
    return restrictSearch(super.combineBaseClauses(clauses), this.tipo, this.clientes);
  }

  private get searchContext(): BusquedaContext {
    // Read afresh for each search, so that the time, the settings and propios are those of that
    // moment.
    const { settings, now } = this.service.context();
    return {
      idProveedor: this.propios ? this.user.proveedor?.idreg : undefined,
      fechaLimiteFacturacion: fechaLimiteFacturacion(settings.facturacion, now),
      words: (text) => this.buildSearchbarClauses(text),
      atributo: (entidad, path, name, value) => {
        // Name and entity have to agree and the attribute must be marked as indexed; otherwise the
        // clause goes by way of 'valores'.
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
    // A client goes before a telephone number, which is looked at just without one. '12,,7'
    // becomes 12 and 7, because Number makes 0 of the empty part and the filter drops it.
    if (idCliente) {
      const clientes = idCliente.split(',').map(Number).filter(Boolean);
      // Unchanged clients end it here, so the rows aren't taken anew for an address that says the
      // same.
      if (clientes.join() === this.clientes.join()) return;
      Object.assign(this, { clientes, empresa });
      if (this.initialized) this.useCache();
    } else if (telefono) {
      this.telefono = normalizePhoneNumber(telefono);
    }
  }

  /** Its own cache has the trips of every client. */
  protected override ownerChanged(): void {}

  protected override cacheLoaded(): void {
    // The number is searched for if the cache is still what shows; a search chosen meanwhile
    // stays.
    if (this.telefono && this.usingCache) void this.searchByTelefono(this.telefono);
    else super.cacheLoaded();
  }

  private async searchByTelefono(telefono: string): Promise<void> {
    // They say which fields hold telephone numbers.
    await this.preferences.settingsArrived();
    // The wait for the settings may outlast the page, and then nothing more is to be asked.
    if (this.destroyed) return;
    this.preferences.updateListSchema();
    // The search for the number is laid over the form's values, so it wins for the fields that
    // both have.
    this.advancedSearch = { ...this.list.filter?.frm?.value, ...phoneSearch(telefono, serverClock.now()) };
    this.requestAdvancedSearch();
  }

  override print({ label }: PrintSetting): void {
    // A setting that isn't known fails loudly instead of printing something else.
    if (label !== EXPORT) throw new Error(`Print not implemented yet '${label}'`);
    // The same form as for searching, with another title and button. Since a function is given for
    // its closing, the values go to the export and the shown search stays as it is.
    void this.openSearch({ title: EXPORT, buttonText: 'buttons.export' }, (value) => {
      const clauses = this.parseAdvancedSearch(value);
      // Whoever chose the kinds there means those.
      return this.service.exportarExcel((value.tipo ? clauses : this.combineBaseClauses(clauses)) ?? null);
    });
  }
}
