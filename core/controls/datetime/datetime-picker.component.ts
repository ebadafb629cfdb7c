import {
  ChangeDetectorRef,
  Component,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  Output,
  ViewChild,
} from '@angular/core';
import { LocalizeService } from '@core/localization/localize.service';
import { TranslatePipe } from '@ngx-translate/core';
import { selectOnEntry } from '../text-field';
import {
  isDayOffered,
  isInRange,
  isTimeOffered,
  stepMinutes,
  type OfferedDates,
  weeksOf,
} from './offered-dates';
import {
  comingHour,
  type DateWords,
  isLongGone,
  type Looks,
  readDate,
  readDateOrTime,
  readTime,
  type Time,
} from './typed-moment';
import { isFarOff, joined, type Moment, now } from '@core/util/wall-clock';

type TimeUnit = 'hour' | 'minute';
/** What the calendar shows, and the least that one chooses in it. */
export type Zoom = 'days' | 'months' | 'years';

/** What a date-time control lets one choose, and how its calendar looks. */
export interface PickerSettings extends OfferedDates {
  firstDayOfWeek: number;
  locale: string;
  /** Times outside `min` and `max` are refused too, not only days. */
  limitsTime?: boolean;
  /** What a date or an hour means that is typed in part. */
  looks?: Looks;
}

interface Day {
  date: Moment;
  spoken: string;
  isOther: boolean;
  isChosen: boolean;
  isTabStop: boolean;
  isToday: boolean;
  isClosed: boolean;
}

const YEARS_SHOWN = 60;
const YEAR = 366;
/** Earlier stands above and later below, as in the calendar. */
const STEPS = [
  { id: 'downTimeHourButton', unit: 'hour', by: -1, label: 'datetime.hourBack' },
  { id: 'downTimeMinuteButton', unit: 'minute', by: -1, label: 'datetime.minutesBack' },
  { id: 'upTimeHourButton', unit: 'hour', by: 1, label: 'datetime.hourForward' },
  { id: 'upTimeMinuteButton', unit: 'minute', by: 1, label: 'datetime.minutesForward' },
] as const;
/** Words in a date that say nothing more. */
const FILLERS = ['de', 'del', 'el', 'of', 'the', 'st', 'nd', 'rd', 'th'];
/** What begins a date that is typed: a figure, or a word such as "mañana". */
export const BEGINS_DATE = /^[\p{L}\d]$/u;
let pickers = 0;

/**
 * A calendar and a clock over one moment: pressed, stepped and typed. Each press and key is worked in and drawn
 * before the next one comes, so that a slow machine stores what a quick one does.
 */
@Component({
  selector: 'datetime-picker',
  imports: [TranslatePipe],
  templateUrl: './datetime-picker.component.html',
})
export class DatetimePickerComponent {
  @Input({ required: true }) of!: PickerSettings;
  /** Left out where there is only a time. */
  @Input() dates?: Zoom;
  @Input() showsTime = false;

  /** What it begins with. From then on the moment is here alone, and nobody's copy can come back late. */
  @Input({ required: true }) set start(moment: Moment) {
    this.chosen = this.shown = moment;
    this.isTyped = this.isTouched = false;
    this.typedDate = this.typedTime = this.refused = this.dotted = undefined;
    this.days = undefined;
  }
  get moment(): Moment {
    return this.chosen;
  }
  /** What was chosen or typed to its end. */
  @Output() readonly momentChange = new EventEmitter<Moment>();
  /** Enter: the user is done. */
  @Output() readonly accepted = new EventEmitter<void>();

  @ViewChild('date') private dateField?: ElementRef<HTMLInputElement>;
  @ViewChild('time') private timeField?: ElementRef<HTMLInputElement>;

  protected readonly steps = STEPS;
  protected readonly isInRange = isInRange;
  protected readonly refusalId = `datetime-refusal-${++pickers}`;
  /** A moment of the month, year or years in sight. */
  protected shown!: Moment;
  protected typedDate?: string;
  protected typedTime?: string;
  /** Somebody has typed here: that is only given up with Escape. */
  isTyped = false;
  /** Something was chosen or typed, if only what stood there. */
  isTouched = false;
  /** What was typed and can't be taken. */
  protected refused?: 'date' | 'time';

  protected readonly selectOnEntry = selectOnEntry;
  private chosen!: Moment;
  private zoomed?: Zoom;
  private days?: Day[][];
  /** The month and the moment that one began to type over: a half typed date must not move them. */
  private typedOver?: { month: Moment; moment: Moment };
  /** "12.01" was taken for an hour: behind it comes another one, so that it was a date. */
  private dotted?: Moment;
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly localize = inject(LocalizeService);
  private readonly redraw = inject(ChangeDetectorRef);

  // What is drawn

  protected get zoom(): Zoom {
    return this.zoomed ?? this.dates ?? 'days';
  }

  protected write(moment: Moment, format: string): string {
    const { locale } = this.of;
    return moment.locale(locale === 'default' ? this.localize.language.isoCode : locale).format(format);
  }

  protected get writtenDate(): string {
    return this.write(this.moment, this.showsTime && isFarOff(this.moment) ? 'ddd L' : 'L');
  }

  protected get weekdays(): { short: string; long: string }[] {
    return weeksOf(this.shown, this.of.firstDayOfWeek)[0].map((day) => ({
      short: this.write(day, 'dd'),
      long: this.write(day, 'dddd'),
    }));
  }

  protected get weeks(): Day[][] {
    return (this.days ??= this.drawDays());
  }

  private drawDays(): Day[][] {
    const today = now();
    const weeks = weeksOf(this.shown, this.of.firstDayOfWeek);
    const isInSight = weeks.flat().some((date) => date.isSame(this.chosen, 'day'));
    const tabStop = isInSight ? this.chosen : this.shown.date(1);
    return weeks.map((week) =>
      week.map((date) => ({
        date,
        spoken: `${this.write(date, 'dddd')}, ${this.write(date, 'LL')}`,
        isOther: !date.isSame(this.shown, 'month'),
        isChosen: date.isSame(this.chosen, 'day'),
        isTabStop: date.isSame(tabStop, 'day'),
        isToday: date.isSame(today, 'day'),
        isClosed: !isDayOffered(date, this.of),
      })),
    );
  }

  protected get months(): Moment[] {
    return Array.from({ length: 12 }, (_month, month) => this.shown.date(1).month(month));
  }

  protected get years(): number[] {
    const year = this.shown.year();
    // The last row is the decade in sight.
    const first = year - (year % 10) - YEARS_SHOWN + 10;
    return Array.from({ length: YEARS_SHOWN }, (_year, at) => first + at);
  }

  private draw(): void {
    this.days = undefined;
    this.redraw.detectChanges();
  }

  // Turning pages

  protected zoomTo(zoom: Zoom): void {
    this.zoomed = zoom;
    this.draw();
    this.focus();
  }

  private turned(by: number): Moment {
    if (this.zoom === 'days') return this.shown.date(1).add(by, 'month');
    return this.shown.date(1).add(this.zoom === 'months' ? by : by * YEARS_SHOWN, 'year');
  }

  protected canTurn(by: number): boolean {
    const { min, max } = this.of;
    return isInRange(this.turned(by), by < 0 ? { min } : { max }, this.zoom === 'days' ? 'month' : 'year');
  }

  protected turn(by: number): void {
    this.shown = this.turned(by);
    this.draw();
  }

  protected chooseYear(year: number): void {
    if (this.dates === 'years') return this.choose(this.onMonth(this.shown.year(year)));
    this.shown = this.shown.date(1).year(year);
    this.zoomTo('months');
  }

  protected chooseMonth(month: Moment): void {
    if (this.dates !== 'days') return this.choose(this.onMonth(month));
    this.shown = month;
    this.zoomTo('days');
  }

  /** The chosen day in another month; its last one where that is too short. */
  private onMonth(month: Moment): Moment {
    return month.date(Math.min(this.chosen.date(), month.daysInMonth()));
  }

  // Choosing

  protected choose(date: Moment): void {
    this.typedDate = undefined;
    if (this.refused === 'date') this.refused = undefined;
    this.take(joined(date, this.chosen));
  }

  private take(moment: Moment): void {
    this.isTouched = true;
    this.chosen = moment;
    this.draw();
    this.momentChange.emit(moment);
  }

  protected onDayKey(event: KeyboardEvent): void {
    const cells = Array.from(this.host.querySelectorAll('.picker-days button'));
    const from = this.weeks.flat()[cells.indexOf(event.target as Element)]?.date;
    if (!from) return;
    if (BEGINS_DATE.test(event.key) && !event.ctrlKey && !event.altKey && !event.metaKey) return this.type();
    if (event.key === 'Enter') {
      // The focus is on the chosen day by itself: Enter on it takes what is there.
      if (!event.repeat && (this.isTyped || !from.isSame(this.chosen, 'day'))) this.choose(from);
      return this.onEnter(event);
    }
    const weekday = (from.day() - this.of.firstDayOfWeek + 7) % 7;
    const month = event.shiftKey ? 12 : 1;
    const to: Record<string, Moment> = {
      ArrowLeft: from.subtract(1, 'day'),
      ArrowRight: from.add(1, 'day'),
      ArrowUp: from.subtract(7, 'day'),
      ArrowDown: from.add(7, 'day'),
      Home: from.subtract(weekday, 'day'),
      End: from.add(6 - weekday, 'day'),
      PageUp: from.subtract(month, 'month'),
      PageDown: from.add(month, 'month'),
    };
    if (!to[event.key]) return;
    event.preventDefault();
    this.walk(from, to[event.key]);
  }

  /** To that day, or the next one beyond it that can be chosen. */
  private walk(from: Moment, to: Moment): void {
    const onwards = to.isAfter(from) ? 1 : -1;
    let day = to;
    for (let tries = 0; tries < YEAR && !isDayOffered(day, this.of); tries++) day = day.add(onwards, 'day');
    if (!isDayOffered(day, this.of)) return;
    this.shown = day;
    this.choose(day);
    this.focus();
  }

  protected stepped(unit: TimeUnit, by: number): Moment {
    const distance = unit === 'minute' ? stepMinutes(this.of.minuteValues) : 1;
    // A step past midnight stays on the same date.
    return joined(this.chosen, this.chosen.add(by * distance, unit));
  }

  protected stepBy(unit: TimeUnit, by: number): void {
    this.typedTime = undefined;
    if (this.refused === 'time') this.refused = undefined;
    const moment = this.stepped(unit, by);
    this.take(this.isTimeOpen(moment) ? moment : this.chosen);
  }

  private isTimeOpen(moment: Moment): boolean {
    return isTimeOffered(moment, this.of) && (!this.of.limitsTime || isInRange(moment, this.of, 'minute'));
  }

  protected onTimeKey(event: KeyboardEvent): void {
    if (event.key === 'Enter') return this.onEnter(event);
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    const field = event.target as HTMLInputElement;
    const { selectionStart: start, selectionEnd: end, value } = field;
    const isInHours = end !== null && end <= value.indexOf(':');
    this.stepBy(isInHours ? 'hour' : 'minute', event.key === 'ArrowUp' ? -1 : 1);
    field.setSelectionRange(start, end);
  }

  /** A key held down says nothing more: it may be the one that opened the picker. */
  protected onEnter(event: Event): void {
    event.preventDefault();
    if (!(event as KeyboardEvent).repeat && this.settle()) this.accepted.emit();
  }

  /** Brings the keyboard to the chosen day, or to the time where there is none. */
  focus(): void {
    const chosen = this.host.querySelector<HTMLElement>(
      '.picker-days [tabindex="0"], :is(.picker-months, .picker-years) [aria-pressed=true]',
    );
    (chosen ?? this.host.querySelector<HTMLElement>('input, .picker-dates button'))?.focus();
  }

  // Typing

  /** The key that is just being pressed begins a new date or time. */
  type(): void {
    (this.dateField ?? this.timeField)?.nativeElement.focus();
  }

  protected typeDate(text: string): void {
    this.isTyped = this.isTouched = true;
    this.typedDate = text;
    this.refused = undefined;
    this.typedOver ??= { month: this.shown, moment: this.chosen };
    const moment = this.readTypedDate(text);
    if (moment) this.chosen = this.shown = moment;
    this.draw();
  }

  /** What lies back already, such as the pickup of a trip that is over, is corrected where it lies. */
  private get looks(): Looks {
    const { looks } = this.of;
    return looks === 'ahead' && isLongGone(this.typedOver?.moment ?? this.chosen) ? undefined : looks;
  }

  /** Where a time is asked for as well, an hour can stand in place of the date or behind it. */
  private readTypedDate(text: string, showsTime = this.showsTime): Moment | undefined {
    const { month, moment } = this.typedOver ?? { month: this.shown, moment: this.chosen };
    const { looks } = this;
    const typed = showsTime
      ? readDateOrTime(text, month, this.words, looks)
      : { date: readDate(text, month, this.words, looks) };
    if (!typed?.date && !typed?.time) return undefined;
    if (typed.date && !isDayOffered(typed.date, this.of)) return undefined;
    const day = joined(typed.date ?? moment, moment);
    const at = typed.time ? this.atTime(day, typed.time) : day;
    return at && looks === 'ahead' && !typed.date ? comingHour(at) : at;
  }

  protected typeTime(text: string): void {
    this.isTyped = this.isTouched = true;
    if (this.dotted) this.chosen = this.shown = joined(this.dotted, this.chosen);
    this.dotted = undefined;
    this.typedOver ??= { month: this.shown, moment: this.chosen };
    this.typedTime = text;
    this.refused = undefined;
    const time = this.readTyped(text);
    if (time) this.chosen = this.shown = time;
    this.draw();
  }

  private readTyped(text: string): Moment | undefined {
    const time = readTime(text);
    const at = time && this.atTime(this.typedOver?.moment ?? this.chosen, time);
    return at && this.dates && this.looks === 'ahead' ? comingHour(at) : at;
  }

  private atTime(day: Moment, { hour, minute }: Time): Moment | undefined {
    const moment = day.hour(hour).minute(minute).second(0);
    return this.isTimeOpen(moment) ? moment : undefined;
  }

  private get words(): DateWords {
    const sample = this.write(this.shown.year(2000).month(10).date(22), 'L');
    const { locale } = this.of;
    const soon = new Intl.RelativeTimeFormat(locale === 'default' ? this.localize.language.isoCode : locale, {
      numeric: 'auto',
    });
    return {
      monthFirst: sample.indexOf('11') < sample.indexOf('22'),
      months: this.months.map((month) => this.write(month, 'MMMM')),
      weekdays: weeksOf(this.shown, 0)[0].map((day) => this.write(day, 'dddd')),
      soon: [0, 1, 2].map((days) => soon.format(days, 'day')),
      others: FILLERS,
    };
  }

  /** Takes what was typed, now that it is complete; false when it can't be read or chosen, which is said. */
  settle(): boolean {
    const { typedDate, typedTime } = this;
    if (typedDate === undefined && typedTime === undefined) return true;
    if (typedDate !== undefined && !this.readTypedDate(typedDate)) this.refused = 'date';
    else if (typedTime !== undefined && !this.readTyped(typedTime)) this.refused = 'time';
    else {
      if (/^\d+[.,]\d+$/.test(typedDate ?? '')) this.dotted = this.readTypedDate(typedDate!, false);
      this.refused = this.typedDate = this.typedTime = this.typedOver = undefined;
      this.momentChange.emit(this.chosen);
    }
    this.draw();
    return !this.refused;
  }
}
