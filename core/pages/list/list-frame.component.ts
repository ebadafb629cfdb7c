import { NgTemplateOutlet } from '@angular/common';
import {
  type AfterViewInit,
  ApplicationRef,
  booleanAttribute,
  Component,
  ContentChildren,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  NgZone,
  type OnDestroy,
  Output,
  QueryList,
  type TemplateRef,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { keepKeysUntil, nextKey, takeKeys } from '@core/base/type-ahead';
import type { EntityRow } from '@core/entity/entity-schema';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { SearchText } from '@core/widgets/search-text.directive';
import {
  IonButton,
  IonContent,
  IonFooter,
  IonIcon,
  IonInfiniteScroll,
  IonInfiniteScrollContent,
  IonProgressBar,
  IonSearchbar,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ConnectionStrip } from '../connection-strip.component';
import { PageHeader } from '../header/page-header.component';
import { SideMenu } from '../menu/side-menu.component';
import type { AbstractListComponent } from './abstract-list.component';
import { FleetNames } from './fleet-names';
import { type Columns, gridOf, shownColumns } from './list-columns';
import { ListFailure } from './list-failure.component';
import { type ListLook, ListRows } from './list-rows.component';
import { ListRow, ListSlot, type ListSlotName } from './list-slots';
import { ListTitle } from './list-title.component';
import { MultiSelectFooter } from './multi-select-footer.component';
import { ResultsLine } from './results-line.component';

/** Pixels below which a table would break its names. */
const NARROW = 704;
/** Pages that a list reads by itself, one after the other: folded groups may never fill a window. */
const GOES_ON = 10;
/** Milliseconds within which whoever types without looking presses the next key. */
const NEXT_KEY_WITHIN_MS = 300;

/**
 * What every list page has around its rows: header, search bar, results line, groups, paging and buttons.
 *
 *     <list-frame [list]="this" help="areas">
 *       <ng-template listRow let-area>
 *         <h3 [colorized]="filter">{{ area.nombre }}</h3>
 *       </ng-template>
 *     </list-frame>
 *
 * `listCells` draws the table view, `listCard` the cards, and `listSlot` fills further places.
 */
@Component({
  selector: 'list-frame',
  imports: [
    ConnectionStrip,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonInfiniteScroll,
    IonInfiniteScrollContent,
    IonProgressBar,
    IonSearchbar,
    IonToolbar,
    ListFailure,
    ListRows,
    ListTitle,
    LocalizePipe,
    MultiSelectFooter,
    NgTemplateOutlet,
    PageHeader,
    ResultsLine,
    RowIcon,
    SearchText,
    SideMenu,
    TranslatePipe,
  ],
  encapsulation: ViewEncapsulation.None,
  templateUrl: './list-frame.component.html',
  styleUrls: ['./list-search.css', './list-frame.component.css'],
})
export class ListFrame implements AfterViewInit, OnDestroy {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the frame serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;
  /** Already translated; the schema's title without it. */
  @Input() title?: string;
  /** Topic of the help button. */
  @Input() help?: string;
  /** Translation key of what the results line counts ("common.usuarios"); without it there is no such line. */
  @Input() noun?: string;
  /** The same for a single one: "common.usuario". */
  @Input() one?: string;
  /** Translation key of "Filtrados" in the noun's gender. */
  @Input() filtered = 'common.filtrados';
  /** Translation key of the screen on which rows are made, for whoever finds none to choose. */
  @Input() madeOn?: string;
  /** The columns of the table view: titles and grid follow from them. */
  @Input() columns?: Columns;
  /**
   * The grid of a row, declared once, so that a missing mark never moves its neighbours. Each element says its
   * place, `<i track="state" class="state-dot">`, whatever the order they stand in:
   *
   *     tracks="'type state hour town . number' / 18px 8px 3rem 10rem 1fr 4rem"
   */
  @Input() tracks?: string;
  /** The same for a narrow list, on as many lines as it takes: "'type hour number' 'type town town' / 18px 1fr 4rem". */
  @Input() smallTracks?: string;
  /** Width of the list, in pixels, from which the groups of a table run down two columns, as on a departures board. */
  @Input() pairedFrom = Infinity;
  /** The same for a table at all; below it the list draws its items. */
  @Input() tableFrom?: number;
  @Input({ transform: booleanAttribute }) showSearch = true;
  @Input({ transform: booleanAttribute }) showAdd = true;
  /** Scrolling to the end of a paged list brings the next rows; false for a list that shows one page alone. */
  @Input({ transform: booleanAttribute }) showMore = true;
  /** Buttons lead from page to page, in place of scrolling on. */
  @Input({ transform: booleanAttribute }) pages = false;
  /** Given, the search folds away to its icon: `[(searchOpen)]="ui.searchbar.expanded"`. */
  @Input() searchOpen?: boolean;
  @Output() readonly searchOpenChange = new EventEmitter<boolean>();
  /** What the rows come to, in money, at the end of the results line; see `totalOf`. */
  @Input() sum?: number | null;

  @ContentChildren(ListRow) rowSlots = new QueryList<ListRow<EntityRow>>();
  @ContentChildren(ListSlot) slots!: QueryList<ListSlot>;
  @ViewChild(IonSearchbar) searchbar?: IonSearchbar;
  @ViewChild(ListRows, { read: ElementRef }) place!: ElementRef<HTMLElement>;
  @ViewChild(ListRows) rows!: ListRows;
  @ViewChild(IonInfiniteScroll, { read: ElementRef }) private readonly end?: ElementRef<HTMLElement>;

  /** The list's own, not the window's; nothing until it is known. */
  width?: number;
  protected readonly shownColumns = shownColumns;
  readonly pale = Array.from({ length: 8 });
  private readonly fleets = inject(FleetNames);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly app = inject(ApplicationRef);
  /** The list goes on until the window is full: where nothing can be scrolled, nobody else would ask. */
  private readonly ending = new IntersectionObserver((seen) => {
    const { hasMore, loading, failure, page } = this.list;
    const { isIntersecting, target } = seen.at(-1)!;
    // Rows may have come since it was measured.
    const isInSight = isIntersecting && target.getBoundingClientRect().top < innerHeight;
    if (!isInSight || page === 1) this.goneOn = 0;
    if (!isInSight || !hasMore || loading || failure || this.goneOn >= GOES_ON) return;
    this.goneOn++;
    this.zone.run(() => this.list.letRun(this.list.request({ event: {} })));
  });
  /** Pages that were asked for in a row. */
  private goneOn = 0;
  private readonly resized = new ResizeObserver(([{ contentRect }]) => this.follow(contentRect.width));

  /** Whose list it is, for those who look after several fleets. */
  get fleetName(): string | undefined {
    const { idFlota, list } = this.list;
    return list.ofFleet && idFlota ? this.fleets.nameOf(idFlota) : undefined;
  }

  ngAfterViewInit(): void {
    this.list.searchbar = this.searchbar;
    this.resized.observe(this.place.nativeElement);
    // A letter is no reason to check the page.
    this.zone.runOutsideAngular(() =>
      this.host.addEventListener('keyup', (event) => {
        if (event.key !== 'Enter' && event.target === this.searchInput) this.list.searchbarKeyUp(event);
      }),
    );
  }

  /** Says anew whether its end is in sight. */
  protected watchEnd(): void {
    this.ending.disconnect();
    if (this.end) this.ending.observe(this.end.nativeElement);
  }

  ngOnDestroy(): void {
    this.resized.disconnect();
    this.ending.disconnect();
  }

  private follow(width: number) {
    const looks = () => [this.isNarrow, this.isPaired, this.columnGrid].join();
    const before = looks();
    // A page that is out of sight has no width.
    this.width = width || this.width;
    if (looks() !== before) this.zone.run(() => undefined);
  }

  /** A table has no room, whatever the window has. */
  get isNarrow(): boolean {
    return this.width !== undefined && this.width < (this.tableFrom ?? NARROW);
  }
  get isPaired(): boolean {
    return this.look === 'table' && (this.width ?? 0) >= this.pairedFrom;
  }

  slot(name: ListSlotName): TemplateRef<unknown> | null {
    return this.slots.find(({ listSlot }) => listSlot === name)?.template ?? null;
  }

  get columnGrid(): string | undefined {
    return this.columns && gridOf(this.columns);
  }

  private rowIn(view: 'listRow' | 'listCells' | 'listCard'): TemplateRef<unknown> | undefined {
    return this.rowSlots.find((slot) => slot[view] !== undefined)?.template;
  }

  get isTable(): boolean {
    const { list, isNarrow } = this;
    const isWanted = list.preferences.isListTableView && !list.isOverlay;
    return isWanted && !!this.rowIn('listCells') && !(isNarrow && this.rowIn('listRow'));
  }

  get look(): ListLook {
    if (this.isTable) return 'table';
    if (this.list.preferences.view === 'card' && this.rowIn('listCard')) return 'cards';
    return this.tracks ? 'tracks' : 'items';
  }

  get rowTemplate(): TemplateRef<unknown> | null {
    const { look } = this;
    return this.rowIn(look === 'table' ? 'listCells' : look === 'cards' ? 'listCard' : 'listRow') ?? null;
  }

  /** With a mouse the way to the top is among the tools, where it covers no row. */
  get hasWayUp(): boolean {
    const { allow, allowFabButton } = this.list.list.scrollToTop;
    const { buildScrollToTopFabButton, isOverlay } = this.list;
    return allow && allowFabButton && !buildScrollToTopFabButton && !isOverlay;
  }

  get hasPages(): boolean {
    const { query } = this.list;
    return this.pages && !!query?.page && (query.page > 1 || !query.completed);
  }

  /** Some lists are too long to be shown before one says what to look for. */
  get waitsForSearch(): boolean {
    const { list } = this;
    const asksAtOnce = list.list.requestOnInit || list.requestOnInit;
    return !asksAtOnce && !list.embeded && !list.answered && !list.loading && !list.shown.count;
  }

  toggleSearch(): void {
    this.searchOpen = !this.searchOpen;
    this.searchOpenChange.emit(this.searchOpen);
    if (this.searchOpen) setTimeout(() => this.searchInput?.focus());
  }

  private get searchInput(): HTMLInputElement | null {
    return this.host.querySelector<HTMLInputElement>('.list-search input');
  }

  /** Whoever types in the rows looks for another one. A search that has still to unfold gets all their letters. */
  async typeToSearch(event: KeyboardEvent): Promise<void> {
    if (this.searchOpen !== false) return this.searchInput?.focus();
    event.preventDefault();
    this.toggleSearch();
    const isThere = () => {
      this.searchInput?.focus();
      return !!this.searchInput && document.activeElement === this.searchInput;
    };
    if (await keepKeysUntil(isThere, [event.key])) void takeKeys(this.host);
  }

  /** Enter searches; in a picker it takes the only row that is found, also before that is there. */
  protected async onEnter(event: Event): Promise<void> {
    const { list } = this;
    const isOnly = () => list.isPickRowMode && list.shown.count === 1 && !list.hasMore;
    const isFound = this.isApplied && !this.isSearching && isOnly();
    if (!isFound) list.searchbarKeyUp(event as KeyboardEvent);
    if (!list.isPickRowMode) return;
    const until = Date.now() + NEXT_KEY_WITHIN_MS;
    if (!isFound && !(await this.found(() => !!nextKey() || Date.now() > until))) return;
    // Whoever goes on in the list, unseen, chooses there.
    const isChoosing = !isFound && /^(ArrowDown|Enter)$/.test(nextKey() ?? '');
    if (isOnly() && !isChoosing) list.selectRow(list.shown.groups[0].rows[0]);
    void takeKeys(this.host);
  }

  /** From the search to the first row found, also before the search has waited for the end of the word. */
  protected async goToRows(): Promise<void> {
    const { list, isApplied } = this;
    list.search.match = this.searchInput?.value ?? '';
    // A list that follows what happens may be read again meanwhile.
    const isThere = !this.isSearching || (!list.isPickRowMode && !!list.shown.count);
    if (!(isApplied && isThere) && !(await this.found())) return;
    this.rows.focusFirst();
    void takeKeys(this.host);
  }

  /** Settles when the rows are those of the search, and drawn; false when somebody has given it up. */
  private async found(isReady = () => true): Promise<boolean> {
    // What is searched for is known once the list has been checked.
    this.app.tick();
    const isFound = await keepKeysUntil(() => !this.isSearching && isReady());
    this.app.tick();
    return isFound;
  }

  protected get isSearching(): boolean {
    return this.list.loading || this.list.search.isDue;
  }

  /** The list has heard of what stands in the search. */
  private get isApplied(): boolean {
    return (this.searchInput?.value ?? '') === (this.list.search.match ?? '');
  }

  loadMore(event: Event): void {
    this.list.letRun(this.list.request({ event }));
  }
}
