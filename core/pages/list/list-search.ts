import type { Type } from '@angular/core';
import { type ApiSearchClause, type ClauseSource, combineClauses } from '@core/entity/clauses';
import type { EntityModel } from '@core/entity/entity-model';
import type { EntityRow } from '@core/entity/entity-schema';
import { resolveFilterBackendClauses } from '@core/entity/filter-clauses';
import { deepMerge, isDifferent } from '@core/util/deep';
import { serverClock } from '@core/util/server-clock';
import { uncapitalize } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import {
  type PredefinedSearch,
  SEARCH_ADVANCED,
  SEARCH_CACHE,
  SEARCH_WORDS,
} from '../settings/list-settings';
import type { ListRequest } from './list-core';
import type { ListPreferences } from './list-preferences';
import { decideSearch } from './search-decision';

interface FindOptions {
  combineBaseClauses?: boolean;
  combineSearchbarClauses?: boolean;
}

/** What a page says of its advanced search. */
export interface AdvancedSearch {
  form: () => Type<unknown> | Promise<Type<unknown>>;
  inputs?: () => Record<string, unknown>;
  /** What the values of the form ask, with the clauses of their `words`; without it each field stands for itself. */
  clauses?: (values: never, words: ApiSearchClause | null) => ClauseSource;
  /** What the results line says of them, where "using the advanced search" isn't it. */
  info?: (values: never) => string | undefined;
}

export interface AdvancedSearchOptions {
  /** In place of the page's own form. */
  component?: Type<unknown>;
  componentProps?: Record<string, unknown>;
  /** Takes the place of the default: keep the values and search. */
  onDismiss?: (page: object, dismissal: { data?: unknown; role?: string }) => void;
}

interface SearchContext<Row extends EntityRow> {
  /** Whom clauses ask that are expressions. */
  host: object;
  model: () => EntityModel<Row>;
  preferences: ListPreferences;
  /** What the page asks for whatever is searched. */
  base: () => ClauseSource;
  /** What a predefined search asks for. */
  predefined: (entry: PredefinedSearch) => ClauseSource;
  advanced: () => AdvancedSearch | undefined;
  rows: () => { loading: boolean; answered: boolean; hasMore: boolean; failure?: unknown };
  request: (options: ListRequest) => Promise<Row[]>;
  /** Reads some more of what isn't loaded. */
  readOn: () => Promise<unknown>;
  open: (
    form: Type<unknown>,
    inputs: Record<string, unknown>,
  ) => Promise<{ data?: unknown; role?: string } | undefined>;
  /** Empties the list and unfolds its groups: what comes is another list. */
  clear: () => void;
  /** Back to the plain list, also in the side menu. */
  leave: () => void;
  /** A text in the user's language; those of the settings may be expressions. */
  wordsOf: (info: unknown) => string;
  /** Once the view has been checked. */
  afterCheck: (work: () => void) => void;
}

/** The ways to narrow a list: the words of its search bar, its predefined searches and the advanced one. */
export class ListSearch<Row extends EntityRow = EntityRow> {
  /** The text in the search bar. */
  match?: string;
  /** The text of the last decision to search the server. */
  lastMatch?: string;
  /** The text of the last server search by words. */
  matchSearch?: string;
  isLocalFilterStillRequired?: boolean;
  /** The server is about to be searched. */
  isDue = false;
  /** What the search in force is, in words. */
  searchInfo = '';
  /** Values of the advanced search form, once something was searched with it. */
  advancedSearch?: Record<string, unknown>;
  /** When that was: what the form then called today. */
  private searchedOn?: string;
  /** The search in force besides the words of the search bar: whoever empties it comes back here. */
  private inForce?: { mode: string; info: string; search: ListRequest['search'] };
  /** The predefined search that ran last; what it means may change, as that of "this month" does. */
  private predefined?: { name: string; isOutdated: () => boolean; again: () => void };
  /** The words for which the loaded rows were found. */
  private found?: string;
  /** What was asked for them. */
  private asked?: ApiSearchClause | null;

  constructor(private readonly context: SearchContext<Row>) {}

  private get filter() {
    return this.context.model().list.filter;
  }

  /** Nothing is searched: the list shows what it opens with. */
  get isPlain(): boolean {
    return !this.matchSearch && this.context.preferences.searchMode === SEARCH_CACHE;
  }

  // Clauses

  /** Given clauses first, then those that every request of the page has. */
  combineBaseClauses(clauses?: ClauseSource): ApiSearchClause | undefined {
    return this.combineClauses(clauses, this.context.base());
  }

  combineSearchbarClauses(clauses?: ClauseSource): ApiSearchClause | undefined {
    return this.combineClauses(clauses, this.buildSearchbarClauses(this.match));
  }

  buildSearchbarClauses(text?: string): ApiSearchClause | null {
    if (!text) return null;
    return resolveFilterBackendClauses(text, this.filter ?? {}, this.context.model().backend.plural);
  }

  combineClauses(a: ClauseSource, b: ClauseSource, concatOp = this.operator): ApiSearchClause | undefined {
    return combineClauses(a, b, { concatOp, expressionOptions: { host: this.context.host } });
  }

  private get operator(): 'AND' | 'OR' {
    return this.context.model().list.searchOR ? 'OR' : 'AND';
  }

  // Searching

  /** The list asks for its first rows; `hasWords` when for those of the search bar. */
  begin({ hasWords, search }: ListRequest): void {
    if (hasWords) return;
    const { preferences } = this.context;
    if (preferences.searchMode === SEARCH_WORDS) preferences.searchMode = SEARCH_CACHE;
    this.matchSearch = undefined;
    this.inForce = { mode: preferences.searchMode, info: this.searchInfo, search };
  }

  /** They are here. */
  end(): void {
    this.found = this.matchSearch;
  }

  /** Nothing is searched any more, and nobody has to be asked for it. */
  reset(): void {
    this.context.preferences.searchMode = SEARCH_CACHE;
    this.searchInfo = '';
    this.inForce = this.matchSearch = this.found = undefined;
  }

  private run(options: ListRequest): void {
    this.context.request({ ...options, now: true }).catch(goOnWith());
  }

  find(
    clauses?: ClauseSource,
    { combineBaseClauses = true, combineSearchbarClauses = true }: FindOptions = {},
  ): Promise<Row[]> {
    const based = combineBaseClauses ? this.combineBaseClauses(clauses) : clauses;
    const search = combineSearchbarClauses ? this.combineSearchbarClauses(based) : based;
    return this.context.request({ search, now: true });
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
    const { context } = this;
    if (entry === SEARCH_CACHE) {
      context.preferences.searchMode = SEARCH_CACHE;
      this.searchInfo = '';
      this.matchSearch = undefined;
      return context.request({ now: true });
    }
    const mean = () => this.combineClauses(context.predefined(entry), null);
    const meant = mean();
    this.predefined = {
      name: entry.name,
      isOutdated: () => isDifferent(mean(), meant),
      again: () => void this.findFromListSettings(entry, { extraClauses, extraOperator })?.catch(goOnWith()),
    };
    context.preferences.searchMode = entry.name;
    const { info } = entry.search ?? {};
    this.searchInfo = info ? uncapitalize(context.wordsOf(info)) : '';
    return this.find(this.combineClauses(meant, extraClauses, extraOperator), {
      combineSearchbarClauses: false,
    });
  }

  /** The day has changed, and with it what "this month" means, maybe. */
  followToday(): void {
    const { inForce, predefined } = this;
    if (predefined?.name === inForce?.mode && predefined?.isOutdated()) predefined.again();
  }

  /**
   * Runs the search in force again: for the rows of somebody else, in another way, or after they have changed. What is
   * typed besides is decided on once they are here.
   */
  again(): void {
    const { matchSearch, predefined } = this;
    const { searchMode } = this.context.preferences;
    if (searchMode === SEARCH_WORDS && matchSearch) this.searchWords(matchSearch);
    else if (predefined?.name === searchMode) predefined.again();
    else this.run({ search: searchMode === SEARCH_ADVANCED ? this.advancedClauses() : undefined });
  }

  /**
   * A step back, from the description of the search above the rows: from the words to the search in force, and from
   * there to the plain list, also in the side menu.
   */
  toggleCurrentSearch(): void {
    const hadWords = !!this.match || !!this.matchSearch;
    this.match = '';
    if (this.matchSearch) this.leaveWords();
    else if (!hadWords && this.context.preferences.searchMode !== SEARCH_CACHE) this.context.leave();
  }

  /** Searches the server for the words of the search bar, whatever was searched before. */
  filterToBackend(
    text?: string | null,
    { extra, searchInfo = '' }: { extra?: ClauseSource; searchInfo?: string } = {},
  ): void {
    if (!this.filter?.pipe?.length) {
      throw new Error(
        `No se ha definido ningún campo en la propiedad 'pipe' para el filtro de backend del modelo '${this.context.model().name.plural}'.`,
      );
    }
    this.match = text ?? '';
    if (!text) return this.leaveWords();
    this.searchInfo = searchInfo;
    this.context.preferences.searchMode = SEARCH_WORDS;
    this.searchWords(text, extra);
  }

  private searchWords(text: string, extra?: ClauseSource): void {
    this.lastMatch = this.matchSearch = text;
    const words = (this.asked = this.buildSearchbarClauses(text));
    this.run({ search: this.combineBaseClauses(this.combineClauses(extra, words)), hasWords: true });
  }

  /** The list's own search, for what isn't among its rows: the words come on top of the search in force. */
  private addWords(text: string): void {
    this.lastMatch = this.matchSearch = text;
    const isEverywhere = this.context.preferences.searchMode === SEARCH_WORDS;
    const search = (!isEverywhere && this.inForce?.search) || this.combineBaseClauses();
    const words = (this.asked = this.buildSearchbarClauses(text));
    this.run({ search: this.combineClauses(search, words, 'AND'), hasWords: true });
  }

  /** Other fields, or another way to look at them, find other rows for the same words. */
  followSettings(): void {
    const { asked, matchSearch } = this;
    if (!matchSearch || this.isFilteredHere || !isDifferent(this.buildSearchbarClauses(matchSearch), asked))
      return;
    if (this.context.preferences.searchMode === SEARCH_WORDS) this.searchWords(matchSearch);
    else this.addWords(matchSearch);
  }

  /** Back to the search in force. */
  private leaveWords(): void {
    const { mode = SEARCH_CACHE, info = '', search } = this.inForce ?? {};
    this.context.preferences.searchMode = mode;
    this.searchInfo = info;
    this.lastMatch = '';
    this.matchSearch = undefined;
    this.run({ search });
  }

  // What is typed

  /** The server can't be searched for words. */
  private get isFilteredHere(): boolean {
    const { filterBehavior, pipe } = this.filter ?? {};
    return filterBehavior === 'local' || !pipe?.length;
  }

  filterToBackendRequired(text = this.match, found: () => number = () => 1): boolean | 'local' {
    const { loading, answered, hasMore, failure } = this.context.rows();
    const isBackend = this.filter?.filterBehavior === 'backend';
    const isHere = this.isFilteredHere;
    // What runs is no reason to wait when it searches for another text.
    const isSame = (text ?? '') === (this.lastMatch ?? '');
    const { answer, ...state } = decideSearch(text, this, {
      filterBehavior: isHere ? 'local' : this.filter?.filterBehavior,
      loading: isBackend ? loading && isSame : !answered || (isHere && loading),
      completed: isBackend ? !loading && !hasMore : !hasMore || (isHere && !!failure),
      matchSearch: this.matchSearch,
      found,
    });
    Object.assign(this, state);
    return answer;
  }

  /** Asks the server where the loaded rows aren't enough; `found` says how many of them hold the text. */
  lookFurther(found: () => number): void {
    if (!this.isDue && this.filterToBackendRequired(this.match, found) === true)
      this.searchBackendSoon(this.match);
  }

  /** Rows are filtered while the view is being checked: the search they ask for starts after it, and once. */
  searchBackendSoon(text?: string | null): void {
    this.lastMatch = text ?? '';
    this.isDue = true;
    this.context.afterCheck(() => {
      this.isDue = false;
      if (this.isFilteredHere) this.context.readOn().catch(goOnWith());
      else if (text) this.addWords(text);
      else this.leaveWords();
    });
  }

  /** By what the loaded rows are still to be filtered: what the server has found shows, whatever the rows hold. */
  get textLeft(): string | undefined {
    const { match, found } = this;
    if (this.filter?.filterBehavior === 'backend') return this.isLocalFilterStillRequired ? match : undefined;
    return match === found ? undefined : match;
  }

  // Advanced search

  async showAdvancedSearch({
    component,
    componentProps,
    onDismiss,
  }: AdvancedSearchOptions = {}): Promise<void> {
    const { context } = this;
    const { form, inputs } = context.advanced() ?? {};
    const chosen = component ?? (await form?.()) ?? this.filter?.component;
    if (!chosen) return;
    const own = deepMerge({ ...inputs?.(), ...componentProps }, this.rememberedValues());
    const dismissal = await context.open(chosen, own);
    if (dismissal) (onDismiss ?? this.filter?.onDismiss ?? this.keepAdvancedSearch)(context.host, dismissal);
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
    this.requestAdvancedSearch(data as Record<string, unknown>);
  };

  /** Searches with the values of the form, in place of anything else. */
  requestAdvancedSearch(values = this.advancedSearch): void {
    this.advancedSearch = values;
    this.searchedOn = serverClock.today();
    this.context.preferences.searchMode = SEARCH_ADVANCED;
    this.lastMatch = this.match = '';
    this.matchSearch = undefined;
    const info = this.context.advanced()?.info?.(values as never);
    this.searchInfo = info ?? this.context.wordsOf('listSettings.usandoBusquedaAvanzada');
    this.context.clear();
    this.run({ search: this.advancedClauses() });
  }

  private advancedClauses(): ApiSearchClause | undefined {
    return this.combineBaseClauses(this.parseAdvancedSearch(this.advancedSearch ?? {}));
  }

  parseAdvancedSearch(values: Record<string, unknown>): ClauseSource {
    const { clauses } = this.context.advanced() ?? {};
    if (clauses) return clauses(values as never, this.buildSearchbarClauses(values['words'] as string));
    const equal = Object.entries(values)
      .filter(([, value]) => value !== null && value !== undefined)
      .map(([field, value]) => [field, '=', value]);
    return equal.length ? ({ [this.operator]: equal } as ClauseSource) : undefined;
  }
}
