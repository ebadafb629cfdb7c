import { Directive, inject, Input } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { NoAnswerError } from '@core/api/api-error';
import { MinuteClock } from '@core/base/minute-clock';
import { EntityQuery } from '@core/entity/entity-query';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { AppPlugin, type AppState } from '@core/plugins/app.plugin';
import { type RowAction, rowActionsOf } from '@core/realtime/row-actions';
import { untilAnswered } from '@core/api/until-answered';
import { serverClock } from '@core/util/server-clock';
import { MINUTE_MS, timeOf } from '@core/util/timestamp';
import { firstValueFrom, pairwise, skip, Subscription } from 'rxjs';
import { prestacionesSchema } from '../prestaciones.schema';
import type { PrestacionRow, Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';
import { LooksService } from './looks.service';
import { filterCacheRow, mergeFound, type MergeOptions, TripsCache } from './cache';
import { TripFeed } from '../reglas/trip-feed';
import { parseServicioDetailToPrestacionesList, withListFields } from './rows';
import { findClosestDay } from './groups';
import { pendingTrips, updateBageConfirmados } from './kinds';

/** Away for longer than this, everything is read again. */
const AUDIT_MINUTES = 15;
/** The rows are drawn before the list goes to them. */
const SCROLL_AFTER_MS = 300;

/** The trips of today and later, which the list shows unless something else is searched, kept true by the channel. */
@Directive()
export abstract class ListaViva extends AbstractListComponent<PrestacionRow> {
  override readonly service = inject(ServiciosService);
  override readonly schema = prestacionesSchema;
  protected readonly looks = inject(LooksService);

  private readonly minute = toObservable(inject(MinuteClock).now);

  readonly cache = new TripsCache();
  /** The trips of these clients alone: a person, or all who travel for one company. */
  clientes: readonly number[] = [];
  /** Of whoever calls from this number: a household shares it. */
  telefono?: string;
  /** The day to which the list opens. */
  closestDay?: string;
  pendientes = pendingTrips([], this.service.user, serverClock.now());
  lastBackgroundTime?: string;

  /** The rows are those of the cache, not those that a search found. */
  get usingCache(): boolean {
    return this.search.isPlain;
  }

  /** The cache has changed since its rows were last taken over. */
  private isBehind = false;
  private given?: PrestacionRow[];

  /** Rows of the screen around the list, which shows them as they are. */
  @Input() set source(rows: PrestacionRow[]) {
    this.given = rows;
    if (this.query) this.showGiven();
  }

  override ngOnInit(): void {
    super.ngOnInit();
    void this.showLlegando();
    if (this.embeded) return this.showGiven();
    // Another list of trips has filled the rows that both share.
    if (this.query!.completed) void this.initialRequest();
    // A day that goes back was the wrong one, and so was what it was asked for.
    this.follow(this.today.pipe(pairwise()), ([before, today]) =>
      today < before ? this.loadAnew() : this.showChanges(),
    );
    this.follow(this.minute.pipe(skip(1)), () => {
      this.countPending();
      this.live.redrawSoon();
    });
    if (this.service.user.isStaff) {
      const drivers = rowActionsOf(this.ws, 'proveedores', this.ws.rowActionsOutsideZone);
      this.follow(drivers, (action) => this.noteDrivers(action));
    }
    this.follow(this.injector.get(AppPlugin).stateChangedSubject, (state) => this.onAppStateChanged(state));
  }

  /** Who goes home leaves trips behind that he has accepted: the list marks them at once. */
  private noteDrivers({ data }: RowAction) {
    const drivers = new Map([data].flat().map((driver) => [driver.idreg, driver['fueraServicio']]));
    const rows = this.cache.rows.flatMap((row) => {
      const isOut = drivers.get(row.proveedor?.idreg as number);
      const isNews = isOut !== undefined && !!isOut !== !!row.proveedor!.fueraServicio;
      return isNews ? [{ ...row, proveedor: { ...row.proveedor, fueraServicio: !!isOut } }] : [];
    });
    if (rows.length) this.refreshCacheRows(rows);
  }

  private showGiven() {
    const { given, service } = this;
    if (!given) return;
    for (const row of given) withListFields(row, service.user);
    this.query!.rows = given;
    this.rowsChanged();
    void this.looks.loadAtributos(given);
  }

  private async showLlegando() {
    for (const { idPrestacion, initial, duration } of await this.service.requestLlegandoDurations()) {
      if (!this.service.llegandoIntervals[idPrestacion]) {
        this.service.createLlegandoInterval(idPrestacion, initial, duration);
      }
    }
  }

  override async initialRequest(): Promise<void> {
    if (this.embeded) return;
    try {
      await this.loadCache();
    } catch (error) {
      if (this.destroyed) return;
      this.failure = error;
      // Said in the list, which asks again as soon as the server is there. From a panel no way leads back.
      if (error instanceof NoAnswerError || this.callCenter) return;
      await this.showError({ error });
      return this.close();
    }
    this.cacheLoaded();
  }

  protected cacheLoaded(): void {
    // Whoever didn't wait for it has begun a search.
    if (this.usingCache) this.useCache();
  }

  async loadCache(): Promise<void> {
    const { service, cache } = this;
    service.loadingChanged.next(true);
    this.failure = undefined;
    try {
      await this.whileLoading(() => cache.load(() => this.requestCache()));
    } finally {
      this.answered = true;
      service.loadingChanged.next(false);
    }
    this.countPending();
    void this.looks.loadAtributos(cache.rows);
  }

  private requestCache(): Promise<PrestacionRow[]> {
    const { service, cache } = this;
    const query = new EntityQuery(this.model);
    const asked = { host: this, search: cache.search, paginate: false, showLoader: false };
    return firstValueFrom(service.getRows(query, asked));
  }

  /** Shows the cache, from the line of now on. */
  useCache(): void {
    const query = this.query!;
    this.search.reset();
    // An answer that is still on its way is nobody's any more.
    query.clear();
    query.model = this.model;
    query.completed = true;
    this.preferences.updateListSchema();
    this.isBehind = true;
    this.rowsChanged();
    this.later(SCROLL_AFTER_MS, () => this.beginAtNow());
  }

  /** A panel that is put away has nothing to scroll until it shows. */
  private beginAtNow() {
    const host = this.elementRef.nativeElement;
    if (host.checkVisibility()) return this.scrollToLineOfNow(0);
    const shown = new ResizeObserver(() => {
      if (!host.checkVisibility()) return;
      shown.disconnect();
      this.later(0, () => this.beginAtNow());
    });
    shown.observe(host);
    this.subscriptions.push(new Subscription(() => shown.disconnect()));
  }

  abstract scrollToLineOfNow(duration?: number): void;

  protected override get replacesRows(): boolean {
    return !this.embeded;
  }

  override rowsChanged(): void {
    if (this.isBehind) {
      this.isBehind = false;
      if (this.usingCache && this.query!.model === this.model) {
        this.replaceRows(this.cache.rows.filter(filterCacheRow(this.clientes, this.telefono)));
      }
      this.countPending();
    }
    if (!this.embeded) this.closestDay = findClosestDay(this.rows, serverClock.now());
    super.rowsChanged();
  }

  private countPending() {
    const { user } = this.service;
    this.pendientes = pendingTrips(this.cache.rows, user, serverClock.now());
    updateBageConfirmados(user, this.pendientes);
  }

  /** In place: what is being read stays where it is. */
  private replaceRows(next: readonly PrestacionRow[]) {
    const { rows } = this;
    rows.length = 0;
    for (const row of next) rows.push(row);
  }

  override retry(): void {
    if (!this.usingCache) return super.retry();
    if (this.failure) void this.initialRequest();
    else this.useCache();
  }

  // What others change

  private readonly feed = new TripFeed({
    known: (id) => {
      const prestaciones = this.cache.ofTrip(id);
      return prestaciones.length ? { ...prestaciones[0].servicio, prestaciones } : undefined;
    },
    read: (id) => untilAnswered(this, () => this.service.getServicio(id)),
    take: (trips) => {
      if (this.destroyed) return;
      if (!this.embeded) this.refreshTrips(trips);
      for (const trip of trips) this.service.checkLlegandoRemainingTime(trip);
    },
  });

  override onWsRowAction({ entity, data }: RowAction): void {
    if (entity === prestacionesSchema.rowActionEntityName)
      this.feed.hear([data].flat() as unknown as Servicio[]);
  }

  private refreshTrips(trips: readonly Servicio[]) {
    const { user } = this.service;
    const rows = trips.flatMap((trip) => {
      const changed = parseServicioDetailToPrestacionesList(trip, user);
      // A trip that is gone may come without its vehicles.
      const isGone = Number(trip.idreg) < 0 && !changed.length;
      const gone = () =>
        this.cache.ofTrip(-Number(trip.idreg)).map((row) => ({ ...row, deleted: serverClock.at() }));
      return isGone ? gone() : changed;
    });
    this.refreshCacheRows(rows, { isWhole: true });
  }

  private refreshCacheRows(rows: readonly PrestacionRow[], options?: MergeOptions) {
    const merged = this.cache.merge(rows, options);
    if (!merged.changed.size && !merged.gone.size) return;
    if (!this.usingCache) {
      const found = mergeFound(this.rows, merged);
      if (found !== this.rows) this.replaceRows(found);
    }
    this.showChanges();
  }

  private showChanges() {
    this.isBehind = true;
    this.live.redrawSoon();
  }

  async auditCacheServicios(since = serverClock.at(Date.now() - MINUTE_MS)): Promise<void> {
    const rows = await untilAnswered(this, () => this.service.auditCacheServicios(since, this));
    if (rows && !this.destroyed) this.refreshCacheRows(rows);
  }

  /** A phone hears nothing while it sleeps. */
  onAppStateChanged({ isActive }: AppState): void {
    if (!isActive) {
      this.lastBackgroundTime = serverClock.at();
      return;
    }
    const away = Math.abs(serverClock.now().getTime() - timeOf(this.lastBackgroundTime)) / MINUTE_MS;
    if (away < AUDIT_MINUTES) void this.auditCacheServicios(this.lastBackgroundTime);
    else this.loadAnew();
  }

  private loadAnew() {
    void this.loadCache().then(
      () => this.search.again(),
      (error) => (this.failure = error),
    );
  }
}
