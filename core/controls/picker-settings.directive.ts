import { Directive, DoCheck, inject, Input } from '@angular/core';
import { IonDatetime } from '@ionic/angular';

/** What a date-time control lets its pickers offer, and how they look. */
export interface PickerSettings {
  dayValues?: Columns;
  monthValues?: Columns;
  yearValues?: Columns;
  hourValues?: Columns;
  minuteValues?: Columns;
  firstDayOfWeek: number;
  hourCycle: IonDatetime['hourCycle'];
  isDateEnabled?: (isoDate: string) => boolean;
  min?: string;
  max?: string;
  mode?: 'ios' | 'md';
  pickerLocale: string;
  preferWheel?: boolean;
}
/** Allowed values, as comma-separated text or a list. */
export type Columns = IonDatetime['minuteValues'];

type SharedSetting = Exclude<keyof PickerSettings, 'pickerLocale'>;
const SHARED: SharedSetting[] = [
  'dayValues',
  'monthValues',
  'yearValues',
  'hourValues',
  'minuteValues',
  'firstDayOfWeek',
  'hourCycle',
  'isDateEnabled',
  'min',
  'max',
  'mode',
  'preferWheel',
];

/** Hands the settings of a date-time control to one of its pickers, `without` those that are not for it. */
@Directive({ selector: 'ion-datetime[settings]' })
export class PickerSettingsDirective implements DoCheck {
  @Input({ required: true }) settings!: PickerSettings;
  @Input() without: readonly SharedSetting[] = [];

  private readonly picker = inject(IonDatetime);
  private readonly given: Partial<Record<string, unknown>> = {};

  ngDoCheck(): void {
    const { settings, without } = this;
    this.give('color', 'datetime');
    this.give('locale', settings.pickerLocale);
    for (const name of SHARED) if (!without.includes(name)) this.give(name, settings[name]);
  }

  private give(name: SharedSetting | 'color' | 'locale', value: unknown): void {
    if (this.given[name] === value) return;
    this.given[name] = value;
    Object.assign(this.picker, { [name]: value });
  }
}
