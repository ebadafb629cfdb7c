/*
 * Edits a single value on its own, apart from any form: the presenter fills the inputs and
 * `value`, the pickers' change events rewrite `value`, and closing the modal hands the result
 * back. Between these steps `value` is text in the control's format, while the pickers and the
 * presenter get it as ISO text through `isoValue`. The height of the sheet follows from the window
 * and from which pickers are shown.
 */
import { Component, HostListener, Input } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonDatetime,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import dayjs from 'dayjs';
import {
  datePresentation,
  DatePresentation,
  DatetimeValues,
  hasDatePart,
  hasTimePart,
  offeredMinutes,
  Presentation,
  toIso,
} from './datetime-values';
import { Columns, PickerSettings, PickerSettingsDirective } from './picker-settings.directive';

/**
 * In CSS pixels, as they are compared with the window's inner width and divided by its inner
 * height.
 */
const WIDE = 768;
const TOOLBAR = 44;
const CALENDAR = 400;
const WHEEL = 200;
const MARGIN = 10;

/**
 * A modal editor of one date, time or both, for whoever presents it. Done answers the chosen value as ISO text,
 * Cancel nothing. It keeps the heights at which a bottom sheet shows its toolbar with one or both pickers.
 */
@Component({
  selector: 'datetime-edit',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonDatetime,
    IonHeader,
    IonTitle,
    IonToolbar,
    PickerSettingsDirective,
  ],
  templateUrl: './datetime-edit.component.html',
})
export class DatetimeEditComponent extends AbstractComponent implements PickerSettings {
  @Input() label = '';
  @Input() parseFormat = 'YYYY-MM-DD';
  @Input() cancelText: string = this.translate.instant('buttons.cancel');
  @Input() doneText: string = this.translate.instant('buttons.accept');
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

  value?: string;
  /**
   * Worked out once, from the value at opening, so that a minute outside the allowed ones is still
   * on the wheel.
   */
  protected wheelMinutes: Columns;
  initialBreakpoint = 0;
  breakpoints: number[] = [0, 1];

  /** Every input, and the value, in one record. */
  set initEdition(record: Partial<DatetimeEditComponent>) {
    Object.assign(this, record);
  }

  get hasDatePart(): boolean {
    return hasDatePart(this.presentation);
  }
  get hasTimePart(): boolean {
    return hasTimePart(this.presentation);
  }
  get presentationDate(): DatePresentation | undefined {
    return datePresentation(this.presentation);
  }
  get pickerLocale(): string {
    return this.locale === 'default' ? this.localize.language.isoCode : this.locale;
  }
  /**
   * Reads strictly in the control's format first; a text that doesn't fit, such as a full ISO
   * value where 'YYYY-MM-DD' is expected, is left to dayjs's own parsing. Without a value it is
   * the present moment.
   */
  get isoValue(): string {
    const { readingFormat } = this.values;
    const read = this.value ? dayjs(this.value, readingFormat, true) : dayjs();
    return toIso(read.isValid() ? read : this.value);
  }
  private get values(): DatetimeValues {
    return new DatetimeValues(this.presentation, this.parseFormat);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.calculateBreakpoints();
    this.wheelMinutes = offeredMinutes(this.minuteValues, this.isoValue);
  }

  /**
   * Turns pixel heights into shares of the window. At a height of 1000 both pickers need 44 + 400
   * + 200 + 10 = 654, so 0.654; the date alone needs 0.454 and the time alone 0.254. The fixed
   * shares serve when the height is 0. The initial breakpoint is taken from the same shares,
   * because Ionic expects it among the breakpoints.
   */
  @HostListener('window:resize') calculateBreakpoints(): void {
    if (window.innerWidth >= WIDE) {
      this.initialBreakpoint = 1;
      this.breakpoints = [0, 1];
      return;
    }
    const share = (height: number, unknown: number) =>
      window.innerHeight ? height / window.innerHeight : unknown;
    const both = share(TOOLBAR + CALENDAR + WHEEL + MARGIN, 0.77);
    const date = share(TOOLBAR + CALENDAR + MARGIN, 0.6);
    const time = share(TOOLBAR + WHEEL + MARGIN, 0.3);
    this.initialBreakpoint = !this.hasTimePart ? date : this.hasDatePart ? both : time;
    this.breakpoints = [0, time, date, both, 1];
  }

  /**
   * An event without a value changes nothing. With a time part the old time is kept: 10:32 on the
   * 14th and a pick of the 15th give the 15th at 10:32.
   */
  onDateChange(event: Event): void {
    const picked = (event as CustomEvent<{ value?: string }>).detail.value;
    if (!picked) return;
    this.value = this.hasTimePart
      ? this.values.combine(picked, this.isoValue)
      : dayjs(picked).format(this.parseFormat);
  }

  onTimeChange(event: Event): void {
    const picked = (event as CustomEvent<{ value?: string }>).detail.value;
    if (!picked) return;
    // A time alone is stored with its date, as 'HH:mm' is read as 'YYYY-MM-DD HH:mm'; without the
    // date the strict reading in `isoValue` would fail.
    this.value = this.hasDatePart
      ? this.values.combine(this.isoValue, picked)
      : dayjs(picked).format(this.values.readingFormat);
  }

  /**
   * Done without any pick answers the present moment if there was no value, so the presenter can
   * tell it from Cancel, which passes no data.
   */
  async done(): Promise<void> {
    await this.modalCtrl.dismiss(this.isoValue);
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }
}
