import { Directive, Input } from '@angular/core';
import type { ClauseSource } from '@core/entity/clauses';
import type { EntityRow } from '@core/entity/entity-schema';
import { multiSelectNotify } from '@core/entity/row-picker';
import { findRowIndex, type KeyedRow, rowKey } from '@core/util/rows';
import { BehaviorSubject } from 'rxjs';
import type {
  MultiSelectActivation,
  MultiSelectInit,
  MultiSelectMode,
  PickRowInit,
} from '../picker/picker-options';
import type { ListRequest } from './list-core';
import { ListView } from './list-view';
import type { RowGroup } from './row-groups';

/** Sixth layer of every list page: checking several rows, for the side menu or for whoever asked for them. */
@Directive()
export abstract class ListChecks<Row extends EntityRow = EntityRow> extends ListView<Row> {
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
    void Promise.resolve(this.presence.sideMenu?.close()).then(apply);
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
    const { model, multiSelectTimestamp: timestamp, multiSelect } = this;
    if (this.isPickMultiSelect) {
      this.isPickMultiSelect = false;
      multiSelectNotify.next({ name: multiSelect?.name, model, rows: [], timestamp });
    } else if (multiSelect) {
      this.closeMultiSelectMode();
    }
  }

  protected toggleRow(row: Row, { multi }: MultiSelectMode<Row, object>) {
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

  closeComponent(): Promise<void> {
    return this.close();
  }

  protected takeOver({ filter, isModal, isPopover, title, initialize }: PickRowInit | MultiSelectInit) {
    if (filter) this.initialFilter = filter as ClauseSource;
    this.isModal = !!isModal;
    this.isPopover = !!isPopover;
    if (title) this.list.headerTitle = this.translate.instant(title);
    Object.assign(this, initialize);
  }

  protected readPickerParams(): void {
    const { multiSelectNotify: isAsked, multiSelectTimestamp } = this.route.snapshot.queryParams;
    if (isAsked !== undefined) this.isPickMultiSelect = isAsked === 'true';
    this.multiSelectTimestamp ??= multiSelectTimestamp;
    const init = this.isPickMultiSelect && this.service.multiSelectInit[this.multiSelectTimestamp ?? ''];
    if (init) this.initializeMultiSelect = init;
  }
}

const identity = ({ idreg, idregNew }: KeyedRow): KeyedRow => ({ idreg, idregNew });
