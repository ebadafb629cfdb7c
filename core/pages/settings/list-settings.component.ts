import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  EventEmitter,
  inject,
  Injector,
  Input,
  type OnDestroy,
  type OnInit,
  Output,
} from '@angular/core';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { SessionScope } from '@core/base/session-scope';
import type { AbstractModelService } from '@core/entity/abstract-model.service';
import { isBreakpoint } from '@core/util/breakpoint';
import { deepAssign } from '@core/util/deep';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  albumsOutline,
  arrowUp,
  cardOutline,
  eyeOutline,
  filterOutline,
  printOutline,
  search,
  settingsOutline,
} from 'ionicons/icons';
import type { Subscription } from 'rxjs';
import { closeSideMenu } from '../menu/side-menu';
import { Choice } from './choice.directive';
import {
  type FieldSet,
  type GroupSetting,
  type ListSettings,
  type ListSettingsAction,
  type ListSettingsChange,
  type PredefinedSearch,
  type PrintSetting,
  SEARCH_ADVANCED,
  SEARCH_CACHE,
  type SearchBarSettings,
  type SettingsSectionName,
  type ViewSetting,
} from './list-settings';

addIcons({
  albumsOutline,
  arrowUp,
  cardOutline,
  eyeOutline,
  filterOutline,
  printOutline,
  search,
  settingsOutline,
});

/** The list page takes the new grouping over before it is asked to open its groups. */
const GROUPING_AFTER_MS = 100;

/**
 * The settings of a list, in its side menu. They are edited in place, since list page and menu hold the same
 * record; what the list has to do at once goes over its entity service.
 */
@Component({
  selector: 'list-settings',
  imports: [ChevronUpDownComponent, Choice, IonIcon, NgTemplateOutlet, TranslatePipe],
  templateUrl: './list-settings.component.html',
  styleUrl: './list-settings.component.css',
})
export class ListSettingsComponent implements OnInit, OnDestroy {
  @Input() settings?: ListSettings;
  @Input({ required: true }) service!: AbstractModelService;
  /** What the expressions of the settings may ask of the list. */
  @Input() args?: Record<string, unknown>;
  /** While it holds, nothing that acts on the list can be chosen. */
  @Input() loading: unknown = false;
  @Input() menuId?: string;
  /** The colour of a state, for searches whose icon is a state's ball. */
  @Input() estadoColor?: (estado: unknown) => string;
  @Output() readonly listSettingsChanged = new EventEmitter<ListSettingsChange>();

  /** Choosing what is on offer, in place of using it. */
  settingsOn = { search: false };
  settingsUI = { expand: { search: true, splitWords: false, fields: false, itemsPerPage: false } };

  /** What the words of the search bar have to do with each other. */
  readonly searchWays: { label: string; option: SearchBarSettings }[] = [
    { label: 'listSettings.fraseExacta', option: { splitPipeWords: false } },
    { label: 'listSettings.todasLasPalabras', option: { splitPipeWords: true, concatPipeWords: 'AND' } },
    { label: 'listSettings.algunaPalabra', option: { splitPipeWords: true, concatPipeWords: 'OR' } },
  ];

  private readonly injector = inject(Injector);
  private readonly activeComponents = inject(ActiveComponentsService);
  private readonly subscriptions: Subscription[] = [];

  ngOnInit(): void {
    this.subscriptions.push(
      this.activeComponents.menuVisibilityChange.subscribe((change) => this.menuVisibilityChange(change)),
      this.service.listSettingsAction.subscribe((action) => this.listSettingsAction(action)),
      // Without network a search is over before the menu can hand on that it began.
      this.service.loadingChanged.subscribe((loading) => (this.loading = loading)),
    );
  }
  ngOnDestroy(): void {
    for (const subscription of this.subscriptions) subscription.unsubscribe();
  }

  /** However the menu comes or goes, it opens on what there is to use. */
  menuVisibilityChange({ menuId }: { menuId: string; visible: boolean }): void {
    if (menuId === this.menuId) this.settingsOn.search = false;
  }

  /** A list that leaves its predefined search by itself says so. */
  listSettingsAction({ name, data }: ListSettingsAction): void {
    const section = this.settings?.search;
    if (name === 'find' && data === SEARCH_CACHE && section && this.isToggleable)
      section.current = SEARCH_CACHE;
  }

  // What there is to choose

  searchValues = (): PredefinedSearch[] => this.offered(this.settings?.search?.values);
  printValues = (): PrintSetting[] =>
    this.offered(this.settings?.print?.values).filter((entry) => this.service.offers(entry));
  groupValues = (): GroupSetting[] => this.offered(this.settings?.group?.values);
  filterPipeValues = (): FieldSet[] => this.offered(this.settings?.search?.filter?.pipe);
  /** A table needs room: a narrow window shows items, and offers nothing else. */
  viewValues = (): ViewSetting[] => {
    const views = Object.values(this.settings?.view?.values ?? {});
    const isNarrow = isBreakpoint('md', 'down') && views.some(({ name }) => name === 'list-table');
    return isNarrow ? [] : views;
  };
  viewOptions = (view: ViewSetting): string[] => Object.keys(view.options ?? {});
  itemNotes = ({ notes }: PrintSetting) =>
    Object.entries(notes ?? {}).map(([label, color]) => ({ label, color }));

  private offered<T extends { available?: unknown }>(values?: Record<string, T>): T[] {
    return Object.values(values ?? {}).filter(({ available }) => this.holds(available));
  }

  /** An absent `visible` or `available` counts as true. */
  holds(value: unknown): boolean {
    return value === undefined || !!this.evalOrExpr(value);
  }
  evalOrExpr<T>(value: T): T {
    return this.service.evalOrExpr(value, { args: this.args });
  }
  label(value: unknown): string {
    return String(this.evalOrExpr(value) ?? '');
  }

  isChecked(section: SettingsSectionName, { name }: { name?: string }): boolean {
    const current = this.settings?.[section]?.current;
    return !!current && current === name;
  }
  get isAdvanced(): boolean {
    return this.settings?.search?.current === SEARCH_ADVANCED;
  }
  get isToggleable(): boolean {
    return this.settings?.search?.toggleable ?? true;
  }

  isHexColor(value: unknown): boolean {
    return /^#([\da-f]{3}|[\da-f]{6})$/i.test(String(value ?? ''));
  }
  /** A colour value as it is, a colour name as the theme has it. */
  color(value?: string): string | null {
    if (!value) return null;
    return this.isHexColor(value) ? value : `var(--ion-color-${value})`;
  }

  // Searches

  isOpen(part: keyof typeof this.settingsUI.expand): boolean {
    return this.settingsUI.expand[part];
  }
  toggleOpen(part: keyof typeof this.settingsUI.expand): void {
    this.settingsUI.expand[part] = !this.settingsUI.expand[part];
  }

  toggleSettingsOn(): void {
    this.settingsOn.search = !this.settingsOn.search;
  }

  find(item: PredefinedSearch): Promise<void> {
    return this.whenClosed(() => {
      const section = this.settings!.search!;
      if (section.current !== item.name) {
        section.current = item.name;
        this.loading = item.name;
        this.ask({ name: 'find', data: item });
      } else if (this.isToggleable) {
        section.current = SEARCH_CACHE;
        this.ask({ name: 'find', data: SEARCH_CACHE });
      }
    });
  }

  showAdvancedSearch(): Promise<void> {
    return this.whenClosed(() => this.ask({ name: 'advancedSearch', data: true }));
  }

  toggleVisible(item: PredefinedSearch): void {
    item.visible = !(item.visible ?? true);
  }

  toggleFilterOption(change: SearchBarSettings): void {
    deepAssign(this.settings!.search!.filter, change);
    this.listSettingsChanged.emit({ event: 'toggleFilterOption', data: { data: change } });
  }

  isSearchWay({ option }: { option: SearchBarSettings }): boolean {
    const { splitPipeWords, concatPipeWords = 'AND' } = this.settings!.search!.filter!;
    return splitPipeWords ? option.concatPipeWords === concatPipeWords : !option.splitPipeWords;
  }

  toggleFilterPipe(set: FieldSet): void {
    set.value = !set.value;
    this.listSettingsChanged.emit({ event: 'toggleFilterPipe', data: set });
  }

  restartSettings(): void {
    this.ask({ name: 'restartSettings' });
  }

  // Printing, views and groupings

  imprimir(item: PrintSetting): void {
    this.ask({ name: 'print', data: item });
  }

  toggleView(item: ViewSetting): Promise<void> {
    return this.whenClosed(() => {
      this.settings!.view!.current = item.name;
      this.listSettingsChanged.emit({ event: 'toggleView', data: { item } });
    });
  }

  toggleViewOption(item: ViewSetting, option: string): Promise<void> {
    return this.whenClosed(() => {
      const chosen = item.options![option];
      chosen.value = !chosen.value;
      this.listSettingsChanged.emit({ event: 'toggleViewOption', data: { item, option } });
    });
  }

  /** Two groupings by the same fields are one: choosing it again leaves the rows ungrouped. */
  toggleGroupBy(item: GroupSetting): Promise<void> {
    return this.whenClosed(() => {
      const section = this.settings!.group!;
      const before = this.groupValues().find(({ name }) => !!section.current && name === section.current);
      const current = before?.fields === item.fields ? '' : item.name;
      section.current = current;
      this.listSettingsChanged.emit({
        event: 'toggleGroupBy',
        data: { item, group: current ? before : undefined },
      });
      setTimeout(() => this.ask({ name: 'groupBy', data: current }), GROUPING_AFTER_MS);
    });
  }

  collapseAllGroups(): Promise<void> {
    return this.whenClosed(() => this.ask({ name: 'groupBy', data: 'collapse' }));
  }

  private ask(action: ListSettingsAction): void {
    this.service.listSettingsAction.next(action);
  }

  /** The list shows what was chosen once nothing lies over it. Who signs out meanwhile has chosen all the same. */
  private async whenClosed(act: () => void): Promise<void> {
    let isDone = false;
    const once = () => {
      if (!isDone) act();
      isDone = true;
    };
    const leaving = this.injector.get(SessionScope).ending.subscribe(once);
    await closeSideMenu(this.injector);
    leaving.unsubscribe();
    once();
  }
}
