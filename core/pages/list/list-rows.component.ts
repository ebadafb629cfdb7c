import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectorRef,
  Component,
  Directive,
  type DoCheck,
  ElementRef,
  inject,
  Input,
  NgZone,
  type OnDestroy,
  type OnInit,
  type TemplateRef,
  ViewChild,
  ViewContainerRef,
  ViewEncapsulation,
} from '@angular/core';
import type { EntityRow } from '@core/entity/entity-schema';
import { rowKey } from '@core/util/rows';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import type { AbstractListComponent } from './abstract-list.component';
import { KeyedViews } from './keyed-views';
import type { ListRowContext } from './list-slots';
import type { ShownRows } from './list-view';
import type { RowGroup } from './row-groups';

/** What a row's template is given; a group's title has its group alone. */
class Item implements Partial<ListRowContext<EntityRow>> {
  constructor(
    public group: RowGroup<EntityRow>,
    public $implicit?: EntityRow,
    public index = 0,
  ) {}
  /** For the page's template inside the row's. */
  get self(): this {
    return this;
  }
}

const MOVES: Record<string, (index: number, last: number) => number> = {
  ArrowDown: (index, last) => Math.min(index + 1, last),
  ArrowUp: (index) => Math.max(index - 1, 0),
  Home: () => 0,
  End: (_, last) => last,
};

const REACHABLE = '.list-row, .list-divider';

/** How far a finger moves at once when it means to. */
const SWIPE = -4;

/** Rows without a key of their own are told apart as they are. */
const keyOf = (row: EntityRow): unknown => rowKey(row) ?? row;

/** Puts a page's template into a row, once: `ngTemplateOutlet` watches for changes that never come. */
@Directive({ selector: '[rowContent]' })
export class RowContent implements OnInit {
  @Input({ required: true }) rowContent!: TemplateRef<unknown>;
  @Input({ required: true }) rowContext!: unknown;
  private readonly place = inject(ViewContainerRef);

  ngOnInit(): void {
    this.place.createEmbeddedView(this.rowContent, this.rowContext);
  }
}

/**
 * The rows of a list page under their groups. One element for each row, and one listener for all of them; the
 * arrows go from row to row, Enter opens.
 */
@Component({
  selector: 'list-rows',
  imports: [ChevronUpDownComponent, NgTemplateOutlet, RowContent],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './list-rows.component.css',
  template: `
    <div
      #rows
      class="list-rows"
      role="group"
      [attr.aria-label]="list.headerTitle"
      [class.list-table]="isTable"
      [class.list-items]="!isTable && !tracks"
      [class.list-tracks]="!isTable && tracks"
      [class.list-opens]="list.canDetail && !list.isPickRowMode && !list.multiSelect"
      [class.list-checks]="list.multiSelect"
      [style.--list-columns]="columns"
      [style.--list-tracks]="tracks"
      [style.--list-small-tracks]="smallTracks"
      (click)="choose($event)"
      (keydown)="move($event)"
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

    <ng-template #divider let-group="group">
      <div
        class="list-divider"
        role="button"
        tabindex="-1"
        [id]="group.key ?? ''"
        [attr.aria-expanded]="!list.isCollapsed(group)"
      >
        <span class="list-divider-title">
          @if (dividerSlot) {
            <ng-container [ngTemplateOutlet]="dividerSlot" [ngTemplateOutletContext]="{ $implicit: group }" />
          } @else {
            {{ list.formatGroup(group).value }}
          }
        </span>
        <span class="list-count">{{ group.rows.length }}</span>
        <chevron-up-down [collapsed]="list.isCollapsed(group)" />
      </div>
    </ng-template>

    <ng-template #row let-row let-context="self">
      <div
        tabindex="-1"
        [id]="list.itemId(row)"
        [className]="look(row)"
        [attr.role]="list.multiSelect ? 'checkbox' : 'button'"
        [attr.aria-checked]="list.multiSelect ? list.isChecked(row) : null"
      >
        <ng-container [rowContent]="rowSlot!" [rowContext]="context" />
      </div>
    </ng-template>
  `,
})
export class ListRows implements OnInit, DoCheck, OnDestroy {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- it serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;
  @Input({ required: true }) rowSlot!: TemplateRef<unknown> | null;
  @Input() dividerSlot?: TemplateRef<unknown> | null;
  @Input() optionsSlot?: TemplateRef<unknown> | null;
  @Input() isTable = false;
  @Input() columns?: string;
  @Input() tracks?: string;
  @Input() smallTracks?: string;

  @ViewChild('rows', { static: true }) rows!: ElementRef<HTMLElement>;
  @ViewChild('row', { static: true }) rowTemplate!: TemplateRef<Item>;
  @ViewChild('divider', { static: true }) dividerTemplate!: TemplateRef<Item>;

  /** The row under the pointer, or with the focus: the only one that shows its options. */
  active?: { row: EntityRow; top: number; height: number };

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly changes = inject(ChangeDetectorRef);
  private views!: KeyedViews<Item>;
  private drawn: readonly unknown[] = [];

  ngOnInit(): void {
    this.views = new KeyedViews(this.rows.nativeElement);
    // None of these is a reason to check the whole page.
    this.zone.runOutsideAngular(() => {
      this.host.addEventListener('contentvisibilityautostatechange', (event) =>
        this.views.rendered(event.target, (event as ContentVisibilityAutoStateChangeEvent).skipped),
      );
      for (const type of ['pointerover', 'pointermove', 'pointerleave', 'focusin'] as const) {
        this.host.addEventListener(type, (event) => this.offerOptions(event));
      }
    });
  }

  ngDoCheck(): void {
    const { list, rowSlot } = this;
    const folded = list.collapsed.map(({ value }) => +value).join('');
    const state = [rowSlot, list.shown, folded];
    if (!state.every((value, i) => value === this.drawn[i])) {
      if (rowSlot !== this.drawn[0]) this.views.clear();
      this.drawn = state;
      this.draw(list.shown);
    }
    this.views.check();
  }

  ngOnDestroy(): void {
    this.views.clear();
  }

  private draw({ groups }: ShownRows<EntityRow>) {
    const { list } = this;
    const keys = new Set<unknown>();
    const itemOf = (group: RowGroup<EntityRow>) => (row: EntityRow, index: number) => {
      const known = keyOf(row);
      const key = keys.has(known) ? row : known;
      keys.add(key);
      return { key, template: this.rowTemplate, context: new Item(group, row, index) };
    };
    const sections = groups
      .filter(({ rows }) => this.rowSlot && rows.length)
      .map((group) => ({
        title: list.isDivided
          ? { key: `group ${group.key}`, template: this.dividerTemplate, context: new Item(group) }
          : undefined,
        items: list.isDivided && list.isCollapsed(group) ? [] : group.rows.map(itemOf(group)),
      }));
    let loaded: Set<unknown> | undefined;
    this.views.show(sections, (key) => (loaded ??= new Set(list.rows.map(keyOf))).has(key));
    this.keepOneInReach();
    if (this.active) this.placeOptions(this.active.row);
  }

  choose(event: Event): void {
    // Buttons and links inside a row do their own work.
    const control = (event.target as Element).closest(
      'a, button, input, ion-button, ion-checkbox, ion-toggle',
    );
    const item = control && this.host.contains(control) ? undefined : this.views.itemAt(event.target);
    if (!item) return;
    const { $implicit: row, group } = item;
    if (row) this.list.selectRow(row);
    else this.list.toggleCollapsed(group);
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
    const element = row && this.views.elementOf(keyOf(row));
    if (!element) return this.closeOptions();
    const { top, height } = element.getBoundingClientRect();
    this.active = { row, top: top - this.host.getBoundingClientRect().top, height };
  }

  closeOptions(): void {
    this.active = undefined;
  }

  look(row: EntityRow): string {
    const { list } = this;
    const tone = list.rowTone(row);
    const look = tone ? `list-row tone-${tone}` : 'list-row';
    if (list.preloading && list.preloading === list.keyOf(row)) return `${look} opening`;
    return list.isSelected(row) ? `${look} selected` : look;
  }

  // One row takes part in the tab order; the arrows go on from there.

  move(event: KeyboardEvent): void {
    const from = event.target as HTMLElement;
    if (!from.matches(REACHABLE)) return;
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      return this.choose(event);
    }
    if (!(event.key in MOVES)) return;
    event.preventDefault();
    const { elements } = this.views;
    elements[MOVES[event.key](elements.indexOf(from), elements.length - 1)].focus();
  }

  focusFirst(): void {
    this.views.elements[0]?.focus();
  }

  keepPlace({ target }: FocusEvent): void {
    const row = target as HTMLElement;
    if (!row.matches(REACHABLE)) return;
    for (const other of this.host.querySelectorAll<HTMLElement>(`:is(${REACHABLE})[tabindex="0"]`)) {
      other.tabIndex = -1;
    }
    row.tabIndex = 0;
  }

  private keepOneInReach() {
    if (this.host.querySelector(`:is(${REACHABLE})[tabindex="0"]`)) return;
    const [first] = this.views.elements;
    if (first) first.tabIndex = 0;
  }
}
