import { Directive, Input } from '@angular/core';
import type { Params } from '@angular/router';
import { answered, NoAnswerError } from '@core/api/api-error';
import { focusOn } from '@core/base/page-focus';
import type { PageExtras } from '@core/base/page-inputs';
import type { ClauseSource } from '@core/entity/clauses';
import { EntityModel } from '@core/entity/entity-model';
import { EntityName } from '@core/entity/entity-name';
import type { EntityQuery } from '@core/entity/entity-query';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { expectKeys, goOnTyping } from '@core/base/type-ahead';
import { multiSelectNotify, pickRowNotify } from '@core/entity/row-picker';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { hasMouse } from '@core/util/breakpoint';
import { findRowIndex, type KeyedRow, type RowId } from '@core/util/rows';
import { firstValue, NO_VALUE, toAsync } from '@core/util/streams';
import { firstValueFrom, Subject } from 'rxjs';
import { ownerIn } from '../page-owner';
import type {
  MultiSelectActivation,
  MultiSelectInit,
  MultiSelectMode,
  PickRowInit,
} from '../picker/picker-options';
import type { ListSettingsAction } from '../settings/list-settings';
import type { ListRequest } from './list-core';
import { type Place, placeOf, rowAtPlace } from './list-place';
import { ListView } from './list-view';

/** As long as the search bar waits for the end of a word. */
const FILTERED_AFTER_MS = 500;

export interface SelectRowOptions {
  /** Key to open in place of the row's own. */
  idreg?: unknown;
  /** Query through which the record is read first, which may be another entity's. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  query?: EntityQuery<any>;
  route?: string | readonly unknown[];
  extras?: PageExtras;
}

/**
 * The base of every list page. A page names its service, brings its rows in a `list-frame`, and overrides the
 * operations where its list differs.
 *
 * It stands in three layers: `ListCore` asks for the rows, `ListView` arranges those that show, and here a row is chosen:
 * its record opens, or whoever asked for one gets it.
 */
@Directive()
export abstract class AbstractListComponent<Row extends EntityRow = EntityRow> extends ListView<Row> {
  isPickRowMode = false;
  pickRowTimestamp?: string;
  /** Key of the row that a picker shows as selected. */
  selected?: unknown;
  /** What the asker wants to pass on to the record page of a new row. */
  pickRowParams?: Record<string, unknown>;
  /** Key of the row whose record was opened last: whoever comes back finds it in sight and goes on from there. */
  opened?: unknown;
  /** Where it stood. */
  private place?: Place;

  isPickMultiSelect = false;
  multiSelectTimestamp?: string;
  /** The mode that a picker of several rows starts once it has its rows. */
  private pickerMode?: string;

  protected get isPicker(): boolean {
    return this.isPickRowMode || this.isPickMultiSelect;
  }
  protected override get hasOwnRows(): boolean {
    return this.isPicker || super.hasOwnRows;
  }

  /** Whose rows show, as the address says it. */
  private owner?: string;

  /** The fleet whose rows show, where the schema says `ofFleet`. */
  @Input() idFlota?: number | null;

  override ngOnInit(): void {
    if (this.isRouted) this.follow(this.route.queryParams, (params) => this.takeAddress(params));
    this.readPickerParams();
    super.ngOnInit();
    this.follow(this.service.created, ({ entity, row }) => {
      if (this.opened === NEW && EntityName.equals(entity, this.model)) this.opened = row.idreg;
    });
    this.follow(this.service.listSettingsAction, (action) => this.listSettingsAction(action));
    this.follow(this.service.multiSelectModeActivated, (change) => this.onMultiSelectModeActivated(change));
    if (!this.isModal && !this.isPopover) this.startPickerMode();
  }

  override ngOnDestroy(): void {
    this.answerPending();
    super.ngOnDestroy();
  }

  /** Takes from the address whose rows show. A page that is still open may be asked for somebody else's. */
  protected readAddress({ idFlota }: Params): void {
    if (this.list.ofFleet && idFlota !== undefined) this.idFlota = Number(idFlota) || undefined;
  }

  private takeAddress(params: Params) {
    const owner = ownerIn(params);
    const before = this.owner;
    this.owner = owner;
    this.readAddress(params);
    if (before !== undefined && before !== owner) this.ownerChanged();
  }

  /** Nobody sees one's rows under another's name, not even while those are on their way. */
  protected ownerChanged(): void {
    this.query?.clear();
    this.answered = false;
    this.rowsChanged();
    this.search.again();
  }

  override get buildScrollToTopFabButton(): boolean {
    return super.buildScrollToTopFabButton && !hasMouse();
  }

  /** One begins in the search; where it is folded away, in the first row. */
  override focusToDo(): boolean {
    if (!hasMouse()) return true;
    void this.searchbar?.setFocus();
    return !!this.searchbar || this.focusRow();
  }

  protected focusRow(): boolean {
    return focusOn(this.stage?.entrance());
  }

  /** After a record one stands where one was, not where the row may have gone meanwhile. */
  override focusLeft(left: HTMLElement | undefined): boolean {
    if (this.opened === undefined) return !left?.matches('.list-row') && super.focusLeft(left);
    const { stage, place } = this;
    const row = place && rowAtPlace(place, this.shown.groups, (one) => this.keyOf(one as Row));
    return !!stage?.focus(row ?? { idreg: this.opened as RowId });
  }

  // Opening a row

  createNewRow(options?: SelectRowOptions): void {
    this.selectRow(NEW, options);
  }

  selectRow(row?: Row | typeof NEW | null, options: SelectRowOptions = {}): void {
    const chosen = !row || row === NEW ? ({ [this.primaryKey]: NEW } as unknown as Row) : row;
    const key = options.idreg ?? this.keyOf(chosen);
    if (this.isPickRowMode) return this.pick(chosen, key);
    if (this.checks.multiSelect) return this.checks.toggleCheckRow(chosen);
    if (!this.canDetail || this.preloading) return;
    // A new record begins with a field, and somebody types there already.
    if (key === NEW) expectKeys();
    if (this.model.preload) void this.openPreloaded(chosen, key as RowId, options);
    else void this.navigateToDetail(chosen, options.route, options.extras);
  }

  /** Reads the row first, so that its page opens with it. */
  private async openPreloaded(row: Row, key: RowId, { query, route, extras }: SelectRowOptions) {
    const here = this.router.url;
    const { isInFront } = this;
    // The spinner is the tapped row's, whichever record it opens.
    this.preloading = this.keyOf(row) as RowId;
    try {
      const read = await firstValueFrom(this.service.getRow(query ?? this.query!, key, { host: this }));
      // Whoever has gone elsewhere in the meantime isn't fetched back.
      const isLeft = this.router.url !== here || (isInFront && !this.isInFront);
      if (this.destroyed || isLeft) return;
      const letter = { preloadedRow: read };
      await this.openWith(this.service, letter, () => this.navigateToDetail(row, route, extras));
    } catch (error) {
      void this.showError({ error });
    } finally {
      this.preloading = false;
    }
  }

  async navigateToDetail(
    row: Row,
    route?: SelectRowOptions['route'],
    extras: PageExtras = {},
  ): Promise<void> {
    const { detail } = this.model;
    let { queryParams } = extras;
    if (this.list.ofFleet && this.idFlota) queryParams = { idFlota: this.idFlota, ...queryParams };
    this.preloading = this.keyOf(row) as RowId;
    this.opened = this.keyOf(row);
    this.place = placeOf(this.opened, this.shown.groups, (one) => this.keyOf(one as Row));
    try {
      const own = detail.queryParams;
      const resolved = typeof own === 'function' ? await toAsync(own(row, this)) : own;
      if (resolved) queryParams = { ...queryParams, ...resolved };
    } catch (error) {
      void this.showError({ error });
    }
    try {
      const commands = route
        ? [route].flat()
        : await firstValueFrom(this.model.resolveRoute(detail.route, { host: this }, row));
      await this.navigate(commands, { ...extras, queryParams });
    } finally {
      this.preloading = false;
    }
  }

  keyOf(row: Row): unknown {
    return (row as Record<string, unknown>)[this.primaryKey];
  }

  // Answering whoever asked for one row

  /** What the asker sets on a modal or popover before it starts. */
  @Input() set initializePickRow(init: PickRowInit | null | undefined) {
    if (!init) return;
    this.isPickRowMode = true;
    this.pickRowTimestamp = init.timestamp;
    if (init.selected !== undefined) this.selected = init.selected;
    if (init.requestOnInit !== undefined) this.requestOnInit = !!init.requestOnInit;
    if (init.canCreate !== undefined) this.canCreate = !!init.canCreate;
    if (init.queryParamsForDetail) this.pickRowParams = init.queryParamsForDetail;
    this.takeOver(init);
  }

  private takeOver({ filter, isModal, isPopover, title, initialize }: PickRowInit | MultiSelectInit) {
    if (filter) this.initialFilter = filter as ClauseSource;
    this.isModal = !!isModal;
    this.isPopover = !!isPopover;
    if (title) this.list.headerTitle = this.translate.instant(title) as string;
    Object.assign(this, initialize);
  }

  /** A picker opened by its route finds its request in the address. */
  private readPickerParams() {
    if (this.isModal || this.isPopover || this.embeded) return;
    const { queryParams: params } = this.route.snapshot;
    if ('pickRowNotify' in params) this.isPickRowMode = params['pickRowNotify'] === 'true';
    if ('canCreate' in params) this.canCreate = params['canCreate'] === 'true';
    if ('selected' in params) this.selected = Number(params['selected']);
    this.pickRowTimestamp ??= params['pickRowTimestamp'];
    if ('multiSelectNotify' in params) this.isPickMultiSelect = params['multiSelectNotify'] === 'true';
    this.multiSelectTimestamp ??= params['multiSelectTimestamp'];
    const init = this.isPickMultiSelect && this.service.multiSelectInit[this.multiSelectTimestamp ?? ''];
    if (init) this.initializeMultiSelect = init;
  }

  isSelected(row: Row): boolean {
    const { selected } = this;
    if (!this.isPickRowMode || selected === null || selected === undefined || selected === '') return false;
    return Number(selected) === Number(this.keyOf(row));
  }

  private pick(row: Row, key: unknown) {
    const number = Number(key);
    const chosen = key !== null && key !== '' && !Number.isNaN(number) ? number : key;
    if (this.list.toggleSelection) {
      this.selected = this.selected === chosen ? null : chosen;
    } else {
      this.selected = chosen;
      void this.dismissPickRow(row);
    }
  }

  /** Closes the picker and answers once it has gone, so that the asker's next screen finds the way clear. */
  async dismissPickRow(row?: Row | null): Promise<void> {
    const timestamp = this.pickRowTimestamp;
    this.isPickRowMode = false;
    this.pickRowTimestamp = undefined;
    // Whoever has chosen types on for the next question, which may be on another page than the one below.
    expectKeys({ hasEnter: true, isTaken: true });
    await this.closeComponent();
    pickRowNotify.next({ model: this.model, row, timestamp });
    // A new record begins with a field, as ever; what was asked for comes only when it is saved.
    if (row && this.keyOf(row) === NEW) expectKeys();
    else goOnTyping();
  }

  /** However a picker closes, its asker hears of it. */
  private answerPending() {
    const { model, multiSelectTimestamp: timestamp } = this;
    if (this.isPickRowMode) {
      this.isPickRowMode = false;
      pickRowNotify.next({ timestamp: this.pickRowTimestamp });
    }
    if (this.isPickMultiSelect) {
      this.isPickMultiSelect = false;
      multiSelectNotify.next({ name: this.checks.multiSelect?.name, model, rows: [], timestamp });
    } else if (this.checks.multiSelect) {
      this.closeMultiSelectMode();
    }
  }

  closeComponent(): Promise<void> {
    return this.close();
  }

  override defaultOrderByCallback(page: unknown): void {
    const list = page as this;
    if (!list.isPickRowMode || !list.selected || list.scrolled) return;
    list.scrolled = true;
    list.scrollToSelectedItem();
  }

  scrollToSelectedItem(): void {
    this.later(0, () => this.stage?.scrollTo({ row: { idreg: this.selected as RowId } }, 0.4));
  }

  // Checking several rows, for the side menu or for whoever asked for them

  get multiSelectModes(): readonly MultiSelectMode<Row, object>[] {
    return this.list.multiSelectModes ?? [];
  }

  /** What the asker of several rows sets, or leaves for a routed list. */
  @Input() set initializeMultiSelect(init: MultiSelectInit | null | undefined) {
    if (!init) return;
    this.isPickMultiSelect = true;
    this.multiSelectTimestamp = init.timestamp;
    if (init.initAfterNavigation ?? true) this.pickerMode = init.name;
    const given = (init.checkedRows ?? []).map((row) => (typeof row === 'number' ? { idreg: row } : row));
    const rows = given.filter((row): row is KeyedRow => !!row && typeof row === 'object' && 'idreg' in row);
    this.checks.initialCheckedIds = [...this.checks.initialCheckedIds, ...rows];
    this.takeOver(init);
  }

  override async request(options?: ListRequest): Promise<Row[]> {
    const rows = await super.request(options);
    this.startPickerMode();
    return rows;
  }

  private startPickerMode() {
    if (!this.pickerMode) return;
    const name = this.pickerMode;
    this.pickerMode = undefined;
    // Its own affair: the list under a picker keeps its mode and its checks.
    this.onMultiSelectModeActivated({ name, active: true });
  }

  onMultiSelectModeActivated({ name, active, setAfterCloseMenu }: MultiSelectActivation): void {
    const { checks } = this;
    const apply = () =>
      active ? checks.start(this.multiSelectModes.find((mode) => mode.name === name)) : checks.end();
    if (!setAfterCloseMenu) return apply();
    checks.toggleCheckAll(false);
    void Promise.resolve(this.presence.sideMenu?.close()).then(apply);
  }

  /** The answer of a picker of several rows: the checked ones, or none. */
  async dismissMultiSelect(rows: Row[]): Promise<void> {
    const { name } = this.checks.multiSelect ?? {};
    const timestamp = this.multiSelectTimestamp;
    this.isPickMultiSelect = false;
    this.multiSelectTimestamp = undefined;
    this.checks.end();
    await this.closeComponent();
    multiSelectNotify.next({ name, model: this.model, rows, timestamp });
  }

  /** Ends a mode that the side menu started, in every page of the service; a picker's is its own affair. */
  closeMultiSelectMode(): void {
    if (this.isPicker) return this.checks.end();
    const { name } = this.checks.multiSelect ?? {};
    const timestamp = this.multiSelectTimestamp;
    this.multiSelectTimestamp = undefined;
    this.service.multiSelectModeActivated.next({ name, active: false, timestamp });
  }

  // What search bar, side menu and settings panel ask for

  /** Tells pages that the loaded rows are filtered anew, to compute their totals again. Nothing uses it at present. */
  readonly rowsFiltered = new Subject<void>();

  searchbarKeyUp({ key }: KeyboardEvent): void {
    const { search, searchbar, rowsFiltered } = this;
    if (!searchbar) return;
    const behavior = this.list.filter?.filterBehavior;
    const isEnter = key === 'Enter';
    if (isEnter) {
      void this.injector.get(KeyboardPlugin).hide();
      search.match = searchbar.value ?? '';
      if (behavior === 'combined') search.filterToBackend(search.match);
    }
    const isLocal = behavior === 'local' || (behavior === 'combined' && !isEnter);
    if (isLocal && rowsFiltered.observed) this.later(FILTERED_AFTER_MS, () => rowsFiltered.next());
  }

  listSettingsAction(action: ListSettingsAction): void {
    switch (action.name) {
      case 'find':
        return this.letRun(this.search.findFromListSettings(action.data));
      case 'advancedSearch':
        return this.isAnsweredAbove ? undefined : void this.search.showAdvancedSearch();
      case 'groupBy':
        return this.groupBy(action.data);
      case 'restartSettings':
        return this.preferences.restartSettings(this.settingsStorageKey);
      case 'print':
        return this.isAnsweredAbove ? undefined : this.print(action.data);
      default:
        if (this.debug) {
          const { name } = action as { name: string };
          console.warn(`${this.constructor.name}.listSettingsAction() -> not implemented action '${name}'.`);
        }
    }
  }

  /** The user acts on another list of the same service, which stands in front: one dialog is enough. */
  private get isAnsweredAbove(): boolean {
    const front = this.activeComponents.activeRoutedComponent;
    return front !== this && front instanceof AbstractListComponent && front.service === this.service;
  }

  // Changing a row from the list itself

  async saveRow(row: Row): Promise<unknown> {
    const hooked = await firstValue(EntityModel.resolveRowHook(this.list.saving, row, { host: this }, this));
    const saved = hooked === NO_VALUE ? row : hooked;
    const answer = await firstValue(this.service.saveRow(this.query!, saved, { host: this }));
    if (answer === NO_VALUE) throw new NoAnswerError();
    if (typeof answer === 'number') (saved as Record<string, unknown>)[this.primaryKey] = answer;
    else if (answer && typeof answer === 'object') Object.assign(saved, answer);
    this.rowsChanged();
    return answer;
  }

  /** Asks, deletes, and answers whether the row is gone; it leaves the list by the service's `deleted`. */
  async deleteRow(row: Row): Promise<boolean> {
    const deleted = answered(this.service.deleteRow(this.query!, row, { host: this }));
    return (await deleted.catch((error: unknown) => this.tellFailure(error))) === true;
  }

  spliceRow(row: Row | number): void {
    const index = typeof row === 'number' ? row : this.rows.findIndex(findRowIndex(row));
    if (index >= 0) this.rows.splice(index, 1);
    this.rowsChanged();
  }
}
