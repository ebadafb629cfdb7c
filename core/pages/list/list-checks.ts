import { findRowIndex, type KeyedRow, rowKey } from '@core/util/rows';
import { BehaviorSubject } from 'rxjs';
import type { MultiSelectMode } from '../picker/picker-options';
import type { RowGroup } from './row-groups';

/** Which rows are checked, for the side menu or for whoever asked for several. */
export class ListChecks<Row extends KeyedRow> {
  /** The multi-select mode in force. */
  multiSelect?: MultiSelectMode<Row, object>;
  checkedIds: KeyedRow[] = [];
  /** Rows to check when a mode starts. */
  initialCheckedIds: KeyedRow[] = [];
  readonly checkedCountChanged = new BehaviorSubject(0);

  private known?: { ids: readonly KeyedRow[]; keys: Set<unknown> };

  /** `found` are the rows that the search leaves, in their order; `allows` says whether a mode lets a row be checked. */
  constructor(
    private readonly rows: () => readonly Row[],
    private readonly found: () => readonly Row[],
    private readonly allows: (row: Row, mode: MultiSelectMode<Row, object>) => boolean,
  ) {}

  get checkedRows(): Row[] {
    return this.rows().filter((row) => this.isChecked(row));
  }

  start(mode?: MultiSelectMode<Row, object>): void {
    this.multiSelect = mode;
    this.checkedIds = this.initialCheckedIds.map(identity);
    this.countChanged();
  }
  end(): void {
    this.multiSelect = undefined;
    this.checkedIds = [];
    this.countChanged();
  }

  /** Asked for every row that shows, so the checks are looked up and not searched. */
  isChecked(row?: Row | null): boolean {
    if (!row || !this.checkedIds.length) return false;
    if (this.known?.ids !== this.checkedIds) {
      this.known = { ids: this.checkedIds, keys: new Set(this.checkedIds.map(rowKey)) };
    }
    return this.known.keys.has(rowKey(row));
  }
  isCheckable(row: Row): boolean {
    return !this.multiSelect || this.allows(row, this.multiSelect);
  }
  countChecked(): number {
    return this.checkedRows.filter((row) => this.isCheckable(row)).length;
  }

  checkRow(row?: Row | null): void {
    if (row && !this.isChecked(row)) this.checkedIds = [...this.checkedIds, identity(row)];
  }
  uncheckRow(row?: Row | null): void {
    if (row) this.checkedIds = this.checkedIds.filter((id) => !findRowIndex(row)(id));
  }
  /** What a tap does. */
  toggleCheckRow(row: Row): void {
    if (!this.isCheckable(row)) return;
    if (!this.multiSelect?.multi) this.checkedIds = this.isChecked(row) ? [] : [identity(row)];
    else if (this.isChecked(row)) this.uncheckRow(row);
    else this.checkRow(row);
    this.countChanged();
  }

  toggleCheckAll(checked: boolean): void {
    this.checkedIds = [];
    this.setChecked(this.rows(), checked);
  }
  /** Checks or unchecks what the search has left. */
  toggleCheckFiltered(checked: boolean): void {
    this.setChecked(this.found(), checked);
  }

  private setChecked(rows: readonly Row[], checked: boolean) {
    const keys = new Set(rows.map(rowKey));
    // The first one may decide which others go with it.
    if (checked && !this.checkedIds.length) {
      this.checkRow(this.found().find((row) => keys.has(rowKey(row)) && this.isCheckable(row)));
      this.countChanged();
    }
    const others = this.checkedIds.filter((id) => !keys.has(rowKey(id)));
    const added = checked ? rows.filter((row) => this.isCheckable(row)).map(identity) : [];
    this.checkedIds = [...others, ...added];
    this.countChanged();
  }
  private countChanged() {
    this.checkedCountChanged.next(this.countChecked());
  }

  // Nothing uses these at present.

  isAllGroupChecked(group: RowGroup<Row>): boolean {
    return group.rows.every((row) => this.isChecked(row));
  }

  toggleCheckAllGroup(group: RowGroup<Row>, event?: Event): void {
    event?.stopPropagation();
    this.setChecked(group.rows, !this.isAllGroupChecked(group));
  }
}

const identity = ({ idreg, idregNew }: KeyedRow): KeyedRow => ({ idreg, idregNew });
