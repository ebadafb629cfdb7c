import { Directive, type Type } from '@angular/core';
import { type ApiSearchClause, type ClauseSource, combineClauses } from '@core/entity/clauses';
import type { EntityRow } from '@core/entity/entity-schema';
import { dismissalOf } from '@core/base/show-overlay';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { deepMerge, isDifferent } from '@core/util/deep';
import { serverClock } from '@core/util/server-clock';
import { uncapitalize } from '@core/util/text';
import { skip, Subject } from 'rxjs';
import { resolveFilterBackendClauses } from '@core/entity/filter-clauses';
import {
  type ListSettingsAction,
  type PredefinedSearch,
  SEARCH_ADVANCED,
  SEARCH_CACHE,
  SEARCH_WORDS,
} from '../settings/list-settings';
import { ListCore, type ListRequest } from './list-core';
import { decideSearch } from './search-decision';

const SEARCH_AFTER_MS = 500;
/** The following rows, as many at once as the back-end gives. */
const REST: ListRequest = { event: {}, itemsPerPage: 200 };

interface FindOptions {
  combineBaseClauses?: boolean;
  combineSearchbarClauses?: boolean;
}

export interface AdvancedSearchOptions {
  component?: Type<unknown>;
  componentProps?: Record<string, unknown>;
  /** Takes the place of the default: keep the values and search. */
  onDismiss?: (page: object, dismissal: { data?: unknown; role?: string }) => void;
}

/** Second layer of every list page: the ways to narrow it, on the server and among the loaded rows. */
@Directive()
export abstract class ListSearch<Row extends EntityRow = EntityRow> extends ListCore<Row> {
  /** The text in the search bar. */
  match?: string;
  /** The text of the last decision to search the server. */
  lastMatch?: string;
  /** The text of the last server search by words. */
  matchSearch?: string;
  isLocalFilterStillRequired?: boolean;
  /** The server is about to be searched. */
  isSearchDue = false;
  /** What the search in force is, in words. */
  searchInfo = '';
  /** The search in force besides the words of the search bar: whoever empties it comes back here. */
  protected inForce?: { mode: string; info: string; search: ListRequest['search'] };
  /** The predefined search that ran last; what it means may change, as that of "this month" does. */
  private predefined?: { name: string; isOutdated: () => boolean; again: () => void };
  /** Values of the advanced search form, once something was searched with it. */
  advancedSearch?: Record<string, unknown>;
  /** When that was: what the form then called today. */
  private searchedOn?: string;

  /** Tells pages that the loaded rows are filtered anew, to compute their totals again. */
  readonly rowsFiltered = new Subject<void>();

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.service.listSettingsAction, (action) => this.listSettingsAction(action));
    this.follow(this.today.pipe(skip(1)), () => {
      const { predefinedInForce } = this;
      if (predefinedInForce?.isOutdated()) predefinedInForce.again();
    });
  }

  private get predefinedInForce() {
    return this.predefined?.name === this.inForce?.mode ? this.predefined : undefined;
  }

  // Clauses

  /** Given clauses first, then those of the schema, then those that the page was opened with. */
  combineBaseClauses(clauses?: ClauseSource): ApiSearchClause | undefined {
    const { search } = this.list;
    const own = typeof search === 'function' ? search.call(this, this) : search;
    return this.combineClauses(clauses, this.combineClauses(own as ClauseSource, this.initialFilter));
  }

  combineSearchbarClauses(clauses?: ClauseSource): ApiSearchClause | undefined {
    return this.combineClauses(clauses, this.buildSearchbarClauses(this.match));
  }

  buildSearchbarClauses(text?: string): ApiSearchClause | null {
    if (!text) return null;
    return resolveFilterBackendClauses(text, this.list.filter ?? {}, this.model.backend.plural);
  }

  combineClauses(a: ClauseSource, b: ClauseSource, concatOp = this.operator): ApiSearchClause | undefined {
    return combineClauses(a, b, { concatOp, expressionOptions: { host: this } });
  }

  private get operator(): 'AND' | 'OR' {
    return this.list.searchOR ? 'OR' : 'AND';
  }

  // Searching

  protected beginSearch({ hasWords, search }: ListRequest): void {
    if (hasWords) return;
    const { preferences } = this;
    if (preferences.searchMode === SEARCH_WORDS) preferences.searchMode = SEARCH_CACHE;
    this.matchSearch = undefined;
    this.inForce = { mode: preferences.searchMode, info: this.searchInfo, search };
  }

  find(
    clauses?: ClauseSource,
    { combineBaseClauses = true, combineSearchbarClauses = true }: FindOptions = {},
  ): Promise<Row[]> {
    const based = combineBaseClauses ? this.combineBaseClauses(clauses) : clauses;
    const search = combineSearchbarClauses ? this.combineSearchbarClauses(based) : based;
    return this.request({ search, now: true });
  }

  /** Runs a predefined search, or goes back to the plain list. */
  findFromListSettings(
    entry?: PredefinedSearch | typeof SEARCH_CACHE | null,
    {
      extraClauses,
      extraOperator = 'OR',
    }: { extraClauses?: ClauseSource; extraOperator?: 'AND' | 'OR' } = {},
  ): Promise<Row[] | undefined> {
    if (!entry) return Promise.resolve(undefined);
    if (entry === SEARCH_CACHE) {
      this.preferences.searchMode = SEARCH_CACHE;
      this.searchInfo = '';
      return this.request({ now: true });
    }
    const { clauses, info } = entry.search ?? {};
    const mean = () => this.combineClauses(clauses as ClauseSource, null);
    const meant = mean();
    this.predefined = {
      name: entry.name,
      isOutdated: () => isDifferent(mean(), meant),
      again: () => this.letRun(this.findFromListSettings(entry, { extraClauses, extraOperator })),
    };
    this.preferences.searchMode = entry.name;
    this.searchInfo = info
      ? uncapitalize(
          this.translate.instant(String(this.service.evalOrExpr(info, { args: this.settingsArgs }))),
        )
      : '';
    return this.find(this.combineClauses(clauses as ClauseSource, extraClauses, extraOperator), {
      combineSearchbarClauses: false,
    });
  }

  /** Runs the search in force for the rows of somebody else: "this month" goes on meaning this month's. */
  protected searchAnew(): void {
    if (this.predefinedInForce) return this.predefinedInForce.again();
    const isAdvanced = this.inForce?.mode === SEARCH_ADVANCED;
    this.letRun(this.request({ search: isAdvanced ? this.advancedClauses() : undefined, now: true }));
  }

  /**
   * A step back, from the description of the search above the rows: from the words to the search in force, and from
   * there to the plain list, also in the side menu.
   */
  toggleCurrentSearch(): void {
    const hadWords = !!this.match || !!this.matchSearch;
    this.match = '';
    if (this.matchSearch) this.leaveWords();
    else if (!hadWords && this.preferences.searchMode !== SEARCH_CACHE) {
      this.service.listSettingsAction.next({ name: 'find', data: SEARCH_CACHE });
    }
  }

  /** Searches the server for the words of the search bar, whatever was searched before. */
  filterToBackend(
    text?: string | null,
    { extra, searchInfo = '' }: { extra?: ClauseSource; searchInfo?: string } = {},
  ): void {
    if (!this.list.filter?.pipe?.length) {
      throw new Error(
        `No se ha definido ningún campo en la propiedad 'pipe' para el filtro de backend del modelo '${this.entity.plural}'.`,
      );
    }
    this.match = this.lastMatch = this.matchSearch = text ?? '';
    if (!text) return this.leaveWords();
    this.searchInfo = searchInfo;
    this.preferences.searchMode = SEARCH_WORDS;
    const search = this.combineBaseClauses(this.combineSearchbarClauses(extra));
    this.letRun(this.request({ search, now: true, hasWords: true }));
  }

  /** The list's own search, for what isn't among its rows: the words come on top of the search in force. */
  protected addWords(text: string): void {
    this.lastMatch = this.matchSearch = text;
    const isEverywhere = this.preferences.searchMode === SEARCH_WORDS;
    const search = (!isEverywhere && this.inForce?.search) || this.combineBaseClauses();
    const words = this.buildSearchbarClauses(text);
    this.letRun(
      this.request({ search: this.combineClauses(search, words, 'AND'), now: true, hasWords: true }),
    );
  }

  /** Back to the search in force. */
  protected leaveWords(): void {
    const { mode = SEARCH_CACHE, info = '', search } = this.inForce ?? {};
    this.preferences.searchMode = mode;
    this.searchInfo = info;
    this.lastMatch = '';
    this.letRun(this.request({ search, now: true }));
  }

  filterToBackendRequired(text?: string | null): boolean | 'local' {
    if (this.list.filter?.filterBehavior !== 'backend') return false;
    // What runs is no reason to wait when it searches for another text.
    const { answer, ...state } = decideSearch(text, this, {
      loading: this.loading && (text ?? '') === (this.lastMatch ?? ''),
      completed: !this.loading && !!this.query?.completed,
    });
    Object.assign(this, state);
    return answer;
  }

  /** Whether the text asks for more than the loaded rows can tell: nobody hears that there is none while there may be. */
  protected looksFurther(found: number): boolean {
    const { match = '', matchSearch = '' } = this;
    if (match === matchSearch || this.loading || !this.answered) return false;
    if (this.isFilteredHere) return !!this.list.paginate && !this.query?.completed && !this.failure;
    if (this.list.filter?.filterBehavior === 'backend') return !found && !!this.isLocalFilterStillRequired;
    // What was found for other words isn't all there is for these, and the server looks where no column shows it.
    return !!matchSearch || !found;
  }

  /** The server can't be searched for words. */
  private get isFilteredHere(): boolean {
    const { filterBehavior, pipe } = this.list.filter ?? {};
    return filterBehavior === 'local' || !pipe?.length;
  }

  /** Rows are filtered while the view is being checked: the search they ask for starts after it, and once. */
  searchBackendSoon(text?: string | null): void {
    this.lastMatch = text ?? '';
    this.isSearchDue = true;
    this.later(0, () => {
      this.isSearchDue = false;
      if (this.isFilteredHere) this.letRun(this.request(REST));
      else if (text) this.addWords(text);
      else this.leaveWords();
    });
  }

  searchbarKeyUp(event: KeyboardEvent): void {
    const { searchbar } = this;
    if (!searchbar) return;
    const behavior = this.list.filter?.filterBehavior;
    const enter = event.key === 'Enter';
    if (enter) {
      void this.injector.get(KeyboardPlugin).hide();
      this.match = searchbar.value ?? '';
      if (behavior === 'combined') this.filterToBackend(this.match);
    }
    const isLocal = behavior === 'local' || (behavior === 'combined' && !enter);
    if (isLocal && this.rowsFiltered.observed) {
      this.later(SEARCH_AFTER_MS, () => this.zone.run(() => this.rowsFiltered.next()));
    }
  }

  // Advanced search

  showAdvancedSearch({ component, componentProps, onDismiss }: AdvancedSearchOptions = {}): void {
    const section = this.list.filter;
    const dismissed = onDismiss ?? section?.onDismiss ?? this.keepAdvancedSearch;
    dismissalOf(this, 'advanced-search', () =>
      this.modalCtrl.create({
        component: component ?? section?.component ?? '',
        componentProps: deepMerge(componentProps ?? {}, this.rememberedValues()),
      }),
    )
      .then((dismissal) => dismissal && dismissed(this, dismissal))
      .catch((error) => console.error(`${this.constructor.name}.showAdvancedSearch()`, error));
  }

  /** What the form begins with in place of its own values; today has become another day since. */
  private rememberedValues(): { filter?: Record<string, unknown> } {
    if (!this.advancedSearch) return {};
    const today = serverClock.today();
    const values = Object.entries(this.advancedSearch).map(([name, value]) => [
      name,
      value === this.searchedOn ? today : value,
    ]);
    return { filter: Object.fromEntries(values) as Record<string, unknown> };
  }

  private readonly keepAdvancedSearch = (_page: unknown, { data }: { data?: unknown }): void => {
    if (data === undefined || data === null) return;
    this.advancedSearch = data as Record<string, unknown>;
    this.searchedOn = serverClock.today();
    this.requestAdvancedSearch();
  };

  requestAdvancedSearch(): void {
    this.preferences.searchMode = SEARCH_ADVANCED;
    this.query?.clear();
    this.lastMatch = this.match = '';
    this.groupBy('');
    this.beforeRequestAdvancedSearch();
    this.letRun(this.request({ search: this.advancedClauses(), now: true }));
  }

  private advancedClauses(): ApiSearchClause | undefined {
    return this.combineBaseClauses(this.parseAdvancedSearch(this.advancedSearch ?? {}));
  }

  beforeRequestAdvancedSearch(): void {
    this.searchInfo = this.translate.instant('listSettings.usandoBusquedaAvanzada');
  }

  /** One equality for each field that was filled in. */
  parseAdvancedSearch(values: Record<string, unknown>): ClauseSource {
    const clauses = Object.entries(values)
      .filter(([, value]) => value !== null && value !== undefined)
      .map(([field, value]) => [field, '=', value]);
    return clauses.length ? ({ [this.operator]: clauses } as ClauseSource) : undefined;
  }

  // What side menu and settings panel ask for

  listSettingsAction(action: ListSettingsAction): void {
    switch (action.name) {
      case 'find':
        return this.letRun(this.findFromListSettings(action.data));
      case 'advancedSearch':
        return this.isAnsweredAbove ? undefined : this.showAdvancedSearch();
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
    return front !== this && front instanceof ListSearch && front.service === this.service;
  }

  abstract groupBy(group: string): void;
}
