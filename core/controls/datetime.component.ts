/*
 * Connects a text value in the form with Ionic's date and time pickers. A form value comes in
 * through `fromModel` and `toView`, which fill the display text and two ISO values, one for each
 * picker. In the panel, picks move just those ISO values, and `done` sends the result through
 * `onIonChange` to the form; the picker under the row sends each pick there directly. While a
 * finished choice is on its way, the control counts as focused and doesn't listen to the form, and
 * `closed` restores both.
 */
import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { showOverlay } from '@core/base/show-overlay';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { ExpandedDirective } from '@core/widgets/expanded.directive';
import { IonDatetime } from '@ionic/angular';
import dayjs from 'dayjs';
import { AbstractControl, HIDE_BINDING, valueAccessor } from './abstract-control';
import { controlEvent } from './control-event';
import { ControlRowComponent } from './control-row.component';
import { DatetimePanelComponent } from './datetime-panel.component';
import {
  datePresentation,
  DatePresentation,
  DatetimeValues,
  hasDatePart,
  hasTimePart,
  minuteStep,
  offeredMinutes,
  Presentation,
  toIso,
} from './datetime-values';
import { Columns, PickerSettings, PickerSettingsDirective } from './picker-settings.directive';

type TimeUnit = 'hour' | 'minute';

const PANEL_CLASS = 'datetime-panel';

/** A date, a time or both, as text in the form and picked in a panel over the screen or under the row. */
@Component({
  selector: 'app-datetime',
  imports: [
    ControlRowComponent,
    ExpandButtonComponent,
    ExpandedDirective,
    IonDatetime,
    PickerSettingsDirective,
  ],
  providers: [valueAccessor(() => DatetimeComponent)],
  viewProviders: [HIDE_BINDING],
  templateUrl: './datetime.component.html',
})
export class DatetimeComponent extends AbstractControl<string> implements PickerSettings {
  @Input() displayDateFormat = 'LL';
  @Input() displayTimeFormat = 'HH:mm';
  /** The format of the value in the form; one blank parts the date half from the time half. */
  @Input() parseFormat = 'YYYY-MM-DD';
  /** Plain text, without a picker. */
  @Input({ transform: booleanAttribute }) readOnly = false;
  @Input({ transform: booleanAttribute }) showExpand = false;
  @Input() align: 'left' | 'right' = 'left';
  @Input() presentedAs: 'modal-sheet' | 'popover' | 'in-line' = 'modal-sheet';
  @Input() name?: string;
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
  @Input() hourCycle: IonDatetime['hourCycle'] = 'h23';
  @Input() isDateEnabled?: (isoDate: string) => boolean;
  @Input() locale = 'default';
  @Input() min?: string;
  @Input() max?: string;
  @Input() presentation: Presentation = 'date';
  /** Of the in-line picker alone. */
  @Input({ transform: booleanAttribute }) readonly = false;
  @Input({ transform: booleanAttribute }) showClearButton = false;
  @Input({ transform: booleanAttribute }) showDefaultButtons = false;
  @Input({ transform: booleanAttribute }) showDefaultTitle = false;
  @Input({ transform: booleanAttribute }) showDefaultTimeLabel = false;
  @Input({ transform: booleanAttribute }) preferWheel = false;
  @Input() size: 'cover' | 'fixed' = 'fixed';

  /** An edit was given up. */
  @Output() readonly ionCancel = new EventEmitter<Event>();

  override color?: string = 'highlight';
  isoDateValue = '';
  isoTimeValue = '';
  displayValue = '';
  /** A picker is open. */
  editing = false;
  /** What the minute wheel of the panel offers. */
  panelMinutes: Columns;
  /** The view of the in-line picker. */
  inlineView: 'date' | 'time' = 'date';

  /**
   * Built anew at each access, so that a changed presentation or format takes effect at once.
   */
  get values(): DatetimeValues {
    return new DatetimeValues(this.presentation, this.parseFormat);
  }
  get hasDatePart(): boolean {
    return hasDatePart(this.presentation);
  }
  get hasTimePart(): boolean {
    return hasTimePart(this.presentation);
  }
  get hasBothParts(): boolean {
    return this.hasDatePart && this.hasTimePart;
  }
  get presentationDate(): DatePresentation | undefined {
    return datePresentation(this.presentation);
  }
  get splitDateAndTime(): boolean {
    return this.presentedAs === 'in-line';
  }
  /**
   * With '0,15,30,45' the minute buttons move by 15, without a list by 1.
   */
  get stepMinutes(): number {
    return minuteStep(this.minuteValues);
  }
  get pickerLocale(): string {
    return this.locale === 'default' ? this.localize.language.isoCode : this.locale;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const device = this.injector.get(DevicePlugin);
    // The answer comes later, so the control starts in its usual mode and may change to 'md'. A
    // failed query leaves the mode as it was.
    void device.isAndroid.then(
      (android) => android && (this.mode = 'md'),
      () => undefined,
    );
  }

  /** Follows the form from the start; there is no text to show before the first model value. */
  protected override start(): void {
    this.subscribeFormControlChanges();
  }

  /** The row keeps its own colours. */
  protected override propagateColor(): void {}

  override cssError(): CssClasses | null {
    const classes = super.cssError();
    // The inherited classes may be null; spreading null adds nothing, so the result is then the
    // disabled class alone.
    return this.disabled ? { ...classes, 'item-disabled': true } : classes;
  }

  /** The control is disabled through its inputs alone. */
  override setDisabledState(): void {}

  override writeValue(model: unknown): void {
    // A write that arrives during an edit would replace what the user is choosing.
    if (this.isFocused) return;
    this.fromModel(model);
    this.toView();
  }

  override fromModel(model: unknown): void {
    // For a time alone, '09:05' is kept here as today's date and '09:05'. Null and other empty
    // values become an empty text.
    this.value = this.values.withDate(model ? String(model) : '');
  }

  override toView(): void {
    this.setIsoAndDisplayValue(this.value ?? '');
  }

  /** The picked moment as text of the control's format. */
  override fromView(picked: unknown): void {
    this.value = dayjs(picked as string).format(this.values.readingFormat);
  }

  /**
   * Unreadable text goes to the form as null. The display is set from the text that is stored and
   * not from the pick, so it can't show more than the form holds: with 'HH:mm' a pick at 09:05:30
   * is stored and shown as 09:05.
   */
  override toModel(): void {
    const model = this.values.model(this.value);
    this.setIsoAndDisplayValue(this.values.withDate(model ?? ''));
    this.change(model);
  }

  /**
   * Both pickers start at the same moment. For an empty text that is the present, so they have
   * somewhere to open, while the display text stays empty.
   */
  setIsoAndDisplayValue(text: string): void {
    this.isoDateValue = this.isoTimeValue = this.values.iso(text);
    this.displayValue = this.joined(this.displayDate(text), this.displayTime(text));
  }

  displayDate(text = this.value): string {
    return this.values.shownDate(text, this.displayDateFormat);
  }

  displayTime(text = this.value): string {
    return this.values.shownTime(text, this.displayTimeFormat);
  }

  private joined(date: string, time: string): string {
    // The no-break space keeps the gap from collapsing in HTML. If one half is empty, the other
    // stands alone.
    return date && time ? `${date} \u00a0 ${time}` : date + time;
  }

  // The panel

  async onClick(event: Event): Promise<void> {
    if (this.disabled || this.readOnly || this.editing) return;
    // Set before anything is awaited, so that a second click can't open a second panel.
    this.editing = true;
    // Renewed at each opening, because the value may have changed to a minute that the list lacks.
    this.panelMinutes = offeredMinutes(this.minuteValues, this.isoTimeValue);
    const panel = {
      component: DatetimePanelComponent,
      componentProps: { of: this },
      htmlAttributes: { role: 'dialog', 'aria-label': this.labelText || this.textOf(this.placeholder) },
    };
    // The popover gets the click event, by which Ionic places it; the modal gets a class for its
    // size instead.
    await showOverlay(this, 'datetime', () =>
      this.presentedAs === 'popover'
        ? this.popoverCtrl.create({ ...panel, event, cssClass: PANEL_CLASS })
        : this.modalCtrl.create({ ...panel, handle: false, cssClass: [PANEL_CLASS, this.panelSize] }),
    );
    // A choice just made reaches the form through two ticks.
    this.later(0, () => this.later(0, () => this.closed()));
  }

  private get panelSize(): string {
    if (this.hasBothParts) return 'both-parts';
    return this.hasDatePart ? 'date-only' : 'time-only';
  }

  /**
   * Has to run after the postponed work of `onIonChange`, which still looks at `isFocused` to mark
   * the field as touched. It also takes up the form subscription that `done` ended.
   */
  private closed(): void {
    this.editing = false;
    this.isFocused = false;
    this.subscribeFormControlChanges();
  }

  private async closePanel(): Promise<void> {
    if (this.presentedAs === 'popover') await this.popoverCtrl.dismiss();
    else await this.modalCtrl.dismiss();
  }

  /**
   * Changes the draft alone. With a time part, the time picked so far is kept: the 15th picked
   * while the time stands at 10:32 gives the 15th at 10:32.
   */
  onDateChange(event: Event): void {
    const picked = this.viewValue(event) as string | null;
    if (!picked) return;
    this.isoDateValue = this.hasTimePart
      ? this.values.isoOfCombined(picked, this.isoTimeValue)
      : this.values.isoOfPicked(picked);
  }

  onTimeChange(event: Event): void {
    const picked = this.viewValue(event) as string | null;
    if (picked) this.pickTime(picked);
  }

  /**
   * Serves the wheel and the step buttons alike. Where there is a date, it comes from the date
   * picker's value, whatever date the picked time carries.
   */
  private pickTime(picked: string): void {
    this.isoTimeValue = this.hasDatePart
      ? this.values.isoOfCombined(this.isoDateValue, picked)
      : this.values.isoOfPicked(picked);
  }

  upTime(unit: TimeUnit): void {
    this.step(unit, 1);
  }

  downTime(unit: TimeUnit): void {
    this.step(unit, -1);
  }

  /** A step past midnight stays on the same date. */
  private step(unit: TimeUnit, direction: 1 | -1): void {
    const distance = unit === 'minute' ? this.stepMinutes : 1;
    // With a date part, 23:45 and a step of 15 minutes reach 00:00 of the next day, of which
    // `pickTime` takes the time alone.
    this.pickTime(toIso(dayjs(this.isoTimeValue).add(direction * distance, unit)));
    // Extends the current list and not the input, so that minutes offered before remain. With
    // '0,30' and 10:32 the list is 0, 30, 32; one step up to 11:02 makes it 0, 2, 30, 32.
    this.panelMinutes = offeredMinutes(this.panelMinutes, this.isoTimeValue);
  }

  done(): void {
    void this.closePanel();
    // With both parts, each picker's value counts for its own half alone, and the two are joined
    // here.
    const value = this.hasBothParts
      ? this.values.isoOfCombined(this.isoDateValue, this.isoTimeValue)
      : this.hasDatePart
        ? this.isoDateValue
        : this.isoTimeValue;
    // Both must come before `onIonChange`: the control's own write shouldn't come back through the
    // form subscription, and the focus mark makes the postponed step report the field as touched.
    this.unsubscribeFormControlChanges();
    this.isFocused = true;
    this.onIonChange(controlEvent('ionChange', { value, presentation: this.presentation }));
  }

  cancel(): void {
    void this.closePanel();
    this.giveUp();
  }

  private giveUp(): void {
    // The event carries the value that the control holds. Picks in the panel haven't touched it,
    // as they change the ISO values alone.
    this.ionCancel.emit(controlEvent('ionCancel', { value: this.value }));
    this.editing = false;
  }

  /**
   * The value is read from the event at once, the rest waits a tick. The order then matters:
   * `fromView` sets the text that `toModel` stores, and the page is told last, when the value is
   * in place.
   */
  override onIonChange(event: Event): void {
    const picked = this.viewValue(event);
    if (!picked) return;
    this.later(0, () => {
      this.fromView(picked);
      this.toModel();
      if (this.isFocused) this.touched();
      this.emitIonChangeEvent(event);
    });
  }

  // The picker under the row

  get inlinePresentation(): Presentation | undefined {
    // The date view leaves out the time, so 'date-time' shows as 'date', and the time gets a view
    // of its own.
    return this.inlineView === 'time' ? 'time' : this.presentationDate;
  }

  onDateClick(): void {
    this.toggleView('date');
  }

  onTimeClick(): void {
    this.toggleView('time');
  }

  onExpandButtonClick(): void {
    if (this.splitDateAndTime) this.toggleView(this.hasDatePart ? 'date' : 'time');
  }

  private toggleView(view: 'date' | 'time'): void {
    // A second click on the same half closes the picker, one on the other half switches the view.
    // With the default buttons a click doesn't close it.
    if (this.editing && this.inlineView === view && !this.showDefaultButtons) this.dismiss();
    else this.present(view);
  }

  present(view: 'date' | 'time'): void {
    this.inlineView = view;
    this.editing = true;
  }

  dismiss(): void {
    this.editing = false;
  }

  onInlineChange(event: Event): void {
    // Ionic's events bubble. Without this the page would hear the picker's own change besides the
    // one that the control sends.
    event.stopPropagation();
    const picked = this.viewValue(event) as string | null;
    if (!picked) return;
    // A pick in the date view would otherwise replace the time that is set. Outside the panel
    // `isoDateValue` carries that time too, so 10:32 on the 14th and a pick of the 15th give the
    // 15th at 10:32.
    const keepsTime = this.inlineView === 'date' && this.hasTimePart;
    const value = keepsTime ? this.values.isoOfCombined(picked, this.isoDateValue) : picked;
    this.onIonChange(controlEvent('ionChange', { value, presentation: this.inlinePresentation }));
  }

  onInlineCancel(event: Event): void {
    event.stopPropagation();
    this.giveUp();
  }

  override onIonBlur(event: Event): void {
    super.onIonBlur(event);
    // The focus is looked at a tick later, so that one that has come back to the control by then
    // keeps the picker open.
    this.later(0, () => {
      if (!this.isFocused) this.editing = false;
    });
  }
}
