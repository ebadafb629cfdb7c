import { NgTemplateOutlet } from '@angular/common';
import {
  type AfterViewInit,
  booleanAttribute,
  Component,
  ContentChild,
  ContentChildren,
  Input,
  type QueryList,
  type TemplateRef,
  ViewChild,
} from '@angular/core';
import type { EntityRow } from '@core/entity/entity-schema';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonIcon,
  IonInfiniteScroll,
  IonInfiniteScrollContent,
  IonSearchbar,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { add, fileTrayOutline, searchOutline } from 'ionicons/icons';
import { PageHeader } from '../header/page-header.component';
import { SideMenu } from '../menu/side-menu.component';
import type { AbstractListComponent } from './abstract-list.component';
import { ListFailure } from './list-failure.component';
import { ListRows } from './list-rows.component';
import { ListCells, ListRow, ListSlot, type ListSlotName } from './list-slots';
import { MultiSelectFooter } from './multi-select-footer.component';
import { ResultsLine } from './results-line.component';

addIcons({ add, fileTrayOutline, searchOutline });

/**
 * What every list page has around its rows: header, search bar, results line, groups, paging and buttons.
 *
 *     <list-frame [list]="this" help="areas">
 *       <ng-template listRow let-area>
 *         <h3 [colorized]="filter">{{ area.nombre }}</h3>
 *       </ng-template>
 *     </list-frame>
 *
 * `listCells` draws the table view, and `listSlot` fills further places.
 */
@Component({
  selector: 'list-frame',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonIcon,
    IonInfiniteScroll,
    IonInfiniteScrollContent,
    IonSearchbar,
    IonToolbar,
    ListFailure,
    ListRows,
    MultiSelectFooter,
    NgTemplateOutlet,
    PageHeader,
    ResultsLine,
    SideMenu,
    TranslatePipe,
  ],
  templateUrl: './list-frame.component.html',
  styleUrl: './list-frame.component.css',
})
export class ListFrame implements AfterViewInit {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the frame serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;
  /** Already translated; the schema's title without it. */
  @Input() title?: string;
  /** Topic of the help button. */
  @Input() help?: string;
  /** Translation key of what the results line counts ("common.usuarios"); without it there is no such line. */
  @Input() noun?: string;
  /** Translation key of "Filtrados" in the noun's gender. */
  @Input() filtered = 'common.filtrados';
  /**
   * Widths of the table view's columns: "2.5rem 2fr 1fr auto". Where a cell may be missing, columns have names as
   * in `tracks`.
   */
  @Input() columns?: string;
  /**
   * The grid of a row, declared once, so that a missing mark never moves its neighbours. Each element says its
   * place, `<i track="state" class="state-dot">`, whatever the order they stand in:
   *
   *     tracks="'type state hour town . number' / 18px 8px 3rem 10rem 1fr 4rem"
   */
  @Input() tracks?: string;
  /** The same for a narrow list, on as many lines as it takes: "'type hour number' 'type town town' / 18px 1fr 4rem". */
  @Input() smallTracks?: string;
  @Input({ transform: booleanAttribute }) showSearch = true;
  @Input({ transform: booleanAttribute }) showAdd = true;
  /** Scrolling to the end of a paged list brings the next rows; false for a list that shows one page alone. */
  @Input({ transform: booleanAttribute }) showMore = true;

  @ContentChild(ListRow) rowSlot?: ListRow<EntityRow>;
  @ContentChild(ListCells) cellsSlot?: ListCells<EntityRow>;
  @ContentChildren(ListSlot) slots!: QueryList<ListSlot>;
  @ViewChild(IonSearchbar) searchbar?: IonSearchbar;

  ngAfterViewInit(): void {
    this.list.searchbar = this.searchbar;
  }

  slot(name: ListSlotName): TemplateRef<unknown> | null {
    return this.slots.find(({ listSlot }) => listSlot === name)?.template ?? null;
  }

  get columnGrid(): string | undefined {
    return this.columns && (/['"]/.test(this.columns) ? this.columns : `none / ${this.columns}`);
  }

  get isTable(): boolean {
    return !!this.cellsSlot && this.list.isListTableView && !this.list.isOverlay;
  }

  /** Some lists are too long to be shown before one says what to look for. */
  get waitsForSearch(): boolean {
    const { list } = this;
    const asksAtOnce = list.list.requestOnInit || list.requestOnInit;
    return !asksAtOnce && !list.embeded && !list.answered && !list.loading && !list.shown.count;
  }

  loadMore(event: Event): void {
    this.list.letRun(this.list.request({ event }));
  }
}
