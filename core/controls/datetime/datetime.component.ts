import {
  booleanAttribute,
  ChangeDetectorRef,
  Component,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  Output,
  ViewChild,
} from '@angular/core';
import type { ValidationErrors, Validator } from '@angular/forms';
import { NavigationStart } from '@angular/router';
import type { CssClasses } from '@core/base/form-fields';
import { isReversed } from '@core/util/validators';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import type { Subscription } from 'rxjs';
import { AbstractControl, HIDE_BINDING, refusesUnreadable, valueAccessor } from '../abstract-control';
import { controlEvent } from '../control-event';
import { ControlRowComponent } from '../control-row.component';
import { BEGINS_DATE, DatetimePickerComponent, type PickerSettings } from './datetime-picker.component';
import type { Looks } from './typed-moment';
import { makeWay } from './make-way';
import type { Columns } from './offered-dates';
import { datesOf, hasDatePart, hasTimePart, type Presentation } from './presentation';
import {
  asWritten,
  existing,
  isFarOff,
  isoOf,
  type Moment,
  momentOf,
  now,
  readMoment,
} from '@core/util/wall-clock';

const EDGE = 8;
/** What is pressed through the layer around the panel: somebody waits at the other end. */
const URGENT = '[data-urgent]';
/** Milliseconds in which the kit's buttons are drawn anew. */
const BUTTONS_DRAWN_AFTER_MS = 50;
const TAB_STOPS = ':is(button, input):not(:disabled, [tabindex="-1"])';

/** A date, a time or both, as text in the form: pressed or typed in a panel over the screen or under the row. */
@Component({
  selector: 'app-datetime',
  imports: [ControlRowComponent, DatetimePickerComponent, ErrorMessageComponent, ExpandButtonComponent],
  providers: [valueAccessor(() => DatetimeComponent), refusesUnreadable(() => DatetimeComponent)],
  viewProviders: [HIDE_BINDING],
  templateUrl: './datetime.component.html',
})
export class DatetimeComponent extends AbstractControl<string> implements PickerSettings, Validator {
  @Input() displayDateFormat = 'LL';
  @Input() displayTimeFormat = 'HH:mm';
  /** The format of the value in the form. */
  @Input() parseFormat = 'YYYY-MM-DD';
  /** Plain text, without a picker. */
  @Input({ transform: booleanAttribute }) readOnly = false;
  @Input({ transform: booleanAttribute }) showExpand = false;
  @Input() align: 'left' | 'right' = 'left';
  @Input() presentedAs: 'modal-sheet' | 'popover' | 'in-line' = 'modal-sheet';
  @Input() position?: 'fixed' | 'floating' | 'stacked';
  @Input() cancelText = this.textOf('buttons.cancel');
  @Input() clearText = this.textOf('buttons.clear');
  @Input() doneText = this.textOf('buttons.accept');
  @Input() dayValues?: Columns;
  @Input() monthValues?: Columns;
  @Input() yearValues?: Columns;
  @Input() hourValues?: Columns;
  @Input() minuteValues?: Columns;
  @Input() firstDayOfWeek = 1;
  @Input() isDateEnabled?: (isoDate: string) => boolean;
  @Input() locale = 'default';
  @Input() min?: string;
  /** Where the range begins that ends with this field: before it nothing is valid. */
  @Input() set from(from: string | null | undefined) {
    if (from === this.beginsAt) return;
    this.beginsAt = from;
    this.validityChanged();
  }
  @Input() max?: string;
  /** Where the field's dates lie: "0030" typed before midnight is tomorrow's where it looks ahead. */
  @Input() looks?: Looks;
  @Input() presentation: Presentation = 'date';
  /** Of the in-line picker alone; with its own buttons nothing reaches the form before "done". */
  @Input({ transform: booleanAttribute }) readonly = false;
  /** For a date that there may not be. */
  @Input({ transform: booleanAttribute }) showClearButton = false;
  @Input({ transform: booleanAttribute }) showDefaultButtons = false;
  // Looks of other pickers: this one has a single look.
  @Input() name?: string;
  @Input() hourCycle = 'h23';
  @Input({ transform: booleanAttribute }) preferWheel = false;
  @Input({ transform: booleanAttribute }) showDefaultTitle = false;
  @Input({ transform: booleanAttribute }) showDefaultTimeLabel = false;
  @Input() size = 'fixed';

  /** An edit was given up. */
  @Output() readonly ionCancel = new EventEmitter<Event>();

  /** Somebody has done with the field, in the very event: the next key may be for another one. */
  @Output() readonly accepted = new EventEmitter<void>();

  @ViewChild('layer') private layer?: ElementRef<HTMLElement>;
  @ViewChild(DatetimePickerComponent) private picker?: DatetimePickerComponent;

  override color?: string = 'highlight';
  /** The value as one reads it; the time can be drawn larger. */
  shownDate = '';
  shownTime = '';
  /** A picker is open. */
  editing = false;
  /** What the picker begins with. */
  protected beginning: Moment = now();
  /** The part that the in-line picker shows. */
  protected inlineView: 'date' | 'time' = 'date';
  protected pressed: EventTarget | null = null;
  private beginsAt?: string | null;
  /** What was taken in place of an hour that the clocks leave out. */
  private replacing?: string;
  private readonly redraw = inject(ChangeDetectorRef);
  private leaving?: Subscription;
  private stopMakingWay?: () => void;

  get hasDatePart(): boolean {
    return hasDatePart(this.presentation);
  }
  get hasTimePart(): boolean {
    return hasTimePart(this.presentation);
  }
  get hasBothParts(): boolean {
    return this.hasDatePart && this.hasTimePart;
  }
  protected get dates() {
    return datesOf(this.presentation);
  }
  get splitDateAndTime(): boolean {
    return this.presentedAs === 'in-line';
  }
  get displayValue(): string {
    return [this.shownDate, this.shownTime].filter(Boolean).join(' ');
  }
  override get isLocked(): boolean {
    return this.disabled || this.readOnly;
  }

  override ngOnDestroy(): void {
    this.dismiss();
    super.ngOnDestroy();
  }

  /** Follows the form from the start; there is no text to show before the first model value. */
  protected override start(): void {
    this.subscribeFormControlChanges();
  }

  /** The row keeps its own colours. */
  protected override propagateColor(): void {}

  override cssError(): CssClasses | null {
    const classes = super.cssError();
    return this.disabled ? { ...classes, 'item-disabled': true } : classes;
  }

  /** The control is disabled through its inputs alone. */
  override setDisabledState(): void {}

  // The range that it ends

  get isBeforeRange(): boolean {
    return isReversed(this.beginsAt, this.value);
  }

  protected get isReplaced(): boolean {
    return !!this.replacing && this.value === this.replacing;
  }

  validate(): ValidationErrors | null {
    return this.isBeforeRange && !this.isHidden ? { mismatch: true } : null;
  }

  // The value

  override fromModel(model: unknown): void {
    this.value = model ? String(model) : null;
  }

  override toView(): void {
    [this.shownDate, this.shownTime] = this.written(this.value);
  }

  override textFor(value: unknown): string {
    return this.written(value ? String(value) : null)
      .filter(Boolean)
      .join(' ');
  }

  private written(value: string | null | undefined): [date: string, time: string] {
    const moment = value ? readMoment(value, this.parseFormat) : undefined;
    if (moment && !moment.isValid()) return [value!, ''];
    const write = (part: boolean, format: string) =>
      moment && part ? moment.locale(this.localize.language.isoCode).format(format) : '';
    const isFar = this.hasBothParts && moment && isFarOff(moment);
    const dateFormat = isFar ? `dddd, ${this.displayDateFormat}` : this.displayDateFormat;
    return [write(this.hasDatePart, dateFormat), write(this.hasTimePart, this.displayTimeFormat)];
  }

  /** The chosen moment, as ISO text, in the format of the form. */
  override fromView(chosen: unknown): void {
    const moment = asWritten(chosen as string);
    const real = this.hasBothParts ? existing(moment) : moment;
    this.value = real.format(this.parseFormat);
    this.replacing = real.isSame(moment) ? undefined : this.value;
  }

  override toModel(): void {
    super.toModel();
    this.toView();
  }

  /** An empty value is none that was chosen. */
  override onIonChange(event: Event): void {
    if (this.viewValue(event)) super.onIonChange(event);
  }

  private get valueMoment(): Moment | undefined {
    const moment = this.value ? readMoment(this.value, this.parseFormat) : undefined;
    return moment?.isValid() ? moment : undefined;
  }

  /** What the picker begins with: the value, or the present within the limits. */
  private firstMoment(): Moment {
    const value = this.valueMoment;
    if (value) return value;
    const { min, max } = this;
    const present = readMoment(now().format(this.parseFormat), this.parseFormat);
    if (min && present.isBefore(momentOf(min), 'day')) return momentOf(min);
    return max && present.isAfter(momentOf(max), 'day') ? momentOf(max) : present;
  }

  private choose(moment: Moment): void {
    this.isFocused = true;
    this.onIonChange(controlEvent('ionChange', { value: isoOf(moment), presentation: this.presentation }));
  }

  // The panel

  onClick(): void {
    if (this.isLocked || this.editing) return;
    this.beginning = this.firstMoment();
    this.editing = true;
    // At once, so that whoever types on finds it open.
    this.redraw.detectChanges();
    const layer = this.layer?.nativeElement;
    if (!layer) return;
    const show = () => {
      layer.showPopover();
      if (this.presentedAs === 'popover') this.placeBeside(layer.firstElementChild as HTMLElement);
      this.picker?.focus();
    };
    show();
    this.stopMakingWay = makeWay(layer, show);
    this.leaving = this.router.events.subscribe(
      (event) => event instanceof NavigationStart && this.dismiss(),
    );
  }

  /** A figure typed on the field begins a new date or time, a letter a day such as "mañana". */
  protected onKey(event: KeyboardEvent): void {
    // Enter, held down since "done", would open the panel again.
    if (event.repeat && event.key === 'Enter') return event.preventDefault();
    const begins = this.dates === 'days' ? BEGINS_DATE : /^\d$/;
    if (!begins.test(event.key) || event.ctrlKey || event.altKey || event.metaKey) return;
    this.onClick();
    this.picker?.type();
  }

  private get button(): HTMLElement | null {
    return this.elementRef.nativeElement.querySelector('.datetime-button');
  }

  private placeBeside(panel: HTMLElement): void {
    const field = this.elementRef.nativeElement.getBoundingClientRect();
    const { offsetWidth: width, offsetHeight: height } = panel;
    const button = this.button?.getBoundingClientRect() ?? field;
    const left = Math.min(button.left, innerWidth - width - EDGE);
    const below = field.bottom + EDGE / 2;
    const above = field.top - EDGE / 2 - height;
    const top = below + height <= innerHeight ? below : above;
    panel.style.left = `${Math.max(EDGE, left)}px`;
    panel.style.top = `${Math.max(EDGE, Math.min(top, innerHeight - height - EDGE))}px`;
  }

  /**
   * A press beside the panel closes it; one that began inside, to select a text, doesn't. Behind a typed text it is the
   * next thing to do: the text is taken, and what lies under the pointer pressed.
   */
  protected onLayerClick(event: MouseEvent): void {
    event.stopPropagation();
    const layer = this.layer?.nativeElement;
    if (event.target !== layer || this.pressed !== layer) return;
    const under = () => document.elementFromPoint(event.clientX, event.clientY) as HTMLElement | null;
    if (!this.picker?.isTyped) {
      this.dismiss();
      return under()?.closest<HTMLElement>(URGENT)?.click();
    }
    this.done();
    if (this.editing) return;
    // "Save" can be pressed once it has been drawn with the change.
    this.later(BUTTONS_DRAWN_AFTER_MS, () => {
      under()?.focus();
      under()?.click();
    });
  }

  /** The page's own keys rest, and Tab goes round in the panel. */
  protected onLayerKey(event: KeyboardEvent): void {
    event.stopPropagation();
    if (event.key === 'Escape') return this.dismiss();
    if (event.key !== 'Tab') return;
    const stops = this.layer?.nativeElement.querySelectorAll<HTMLElement>(TAB_STOPS);
    if (!stops?.length) return;
    const ends = [stops[0], stops[stops.length - 1]];
    const [from, to] = event.shiftKey ? ends : ends.reverse();
    if (event.target !== from) return;
    event.preventDefault();
    to.focus();
  }

  protected get panelSize(): string {
    if (this.hasBothParts) return 'both-parts';
    return this.hasDatePart ? 'date-only' : 'time-only';
  }

  dismiss(): void {
    if (!this.editing) return;
    this.stopMakingWay?.();
    this.leaving?.unsubscribe();
    this.editing = false;
    const layer = this.layer?.nativeElement;
    if (!layer?.isConnected) return;
    const hadFocus = layer.contains(document.activeElement);
    layer.hidePopover();
    if (hadFocus) this.button?.focus();
  }

  done(): void {
    if (!this.picker?.settle()) return;
    const { isTouched, moment } = this.picker;
    this.dismiss();
    // Somebody else may have moved the date since the panel opened.
    const kept = isTouched ? undefined : this.valueMoment;
    this.choose(kept ?? moment);
    if (kept) this.lastValue = this.value;
    // What the page has made of the change in the meantime is what the form holds.
    this.later(0, () => {
      this.isFocused = false;
      if (this.formControl) this.writeValue(this.formControl.value);
    });
    this.accepted.emit();
  }

  cancel(): void {
    this.dismiss();
    this.ionCancel.emit(controlEvent('ionCancel', { value: this.value }));
  }

  // The picker under the row

  onDateClick(): void {
    this.toggleView('date');
  }

  onTimeClick(): void {
    this.toggleView('time');
  }

  onExpandButtonClick(): void {
    if (this.splitDateAndTime && !this.isLocked) this.toggleView(this.hasDatePart ? 'date' : 'time');
  }

  private toggleView(view: 'date' | 'time'): void {
    if (this.editing && this.inlineView === view && !this.showDefaultButtons) return this.dismiss();
    this.beginning = this.firstMoment();
    this.inlineView = view;
    this.editing = true;
    this.redraw.detectChanges();
    this.picker?.focus();
  }

  protected onInlineChange(moment: Moment): void {
    if (!this.showDefaultButtons) this.choose(moment);
  }

  override get canClear(): boolean {
    return this.showClearButton && !this.splitDateAndTime && !this.isLocked && !!this.value;
  }
  override clear(): void {
    super.clear();
    this.dismiss();
  }

  protected onFocusIn(event: FocusEvent): void {
    if (!this.isFocused) this.onIonFocus(event);
  }

  /** Moving about between field and picker isn't leaving them. */
  protected onFocusOut(event: FocusEvent): void {
    if (this.elementRef.nativeElement.contains(event.relatedTarget as Node | null)) return;
    this.onIonBlur(event);
    this.dismiss();
  }
}
