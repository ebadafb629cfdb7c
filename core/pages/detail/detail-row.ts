import { Directive } from '@angular/core';
import { answered, apiErrorMessage, isNotFound, isRefusal, RowGoneError } from '@core/api/api-error';
import { ASK_AGAIN_AFTER_MS } from '@core/api/until-answered';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import type { AppEntityService } from '@core/entity/app-entity.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityName } from '@core/entity/entity-name';
import type { EntityQuery } from '@core/entity/entity-query';
import { type EntityRow, type EntitySchema, NEW, type RowHook } from '@core/entity/entity-schema';
import { nextMoment } from '@core/entity/row-store';
import { isOtherState } from '@core/entity/same-content';
import { type RowAction, RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { deepAssign, deepClone, isDifferent } from '@core/util/deep';
import { onceMore } from '@core/util/once-more';
import { type MaybeAsync } from '@core/util/streams';
import { fullName } from '@core/util/text';
import { fromEvent, type Observable } from 'rxjs';
import type { RowPatchOptions } from './detail-form';
import { columnsOf, DetailJoining } from './detail-joining';
import { type LinkSet, linksToSave } from './links';
import { Newest } from './newest';
import { pristineCopy } from './pristine';
import { rebase } from './rebase';

export interface LoadRowOptions {
  idreg?: number | string;
  showLoader?: boolean;
  loaderText?: string;
}

/** The pristine copy is taken once the controls have settled on what they were given. */
const SETTLING_MS = 100;
/** Somebody wants to save: while others go on changing the row, this many readings have to do. */
const MOST_READINGS = 3;

/** A record page's way to its row: reads it, shows it, and follows what others do to it. */
@Directive()
export abstract class DetailRow<Row extends EntityRow = EntityRow> extends DetailJoining<Row> {
  /** The entity service that reads, saves and deletes the row. */
  abstract readonly service: AppEntityService;
  /** The declared entity; a route may bring its own, and without either it is the service's. */
  readonly schema?: EntitySchema<Row>;
  /** Rows of other entities that the record is linked with, each shown by a `link-list`. */
  readonly links: Record<string, LinkSet<Row>> = {};
  query!: EntityQuery<Row>;
  isDeleting = false;
  /** Somebody has deleted the shown row; what was typed can still be read, but not saved. */
  isGone = false;
  private readonly newest = new Newest<Row>(() => this.readAgain());

  private builtModel?: EntityModel<Row>;

  /** The page's own copy of the schema, with its defaults. */
  get model(): EntityModel<Row> {
    return (this.builtModel ??= new EntityModel<Row>(
      this.route.snapshot.data['schema'] ?? this.schema ?? this.service.schema,
      this.translate,
    ));
  }
  get entity() {
    return this.model.name;
  }
  get friendly() {
    return this.model.friendly;
  }
  get detail() {
    return this.model.detail;
  }
  get headerTitle(): string {
    return this.detail.headerTitle;
  }
  /** Whose record it is, as it was stored; shown beside the title. */
  get headerName(): string {
    return fullName(this.pristine as { nombre?: string; apellidos?: string });
  }
  get refreshing(): boolean {
    return this.newest.isComing;
  }
  get ws(): RowActionChannel {
    return this.injector.get(RowActionChannel);
  }

  override ngOnInit(): void {
    const { subscribeToRowAction, rowActionEntityName, detail } = this.model.schema;
    if (subscribeToRowAction) {
      this.follow(rowActionsOf(this.ws, rowActionEntityName), (action) => void this.onWsRowAction(action));
    }
    if (detail.readOnReturn) this.follow(fromEvent(window, 'focus'), () => this.lookWhatHappened());
    super.ngOnInit();
    if (detail.dependencies) this.injectDependencies(detail.dependencies, this, this.service);
    if (detail.frm) {
      // The model outlives the page with its query, the page's form must not.
      this.frm = deepClone(detail.frm);
      this.createFormControlGetters(this.frm);
    }
    if (this.keyOf(this.row) != null) this.fillForm(this.row);
    this.follow(this.service.refreshDetail, (id) => void this.refreshRow(id));
    this.follow(this.service.modified, (event) => void this.takeAnswer(event));
    this.query = this.service.registerQuery(this.model);
    this.getRow().catch((error: unknown) => this.loadFailed(error));
  }

  /** Without its row the page has nothing to show: it says why and goes. */
  protected async loadFailed(error: unknown) {
    if (this.destroyed) return;
    await this.showAlert({ message: apiErrorMessage(error) ?? 'common.unexpectedError' });
    this.frm.markAsPristine();
    this.setPristineRow(null);
    await this.goBack();
  }

  /** Leaves the page, unless the user has already done so, or is about to, while an answer was on its way. */
  protected async goBack(answer?: unknown): Promise<void> {
    const isLeaving = !this.isOverlay && !!this.router.currentNavigation();
    if (!this.destroyed && !this.presence.isCovered && !isLeaving) await this.close(answer);
  }

  /** Reads the row and shows it. */
  async getRow(options: LoadRowOptions = {}): Promise<Row> {
    this.loaded = false;
    const read = () => this.resolveRow(options);
    const { row, at } = await this.newest.read(read, () => this.destroyed);
    if (this.destroyed) return this.row;
    this.newest.heard(at);
    if (isDifferent(row, this.row)) {
      this.setRow(row);
    } else {
      // A record that was never stored comes as empty as the page began: it is edited all the same.
      if (!this.formChanges) this.subscribeFormValueChanges();
      this.loaded = true;
      if (!this.pristine) this.setPristineRow(this.row);
    }
    if (this.hasNews(this.row, at)) void this.readAgain();
    return this.row;
  }

  /** Reads a row and passes it through the hooks, without showing it. */
  async resolveRow(options: LoadRowOptions = {}): Promise<Row> {
    let row = await this.requestRow(options);
    if (this.keyOf(row) === NEW) {
      const started = { ...this.clone(this.frm.value), ...row } as Row;
      row = this.detail.flatRow ? this.unGroupRowByForm(started, this.frm) : started;
    }
    return this.openRow(row);
  }

  private async openRow(row: Row): Promise<Row> {
    return this.runHook('mapping', await answered(this.resolveGetRowHook(row)));
  }

  /** The row as the back-end knows it: the one that a list has just read for this page, or a new reading. */
  async requestRow({ idreg, showLoader = false, loaderText }: LoadRowOptions = {}): Promise<Row> {
    const { service, model } = this;
    const id =
      idreg ?? (await answered(EntityModel.resolveAsyncValue(model.detail.id, { host: this }, this)));
    const preloaded = this.takeFrom(service, 'preloadedRow') as Row | null | undefined;
    const isWanted = preloaded && model.preload && this.isRowOf(preloaded, id);
    if (isWanted && !this.hasNews(preloaded, service.askedAt.get(preloaded))) return preloaded;
    return answered(service.getRow<Row>(this.query, id, { host: this, showLoader, loaderText }));
  }

  /** Whether somebody has changed the row since then: nobody may have listened for this page. */
  private hasNews(row: Row, since = Infinity): boolean {
    return this.service.api.hasChanged(this.model.schema.rowActionEntityName, this.keyOf(row), since);
  }

  /** Whether a row that was handed over is the page's own, and the whole of it. */
  protected isRowOf(row: Row, id: number | string | null | undefined): boolean {
    const key = this.keyOf(row);
    return !id || (id === NEW ? key === NEW : key === Number(id));
  }

  resolveGetRowHook(row: Row): Observable<Row> {
    return this.hook(this.keyOf(row) === NEW ? 'adding' : 'opening', row);
  }

  /** The schema's hook takes the place of the page's operation of the same name. */
  protected hook(name: 'adding' | 'opening' | 'mapping' | 'saving', row: Row): Observable<Row> {
    const own: RowHook<Row> = (given) => this[name](given);
    return EntityModel.resolveRowHook(this.detail[name] ?? own, row, { host: this }, this);
  }
  protected runHook(name: 'adding' | 'opening' | 'mapping' | 'saving', row: Row): Promise<Row> {
    return answered(this.hook(name, row));
  }

  adding(row: Row): MaybeAsync<Row> {
    return row;
  }
  opening(row: Row): MaybeAsync<Row> {
    return row;
  }
  mapping(row: Row): MaybeAsync<Row> {
    return row;
  }
  saving(row: Row): MaybeAsync<Row> {
    return { ...row, ...linksToSave(this.row, Object.values(this.links)) };
  }

  setRow(row?: Row | null): void {
    if (!row) return;
    this.row = row;
    this.fillForm(row);
    this.later(SETTLING_MS, () => {
      this.setPristineRow(this.row);
      this.loaded = true;
      this.frm.markAsPristine();
    });
    this.announceRow();
  }

  private fillForm(row: Row) {
    this.unsubscribeFormValueChanges();
    this.came = columnsOf(row);
    this.frm.reset(this.formRow(row), { emitEvent: false });
    // A column that the row came without is as empty as its control: typing it empty again is no change.
    deepAssign(row, this.formValue());
    this.subscribeFormValueChanges();
  }

  /** Tells the side menu which row it is about. */
  protected announceRow(): void {
    this.service.detail.next({ entity: this.model, row: this.row });
  }

  /** Someone changed rows of the entity: reads this one again when it is among them. */
  async onWsRowAction({ entity, data, isIncomplete }: RowAction): Promise<void> {
    const key = this.keyOf(this.row);
    if (!key || entity !== this.model.schema.rowActionEntityName) return;
    // The key of a deleted row comes negated; reading it tells what has become of it.
    const isAboutRow = (row: object) => Math.abs(Number(this.keyOf(row))) === key;
    if (isIncomplete || [data].flat().some(isAboutRow)) await this.readAgain();
  }

  /** The page is in front again. */
  protected lookWhatHappened(): void {
    if (this.detail.readOnReturn && this.loaded && this.isInFront) void this.readAgain();
  }

  /** The shown row as it now is on the server; when it can't be read, the page stays as it is. */
  protected readAgain(): Promise<void> {
    return this.readNews();
  }
  private readonly readNews = onceMore(() => this.readOnceMore());
  private nextReading?: ReturnType<typeof setTimeout>;

  private async readOnceMore() {
    await this.newest.hasCome();
    const { service } = this;
    const key = this.keyOf(this.row);
    if (!key || key === NEW || this.destroyed) return;
    const at = nextMoment();
    const read = await this.inPanel(() => service.preloadRow(this.query, key)).catch((error: unknown) => {
      if (this.destroyed) return null;
      if (!this.isDeleting) this.isGone ||= isNotFound(error);
      // Nobody tells it again.
      clearTimeout(this.nextReading);
      if (!isRefusal(error)) this.nextReading = this.later(ASK_AGAIN_AFTER_MS, () => void this.readAgain());
      return null;
    });
    if (!read) return;
    // What nobody takes up must not wait for the next page to open: by then it may be old.
    this.takeFrom(service, 'preloadedRow');
    if (this.destroyed) return;
    const show = () => this.bringIn(() => this.resolveRow({ idreg: key }), {}, at);
    await this.openWith(service, { preloadedRow: read }, show);
  }

  /** Brings in what others have changed; what the user has typed or listed stays. */
  async refreshRow(id: unknown, options: RowPatchOptions = {}): Promise<Row | undefined> {
    if (!this.row || !id || id !== this.keyOf(this.row)) return undefined;
    const isShown = await this.bringIn(() => this.resolveRow({ idreg: id as number | string }), options);
    return isShown ? this.row : undefined;
  }

  /** An action of the back-end, or another page, has changed the shown row. */
  private async takeAnswer({ entity, row, isWhole }: EntityRowEvent) {
    if (!EntityName.equals(entity, this.model) || this.keyOf(row) !== this.keyOf(this.row)) return;
    const isOlder = this.newest.isAfter(this.service.askedAt.get(row));
    this.newest.heard();
    if (this.isSaving || row === this.row || !this.loaded) return;
    if (!isWhole) return this.readAgain();
    const opened = () => this.openRow(deepClone(row) as Row);
    if (!isOlder) return void (await this.bringIn(opened));
    // Mostly the channel has just told of this very action; else others have done something meanwhile.
    const answer = pristineCopy(await opened());
    if (!this.pristine || isOtherState(answer, this.pristine)) await this.readAgain();
  }

  /** Shows a newer row, unless something else has come since it was asked for. */
  private async bringIn(read: () => Promise<Row>, options?: RowPatchOptions, at?: number): Promise<boolean> {
    const show = (row: Row) => {
      if (this.destroyed) return;
      this.takeIn(row, options);
      if (this.isInFront) this.announceRow();
    };
    try {
      return await this.newest.bringIn(read, show, at);
    } catch (error) {
      if (!this.destroyed)
        void this.showAlert({ message: apiErrorMessage(error) ?? 'common.unexpectedError' });
      return false;
    }
  }

  private takeIn(newest: Row, options: RowPatchOptions = {}) {
    // A row that is only marked as deleted can still be read. One that was opened like that is as it was.
    this.isGone = isDeleted(newest) && (this.isGone || !isDeleted(this.pristine ?? newest));
    this.unsubscribeFormValueChanges();
    try {
      this.mergeRefreshed(newest, options);
    } finally {
      this.subscribeFormValueChanges();
    }
  }

  /**
   * The whole form is sent: what others have stored since it was filled goes into it first. Answers the given row
   * with the same changes.
   */
  protected async takeNewest(given?: Row | null): Promise<Row | null | undefined> {
    const key = this.keyOf(this.row);
    const isShown = !given || this.keyOf(given) === key;
    // Settings are one record, which is read without a key.
    const isStored = key ? key !== NEW : !!this.model.schema.detail?.id;
    if (!this.pristine || !isStored || !isShown) return given;
    const before = this.formValue();
    const read = async () =>
      this.openRow(await answered(this.service.getRow<Row>(this.query, key, { host: this })));
    try {
      const { row, at } = await this.newest.read(read, (readings) => readings === MOST_READINGS);
      this.newest.heard(at);
      this.takeIn(row);
    } catch (error) {
      if (!isNotFound(error)) throw error;
      this.isGone = true;
    }
    if (this.isGone) throw new RowGoneError();
    return given && rebase(given, before, this.formValue(), this.joining);
  }

  override canSaveChanges(): boolean {
    return !this.isGone && super.canSaveChanges();
  }
}

const isDeleted = (row: object) => !!(row as { deleted?: unknown }).deleted;
