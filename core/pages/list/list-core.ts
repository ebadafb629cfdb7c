import { ChangeDetectorRef, Directive, inject, Injector } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { ServerPresence } from '@core/api/server-presence';
import { UserSettingsService } from '@core/api/user-settings.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { MinuteClock } from '@core/base/minute-clock';
import { SessionScope } from '@core/base/session-scope';
import { dismissalOf } from '@core/base/show-overlay';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import type { ApiSearchClause, ClauseSource } from '@core/entity/clauses';
import { EntityModel } from '@core/entity/entity-model';
import { EntityName } from '@core/entity/entity-name';
import { EntityQuery } from '@core/entity/entity-query';
import { type EntityRow, type EntitySchema, type ListOrder, NEW } from '@core/entity/entity-schema';
import { sanitizeEntityName } from '@core/entity/names';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { type RowAction, RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { ThemeService } from '@core/themes/theme.service';
import { breakpointQuery } from '@core/util/breakpoint';
import { findRowIndex, type RowId } from '@core/util/rows';
import { firstValue, NO_VALUE } from '@core/util/streams';
import type { AppEntityService } from '@core/entity/app-entity.service';
import { goOnWith, markTold } from '@core/util/told';
import { fromEvent, skip } from 'rxjs';
import {
  type ListSettings,
  type PredefinedSearch,
  type PrintSetting,
  SEARCH_CACHE,
} from '../settings/list-settings';
import { ListChecks } from './list-checks';
import { ListPreferences } from './list-preferences';
import { type AdvancedSearch, ListSearch } from './list-search';
import { LiveRows } from './live-rows';
import { joinQuery, leaveQuery } from './shared-queries';

export type RowEventKind = 'insert' | 'update' | 'delete';

export interface ListRequest {
  /** Asks for the next page, on behalf of its `target` if there is one; without it the list starts afresh. */
  event?: { target?: unknown } | false | null;
  search?: ClauseSource;
  orderBy?: EntityQuery['orderBy'];
  /** Empty the rows before the answer arrives, but keep counting pages. */
  clearBefore?: boolean;
  /** Take the place of a request that runs, instead of leaving the rows to it. */
  now?: boolean;
  /** It looks for the words of the search bar, besides or in place of the search in force. */
  hasWords?: boolean;
  itemsPerPage?: number;
  host?: object;
  extraParams?: string | readonly string[] | null;
}

/** The search bar of the page's view. */
export interface SearchBar {
  value?: string | null;
  setFocus(): Promise<void>;
}

/** The following rows, as many at once as the back-end gives. */
export const REST: ListRequest = { event: {}, itemsPerPage: 200 };

const UNPAGED =
  "S'ha declarat un component &lt;infinite-scroll&gt; al template i a l'esquema correpsonent la consulta s'ha declarat com a no paginada (schema.list.paginate: false)";

/** First layer of every list page: its parts, its stages, its query, and the requests that fill it. */
@Directive()
export abstract class ListCore<Row extends EntityRow = EntityRow> extends AbstractComponent {
  /** Holds the rows and sends the requests. */
  abstract readonly service: AppEntityService;
  /** The declared entity, when it isn't the one of the service. */
  readonly schema?: EntitySchema<Row>;

  query?: EntityQuery<Row>;
  queryKey?: string;
  /** A request of the list runs, or one of its rows is being read again. */
  loading = false;
  /** The page has entered for the first time. */
  initialized = false;
  /** Key of the row being read before its record page opens. */
  preloading: RowId | false = false;
  /** Ask for the rows at once, whatever the schema says. */
  requestOnInit = false;
  isModal = false;
  isPopover = false;
  canCreate = true;
  canDetail = true;
  /** The clauses of the last completed request. */
  lastSearch?: ApiSearchClause;
  /** Clauses that every request of the page adds. */
  initialFilter?: ClauseSource;
  /** The order that the schema declared: what every request sends, whatever column was tapped. */
  originalOrderBy?: ListOrder['pipe'];
  /** Set by the frame, or by a page that draws its own. */
  searchbar?: SearchBar;
  /** A request of this page has come to its end. */
  answered = false;
  /** Why the last request brought nothing. */
  failure?: unknown;

  /** What the expressions of its settings may ask, such as whose invoices it shows. */
  get settingsArgs(): Record<string, unknown> {
    return {};
  }
  readonly preferences = new ListPreferences({
    list: () => this.list as EntityModel<never>['list'],
    service: () => this.service,
    args: () => this.settingsArgs,
    keep: async (settings) => {
      // They were saved while there was a user, and are none of the next one's.
      if (this.isSessionOver()) return;
      await this.injector.get(UserSettingsService).set(this.settingsStorageKey, settings);
    },
  });
  readonly checks = new ListChecks<Row>(
    () => this.rows,
    () => this.foundRows,
    (row, mode) => mode.checkable?.(row, this) ?? true,
  );
  readonly search = new ListSearch<Row>({
    host: this,
    model: () => this.model,
    preferences: this.preferences,
    base: () => this.baseClauses(),
    predefined: (entry) => this.predefinedClauses(entry),
    advanced: () => this.advanced,
    rows: () => this,
    request: (options) => this.request(options),
    readOn: () => this.request(REST),
    clear: () => this.clearRows(),
    leave: () => this.service.listSettingsAction.next({ name: 'find', data: SEARCH_CACHE }),
    open: (component, componentProps) =>
      dismissalOf(this, 'advanced-search', () => this.modalCtrl.create({ component, componentProps })),
    wordsOf: (info) =>
      this.translate.instant(String(this.service.evalOrExpr(info, { args: this.settingsArgs }))) as string,
    afterCheck: (work) => this.later(0, work),
  });
  /** The advanced search of the page, if it has one. */
  protected readonly advanced?: AdvancedSearch;
  readonly live = new LiveRows<Row>({
    query: () => this.query,
    recheck: (keys) => this.service.recheckRows(this.query!, keys, { host: this }),
    renew: async () => {
      const checked = this.rowsToKeep();
      await this.service.renewRows(this.query!, { host: this });
      this.refreshRowsWithCache(checked);
    },
    draw: () =>
      this.zone.run(() => {
        this.rowsChanged();
        this.changes.markForCheck();
      }),
    later: (milliseconds, work) => !this.destroyed && this.later(milliseconds, work),
  });

  /** Begins anew at midnight. */
  protected readonly today = toObservable(inject(MinuteClock).today);
  /** Rises with every change of the rows that the page knows of. */
  protected rowsVersion = 0;
  protected readonly changes = inject(ChangeDetectorRef);
  private builtModel?: EntityModel<Row>;
  private again: () => Promise<unknown> = () => this.request();
  /** Asks for the first rows as they were last asked for. */
  private fromStart = this.again;
  /** The order in which they were. */
  private askedOrder?: ListOrder['pipe'];
  private running = 0;
  /** The request whose answer counts. */
  private current?: symbol;
  /** What the list showed when the user left it; nothing while it is in front. */
  private seen?: { rows: number; model: object; search: EntityQuery['search'] };

  constructor(injector: Injector = inject(Injector)) {
    super(injector);
    if (!this.isRouted) return;
    const { data, queryParams } = this.route.snapshot;
    this.initialFilter = parseFilter(data['filter'] ?? queryParams['filter']);
    this.queryKey = data['queryKey'] ?? queryParams['queryKey'];
  }

  /** What every request asks for: what the schema says, and what the page was opened with. */
  protected baseClauses(): ClauseSource {
    const { search } = this.list;
    const own = typeof search === 'function' ? search.call(this, this) : search;
    return this.search.combineClauses(own as ClauseSource, this.initialFilter);
  }

  /** What a predefined search of the settings asks for. */
  protected predefinedClauses({ search }: PredefinedSearch): ClauseSource {
    return search?.clauses as ClauseSource;
  }

  /** What the list shows, in words. */
  get searchInfo(): string {
    return this.search.searchInfo;
  }

  /** What comes is another list. */
  protected clearRows(): void {
    this.query?.clear();
  }

  /** False for a page handed to an overlay as it is: the only route there is the window's. */
  protected get isRouted(): boolean {
    return this.route !== this.router.routerState.root;
  }

  /** The page's own copy of the schema: settings and column taps change its `list` section. */
  get model(): EntityModel<Row> {
    return (this.builtModel ??= this.buildModel());
  }
  get rows(): Row[] {
    return this.query?.rows ?? [];
  }
  /** There are more than have been read. */
  get hasMore(): boolean {
    return !!this.query?.page && !!this.list.paginate && !this.query.completed;
  }
  get page(): number | undefined {
    return this.query?.page;
  }
  get entity() {
    return this.model.name;
  }
  get primaryKey(): string {
    return this.model.primaryKey;
  }
  get detail() {
    return this.model.detail;
  }
  get list() {
    return this.model.list;
  }
  /** Several rows can be checked at once. */
  get canCheckAll(): boolean {
    return true;
  }
  get headerTitle(): string {
    return this.list.headerTitle;
  }
  get addNewText(): string {
    return this.list.addNewText;
  }
  get loadingText(): string {
    return this.list.loadingText;
  }
  override get menuId(): string | undefined {
    return this.list.menuId;
  }
  override get allowScrollToTop(): boolean {
    return this.list.scrollToTop.allow;
  }
  override get buildScrollToTopFabButton(): boolean {
    return this.list.scrollToTop.allowFabButton;
  }
  override get scrollToTopHeaderCssClass(): string {
    return this.list.scrollToTop.headerCssClass;
  }

  get ws(): RowActionChannel {
    return this.injector.get(RowActionChannel);
  }
  /** Under which name the list's settings are kept. */
  get settingsStorageKey(): string {
    return `${this.entity.plural}ListSettings`;
  }

  override ngOnInit(): void {
    const { list } = this;
    this.followRowActions();
    super.ngOnInit();
    this.setHost(this);
    this.query = this.openQuery();
    if (list.notifyCacheRow) {
      const { created, modified, deleted } = this.service;
      this.follow(created, (event) => void this.notifyCacheRow(event, 'insert'));
      this.follow(modified, (event) => void this.notifyCacheRow(event, 'update'));
      this.follow(deleted, (event) => void this.notifyCacheRow(event, 'delete'));
    }
    this.follow(this.injector.get(ServerPresence).returned, () => this.failure && this.retry());
    this.follow(this.today.pipe(skip(1)), () => this.search.followToday());
    this.follow(this.preferences.settingsChanged, () => this.search.followSettings());
    this.initializeListSettings();
    if ((list.requestOnInit || this.requestOnInit) && !this.query.completed) void this.initialRequest();
  }

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    // For the developer of a page that draws its own.
    if (!this.list.paginate && this.elementRef.nativeElement.querySelector('ion-infinite-scroll')) {
      void this.showAlert({ header: 'ATENCIÓ!!!', message: UNPAGED });
    }
  }

  override ngOnDestroy(): void {
    if (this.query) leaveQuery(this.query, this, !this.list.clearQueryOnDestroy);
    void this.preferences.saveListSettings();
    this.preferences.leave();
    this.setHost(undefined);
    super.ngOnDestroy();
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    void this.injector.get(ThemeService).checkStatusBar(this);
    // Pages of one entity share their rows, and one above may have asked for others or taken them along.
    const { query, seen } = this;
    this.seen = undefined;
    if (!query || !seen || !this.answered) return;
    const isOthers = query.model !== seen.model || query.search !== seen.search;
    query.model = this.model;
    if (isOthers || (seen.rows && !this.rows.length)) this.retry();
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.initialized = true;
  }

  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.stepBack();
  }

  /** Remembers what the list shows, to see on coming back whether it still does. */
  stepBack(): void {
    const { model, search } = this.query!;
    this.seen ??= { rows: this.rows.length, model, search };
  }

  async initialRequest(): Promise<void> {
    if (this.list.requestOnSettings) await this.preferences.settingsArrived();
    if (!this.destroyed) this.letRun(this.request());
  }

  /** Asks once more for what the last request asked for. */
  retry(): void {
    this.letRun(this.again());
  }

  /**
   * Reads the list from the start, or its next page when there is an `event`. While a request runs, another is sent
   * only if it is wanted `now`: the call otherwise answers the rows as they are.
   */
  async request({ now, hasWords, ...options }: ListRequest = {}): Promise<Row[]> {
    const { query } = this;
    const { event } = options;
    if (!query || (this.current && !now) || (event && options.search === null)) {
      // An infinite scroll that is never told the end never asks again.
      if (event) void (event.target as EntityQuery['infinite'])?.complete();
      return this.rows;
    }
    this.again = () => this.request({ ...options, hasWords });
    const orderBy = event && query.page ? (query.orderBy as ListOrder['pipe']) : this.wantedOrder;
    if (!event) {
      this.askedOrder = orderBy;
      this.fromStart = () => this.request({ ...options, now: true, hasWords: true });
    }
    // Should it fail, what was found before must not pass for its answer.
    const isSearch = now && !event;
    if (!event) this.search.begin({ ...options, hasWords });
    this.preferences.updateListSchema();
    const checked = this.rowsToKeep();
    this.failure = undefined;
    this.service.loadingChanged.next(true);
    const own = (this.current = Symbol('request'));
    this.loading = true;
    try {
      const search = await this.resolveSearch((event && query.search) || options.search);
      const asked = { host: this, orderBy, ...options, event: !!event, search };
      if (own === this.current) await this.service.request(query, asked);
      if (own !== this.current) return this.rows;
      this.refreshRowsWithCache(checked);
      this.lastSearch = search;
      if (!event) {
        this.search.end();
        void this.scrollToTop();
      }
      return this.rows;
    } catch (error) {
      if (own !== this.current) return this.rows;
      // The list shows it where its rows would be.
      markTold(error);
      this.failure = error;
      if (isSearch) query.clear();
      // It is asked for again as soon as the server is back.
      if (!this.service.api.isConnected) return this.rows;
      throw error;
    } finally {
      if (event && event.target) query.infinite = event.target as EntityQuery['infinite'];
      if (own === this.current) this.requestEnded(query);
    }
  }

  private requestEnded(query: EntityQuery<Row>): void {
    this.current = undefined;
    void query.infinite?.complete();
    this.answered = true;
    this.rowsChanged();
    this.updateLoading();
    this.service.loadingChanged.next(false);
  }

  private async resolveSearch(search: unknown): Promise<ApiSearchClause | undefined> {
    const clauses = search ?? this.search.combineBaseClauses();
    const resolved = await firstValue(EntityModel.resolveAsyncValue(clauses, { host: this }));
    return resolved === NO_VALUE ? undefined : ((resolved as ApiSearchClause | null) ?? undefined);
  }

  /** Reads on until all that the search finds is there, also where nobody has scrolled to. */
  async readAll(): Promise<void> {
    for (let known = -1; !this.query?.completed && this.rows.length > known && !this.destroyed;) {
      known = this.rows.length;
      await this.request({ ...REST, now: true });
      if (this.failure) throw this.failure;
    }
  }

  /** The order in which the server is asked for the rows. */
  protected get wantedOrder(): ListOrder['pipe'] {
    return this.originalOrderBy;
  }

  /** What it shows needs every row, as the sums of groups do: it reads on by itself until all are here. */
  protected get needsAll(): boolean {
    return false;
  }

  /** What is loaded isn't what shows: the first rows in another order, or all of them, are asked for. */
  protected readWhatLacks(): void {
    // Until this page has asked for any, the rows are those of another one.
    if (!this.answered || !this.hasMore || this.loading || this.failure || this.search.isDue) return;
    if (this.needsAll) this.later(0, () => this.letRun(this.request(REST)));
    else if (String(this.wantedOrder) !== String(this.askedOrder))
      this.later(0, () => this.letRun(this.fromStart()));
  }

  /** Shows the next page in place of this one. */
  nextPage(): Promise<Row[]> {
    return this.request({ search: this.lastSearch, event: {}, clearBefore: true });
  }

  /** Shows the page before this one; `page` counts to the one that would come next. */
  async previousPage(): Promise<Row[]> {
    const { query } = this;
    if (!query || this.loading) return this.rows;
    const undo = query.turnBack(this.list.itemsPerPage);
    try {
      return await this.nextPage();
    } finally {
      if (this.failure) {
        undo();
        this.again = () => this.previousPage();
      }
    }
  }

  /** Lets a request go on its own: should it fail, `failure` says why and the frame shows it. */
  letRun(request: Promise<unknown>): void {
    request.catch(goOnWith());
  }

  /** Shows that something is on its way; the user may go on. */
  protected async whileLoading<T>(work: () => Promise<T>): Promise<T> {
    this.running++;
    this.loading = true;
    try {
      return await work();
    } finally {
      this.running--;
      this.updateLoading();
    }
  }

  private updateLoading() {
    this.loading = !!this.current || this.running > 0;
  }

  // Settings, and what others do

  private initializeListSettings() {
    const { preferences } = this;
    // After a choice that was still on its way here.
    const save = () => preferences.saveListSettings();
    this.follow(this.injector.get(SessionScope).ending, (last) => last.push(Promise.resolve().then(save)));
    // Another view shows as soon as the window is narrow.
    this.follow(fromEvent(breakpointQuery('md', 'down'), 'change'), () => this.changes.markForCheck());
    void this.injector
      .get(UserSettingsService)
      .get<ListSettings>(this.settingsStorageKey)
      .then((live) => !this.destroyed && this.follow(live, (record) => preferences.take(record)));
  }

  protected followRowActions(): void {
    const { subscribeToRowAction, rowActionEntityName } = this.model.schema;
    if (!subscribeToRowAction) return;
    this.follow(rowActionsOf(this.ws, rowActionEntityName, this.ws.rowActionsOutsideZone), (action) =>
      this.onWsRowAction(action),
    );
  }

  /** Runs outside the zone: live changes may come by the thousand, and only their drawing needs it. */
  onWsRowAction({ entity, data, isIncomplete }: RowAction): void {
    if (entity !== this.model.schema.rowActionEntityName) return;
    if (isIncomplete && this.answered && !this.failure) void this.live.renew();
    const rows = (Array.isArray(data) ? data : [data]) as Row[];
    EntityModel.resolveRowHook(this.list.map, rows, { host: this }, this).subscribe((mapped) => {
      if (!this.destroyed) this.refreshRows(mapped);
    });
  }

  /** Takes in rows that changed elsewhere. */
  refreshRows(changed: readonly Row[]): void {
    this.live.refreshRows(changed);
  }

  /** Brings the list in step with a row that was saved or deleted in this window. */
  async notifyCacheRow(event: EntityRowEvent, kind: RowEventKind): Promise<void> {
    const { query, service } = this;
    if (!query || !EntityName.equals(event.entity, query)) return;
    const update = { insert: 'insertCacheRow', update: 'updateCacheRow', delete: 'deleteCacheRow' } as const;
    const row = event.row as Row;
    const failed = () => this.live.recheckSoon([query.keyOf(row) as RowId]);
    await this.whileLoading(() => service[update[kind]](query, row, { host: this, failed }));
    this.rowsChanged();
  }

  // Checked rows stay in the list, whatever is searched

  /** Rows that are there only because they are checked: no search has found them. */
  protected readonly kept = new WeakSet<Row>();

  private get cachingSelectedRows(): boolean {
    const { filter } = this.list;
    return !!filter && !!this.checks.multiSelect && filter.filterBehavior !== 'local';
  }
  private rowsToKeep(): Row[] {
    return this.cachingSelectedRows ? this.checks.checkedRows : [];
  }
  private refreshRowsWithCache(rows: readonly Row[]) {
    for (const row of rows) {
      this.checks.checkRow(row);
      if (this.rows.some(findRowIndex(row))) continue;
      this.rows.push(row);
      this.kept.add(row);
    }
  }

  /** To call after changing rows in a way that may move, hide or regroup them. */
  rowsChanged(): void {
    this.rowsVersion++;
  }

  /** What the settings action "print" does. */
  print(_entry: PrintSetting): void {
    if (this.debug) console.log(`${this.constructor.name}.print()`, _entry);
  }

  /** The rows that the search has found, without those that show because they are checked. */
  protected get foundRows(): readonly Row[] {
    return this.rows;
  }

  /** So has a list inside another screen: nobody else may empty or change its rows. */
  protected get hasOwnRows(): boolean {
    return this.presence.shown === 'embedded';
  }

  private openQuery(): EntityQuery<Row> {
    if (this.hasOwnRows) return new EntityQuery(this.model, this.queryKey);
    const query = this.service.registerQuery(this.model, this.queryKey);
    const takesTheScreen = !this.isOverlay && this.route.snapshot.component === this.constructor;
    joinQuery(query, this, { isKept: !this.list.clearQueryOnDestroy, takesTheScreen });
    query.model = this.model;
    return query;
  }

  get hasLeft(): boolean {
    return !!this.seen;
  }

  private buildModel(): EntityModel<Row> {
    const { data } = this.isRouted ? this.route.snapshot : { data: {} as Record<string, unknown> };
    const schema = (data['schema'] ?? this.schema ?? this.service.schema) as EntitySchema<Row>;
    const model = new EntityModel(schema, this.translate);
    if (data['title']) model.list.headerTitle = this.translate.instant(data['title'] as string);
    return model;
  }

  /** Whom the functions of the schema ask. The model outlives the page with its query, the page must not. */
  private setHost(host: this | undefined) {
    for (const section of [this.list.filter, this.list.groupBy, this.list.orderBy]) {
      if (section) section.host = host;
    }
  }

  // Nothing uses these at present.

  scrollVisible = false;
  readonly NEW = NEW;
  readonly Me = this;

  /** Whether the rows lose width to a scroll bar, as they do on Windows. */
  async checkScrollVisibility(): Promise<void> {
    const area = await this.content?.getScrollElement();
    if (!area) return;
    this.scrollVisible =
      area.scrollHeight > area.clientHeight && (await this.injector.get(DevicePlugin).isWindows);
  }

  /** Field paths without their marks, as one text. */
  sanitizeEntityName(path?: string | readonly string[] | null): string {
    return [path ?? []].flat().map(sanitizeEntityName).join(',');
  }
}

function parseFilter(value: unknown): ClauseSource {
  if (typeof value !== 'string') return (value || undefined) as ClauseSource;
  try {
    return JSON.parse(value) as ClauseSource;
  } catch {
    return value as unknown as ClauseSource;
  }
}
