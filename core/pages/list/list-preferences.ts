import { Directive } from '@angular/core';
import { UserSettingsService } from '@core/api/user-settings.service';
import { SessionScope } from '@core/base/session-scope';
import type { EntityRow } from '@core/entity/entity-schema';
import { breakpointQuery } from '@core/util/breakpoint';
import { deepAssign } from '@core/util/deep';
import type { ColorMatchOptions } from '@core/util/highlight';
import { BehaviorSubject, filter, firstValueFrom, fromEvent } from 'rxjs';
import {
  type ListSettings,
  type ListSettingsAction,
  SEARCH_CACHE,
  type SettingsSectionName,
} from '../settings/list-settings';
import { searchedFields } from '../settings/settings-rules';
import { ListChanges } from './list-changes';

type Entry<Section extends SettingsSectionName> = NonNullable<
  NonNullable<ListSettings[Section]>['values']
>[string];

/** Third layer of every list page: the settings that each user keeps of it, applied to its copy of the schema. */
@Directive()
export abstract class ListPreferences<Row extends EntityRow = EntityRow> extends ListChanges<Row> {
  /** The same object as the side menu's and the settings panel's; all three change it in place. */
  settings?: ListSettings;
  readonly settingsChanged = new BehaviorSubject<ListSettings | undefined>(undefined);

  /** The window was narrow when the view was last fitted to it. */
  isSmallBreakpoint?: boolean;

  /** The user's own choice, while a narrow window overrules it. */
  private chosenView?: string;

  /** The search mode of a list that has no settings to keep it in. */
  private ownMode = SEARCH_CACHE;

  get settingsStorageKey(): string {
    return `${this.entity.plural}ListSettings`;
  }

  /** "cache" for the plain list, "words", "avanzada", or the name of a predefined search. */
  get searchMode(): string {
    return (this.settings?.search ? this.settings.search.current : this.ownMode) || SEARCH_CACHE;
  }
  set searchMode(mode: string) {
    this.ownMode = mode;
    if (this.settings?.search) this.settings.search.current = mode;
  }

  get isListItemsView(): boolean {
    return this.settings?.view?.current === 'list-items';
  }
  get isListTableView(): boolean {
    return this.settings?.view?.current === 'list-table';
  }

  get isListCardsView(): boolean {
    return this.settings?.view?.current === 'card';
  }

  initializeListSettings(): void {
    // After a choice that was still on its way here.
    const save = () => this.saveListSettings();
    this.follow(this.injector.get(SessionScope).ending, (last) => last.push(Promise.resolve().then(save)));
    this.follow(this.service.listSettingsAction, (action) => this.listSettingsAction(action));
    this.follow(fromEvent(breakpointQuery('md', 'down'), 'change'), () => this.updateViewSettings());
    void this.injector
      .get(UserSettingsService)
      .get<ListSettings>(this.settingsStorageKey)
      .then((live) => {
        if (this.destroyed) return;
        this.follow(live, (record) => {
          if (!record?.value) return;
          this.settings = record.value;
          this.updateListSchema();
          this.updateViewSettings();
          this.settingsChanged.next(this.settings);
        });
      });
  }

  /** A table needs room: a narrow window shows items and offers no choice; given room again, the table is back. */
  updateViewSettings(): void {
    const wasSmall = this.isSmallBreakpoint;
    this.isSmallBreakpoint = this.isBreakpoint('md', 'down');
    const { view } = this.settings ?? {};
    if (!view || !(this.isListItemsView || this.isListTableView)) return;
    if (this.isSmallBreakpoint) {
      this.chosenView ??= view.current;
      view.current = 'list-items';
    } else if (wasSmall) {
      this.chosenView = undefined;
      view.current = 'list-table';
    }
    view.visible = !this.isSmallBreakpoint;
  }

  protected settingsArrived(): Promise<unknown> {
    return firstValueFrom(this.settingsChanged.pipe(filter(Boolean)), { defaultValue: undefined });
  }

  /** Neither the search in force is kept, since the list opens on its plain one, nor what a narrow window made of it. */
  async saveListSettings(): Promise<void> {
    // They were saved while there was a user, and are none of the next one's.
    if (!this.settings || this.isSessionOver()) return;
    this.searchMode = SEARCH_CACHE;
    if (this.chosenView) Object.assign(this.settings.view ?? {}, { current: this.chosenView, visible: true });
    this.updateListSchema();
    await this.injector.get(UserSettingsService).set(this.settingsStorageKey, this.settings);
  }

  restartSettings(): void {
    this.settings = this.service.defaultListSettings(this.settingsStorageKey);
  }

  /** Applies searched fields, search options, page size and grouping to the page's copy of the schema. */
  updateListSchema(): void {
    const { search, group } = this.settings ?? {};
    const { list } = this;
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
    if (group && list.groupBy) list.groupBy.property = this.currentSettings('group')?.fields;
  }

  /** The entry in force of a section of the settings. */
  currentSettings<Section extends SettingsSectionName>(section: Section): Entry<Section> | undefined {
    const { current, values } = this.settings?.[section] ?? {};
    return Object.values(values ?? {}).find(({ name }) => name === current) as Entry<Section> | undefined;
  }

  /** How highlighted texts of the rows treat the search words. */
  get textColorizedOptions(): ColorMatchOptions {
    const { ignoreCase, splitPipeWords: splitWords } = this.settings?.search?.filter ?? {};
    return this.settings?.search?.filter ? { ignoreCase, splitWords } : {};
  }

  abstract listSettingsAction(action: ListSettingsAction): void;

  private isOffered({ available }: { available?: unknown }): boolean {
    return available === undefined || !!this.service.evalOrExpr(available);
  }
}
