import { MINUTE_MS } from '@core/util/timestamp';
import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectorRef,
  Component,
  Directive,
  type DoCheck,
  ElementRef,
  EventEmitter,
  forwardRef,
  inject,
  Input,
  isDevMode,
  NgZone,
  type OnDestroy,
  type OnInit,
  Output,
  type TemplateRef,
  ViewChild,
  ViewContainerRef,
  ViewEncapsulation,
} from '@angular/core';
import type { EntityRow } from '@core/entity/entity-schema';
import { serverClock } from '@core/util/server-clock';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { TranslatePipe } from '@ngx-translate/core';
import type { AbstractListComponent } from './abstract-list.component';
import type { ListStage, ScrollTarget } from './list-stage';
import { checkCells, type Columns } from './list-columns';
import { dragRow } from './row-drag';
import { glide } from './glide';
import type { RowGroup, ShownRows } from './row-groups';
import { Item, MARGIN, RowViews } from './row-views';
import { scrollerOf, Steady } from './steady';
import { TextCells } from './text-cells';

/** One under the other, in declared tracks, in columns with titles, or side by side. */
export type ListLook = 'items' | 'tracks' | 'table' | 'cards';

/** How far the keys go from row to row; from nowhere, to the first or last one. */
const MOVES: Record<string, { from?: false; steps: number }> = {
  ArrowDown: { steps: 1 },
  ArrowUp: { steps: -1 },
  Home: { from: false, steps: 1 },
  End: { from: false, steps: -1 },
};
/** Whole screens. */
const PAGES: Record<string, number> = { PageDown: 1, PageUp: -1 };

/** Between cards, and between them and their title. */
const CARD_GAP = 12;

const REACHABLE = '.list-row, .list-divider';

/** Rows in a group, on average, up to which its title needs no line of its own. */
const FEW = 3;

/** How far a finger moves at once when it means to. */
const SWIPE = -4;

/** Puts a page's template into a row, once: `ngTemplateOutlet` watches for changes that never come. */
@Directive({ selector: '[rowContent]' })
export class RowContent implements OnInit, DoCheck {
  @Input({ required: true }) rowContent!: TemplateRef<unknown>;
  @Input({ required: true }) rowContext!: Item;
  private readonly place = inject(ViewContainerRef);
  private readonly list = inject<ListRows>(forwardRef(() => ListRows));
  private cells?: TextCells;

  ngOnInit(): void {
    const { rootNodes } = this.place.createEmbeddedView(this.rowContent, this.rowContext);
    const { look, list, tracks, smallTracks } = this.list;
    const grid = look === 'table' ? this.list.grid : tracks && tracks + (smallTracks ?? '');
    const row = (this.place.element.nativeElement as Node).parentElement;
    if (row && look === 'table') this.cells = new TextCells(row, (field) => list.fieldFilter(field));
    // Once all of its cells are there.
    if (isDevMode() && grid && row) queueMicrotask(() => checkCells(row, grid, look === 'table'));
    // What a row is called is no heading of the page.
    for (const node of rootNodes as Element[]) {
      if (node.localName === 'h3') node.setAttribute('role', 'presentation');
    }
  }

  ngDoCheck(): void {
    this.cells?.show(this.rowContext.$implicit!, this.list.columns ?? {});
  }
}

/**
 * The rows of a list page under their groups. One element for each row, and one listener for all of them; the
 * arrows go from row to row, Enter opens.
 */
@Component({
  selector: 'list-rows',
  imports: [ChevronUpDownComponent, NgTemplateOutlet, RowContent, TranslatePipe],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './list-rows.component.css',
  template: `
    <div
      #rows
      class="list-rows"
      role="group"
      [attr.aria-label]="list.headerTitle"
      [class.list-items]="look === 'items'"
      [class.list-aside]="look === 'items' && hasSmallGroups"
      [class.list-tracks]="look === 'tracks'"
      [class.list-table]="look === 'table'"
      [class.list-cards]="look === 'cards'"
      [class.list-paired]="isPaired"
      [class.list-opens]="list.canDetail && !list.isPickRowMode && !list.checks.multiSelect"
      [class.list-checks]="list.checks.multiSelect"
      [style.--list-columns]="grid"
      [style.--list-tracks]="tracks"
      [style.--list-small-tracks]="smallTracks"
      (click)="choose($event)"
      (keydown)="move($event)"
      (pointerdown)="drag($event)"
      (focusin)="keepPlace($event)"
    ></div>
    @if (optionsSlot && active) {
      <div class="list-options" [style.top.px]="active.top" [style.height.px]="active.height">
        <ng-container
          [ngTemplateOutlet]="optionsSlot"
          [ngTemplateOutletContext]="{ $implicit: active.row }"
        />
      </div>
    }

    <ng-template #title let-group="group">
      @let text = dividerSlot ? null : list.formatGroup(group);
      <div
        class="list-divider"
        role="button"
        tabindex="-1"
        [id]="group.key ?? ''"
        [class.list-today]="group.key === today"
        [attr.aria-expanded]="!list.isCollapsed(group)"
        [attr.aria-label]="
          text && text.value === null ? ('common.sinAsignar' | translate) + ' ' + countOf(group) : null
        "
      >
        @if (dividerSlot) {
          <span class="list-divider-title">
            <ng-container [ngTemplateOutlet]="dividerSlot" [ngTemplateOutletContext]="{ $implicit: group }" />
          </span>
        } @else if (text) {
          @if (text.estado) {
            <i class="state-dot" [style.color]="text.estado"></i>
          }
          <span class="list-divider-title">{{
            text.value === null ? '' : text.value || ('common.sinAsignar' | translate)
          }}</span>
          @if (text.alias) {
            <span class="list-divider-alias">{{ text.alias }}</span>
          }
        }
        <span class="list-count" [class.list-one]="group.rows.length === 1 && !list.hasMore">{{
          countOf(group)
        }}</span>
        <chevron-up-down [collapsed]="list.isCollapsed(group)" />
      </div>
    </ng-template>

    <ng-template #row let-row let-context="self">
      <div
        tabindex="-1"
        [id]="list.itemId(row)"
        [className]="cssOf(row, context.group)"
        [attr.role]="list.checks.multiSelect ? 'checkbox' : list.hasFields(row) ? 'group' : 'button'"
        [attr.aria-checked]="list.checks.multiSelect ? list.checks.isChecked(row) : null"
      >
        <ng-container [rowContent]="rowSlot!" [rowContext]="context" />
        @if (list.canReorder(context.group)) {
          <i class="list-handle"></i>
        }
      </div>
    </ng-template>

    <ng-template #between><div class="list-line"></div></ng-template>
  `,
})
export class ListRows implements OnInit, DoCheck, OnDestroy, ListStage {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- it serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;
  @Input({ required: true }) rowSlot!: TemplateRef<unknown> | null;
  @Input() dividerSlot?: TemplateRef<unknown> | null;
  @Input() optionsSlot?: TemplateRef<unknown> | null;
  @Input() look: ListLook = 'items';
  @Input() columns?: Columns;
  /** That of the columns. */
  @Input() grid?: string;
  @Input() tracks?: string;
  @Input() smallTracks?: string;
  /** The groups run down two columns. */
  @Input() isPaired = false;
  /** Somebody types while a row has the focus. */
  @Output() readonly typed = new EventEmitter<KeyboardEvent>();
  /** Other rows show. */
  @Output() readonly drawn = new EventEmitter<void>();

  @ViewChild('rows', { static: true }) rows!: ElementRef<HTMLElement>;
  @ViewChild('row', { static: true }) rowTemplate!: TemplateRef<Item>;
  @ViewChild('title', { static: true }) titleTemplate!: TemplateRef<Item>;
  @ViewChild('between', { static: true }) betweenTemplate!: TemplateRef<Item>;

  /** The row under the pointer, or with the focus: the only one that shows its options. */
  active?: { row: EntityRow; top: number; height: number };
  today = '';
  hasSmallGroups = false;
  /** The grouping for which that was found out. */
  private measured?: unknown;

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly changes = inject(ChangeDetectorRef);
  private views!: RowViews;
  private steady!: Steady;
  private state: readonly unknown[] = [];
  /** What the rows are an answer to: another one begins at its top. */
  private asked: readonly unknown[] = [];
  /** The row or title that somebody was on, while the search is the same. */
  private been?: HTMLElement;
  /** The title that was just folded or unfolded. */
  private held?: HTMLElement;
  private readonly ends: (() => void)[] = [];

  ngOnInit(): void {
    const rows = this.rows.nativeElement;
    this.views = new RowViews(rows, (work) => this.drawMore(work));
    this.ends.push(() => this.views.clear());
    this.steady = new Steady(rows);
    this.list.stage = this;
    // None of these is a reason to check the whole page.
    this.zone.runOutsideAngular(() => {
      for (const type of ['pointerover', 'pointermove', 'pointerleave', 'focusin'] as const) {
        this.host.addEventListener(type, (event) => this.offerOptions(event));
      }
      rows.addEventListener('pointermove', ({ pointerType, clientX: x, clientY: y }) => {
        if (pointerType === 'mouse') this.steady.pointAt({ x, y });
      });
      rows.addEventListener('pointerleave', () => this.steady.release());
      // Comes out of hiding, or has another width.
      const resized = new ResizeObserver(() => this.drawNear(0));
      resized.observe(rows);
      const aim = ({ key }: KeyboardEvent) => {
        if (key === 'Tab' && !rows.contains(document.activeElement)) this.entrance();
      };
      document.addEventListener('keydown', aim, { capture: true });
      // What depends on the hour goes on by itself.
      const clock = setInterval(() => this.zone.run(() => undefined), MINUTE_MS);
      this.ends.push(
        () => resized.disconnect(),
        () => clearInterval(clock),
        () => document.removeEventListener('keydown', aim, { capture: true }),
      );
    });
  }

  ngDoCheck(): void {
    const { list, rowSlot } = this;
    const folded = list.collapsed.map(({ value }) => +value).join('');
    const state = [rowSlot, list.shown, folded, this.isPaired];
    if (state.every((value, i) => value === this.state[i])) return this.views.check();
    if (rowSlot !== this.state[0]) this.views.clear();
    this.state = state;
    if (rowSlot) this.draw(list.shown);
  }

  ngOnDestroy(): void {
    // A page that goes before it was ever drawn has begun nothing.
    for (const end of this.ends) end();
  }

  private draw({ groups }: ShownRows<EntityRow>) {
    const { list, views, steady, held } = this;
    const { rows, search } = list;
    const { groupBy, orderBy } = list.list;
    const asked = [search.match, rows, groupBy?.property, orderBy?.pipe];
    const isSame = asked.every((value, i) => value === this.asked[i]);
    const isNew = (search.match ?? '') !== (this.asked[0] ?? '');
    // Once for each grouping: a search leaves the titles where they are.
    if (rows.length && groupBy?.property !== this.measured) {
      this.measured = groupBy?.property;
      this.hasSmallGroups = rows.length <= FEW * groups.length;
    }
    this.asked = asked;
    this.held = undefined;
    if (isNew) this.been = undefined;
    this.today = serverClock.today();
    this.followScrolling();
    const sections = groups
      .filter((group) => group.rows.length)
      .map((group) => ({
        group,
        isTitled: list.isDivided,
        isFolded: list.isDivided && list.isCollapsed(group),
      }));
    const templates = { row: this.rowTemplate, title: this.titleTemplate, between: this.betweenTemplate };
    views.isEven = this.look === 'cards';
    views.isPaired = this.isPaired;
    views.isLive = isSame;
    const show = () => views.show(sections, templates, (...place) => list.lineBefore(...place));
    this.keepFocus(() => {
      if (isNew && views.scroller) views.scroller.scrollTop = 0;
      if (isSame) steady.around(views.seen, show, held);
      else show();
    });
    if (!this.tabStop) this.reachBy(this.views.neighbour(undefined, 1));
    if (this.active) this.placeOptions(this.active.row);
    this.drawn.emit();
  }

  /** The keyboard stays where it is, also when its row is gone. */
  private keepFocus(change: () => void) {
    const focused = document.activeElement as HTMLElement | null;
    const place = this.views.seen.indexOf(focused!);
    const isHere = !!focused && this.rows.nativeElement.contains(focused);
    change();
    if (!isHere || document.activeElement === focused) return;
    const { seen } = this.views;
    const next = focused.isConnected ? focused : seen[Math.max(0, Math.min(place, seen.length - 1))];
    next?.focus({ preventScroll: true });
  }

  private followScrolling() {
    const { views, steady } = this;
    if (views.scroller) return;
    const scroller = scrollerOf(this.host);
    if (!scroller) return;
    views.scroller = steady.scroller = scroller;
    const draw = () => this.drawNear(MARGIN);
    this.zone.runOutsideAngular(() => scroller.addEventListener('scroll', draw, { passive: true }));
    this.ends.push(() => scroller.removeEventListener('scroll', draw));
  }

  private drawNear(margin: number) {
    const { views } = this;
    this.followScrolling();
    if (!views.isComplete(margin)) this.drawMore(() => views.drawNear(margin));
  }

  private drawMore(work: () => void) {
    this.zone.run(() => {
      this.keepFocus(() => this.steady.around(this.views.seen, work));
      if (this.active) this.placeOptions(this.active.row);
    });
  }

  scrollTo(target: ScrollTarget, at?: number, duration = 0): boolean {
    const { views, steady } = this;
    const reach = () => {
      if (target === 'between') return views.reachBetween();
      return 'row' in target ? views.reach(target.row) : views.titleOf(target.group);
    };
    const element = reach();
    if (!element) return false;
    const { scroller } = views;
    if (at === undefined || !scroller) {
      element.scrollIntoView?.({ block: 'nearest' });
      steady.around([], () => views.drawNear(MARGIN), element);
      return true;
    }
    /** What is still to go; on the way rows are drawn whose height nobody knew. */
    const rest = () => {
      const screen = scroller.getBoundingClientRect();
      const shown = reach() ?? element;
      const head = parseFloat(getComputedStyle(shown).scrollMarginTop) || 0;
      const way = shown.getBoundingClientRect().top - (screen.top + head + (screen.height - head) * at);
      return at ? way - this.hiddenAfter(way, screen.top) : way;
    };
    this.zone.runOutsideAngular(() => glide(scroller, rest, duration));
    if (duration) return true;
    steady.around([], () => views.drawNear(MARGIN), element);
    // Only now the rows above it are there to be measured.
    scroller.scrollTop += rest();
    return true;
  }

  /** How much of the first row its title would cover, once the list has scrolled so far. */
  private hiddenAfter(way: number, top: number): number {
    const title = this.rows.nativeElement.querySelector<HTMLElement>('.list-divider');
    const covered = title ? title.offsetHeight + (parseFloat(getComputedStyle(title).top) || 0) : 0;
    const edge = top + way + covered + (this.look === 'cards' ? CARD_GAP : 0);
    for (const row of this.views.seen) {
      const { top: start, bottom: end } = row.getBoundingClientRect();
      if (end > edge && row.matches('.list-row')) return Math.max(0, edge - start);
    }
    return 0;
  }

  redraw(rows: readonly EntityRow[]): void {
    for (const row of rows) this.views.redraw(row);
  }

  focus(row: EntityRow): boolean {
    if (!this.scrollTo({ row })) return false;
    this.views.elementOf(row)!.focus({ preventScroll: true });
    return true;
  }

  choose(event: Event): void {
    // Buttons and links inside a row do their own work.
    const control = (event.target as Element).closest(
      'a, button, input, ion-button, ion-checkbox, ion-toggle, .list-handle',
    );
    const item = control && this.host.contains(control) ? undefined : this.views.itemAt(event.target);
    if (!item) return;
    const { $implicit: row, group } = item;
    if (row) return this.list.selectRow(row);
    this.held = this.views.titleOf(group.key);
    this.list.toggleCollapsed(group);
  }

  /** A mouse or the focus brings out a row's options by being there, a finger by moving to the left. */
  private offerOptions(event: PointerEvent | FocusEvent) {
    const target = event.target as Element;
    if (!this.optionsSlot || this.list.isPickRowMode || target.closest('.list-options')) return;
    const touched = 'pointerType' in event && event.pointerType === 'touch';
    if (touched ? event.type !== 'pointermove' || event.movementX > SWIPE : event.type === 'pointermove')
      return;
    const row = event.type === 'pointerleave' ? undefined : this.views.itemAt(target)?.$implicit;
    if (row === this.active?.row) return;
    this.placeOptions(row);
    this.changes.detectChanges();
  }

  /** Over the row, wherever it stands now; nowhere when it has gone. */
  private placeOptions(row?: EntityRow) {
    const element = row && this.views.elementOf(row);
    if (!element) return this.closeOptions();
    const { top, height } = element.getBoundingClientRect();
    this.active = { row, top: top - this.host.getBoundingClientRect().top, height };
  }

  /** "57+" while there may be more. */
  countOf({ rows }: RowGroup<EntityRow>): string {
    return `${rows.length}${this.list.hasMore ? '+' : ''}`;
  }

  closeOptions(): void {
    this.active = undefined;
  }

  cssOf(row: EntityRow, group: RowGroup<EntityRow>): string {
    const { list } = this;
    const tone = list.rowTone(row);
    const kind = list.canReorder(group) ? 'list-row movable' : 'list-row';
    const css = tone ? `${kind} tone-${tone}` : kind;
    if (list.preloading && list.preloading === list.keyOf(row)) return `${css} opening`;
    if (list.isSelected(row)) return `${css} selected`;
    return list.opened && list.opened === list.keyOf(row) ? `${css} opened` : css;
  }

  // One row takes part in the tab order; the arrows go on from there.

  move(event: KeyboardEvent): void {
    const from = event.target as HTMLElement;
    if (!from.matches(REACHABLE)) return;
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      return this.choose(event);
    }
    const pages = PAGES[event.key];
    const way = pages ? { steps: pages * Math.max(1, this.inSight.length - 1) } : MOVES[event.key];
    const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (isLetter) this.typed.emit(event);
    if (!way) return;
    event.preventDefault();
    if (event.altKey) return this.putBeside(from, way.steps);
    const next = this.views.neighbour(way.from === false ? undefined : from, way.steps);
    if (next === from && way.steps < 0) void this.list.searchbar?.setFocus();
    else next?.focus();
  }

  private putBeside(element: HTMLElement, steps: number) {
    const { group, $implicit: row } = this.views.itemAt(element) ?? {};
    if (!row || !group || !this.list.canReorder(group)) return;
    const from = group.rows.indexOf(row);
    if (group.rows[from + steps]) this.list.reorder(group, from, from + steps);
  }

  async drag(event: PointerEvent): Promise<void> {
    const handle = (event.target as Element).closest('.list-handle');
    const { group, $implicit: row } = (handle && this.views.itemAt(handle)) ?? {};
    if (!handle || !row || !group) return;
    event.preventDefault();
    const rows = group.rows.map((one) => this.views.reach(one)!);
    const from = group.rows.indexOf(row);
    const { classList } = this.rows.nativeElement;
    classList.add('list-dragging');
    const to = await dragRow(event, { handle, rows, from, scroller: this.views.scroller });
    classList.remove('list-dragging');
    if (to !== undefined && to !== from) this.list.reorder(group, from, to);
  }

  focusFirst(): void {
    this.views.neighbour(undefined, 1)?.focus();
  }

  keepPlace({ target }: FocusEvent): void {
    const row = target as HTMLElement;
    if (!row.matches(REACHABLE)) return;
    const item = this.views.itemAt(row)?.$implicit;
    if (item && this.list.keyOf(item) !== this.list.opened) this.list.opened = undefined;
    this.been = row;
    this.reachBy(row);
  }

  private get tabStop(): HTMLElement | null {
    return this.host.querySelector<HTMLElement>(`:is(${REACHABLE})[tabindex="0"]`);
  }

  private reachBy(row: HTMLElement | undefined) {
    const { tabStop } = this;
    if (!row || row === tabStop) return;
    if (tabStop) tabStop.tabIndex = -1;
    row.tabIndex = 0;
  }

  /** Rows that can be read as a whole: none that a title covers. */
  private get inSight(): HTMLElement[] {
    const screen = this.views.scroller?.getBoundingClientRect() ?? { top: 0, bottom: innerHeight };
    return this.views.seen.filter((row) => {
      const { top, bottom } = row.getBoundingClientRect();
      const covered = parseFloat(getComputedStyle(row).scrollMarginTop) || 0;
      return top >= screen.top + covered - 1 && bottom <= screen.bottom + 1;
    });
  }

  entrance(): HTMLElement | undefined {
    const { been, inSight } = this;
    const line = this.rows.nativeElement.querySelector('.list-line')?.getBoundingClientRect();
    const [first] = inSight;
    const isLineSeen = !!line && !!first && line.top >= first.getBoundingClientRect().top - 1;
    const next = isLineSeen
      ? inSight.find((row) => row.getBoundingClientRect().top >= line.bottom - 1)
      : undefined;
    const isThere = been?.isConnected && (inSight.includes(been) || been.matches('.list-divider'));
    this.reachBy((isThere ? been : (next ?? first)) ?? this.views.neighbour(undefined, 1));
    return this.tabStop ?? undefined;
  }
}
