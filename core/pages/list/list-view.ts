import { Directive, type DoCheck } from '@angular/core';
import type { EntityRow, ListOrder } from '@core/entity/entity-schema';
import { splitEntities } from '@core/entity/fields';
import { getRowValue } from '@core/entity/row-value';
import { deepClone } from '@core/util/deep';
import type { ColorMatchOptions } from '@core/util/highlight';
import { escapeHtml } from '@core/util/html';
import { memoByText, memoLast } from '@core/util/memo';
import { capitalize, hasPunctuation, searchedWords } from '@core/util/text';
import { MINUTE_MS } from '@core/util/timestamp';
import { bare } from '../settings/settings-rules';
import { FilterPipe } from './filter.pipe';
import { ListCore } from './list-core';
import type { ListStage } from './list-stage';
import { type RowFilter, rowFilter, type RowTexts, valueTest } from './row-filter';
import { groupRows, type RowGroup, type ShownRows } from './row-groups';
import { type OrderBySection, orderRows } from './row-order';

/** The search text, and how its words are marked: what `[colorized]` needs. */
export interface Highlight {
  match?: string;
  options: ColorMatchOptions;
}

/**
 * What the state of a row says about the whole of it: somebody has still to answer, is on the way, is occupied; it
 * lacks something, is the one that is worked on, or is over; it rings.
 */
export type RowTone = 'waiting' | 'coming' | 'busy' | 'wrong' | 'current' | 'done' | 'ringing';

/** What stands over a group: its text, the colour of the state it is about, and the other name of whom it is about. */
export interface GroupTitle {
  /** Without a text the rows have no value there; null is a group that needs no title. */
  value: string | null;
  estado?: string | null;
  alias?: string | null;
}

const fieldName = memoByText((field) => bare(field.slice(field.lastIndexOf('|.') + 1).replace(/^\./, '')));
const pipeNames = memoByText((pipe) => new Set(splitEntities(pipe).map((field) => fieldName(field))));

/** Second layer of every list page: which of the loaded rows show, in what order and under which groups. */
@Directive()
export abstract class ListView<Row extends EntityRow = EntityRow> extends ListCore<Row> implements DoCheck {
  shown: ShownRows<Row> = { groups: [], count: 0 };
  /** Where the rows are drawn; the frame brings it. */
  stage?: ListStage;
  /** Which groups the user folded. */
  collapsed: { key: unknown; value: boolean }[] = [];
  /** The direction chosen by taps on a column. */
  orderByDirection?: 'asc' | 'desc';
  /** The same order in the server's fields, where it knows them. */
  private serverOrder?: string;

  /** What the rows that show hang on, as it was when they were arranged. */
  private drawn: readonly unknown[] = [];
  private arrangedFor?: string;
  /** Which groups were folded before the search opened them all. */
  private folded?: typeof this.collapsed;

  override ngOnInit(): void {
    this.setUpOrder();
    super.ngOnInit();
  }

  override ngOnDestroy(): void {
    if (this.list.orderBy) this.list.orderBy.pipe = this.originalOrderBy;
    super.ngOnDestroy();
  }

  /** Filtering, ordering and grouping thousands of rows is for when something changed, not for every check. */
  ngDoCheck(): void {
    const state = [...this.rowState, ...this.viewState];
    // Live changes are drawn together, when their timer ends.
    if (this.live.isBehind) state[1] = this.drawn[1];
    if (state.every((value, at) => Object.is(value, this.drawn[at]))) return;
    this.drawn = state;
    if (this.search.match !== this.arrangedFor) this.unfold();
    this.shown = this.arrange();
  }

  /** The loaded rows, and what else their order hangs on. */
  private get rowState(): unknown[] {
    const { rows, rowsVersion } = this;
    return [rows, rows.length, rowsVersion, Math.floor(Date.now() / MINUTE_MS), this.displayState()];
  }

  private get viewState(): unknown[] {
    const { filter, orderBy, groupBy } = this.list;
    const asksServer = filter?.filterBehavior === 'backend';
    return [
      this.search.match,
      filter?.pipe,
      filter?.splitPipeWords,
      filter?.concatPipeWords,
      filter?.ignoreCase,
      filter?.ignoreAccents,
      orderBy?.pipe,
      this.preferences.view,
      groupBy?.property,
      asksServer && this.loading,
      asksServer && this.search.lastMatch,
    ];
  }

  /** What the search finds shows, also in folded groups; without a search they are as they were. */
  private unfold() {
    this.arrangedFor = this.search.match;
    if (this.search.match) {
      this.folded ??= this.collapsed;
      this.collapsed = [];
    } else if (this.folded) {
      this.collapsed = this.folded;
      this.folded = undefined;
    }
  }

  /**
   * What else decides which rows show and how they are grouped, such as the page's own switches: the rows are
   * arranged again when it changes.
   */
  protected displayState(): unknown {
    return undefined;
  }

  private arrange(): ShownRows<Row> {
    const { filter, groupBy } = this.list;
    const { search } = this;
    try {
      const loaded = this.inOrder();
      const texts = this.readTexts(filter);
      const holding = (text?: string) => loaded.filter(rowFilter<Row>(text, filter, { texts }));
      let found: Row[] | undefined;
      search.lookFurther(() => (found ??= holding(search.match)).length);
      this.readWhatLacks();
      const rows = found && search.textLeft === search.match ? found : holding(search.textLeft);
      const groups = groupRows(rows, groupBy ?? {}, (row) => this.groupOrderValue(row, this));
      return { groups: this.groups(orderRows(groups, 'orderBy')), count: rows.length };
    } catch (error) {
      // A row that lacks a declared field must not leave the operator without the list.
      console.error(`${this.constructor.name}: las filas se muestran sin filtrar ni agrupar.`, error);
      return { groups: [{ key: '', rows: [...this.rows], sum: {} }], count: this.rows.length };
    }
  }

  /** A row that changes is replaced by another one, so what was read of the others holds. */
  protected get replacesRows(): boolean {
    return false;
  }

  /** What is searched in the rows, for as long as they and the question stay the same. */
  private readTexts({ pipe, ignoreCase, ignoreAccents }: RowFilter<Row> = {}): RowTexts {
    const { rows, rowsVersion, replacesRows } = this;
    const held = replacesRows ? [] : [rows, rows.length, rowsVersion];
    return this.textsFor(pipe, ignoreCase, ignoreAccents, ...held);
  }
  private readonly textsFor = memoLast((..._state: unknown[]): RowTexts => new WeakMap());

  /** A letter more in the search changes nobody's place: the rows are put in order when they have changed. */
  private inOrder(): Row[] {
    const { rows, shownOrder } = this;
    return shownOrder ? this.ordered(shownOrder, ...this.rowState) : rows;
  }
  private readonly ordered = memoLast((pipe: ListOrder['pipe'], ..._state: unknown[]) => {
    const order = { ...this.list.orderBy, pipe } as OrderBySection;
    const rows = orderRows([...this.rows], order);
    order.callback?.(this as never);
    return rows;
  });

  /** Where there are no columns, nobody could undo an order that was chosen by one. */
  private get shownOrder(): ListOrder['pipe'] {
    const isAwaited = this.needsOwnOrder && this.hasMore;
    return this.isOrderHidden || isAwaited ? this.originalOrderBy : this.list.orderBy?.pipe;
  }
  private get isOrderHidden(): boolean {
    return !!this.orderByDirection && this.preferences.isListItemsView;
  }
  /** The server can't order the rows by the tapped column. */
  private get needsOwnOrder(): boolean {
    return !!this.orderByDirection && !this.serverOrder && !this.isOrderHidden;
  }

  protected override get wantedOrder(): ListOrder['pipe'] {
    return (!this.isOrderHidden && this.serverOrder) || this.originalOrderBy;
  }
  protected override get needsAll(): boolean {
    return this.needsOwnOrder;
  }

  // Grouping

  /** A last word on the groups before they show. */
  groups(groups: RowGroup<Row>[]): RowGroup<Row>[] {
    return groups;
  }

  /** What the groups are ordered by, asked of each group's first row and without a receiver. */
  groupOrderValue(row: Row, page: this): unknown {
    const { property } = page.list.groupBy ?? {};
    const { orderBy } = page.preferences.currentSettings('group') ?? {};
    if (orderBy) return getRowValue(row, orderBy);
    return typeof property === 'function' ? property(row, page) : getRowValue(row, property);
  }

  /** Whether the groups stand under titles. Where the user chooses the grouping, not before it is known. */
  get isDivided(): boolean {
    return (
      !!this.list.groupBy?.property && !this.embeded && (!this.list.menuId || this.preferences.isGrouped)
    );
  }
  /** What stands over a group. */
  formatGroup({ key }: RowGroup<Row>): GroupTitle {
    const text = String(key ?? '');
    // "marzo 2024" is how a sentence has it.
    return { value: this.preferences.isGroupedBy('mesCreacion') ? capitalize(text) : text };
  }

  /** The settings action "groupBy": folds every group, or opens them all for a new grouping. */
  groupBy(group: string): void {
    if (group === 'collapse') this.collapseAllGroups();
    else this.expandAllGroups();
    this.changes.markForCheck();
  }
  protected override clearRows(): void {
    super.clearRows();
    this.expandAllGroups();
  }
  isCollapsed(group: RowGroup<Row>): boolean {
    return this.collapsed.find(({ key }) => key === group.key)?.value ?? false;
  }
  toggleCollapsed(group: RowGroup<Row>): void {
    const entry = this.collapsed.find(({ key }) => key === group.key);
    if (entry) entry.value = !entry.value;
    else this.collapsed.push({ key: group.key, value: true });
  }
  collapseAllGroups(): void {
    const groups = groupRows(this.rows, this.list.groupBy ?? {});
    this.collapsed = groups.map(({ key }) => ({ key, value: true }));
  }
  expandAllGroups(): void {
    this.collapsed = [];
  }

  /** What the shown rows come to, over all groups: `[sum]="totalOf('importeTotal')"`. */
  totalOf(field: string): number {
    return this.sumOf(this.shown, field);
  }
  private readonly sumOf = memoLast(({ groups }: ShownRows<Row>, field: string) =>
    groups.flatMap(({ rows }) => rows).reduce((sum, row) => sum + (Number(getRowValue(row, field)) || 0), 0),
  );

  /** Whether the rows of the group can be brought into another order, by their handle or with Alt and the arrows. */
  canReorder(_group: RowGroup<Row>): boolean {
    return false;
  }
  /** A row of the group was put from one place to another. The page orders its rows and tells them anew. */
  reorder(_group: RowGroup<Row>, _from: number, _to: number): void {}

  /** Whether a line stands above the row, such as the line of now; asked again every minute. */
  lineBefore(_row: Row, _group: RowGroup<Row>, _index: number): boolean {
    return false;
  }

  /** Something is written in the row itself, so it isn't one large button. */
  hasFields(_row: Row): boolean {
    return false;
  }

  /** Tints the row; asked at every check, so the answer has to be at hand. */
  rowTone(_row: Row): RowTone | undefined {
    return undefined;
  }

  itemId(row?: Row | null): string {
    return row ? `${this.entity.singular}_${row.idreg}` : 'null';
  }

  // Ordering by taps on a column: ascending, descending, then the schema's order again

  protected setUpOrder(): void {
    const order = this.list.orderBy;
    if (!order) return;
    if (typeof order.pipe === 'function') order.pipe = order.pipe.call(this, this) as ListOrder['pipe'];
    if (typeof order.callback !== 'function') order.callback = this.defaultOrderByCallback;
    this.originalOrderBy = order.pipe;
  }

  /** `serverFields` are what the server calls a column of the screen's own; empty where it knows none. */
  orderRows(fields: string, serverFields = fields): void {
    const order = (this.list.orderBy ??= { host: this });
    // Whoever reads the rows again goes on asking for an order that the server knows.
    if (this.query) this.query.orderBy ??= this.originalOrderBy;
    if (!this.isOrderedBy(fields)) {
      this.orderByDirection = 'asc';
      order.pipe = fields;
    } else if (this.orderByDirection === 'asc') {
      this.orderByDirection = 'desc';
      order.pipe = this.toggleOrderByDirection(fields);
    } else {
      this.orderByDirection = undefined;
      order.pipe = this.originalOrderBy;
    }
    const known = serverFields.replaceAll('?', '');
    this.serverOrder = this.orderByDirection === 'desc' ? this.toggleOrderByDirection(known) : known;
    if (!known || !this.orderByDirection) this.serverOrder = undefined;
  }
  toggleOrderByDirection(fields: string): string {
    const names = fields.split(',').map((field) => field.trim());
    return names.map((field) => (field.startsWith('-') ? field : `-${field}`)).join(',');
  }
  isOrderedBy(fields: string): boolean {
    const pipe = this.list.orderBy?.pipe;
    return !!this.orderByDirection && (pipe === fields || pipe === this.toggleOrderByDirection(fields));
  }
  /** What a row is compared by, for pages that order by a derived value; called without a receiver. */
  resolveOrderByValue(_order: ListOrder, _row: Row, value: unknown, _page: this): unknown {
    return value;
  }
  defaultOrderByCallback(_page: unknown): void {}

  // Words and numbers for the view

  /** What tells the row from others at a glance, in lists where two may read the same. */
  protected readsAs(_row: Row): string | undefined {
    return undefined;
  }
  /** Another row that shows reads the same: what sets them apart has to show, too. */
  hasNamesake(row: Row): boolean {
    const text = this.readsAs(row);
    return text !== undefined && (this.namesakes(this.shown).get(text) ?? 0) > 1;
  }
  private readonly namesakes = memoLast(({ groups }: ShownRows<Row>) => {
    const count = new Map<string | undefined, number>();
    for (const { rows } of groups) {
      for (const text of rows.map((row) => this.readsAs(row))) count.set(text, (count.get(text) ?? 0) + 1);
    }
    return count;
  });

  get filter(): Highlight {
    const { splitPipeWords, ignoreCase, ignoreAccents } = this.list.filter ?? {};
    return this.highlight(this.search.match, splitPipeWords, ignoreCase, ignoreAccents);
  }
  private readonly highlight = memoLast((match?: string, ..._state: unknown[]): Highlight => {
    const { splitPipeWords, ignoreCase, ignoreAccents, distinguishWords, maxDistinctions } =
      this.list.filter ?? {};
    const options = { ignoreCase, ignoreAccents, distinguishWords, maxDistinctions };
    return { match, options: { splitWords: splitPipeWords, ...options } };
  });

  /** The words to mark in a column: none while the search doesn't look at its field. */
  fieldFilter(path: string): Highlight | null {
    return this.isPipeField(path) ? this.filter : null;
  }

  /** The typed text narrows the loaded rows, beyond what the server was last asked. */
  get isLocalFiltered(): boolean {
    const { match, matchSearch } = this.search;
    return !!match && match !== matchSearch && this.list.filter?.filterBehavior !== 'backend';
  }
  preFilteredLength(): number {
    return this.list.filter?.preFilter ? this.countWanted(...this.rowState) : this.rows.length;
  }
  private readonly countWanted = memoLast(
    (..._state: unknown[]) =>
      this.rows.filter((row) => this.list.filter!.preFilter!.call(this, row, this)).length,
  );

  protected override get foundRows(): Row[] {
    const { kept, list, search } = this;
    const [isFound, isMeant] = [search.textLeft, search.match].map((text) =>
      rowFilter<Row>(text, list.filter, { ignoreChecked: false }),
    );
    const shown = this.shown.groups.flatMap(({ rows }) => rows);
    return shown.filter((row) => (kept.has(row) ? isMeant(row) : isFound(row)));
  }

  /** Whether a value holds the search text: secondary fields show only then. */
  filterProperty(value: unknown): boolean {
    const { filter } = this;
    return !!filter.match && this.testOf(filter)(value);
  }
  private readonly testOf = memoLast(({ match, options }: Highlight) => valueTest(match, options));

  override colorMatch(value: unknown, text?: string | null): string {
    const { options } = this.filter;
    const found = !!text && valueTest(text, options)(value);
    return found ? super.colorMatch(value, text, options) : String(value ?? '');
  }

  /** Whether the search bar looks at the field; views mark words only in those. */
  isPipeField(path: string): boolean {
    return pipeNames(String(this.list.filter?.pipe ?? '')).has(fieldName(path));
  }

  /** The words that are searched, marked as in the rows: "madrid, centro y norte". */
  searchWords(wrapper?: (word: string) => string): string {
    const { splitPipeWords, distinguishWords, maxDistinctions = 3, concatPipeWords } = this.list.filter ?? {};
    const { match, matchSearch } = this.search;
    const words = splitPipeWords
      ? [...new Set([...searchedWords(matchSearch), ...searchedWords(match)])]
      : searchedWords(match || matchSearch, false);
    const marked = words.map((word, i) => {
      const css = distinguishWords ? `filtered filtered-word-${(i % maxDistinctions) + 1}` : 'filtered';
      const template = wrapper?.(word) ?? `<span class="${css}">$1</span>`;
      const html = template.replace('$1', () => escapeHtml(word));
      return splitPipeWords && hasPunctuation(word) ? `"${html}"` : html;
    });
    const last = marked.pop() ?? '';
    const and = this.translate.instant(`search.${concatPipeWords ?? 'AND'}`);
    return marked.length ? `${marked.join(', ')} ${and} ${last}` : last;
  }

  // Nothing uses these at present.

  readonly filterPipe = new FilterPipe();
  groupId = (_index: number, group: RowGroup<Row>): unknown => group.key;
  rowId = (_index: number, row: Row): unknown => row.idreg;

  selectItemId(row?: Row | null): string {
    return row ? `select_${this.itemId(row)}` : 'null';
  }

  get orderByIcon(): string {
    return { asc: 'caret-down', desc: 'caret-up', none: '' }[this.orderByDirection ?? 'none'];
  }

  filteredLength(result?: readonly Row[] | readonly RowGroup<Row>[] | null): number {
    if (!result?.length || !('rows' in result[0])) return result?.length ?? 0;
    return (result as readonly RowGroup<Row>[]).reduce((count, { rows }) => count + rows.length, 0);
  }

  /** Copies of the rows that the search has found, for whoever wants to change something. */
  get filteredRows(): Row[] {
    return deepClone(this.foundRows);
  }
}
