/*
 * Holds the settings that a date-time picker reads and turns its moment into the answer of a modal
 * window. The presenter hands over all inputs in one record, whose value is parsed into a starting
 * moment. That moment counts until the picker is in the view; from then on the picker's own is the
 * one read. Sheet heights are worked out at init and again at each resize of the window.
 */
import { Component, HostListener, Input, ViewChild } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { DatetimePickerComponent, type PickerSettings } from './datetime-picker.component';
import type { Columns } from './offered-dates';
import { datesOf, hasDatePart, hasTimePart, type Presentation } from './presentation';
import { isoOf, type Moment, now, readMoment } from '@core/util/wall-clock';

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
  imports: [DatetimePickerComponent, IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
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
  @Input() hourCycle = 'h23';
  @Input() isDateEnabled?: (isoDate: string) => boolean;
  @Input() locale = 'default';
  @Input() min?: string;
  @Input() max?: string;
  @Input() presentation: Presentation = 'date';

  @ViewChild(DatetimePickerComponent) private picker?: DatetimePickerComponent;

  /**
   * Makes the picker compare times with min and max to the minute, where otherwise only days are
   * held to them.
   */
  readonly limitsTime = true;
  initialBreakpoint = 0;
  breakpoints: number[] = [0, 1];
  protected start: Moment = now();

  private get moment(): Moment {
    return this.picker?.moment ?? this.start;
  }
  /** The working value, in `parseFormat`. */
  get value(): string {
    return this.moment.format(this.parseFormat);
  }

  /** Every input, and the value, in one record. */
  set initEdition({ value, ...inputs }: Partial<DatetimeEditComponent>) {
    // The value is taken out first because it has only a getter here, and assigning it would
    // throw. The inputs go in before the value is read, since reading needs the new parseFormat.
    Object.assign(this, inputs);
    const moment = value ? readMoment(value, this.parseFormat) : undefined;
    // A missing or unreadable value begins at the present instead of failing.
    this.start = moment?.isValid() ? moment : now();
  }

  protected get dates() {
    return datesOf(this.presentation);
  }
  get hasDatePart(): boolean {
    return hasDatePart(this.presentation);
  }
  get hasTimePart(): boolean {
    return hasTimePart(this.presentation);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.calculateBreakpoints();
  }

  @HostListener('window:resize') calculateBreakpoints(): void {
    if (window.innerWidth >= WIDE) {
      this.initialBreakpoint = 1;
      this.breakpoints = [0, 1];
      return;
    }
    // A window height of 0 would divide to Infinity, so a fixed share stands in.
    const share = (height: number, unknown: number) =>
      window.innerHeight ? height / window.innerHeight : unknown;
    const both = share(TOOLBAR + CALENDAR + WHEEL + MARGIN, 0.77);
    const date = share(TOOLBAR + CALENDAR + MARGIN, 0.6);
    const time = share(TOOLBAR + WHEEL + MARGIN, 0.3);
    // The opening height has to be one of the breakpoints, so both come from the same three
    // shares. At a height of 1000, a time alone opens at 254 / 1000 = 0.254.
    this.initialBreakpoint = !this.hasTimePart ? date : this.hasDatePart ? both : time;
    this.breakpoints = [0, time, date, both, 1];
  }

  async done(): Promise<void> {
    // Typed text that can't be read or chosen makes settle answer false, and the window stays open
    // with the refusal shown. Without a picker there is nothing to settle.
    if (this.picker?.settle() ?? true) await this.close(isoOf(this.moment));
  }

  async cancel(): Promise<void> {
    await this.close();
  }
}
