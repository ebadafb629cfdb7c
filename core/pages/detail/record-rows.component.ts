import { NgTemplateOutlet } from '@angular/common';
import {
  type AfterViewChecked,
  booleanAttribute,
  Component,
  ContentChildren,
  Directive,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  type OnDestroy,
  Output,
  type QueryList,
  TemplateRef,
} from '@angular/core';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { rowKey } from '@core/util/rows';
import { IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircle, removeCircleOutline } from 'ionicons/icons';
import { dragRow } from '../list/row-drag';
import { differsFromPristine } from './pristine';
import { RecordSection } from './record-section.component';

addIcons({ addCircle, removeCircleOutline });

interface RowContext<Row> {
  $implicit: Row;
}

/** The rows, and what one of them shows; a second one holds the buttons of the page's own at a row's end. */
@Directive({ selector: 'ng-template[recordRow]' })
export class RecordRow<Row extends EntityRow> {
  readonly template = inject<TemplateRef<RowContext<Row>>>(TemplateRef);
  @Input({ required: true }) recordRow!: readonly Row[];

  static ngTemplateContextGuard<Row extends EntityRow>(
    _of: RecordRow<Row>,
    _context: unknown,
  ): _context is RowContext<Row> {
    return true;
  }
}

let lists = 0;
/** More than a screen has room for: of a long list these come first, and the others once they are seen. */
const AT_ONCE = 60;

/**
 * Rows inside a record, under a title. What the page listens to can be done, by hand and by key: `add`, `edit` (Enter),
 * `remove` (Delete) and `order` (the handle, Alt with the arrows); the arrows alone go from row to row.
 *
 *     <record-rows title="bloqueos.Periodos" (add)="newPeriodo()" (edit)="editPeriodo($event)">
 *       <ng-template [recordRow]="periodos" let-periodo>{{ periodo.inicio }}</ng-template>
 *     </record-rows>
 *
 * Rows that are new, or no longer as they are `stored`, are marked: change one by putting another in its place. What
 * stands inside shows when there are none; buttons marked `sectionEnd` stand beside the title, `columnTitles` above the
 * rows, and what is marked `folded` in place of them.
 */
@Component({
  selector: 'record-rows',
  imports: [IonIcon, IonSpinner, NgTemplateOutlet, RecordSection, TranslatePipe],
  host: {
    '[attr.title]': 'null',
    style: 'display: contents',
    '(focusin)': 'settle($event.target)',
    '(keydown)': 'press($event)',
  },
  template: `
    <record-section
      [count]="shownCount"
      [expanded]="expanded"
      [folds]="folds"
      [title]="title"
      (expandedChange)="expanded = $event"
    >
      <ng-content select="[sectionEnd]" ngProjectAs="[sectionEnd]" />
      <ng-content select="[folded]" ngProjectAs="[folded]" />
      @if (add.observed && enabled && canAdd) {
        <button
          sectionEnd
          type="button"
          class="tool add"
          [attr.aria-label]="addText | translate"
          [disabled]="waits"
          (click)="add.emit()"
        >
          <ion-icon name="add-circle" aria-hidden="true" />
        </button>
      }
      @if (rows.length) {
        <ng-content select="[columnTitles]" />
      }
      @for (row of drawn; track key(row)) {
        <div class="linked-row" [attr.data-changed]="isChanged(row) ? 'mine' : null">
          @if (edit.observed) {
            <button
              type="button"
              class="row-layer"
              [attr.aria-labelledby]="id + $index"
              [disabled]="waits || !edits(row)"
              (click)="edit.emit(row)"
            >
              <i aria-hidden="true"></i>
            </button>
          }
          <span class="linked-text" [id]="id + $index">
            <ng-container
              [ngTemplateOutlet]="templates.first.template"
              [ngTemplateOutletContext]="{ $implicit: row }"
            />
          </span>
          @if (opening && opening === row.idreg) {
            <ion-spinner name="lines-small" />
          }
          @if (templates.get(1); as tools) {
            <ng-container
              [ngTemplateOutlet]="tools.template"
              [ngTemplateOutletContext]="{ $implicit: row }"
            />
          }
          @if (removes(row)) {
            <button
              type="button"
              class="tool remove"
              [attr.aria-label]="removeText | translate"
              [attr.aria-labelledby]="id + 'off' + $index + ' ' + id + $index"
              [id]="id + 'off' + $index"
              [disabled]="waits"
              (click)="takeOff(row, $index)"
            >
              <ion-icon name="remove-circle-outline" aria-hidden="true" />
            </button>
          }
          @if (orders) {
            <i class="handle" (pointerdown)="drag($event, $index)"></i>
          }
        </div>
      } @empty {
        <ng-content />
      }
    </record-section>
  `,
})
export class RecordRows implements AfterViewChecked, OnDestroy {
  /** Translation keys. */
  @Input() title?: string;
  @Input() addText = 'buttons.add';
  @Input() removeText = 'buttons.delete';
  @Input({ transform: booleanAttribute }) folds = false;
  @Input({ transform: booleanAttribute }) expanded = true;
  /** The number beside the title shows from so many rows on. */
  @Input() countFrom = 0;
  /** Rows can be added, taken off and put elsewhere. */
  @Input({ transform: booleanAttribute }) enabled = true;
  @Input({ transform: booleanAttribute }) canAdd = true;
  /** Nothing can be done for the moment. */
  @Input({ transform: booleanAttribute }) waits = false;
  /** The key of the row whose page is on its way. */
  @Input() opening?: unknown;
  /** The rows as the record was last read or saved. */
  @Input() stored?: readonly EntityRow[] | null;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- rows of any kind
  @Input() canEdit: boolean | ((row: any) => boolean) = true;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  @Input() canRemove: (row: any) => boolean = () => true;

  @Output() readonly add = new EventEmitter<void>();
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  @Output() readonly edit = new EventEmitter<any>();
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  @Output() readonly remove = new EventEmitter<any>();
  @Output() readonly order = new EventEmitter<{ from: number; to: number }>();

  @ContentChildren(RecordRow) protected readonly templates!: QueryList<RecordRow<EntityRow>>;

  protected readonly id = `rows${++lists}-`;
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly marks = new WeakMap<EntityRow, { stored: unknown; isChanged: boolean }>();
  /** One is being taken off, perhaps after a question: the focus goes to the next one. */
  private leaving?: { at: number; of: number };

  private isWhole = false;
  private growing?: ReturnType<typeof setTimeout>;

  get rows(): readonly EntityRow[] {
    return this.templates.first.recordRow;
  }
  protected get drawn(): readonly EntityRow[] {
    return this.isWhole ? this.rows : this.rows.slice(0, AT_ONCE);
  }
  protected get shownCount(): number | undefined {
    return this.rows.length >= this.countFrom ? this.rows.length : undefined;
  }
  protected get orders(): boolean {
    return this.order.observed && this.enabled && this.rows.length > 1;
  }
  protected edits(row: EntityRow): boolean {
    return typeof this.canEdit === 'function' ? this.canEdit(row) : this.canEdit;
  }
  protected removes(row: EntityRow): boolean {
    return this.remove.observed && this.enabled && this.canRemove(row);
  }

  /** New rows may share their key. */
  protected key = (row: EntityRow): unknown => (row.idreg === NEW && !row.idregNew ? row : rowKey(row));

  protected isChanged(row: EntityRow): boolean {
    if (row.idreg === NEW) return true;
    if (!this.stored) return false;
    const known = this.marks.get(row);
    if (known?.stored === this.stored) return known.isChanged;
    const before = this.stored.find(({ idreg }) => idreg === row.idreg);
    const isChanged = !before || differsFromPristine(before, row);
    this.marks.set(row, { stored: this.stored, isChanged });
    return isChanged;
  }

  private get elements(): HTMLElement[] {
    return [...this.host.querySelectorAll<HTMLElement>('.linked-row')];
  }
  private focus(at: number): void {
    const row = this.elements[at] ?? this.host;
    row.querySelector<HTMLElement>('button:enabled')?.focus();
  }

  ngAfterViewChecked(): void {
    if (!this.isWhole && this.rows.length > AT_ONCE) this.growing ??= setTimeout(() => (this.isWhole = true));
    if (!this.leaving || this.rows.length >= this.leaving.of) return;
    const { at } = this.leaving;
    this.leaving = undefined;
    this.focus(Math.min(at, this.rows.length - 1));
  }

  ngOnDestroy(): void {
    clearTimeout(this.growing);
  }

  /** All rows are one stop for Tab: the one where the focus was last. */
  protected settle(target: EventTarget | null): void {
    const current = (target as Element).closest('.linked-row');
    if (!current) return;
    for (const row of this.elements)
      for (const button of row.querySelectorAll('button')) button.tabIndex = row === current ? 0 : -1;
  }

  protected press(event: KeyboardEvent): void {
    const at = this.elements.indexOf((event.target as Element).closest<HTMLElement>('.linked-row')!);
    if (at < 0) return;
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
    const to = at + step;
    const row = this.rows[at];
    if (event.key === 'Delete' && this.removes(row) && !this.waits) this.takeOff(row, at);
    else if (!step || event.ctrlKey || event.metaKey || event.shiftKey) return;
    else if (!event.altKey && this.rows[to]) this.focus(to);
    else if (this.orders && this.rows[to]) this.move(at, to);
    event.preventDefault();
  }

  protected takeOff(row: EntityRow, at: number): void {
    this.leaving = { at, of: this.rows.length };
    this.remove.emit(row);
  }

  private move(from: number, to: number): void {
    this.order.emit({ from, to });
    setTimeout(() => this.focus(to));
  }

  protected async drag(event: PointerEvent, from: number): Promise<void> {
    event.preventDefault();
    const handle = event.target as Element;
    const own = handle.closest('.section-body');
    const scrolls = !!own && own.scrollHeight > own.clientHeight;
    const scroller = scrolls ? own : await handle.closest('ion-content')?.getScrollElement();
    const to = await dragRow(event, { handle, rows: this.elements, from, scroller });
    if (to !== undefined && to !== from) this.order.emit({ from, to });
  }
}
