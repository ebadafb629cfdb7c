import { Directive, Input } from '@angular/core';
import type { EntityQuery } from '@core/entity/entity-query';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import type { ClauseSource } from '@core/entity/clauses';
import { multiSelectNotify, pickRowNotify } from '@core/entity/row-picker';
import { findRowIndex, type KeyedRow, type RowId, rowKey } from '@core/util/rows';
import { toAsync } from '@core/util/streams';
import { MenuController } from '@ionic/angular';
import type { NavigationExtras } from '@angular/router';
import { BehaviorSubject, firstValueFrom } from 'rxjs';
import type {
  MultiSelectActivation,
  MultiSelectInit,
  MultiSelectMode,
  PickRowInit,
} from '../picker/picker-options';
import type { ListRequest } from './list-core';
import { ListView } from './list-view';
import type { RowGroup } from './row-groups';

export interface SelectRowOptions {
  /** Key to open in place of the row's own. */
  idreg?: unknown;
  /** Query through which the record is read first, which may be another entity's. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  query?: EntityQuery<any>;
  route?: string | readonly unknown[];
  extras?: NavigationExtras;
}

const SCROLL_ATTEMPTS = 6;
const SCROLL_DELAY = 750;

/**
 * The base of every list page. A page names its service, brings its rows in a `list-frame`, and overrides the
 * operations where its list differs. This last layer is what happens when the user chooses rows: opening one,
 * answering whoever asked for one, or checking several.
 */
@Directive()
export abstract class AbstractListComponent<Row extends EntityRow = EntityRow> extends ListView<Row> {
  isPickRowMode = false;
  pickRowTimestamp?: string;
  /** Key of the row that a picker shows as selected. */
  selected?: unknown;
  /** What the asker wants to pass on to the record page of a new row. */
  pickRowParams?: Record<string, unknown>;

  isPickMultiSelect = false;
  multiSelectTimestamp?: string;
  /** The multi-select mode in force. */
  multiSelect?: MultiSelectMode<Row, object>;
  checkedIds: KeyedRow[] = [];
  /** Rows to check when a mode starts. */
  initialCheckedIds: KeyedRow[] = [];
  readonly checkedCountChanged = new BehaviorSubject(0);

  /** The mode that a picker of several rows starts once it has its rows. */
  private pickerMode?: string;
  private checkedKeys?: { ids: readonly KeyedRow[]; keys: Set<unknown> };

  protected get isPicker(): boolean {
    return this.isPickRowMode || this.isPickMultiSelect;
  }

  // Opening a row

  createNewRow(options?: SelectRowOptions): void {
    this.selectRow(NEW, options);
  }

  selectRow(row?: Row | typeof NEW | null, options: SelectRowOptions = {}): void {
    const chosen = !row || row === NEW ? ({ [this.primaryKey]: NEW } as unknown as Row) : row;
    const key = options.idreg ?? this.keyOf(chosen);
    if (this.isPickRowMode) return this.pick(chosen, key);
    if (this.multiSelect) return this.toggleRow(chosen, this.multiSelect);
    if (!this.canDetail || this.preloading) return;
    if (this.model.preload) void this.openPreloaded(chosen, key as RowId, options);
    else void this.navigateToDetail(chosen, options.route, options.extras);
  }

  /** Reads the row first, so that its page opens with it. */
  private async openPreloaded(row: Row, key: RowId, { query, route, extras }: SelectRowOptions) {
    const here = this.router.url;
    // The spinner is the tapped row's, whichever record it opens.
    this.preloading = this.keyOf(row) as RowId;
    try {
      const read = await firstValueFrom(this.service.getRow(query ?? this.query!, key, { host: this }));
      // Whoever has gone elsewhere in the meantime isn't fetched back.
      if (this.destroyed || this.router.url !== here) return;
      this.service.preloadedRow = read;
      await this.navigateToDetail(row, route, extras);
    } catch (error) {
      this.alertError({ error, emitError: false }).subscribe();
    } finally {
      this.preloading = false;
    }
  }

  async navigateToDetail(
    row: Row,
    route?: SelectRowOptions['route'],
    extras: NavigationExtras = {},
  ): Promise<void> {
    const { detail } = this.model;
    let { queryParams } = extras;
    this.preloading = this.keyOf(row) as RowId;
    try {
      const own = detail.queryParams;
      const resolved = typeof own === 'function' ? await toAsync(own(row, this)) : own;
      if (resolved) queryParams = { ...queryParams, ...resolved };
    } catch (error) {
      this.alertError({ error, emitError: false }).subscribe();
    }
    const commands = route
      ? [route].flat()
      : await firstValueFrom(this.model.resolveRoute(detail.route, { host: this }, row));
    try {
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
    if (title) this.list.headerTitle = this.translate.instant(title);
    Object.assign(this, initialize);
  }

  /** A picker opened by its route finds its request in the address. */
  protected readPickerParams(): void {
    if (this.isModal || this.isPopover || this.embeded) return;
    const { queryParams: params } = this.route.snapshot;
    if ('pickRowNotify' in params) this.isPickRowMode = params['pickRowNotify'] === 'true';
    if ('canCreate' in params) this.canCreate = params['canCreate'] === 'true';
    if ('selected' in params) this.selected = Number(params['selected']);
    if ('multiSelectNotify' in params) this.isPickMultiSelect = params['multiSelectNotify'] === 'true';
    this.pickRowTimestamp ??= params['pickRowTimestamp'];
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
    await this.closeComponent();
    pickRowNotify.next({ model: this.model, row, timestamp });
  }

  closeComponent(): Promise<void> {
    return this.close();
  }

  defaultOrderByCallback(page: unknown): void {
    const list = page as this;
    if (!list.isPickRowMode || !list.selected || list.scrolled) return;
    list.scrolled = true;
    list.scrollToSelectedItem();
  }

  scrollToSelectedItem(attempts = 0): void {
    this.later(SCROLL_DELAY, () => {
      const item = this.elementRef.nativeElement.querySelector('.selected');
      if (item) item.scrollIntoView({ block: 'end' });
      else if (attempts + 1 < SCROLL_ATTEMPTS) this.scrollToSelectedItem(attempts + 1);
    });
  }

  // Checking several rows

  get multiSelectModes(): readonly MultiSelectMode<Row, object>[] {
    return this.list.multiSelectModes ?? [];
  }
  get checkedRows(): Row[] {
    return this.rows.filter((row) => this.isChecked(row));
  }

  /** What the asker of several rows sets, or leaves for a routed list. */
  @Input() set initializeMultiSelect(init: MultiSelectInit | null | undefined) {
    if (!init) return;
    this.isPickMultiSelect = true;
    this.multiSelectTimestamp = init.timestamp;
    if (init.initAfterNavigation ?? true) this.pickerMode = init.name;
    const given = (init.checkedRows ?? []).map((row) => (typeof row === 'number' ? { idreg: row } : row));
    const rows = given.filter((row): row is KeyedRow => !!row && typeof row === 'object' && 'idreg' in row);
    this.initialCheckedIds = [...this.initialCheckedIds, ...rows];
    this.takeOver(init);
  }

  protected followMultiSelect(): void {
    this.follow(this.service.multiSelectModeActivated, (change) => this.onMultiSelectModeActivated(change));
    if (!this.isModal && !this.isPopover) this.startPickerMode();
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
    if (active) this.toggleCheckAll(false);
    const apply = () => {
      this.multiSelect = active ? this.multiSelectModes.find((mode) => mode.name === name) : undefined;
      this.checkedIds = active ? this.initialCheckedIds.map(identity) : [];
      this.countChanged();
    };
    if (!setAfterCloseMenu) return apply();
    const menus = this.injector.get(MenuController);
    void menus.close().then(apply, apply);
  }

  /** The answer of a picker of several rows: the checked ones, or none. */
  async dismissMultiSelect(rows: Row[]): Promise<void> {
    const { name } = this.multiSelect ?? {};
    const timestamp = this.multiSelectTimestamp;
    this.isPickMultiSelect = false;
    this.multiSelectTimestamp = undefined;
    this.onMultiSelectModeActivated({ name, active: false, timestamp });
    await this.closeComponent();
    multiSelectNotify.next({ name, model: this.model, rows, timestamp });
  }

  /** Ends a mode that the side menu started, in every page of the service. */
  closeMultiSelectMode(): void {
    const { multiSelect, multiSelectTimestamp: timestamp } = this;
    this.multiSelectTimestamp = undefined;
    this.service.multiSelectModeActivated.next({ name: multiSelect?.name, active: false, timestamp });
  }

  /** However a picker closes, its asker hears of it. */
  protected answerPending(): void {
    const { model, pickRowTimestamp, multiSelectTimestamp, multiSelect } = this;
    if (this.isPickRowMode) {
      this.isPickRowMode = false;
      pickRowNotify.next({ timestamp: pickRowTimestamp });
    }
    if (this.isPickMultiSelect) {
      this.isPickMultiSelect = false;
      multiSelectNotify.next({ name: multiSelect?.name, model, rows: [], timestamp: multiSelectTimestamp });
    } else if (multiSelect) {
      this.closeMultiSelectMode();
    }
  }

  private toggleRow(row: Row, { multi }: MultiSelectMode<Row, object>) {
    if (!this.isCheckable(row)) return;
    if (multi) this.toggleCheckRow(row);
    else this.checkedIds = this.isChecked(row) ? [] : [identity(row)];
    this.countChanged();
  }

  checkRow(row?: Row | null): void {
    if (row && !this.isChecked(row)) this.checkedIds = [...this.checkedIds, identity(row)];
  }
  uncheckRow(row?: Row | null): void {
    if (row) this.checkedIds = this.checkedIds.filter((id) => !findRowIndex(row)(id));
  }
  toggleCheckRow(row?: Row | null): void {
    if (row) this[this.isChecked(row) ? 'uncheckRow' : 'checkRow'](row);
  }
  /** Asked for every row that shows, so the checks are looked up and not searched. */
  isChecked(row?: Row | null): boolean {
    if (!row || !this.checkedIds.length) return false;
    if (this.checkedKeys?.ids !== this.checkedIds) {
      this.checkedKeys = { ids: this.checkedIds, keys: new Set(this.checkedIds.map(rowKey)) };
    }
    return this.checkedKeys.keys.has(rowKey(row));
  }
  isCheckable(row: Row): boolean {
    const { checkable } = this.multiSelect ?? {};
    return !checkable || !!checkable(row, this);
  }
  countChecked(): number {
    return this.rows.filter((row) => this.isChecked(row) && this.isCheckable(row)).length;
  }
  toggleCheckAll(checked: boolean): void {
    this.checkedIds = [];
    this.setChecked(this.rows, checked);
  }
  /** Checks or unchecks the rows that the search text leaves. */
  toggleCheckFiltered(checked: boolean): void {
    const { filter } = this.list;
    const text = (filter?.filterBehavior !== 'local' && this.lastMatch) || this.match;
    this.setChecked(
      this.rows.filter(this.filterPipe.rowFilter(text, filter, { ignoreChecked: false })),
      checked,
    );
  }
  isAllGroupChecked(group: RowGroup<Row>): boolean {
    return group.rows.every((row) => this.isChecked(row));
  }
  toggleCheckAllGroup(group: RowGroup<Row>, event?: Event): void {
    event?.stopPropagation();
    this.setChecked(group.rows, !this.isAllGroupChecked(group));
  }

  private setChecked(rows: readonly Row[], checked: boolean) {
    const keys = new Set(rows.map(rowKey));
    const others = this.checkedIds.filter((id) => !keys.has(rowKey(id)));
    const added = checked ? rows.filter((row) => this.isCheckable(row)).map(identity) : [];
    this.checkedIds = [...others, ...added];
    this.countChanged();
  }
  private countChanged() {
    this.checkedCountChanged.next(this.countChecked());
  }

  // Checked rows stay in the list, whatever is searched

  get cachingSelectedRows(): boolean {
    const { filter } = this.list;
    return !!filter && !!this.multiSelect && filter.filterBehavior !== 'local';
  }
  protected rowsToKeep(): Row[] {
    return this.cachingSelectedRows ? this.checkedRows : [];
  }
  refreshRowsWithCache(rows: readonly Row[]): void {
    for (const row of rows) {
      this.checkRow(row);
      if (!this.rows.some(findRowIndex(row))) this.rows.push(row);
    }
  }
}

const identity = ({ idreg, idregNew }: KeyedRow): KeyedRow => ({ idreg, idregNew });
