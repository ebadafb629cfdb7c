import {
  type AfterViewInit,
  booleanAttribute,
  Component,
  Directive,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  isDevMode,
  NgZone,
  type OnChanges,
  type OnDestroy,
  type OnInit,
  Output,
  signal,
  ViewChild,
} from '@angular/core';
import { focusFirst, focusOn } from '@core/base/page-focus';
import { DevicePlugin } from '@core/plugins/device.plugin';
import {
  emptyResizerStyle,
  type PanelResize,
  type PanelResizer,
  resizePanelFractions,
  resolvePanelPairGeometry,
  resolveResizerStyle,
  type ResizerStyle,
  startPanelResize,
} from '@core/util/split-panels';
import { fromEvent, merge, type Subscription } from 'rxjs';
import {
  fitFractions,
  panelAreas,
  type PanelLine,
  type PanelSlot,
  panelSlots,
  type PanelsLayout,
} from './panels-layout';

const RESIZERS: readonly PanelResizer[] = ['a-b', 'b-c'];
/** Milliseconds of a frame, and for how many times its own time a drawing of the panels leaves room. */
const FRAME_MS = 17;
const ROOM_BETWEEN_DRAWINGS = 3;

/**
 * Up to three panels whose boundaries can be dragged; the kinds that the layout hides stay alive out of sight:
 *
 *     <panel-grid [layout]="layout" (kept)="store()">
 *       <zonas-map panel="mapa" />
 *       <zonas-list panel="zonas" />
 *     </panel-grid>
 *
 * A drag changes the layout's fractions in place, and `kept` says that it has ended.
 */
@Component({
  selector: 'panel-grid',
  styleUrl: './panel-grid.component.css',
  template: `
    <div #container class="panels" [class.resizing]="resizing()">
      <ng-content />
      @for (resizer of resizers; track resizer) {
        <div
          class="resizer"
          [class.dragged]="currentResize?.resizer === resizer"
          [style]="boxes()[resizer]"
          (dblclick)="onDblclick($event, resizer)"
          (pointerdown)="onMouseDown($event, resizer)"
        ></div>
      }
    </div>
  `,
})
export class PanelGrid implements AfterViewInit, OnChanges, OnDestroy {
  /** To be replaced, not changed in place, when panels come, go or move. */
  @Input({ required: true }) layout!: PanelsLayout;
  /** All in one line, whatever the distribution. */
  @Input() line?: PanelLine;
  @Input({ transform: booleanAttribute }) resizable = true;
  /** Until somebody moves the boundary, the upper one of two panels takes no more than it needs, and half at most. */
  @Input({ transform: booleanAttribute }) snug = false;
  /** A boundary has been dragged, or the shares are equal again: time to store the layout. */
  @Output() readonly kept = new EventEmitter<PanelsLayout>();
  @ViewChild('container', { static: true }) private container!: ElementRef<HTMLElement>;

  currentResize?: PanelResize;
  resizers: readonly PanelResizer[] = [];
  readonly boxes = signal<Partial<Record<PanelResizer, ResizerStyle>>>({});

  private slots = new Map<string, PanelSlot>();
  private readonly zone = inject(NgZone);
  private readonly isPhone = inject(DevicePlugin).instant.isRealPhone;
  private observer?: ResizeObserver;
  private dragging?: Subscription;

  ngOnChanges(): void {
    this.applyPanelsLayoutState();
    const { activeElement } = document;
    if (activeElement && this.container.nativeElement.contains(activeElement)) {
      setTimeout(() => this.goOnFrom(activeElement));
    }
  }

  /** Whoever was in a panel that has been put away goes on in the first one left. */
  private goOnFrom(left: Element) {
    const { activeElement } = document;
    if (left.checkVisibility() || (activeElement !== left && activeElement !== document.body)) return;
    const first = this.container.nativeElement.querySelector('.panel-slot-a');
    const row = first?.querySelector<HTMLElement>('.list-row[tabindex="0"]');
    if (first && !focusOn(row)) focusFirst(first);
  }

  ngAfterViewInit(): void {
    // Boundaries follow the size of the whole; the shares stay.
    this.observer = new ResizeObserver(() => this.currentResize || this.updateSlotsResizersPosition());
    this.observer.observe(this.container.nativeElement);
    if (this.snug) for (const panel of this.container.nativeElement.children) this.observer.observe(panel);
  }

  ngOnDestroy(): void {
    this.observer?.disconnect();
    this.dragging?.unsubscribe();
  }

  slotOf(kind: string): PanelSlot | undefined {
    return this.slots.get(kind);
  }

  resizing(): boolean {
    return !!this.currentResize;
  }

  /** Who is seen and where. With `reset` all panels get equal shares, as after a choice in a menu. */
  applyPanelsLayoutState(reset = false): void {
    this.slots = panelSlots(this.layout);
    this.resizers = this.resizable ? RESIZERS.slice(0, Math.max(this.slots.size - 1, 0)) : [];
    const areas = panelAreas(this.slots.size, this.layout.distribution, this.line);
    this.layout.fractions = fitFractions(this.layout.fractions, areas, reset);
    this.container.nativeElement.style.gridTemplateAreas = areas.map((line) => `"${line}"`).join(' ');
    this.applyPanelGridTemplates();
  }

  private applyPanelGridTemplates() {
    this.applyFractions();
    this.updateSlotsResizersPosition();
  }

  private applyFractions() {
    const { column, row } = this.layout.fractions;
    const tracks = (fractions: number[]) => fractions.map((share) => `minmax(0, ${share}fr)`).join(' ');
    const { style } = this.container.nativeElement;
    style.gridTemplateColumns = tracks(column);
    style.gridTemplateRows = this.isSnug ? 'fit-content(50%) minmax(0, 1fr)' : tracks(row);
  }

  private get isSnug(): boolean {
    const { row } = this.layout.fractions;
    return this.snug && !this.currentResize && row.length === 2 && row[0] === row[1];
  }

  /** Dragging begins with the shares that one sees. */
  private takeShares() {
    if (!this.isSnug) return;
    const rows = getComputedStyle(this.container.nativeElement).gridTemplateRows.split(' ').map(parseFloat);
    this.layout.fractions.row = rows.map((height) => (2 * height) / (rows[0] + rows[1]));
  }

  /** On the next turn, when the grid has taken its new shape. */
  private updateSlotsResizersPosition() {
    setTimeout(() => void this.placeResizers(this.isPhone ? 32 : 12));
  }
  private async placeResizers(thickness: number) {
    const boxes = RESIZERS.map(async (resizer) => {
      const isShown = this.resizers.includes(resizer);
      const box = isShown && (await resolveResizerStyle(resizer, thickness, this.container.nativeElement));
      return [resizer, box || emptyResizerStyle] as const;
    });
    this.boxes.set(Object.fromEntries(await Promise.all(boxes)));
  }

  onMouseDown(event: PointerEvent, resizer: PanelResizer): void {
    event.preventDefault();
    event.stopPropagation();
    this.takeShares();
    this.currentResize = startPanelResize(
      event,
      this.layout.fractions,
      resizer,
      this.container.nativeElement,
    );
    if (!this.currentResize) return;
    this.holdSizes();
    // The pointer may leave the handle, and the panels need not be looked at on its way.
    this.zone.runOutsideAngular(() => {
      this.dragging = fromEvent<PointerEvent>(window, 'pointermove').subscribe((move) =>
        this.onMouseMove(move),
      );
      this.dragging.add(
        merge(fromEvent<Event>(window, 'pointerup'), fromEvent<Event>(window, 'pointercancel')).subscribe(
          (up) => this.zone.run(() => this.onMouseUp(up)),
        ),
      );
    });
  }

  onMouseMove(event: PointerEvent): void {
    const resize = this.currentResize;
    if (!resize) return;
    event.preventDefault();
    const { nativeElement: container } = this.container;
    this.layout.fractions[resize.axis] = resizePanelFractions(event, resize, container);
    this.moveHandle(resize);
    this.drawPanels();
  }

  /** The boundary follows the pointer in each frame. */
  private moveHandle({ axis, boundaryIndex, containerSize, trackFractions }: PanelResize): void {
    const share = (shares: readonly number[], count: number) =>
      shares.slice(0, count).reduce((total, one) => total + one, 0);
    const moved = share(this.layout.fractions[axis], boundaryIndex) - share(trackFractions, boundaryIndex);
    const by = (moved / share(trackFractions, trackFractions.length)) * containerSize;
    const handle = this.container.nativeElement.querySelector<HTMLElement>('.dragged');
    if (handle) handle.style.translate = axis === 'column' ? `${by}px 0` : `0 ${by}px`;
  }

  /** Full panels follow it as often as they can be drawn without holding it up. */
  private drawPanels(): void {
    if (this.isDrawing) return;
    this.isDrawing = true;
    const start = performance.now();
    this.applyFractions();
    requestAnimationFrame(() =>
      setTimeout(() => {
        const time = performance.now() - start;
        setTimeout(() => (this.isDrawing = false), time > FRAME_MS ? ROOM_BETWEEN_DRAWINGS * time : 0);
      }),
    );
  }
  private isDrawing = false;

  onMouseUp(event: Event): void {
    event.preventDefault();
    this.dragging?.unsubscribe();
    this.currentResize = undefined;
    this.applyPanelGridTemplates();
    for (const handle of this.container.nativeElement.querySelectorAll<HTMLElement>('.resizer')) {
      handle.style.translate = '';
    }
    for (const { style } of this.held.splice(0)) style.width = style.height = '';
    this.kept.emit(this.layout);
  }

  /** What is drawn as a whole, such as a map, has its new size once the boundary is let go. */
  private holdSizes(): void {
    this.held = [...this.container.nativeElement.querySelectorAll<HTMLElement>('.drawn-whole')];
    const sizes = this.held.map((element) => element.getBoundingClientRect());
    this.held.forEach(({ style }, at) => {
      style.width = `${sizes[at].width}px`;
      style.height = `${sizes[at].height}px`;
    });
  }
  private held: HTMLElement[] = [];

  /** Equal shares again. */
  onDblclick(event: Event, resizer: PanelResizer): void {
    event.preventDefault();
    event.stopPropagation();
    const pair = resolvePanelPairGeometry(resizer, this.container.nativeElement);
    if (!pair) return;
    const { fractions } = this.layout;
    fractions[pair.axis] = fractions[pair.axis].map(() => 1);
    this.currentResize = undefined;
    this.applyPanelGridTemplates();
    this.kept.emit(this.layout);
  }
}

/** What stands in a panel, by the kind that the layout knows. */
@Directive({
  selector: '[panel]',
  host: {
    class: 'panel-slot',
    '[class.panel-slot-a]': "slot === 'a'",
    '[class.panel-slot-b]': "slot === 'b'",
    '[class.panel-slot-c]': "slot === 'c'",
    '[style.display]': "slot ? null : 'none'",
    '[style.grid-area]': 'slot',
  },
})
export class Panel implements OnInit {
  @Input({ required: true }) panel!: string;
  private readonly grid = inject(PanelGrid);

  ngOnInit(): void {
    const kinds = this.grid.layout.panels.map(({ kind }) => kind);
    if (!isDevMode() || kinds.includes(this.panel)) return;
    throw new Error(`Nobody sees panel '${this.panel}': the layout has '${kinds.join(' ')}'.`);
  }

  get slot(): PanelSlot | undefined {
    return this.grid.slotOf(this.panel);
  }
}
