import type { LiveUserSetting } from '@core/api/user-settings.service';
import type { AbstractModelService } from '@core/entity/abstract-model.service';
import type { EntityModel } from '@core/entity/entity-model';
import { isBreakpoint } from '@core/util/breakpoint';
import { deepAssign } from '@core/util/deep';
import type { ColorMatchOptions } from '@core/util/highlight';
import { BehaviorSubject, filter, firstValueFrom } from 'rxjs';
import { type ListSettings, SEARCH_CACHE, type SettingsSectionName } from '../settings/list-settings';
import { searchedFields } from '../settings/settings-rules';

type Entry<Section extends SettingsSectionName> = NonNullable<
  NonNullable<ListSettings[Section]>['values']
>[string];

interface PreferencesContext {
  /** The page's own copy of the schema, to which the settings apply. */
  list: () => EntityModel<never>['list'];
  service: () => Pick<AbstractModelService, 'defaultListSettings' | 'evalOrExpr'>;
  /** What the expressions of the settings may ask of the list. */
  args: () => Record<string, unknown>;
  /** Keeps settings for the next time; only what differs is sent. */
  keep: (settings: ListSettings) => Promise<void>;
}

/** What each user has chosen for a list: its view, its grouping, and how it searches. */
export class ListPreferences {
  /** The same object as the side menu's and the settings panel's; all three change it in place. */
  settings?: ListSettings;
  readonly settingsChanged = new BehaviorSubject<ListSettings | undefined>(undefined);
  /** Groups the rows whatever the user has chosen. */
  fixedGroup?: string;

  private mode = SEARCH_CACHE;
  /** Sections that the page offers to nobody, and whether they would show. */
  private readonly hidden = new Map<SettingsSectionName, boolean | object | undefined>();

  constructor(private readonly context: PreferencesContext) {}

  /** "cache" for the plain list, "words", "avanzada", or the name of a predefined search. */
  get searchMode(): string {
    return this.mode;
  }
  set searchMode(mode: string) {
    this.mode = mode;
    if (this.settings?.search) this.settings.search.current = mode;
  }

  /**
   * Where there is nothing to choose, a list that has columns shows them. A table needs room: a narrow window shows
   * items, and the table is back when there is room again.
   */
  get view(): string | undefined {
    const { current = this.context.list().menuId ? undefined : 'list-table' } = this.settings?.view ?? {};
    return current === 'list-table' && this.isSmallBreakpoint ? 'list-items' : current;
  }
  private get isSmallBreakpoint(): boolean {
    return isBreakpoint('md', 'down');
  }
  get isListItemsView(): boolean {
    return this.view === 'list-items';
  }
  get isListTableView(): boolean {
    return this.view === 'list-table';
  }

  /** Takes over what the back-end knows, and every change that the panel announces. */
  take(live: LiveUserSetting<ListSettings> | undefined): void {
    if (!live?.value) return;
    const isFirst = !this.settings;
    this.settings = live.value;
    // However it was left, a list opens on its plain rows.
    this.searchMode = this.mode;
    this.updateListSchema();
    this.settingsChanged.next(this.settings);
    if (!isFirst) void this.saveListSettings();
  }

  settingsArrived(): Promise<unknown> {
    return firstValueFrom(this.settingsChanged.pipe(filter(Boolean)), { defaultValue: undefined });
  }

  /** Keeps a copy: neither the search in force is part of it, nor what the page has hidden. */
  async saveListSettings(): Promise<void> {
    if (!this.settings) return;
    const kept = { ...this.settings };
    for (const [name, visible] of this.hidden) Object.assign(kept, { [name]: { ...kept[name], visible } });
    if (kept.search) kept.search = { ...kept.search, current: SEARCH_CACHE };
    await this.context.keep(kept);
  }

  /** Back to what the service knows for a user without settings; a list of which it knows nothing stays as it is. */
  restartSettings(key: string): void {
    const value = this.context.service().defaultListSettings(key);
    if (value) this.take({ key, value });
  }

  /** Takes sections off the panel for as long as the page is there. */
  hide(...names: SettingsSectionName[]): void {
    for (const name of names) {
      const section = this.settings?.[name];
      if (!section || this.hidden.has(name)) continue;
      this.hidden.set(name, section.visible);
      section.visible = false;
    }
  }

  /** The settings are everybody's who looks at such rows: they are left as they were found. */
  leave(): void {
    this.searchMode = SEARCH_CACHE;
    for (const [name, visible] of this.hidden) Object.assign(this.settings![name]!, { visible });
    this.hidden.clear();
  }

  /** Applies searched fields, search options, page size and grouping to the page's copy of the schema. */
  updateListSchema(): void {
    const { search, group } = this.settings ?? {};
    const list = this.context.list();
    if (search?.filter) {
      const { pipe, itemsPerPage, ...options } = search.filter;
      if (list.filter) {
        list.filter.pipe = searchedFields(list.filter.pipe, Object.values(pipe ?? {}), (set) =>
          Boolean(set.value && this.isOffered(set)),
        );
        deepAssign(list.filter, options);
      }
      if (itemsPerPage) list.itemsPerPage = itemsPerPage;
    }
    if (list.groupBy && (group || this.fixedGroup)) {
      list.groupBy.property = this.fixedGroup ?? this.currentSettings('group')?.fields;
    }
  }

  /** The entry in force of a section of the settings. */
  currentSettings<Section extends SettingsSectionName>(section: Section): Entry<Section> | undefined {
    const { current, values } = this.settings?.[section] ?? {};
    return Object.values(values ?? {}).find(({ name }) => name === current) as Entry<Section> | undefined;
  }
  get isGrouped(): boolean {
    return !!this.currentSettings('group');
  }
  isGroupedBy(name: string): boolean {
    return this.settings?.group?.current === name;
  }

  private isOffered({ available }: { available?: unknown }): boolean {
    const { args, service } = this.context;
    return available === undefined || !!service().evalOrExpr(available, { args: args() });
  }

  // Nothing uses this at present.

  /** How highlighted texts of the rows treat the search words. */
  get textColorizedOptions(): ColorMatchOptions {
    const { ignoreCase, splitPipeWords: splitWords } = this.settings?.search?.filter ?? {};
    return this.settings?.search?.filter ? { ignoreCase, splitWords } : {};
  }
}
