/*
 * Draws the menu of a divided screen and turns what is done in it into calls on the `PanelsMenu`
 * it is given. It holds no layout of its own: rows, badges and pictures are read from
 * `menu.layout`, while dragging, Alt with an arrow, the checkboxes and the picture buttons end in
 * setters of that menu, which replace the layout and emit it. The small pictures come from
 * `panelAreas`, so their grids follow the same rules as any other caller's.
 */
import { booleanAttribute, Component, ElementRef, inject, Input } from '@angular/core';
import { HelpItemComponent } from '@core/help/help-item.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { dragRow } from '../list/row-drag';
import { panelAreas, type PanelDistribution } from './panels-layout';
import type { PanelsMenu } from './panels-menu';

interface Picture {
  name: string;
  areas: readonly string[];
  /**
   * Holds just the one field that the picture stands for. `setPanelsDistribution` merges it, so
   * choosing among three panels leaves the choice for two as it was.
   */
  part: Partial<PanelDistribution>;
}

const TWO = ['horizontal', 'vertical'] as const;
const THREE = ['bottom', 'top', 'left', 'right'] as const;
/**
 * Looked up by the number of visible panels. The `two` given for three panels is there for the
 * type alone: with a count of 3 `panelAreas` reads only `three`.
 */
const PICTURES: Readonly<Record<number, readonly Picture[]>> = {
  2: TWO.map((two) => ({ name: two, part: { two }, areas: panelAreas(2, { two }) })),
  3: THREE.map((three) => ({
    name: three,
    part: { three },
    areas: panelAreas(3, { two: 'vertical', three }),
  })),
};

/** What the menu of a divided screen looks like: which panels there are, in which order and place; then its switches. */
@Component({
  selector: 'panels-menu-frame',
  imports: [HelpItemComponent, RowIcon, TranslatePipe],
  styleUrl: './panels-menu-frame.component.css',
  template: `
    <header>
      <h2>{{ 'common.opciones' | translate }}</h2>
      <ng-content select="[menuButton]" />
      @if (closes) {
        <button
          type="button"
          class="tool"
          [attr.aria-label]="'buttons.close' | translate"
          [title]="'buttons.close' | translate"
          (click)="menu.closeMenu()"
        >
          <i rowIcon="close"></i>
        </button>
      }
    </header>
    <help-item
      idx="call-center"
      [disabled]="!!menu.loading"
      (loadingChanged)="menu.setLoading($event)"
      (helpOpened)="menu.closeMenu()"
    />
    <h3><i rowIcon="eye-outline"></i>{{ 'listSettings.view' | translate }}</h3>
    @for (panel of menu.layout.panels; track panel.kind; let at = $index) {
      <div class="panel-row">
        <label>
          <input
            type="checkbox"
            aria-keyshortcuts="Alt+ArrowUp Alt+ArrowDown"
            [checked]="panel.visible"
            [disabled]="menu.isLast(panel)"
            (change)="menu.setPanelVisibility(panel, !panel.visible)"
            (keydown)="moveByKey($event, at)"
          />
          {{ 'callCenter.' + panel.kind | translate }}
          @if (menu.keysOf(panel); as keys) {
            <kbd>{{ keys }}</kbd>
          }
        </label>
        @if (!isFixed && panel.visible && menu.visibleCount > 1) {
          <b class="badge">{{ panel.order }}</b>
        }
        <i class="handle" rowIcon="reorder-three-outline" (pointerdown)="drag($event, at)"></i>
      </div>
    }
    @if (!isFixed && pictures; as some) {
      <div class="pictures">
        @for (picture of some; track picture.name) {
          <button
            type="button"
            [attr.aria-label]="'callCenter.distribution.' + picture.name | translate"
            [attr.aria-pressed]="isInForce(picture)"
            [disabled]="isInForce(picture)"
            [style.grid-template-areas]="templateOf(picture)"
            (click)="menu.setPanelsDistribution(picture.part)"
          >
            @for (slot of slots; track slot; let at = $index) {
              <span aria-hidden="true" [style.grid-area]="slot">{{ at + 1 }}</span>
            }
          </button>
        }
      </div>
    }
    <ng-content />
  `,
})
export class PanelsMenuFrame {
  @Input({ required: true }) menu!: PanelsMenu;
  @Input({ transform: booleanAttribute }) closes = true;
  /** The window leaves no choice of how the panels share it. */
  @Input({ transform: booleanAttribute }) isFixed = false;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  get pictures(): readonly Picture[] | undefined {
    // One visible panel, or more than three, has no entry; the template then leaves the pictures
    // out.
    return PICTURES[this.menu.visibleCount];
  }
  get slots(): readonly string[] {
    return ['a', 'b', 'c'].slice(0, this.menu.visibleCount);
  }

  templateOf({ areas }: Picture): string {
    // Each grid line needs its own quotes in CSS: `['a b', 'c c']` becomes `"a b" "c c"`.
    return areas.map((line) => `"${line}"`).join(' ');
  }

  isInForce({ part }: Picture): boolean {
    // A layout may lack `three`; it counts as 'bottom', the same default as in `panelAreas`, so
    // the pressed picture agrees with the grid.
    const { two, three = 'bottom' } = this.menu.layout.distribution;
    return part.two ? part.two === two : part.three === three;
  }

  async drag(event: PointerEvent, from: number): Promise<void> {
    event.preventDefault();
    // Read before the `await`, because the browser clears `currentTarget` once the event has been
    // dispatched.
    const handle = event.currentTarget as Element;
    // Hidden panels have a row too, so a position here is also an index into `menu.layout.panels`.
    const rows = [...this.element.querySelectorAll<HTMLElement>('.panel-row')];
    const to = await dragRow(event, { handle, rows, from });
    // The target is the index after removal: moving 0 to 2 in A, B, C gives B, C, A.
    if (to !== undefined) this.menu.setPanelReorder(from, to);
  }

  moveByKey(event: KeyboardEvent, from: number): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // Other keys give no step, and an arrow without Alt returns before `preventDefault`, so it
    // keeps its usual effect.
    if (!step || !event.altKey) return;
    event.preventDefault();
    // No check for the ends is needed: the first row moved up asks for index -1, where
    // `setPanelReorder` finds no panel and returns.
    this.menu.setPanelReorder(from, from + step);
  }
}
