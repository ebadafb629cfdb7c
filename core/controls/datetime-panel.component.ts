/*
 * Keeps no state of its own: the control that opens the panel passes itself as `of`, and holds the
 * picked date, the picked time and the minutes on offer. What stands here is fixed data for the
 * template, namely the step buttons and the settings that the time wheel leaves out.
 */
import { Component, Input } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonDatetime,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { DatetimeComponent } from './datetime.component';
import { PickerSettingsDirective } from './picker-settings.directive';

// Registers the icons when the module loads, so that ion-icon finds them by name.
addIcons({ chevronDown, chevronUp });

/**
 * `as const` keeps each unit a literal, as the control's upTime and downTime take just 'hour' or
 * 'minute'.
 */
const STEPS = [
  { id: 'downTimeHourButton', unit: 'hour', up: false, label: 'datetime.hourBack' },
  { id: 'downTimeMinuteButton', unit: 'minute', up: false, label: 'datetime.minutesBack' },
  { id: 'upTimeHourButton', unit: 'hour', up: true, label: 'datetime.hourForward' },
  { id: 'upTimeMinuteButton', unit: 'minute', up: true, label: 'datetime.minutesForward' },
] as const;

/** The pickers of one date-time control. Nothing reaches the form until Done. */
@Component({
  selector: 'datetime-panel',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonDatetime,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    PickerSettingsDirective,
    TranslatePipe,
  ],
  templateUrl: './datetime-panel.component.html',
})
export class DatetimePanelComponent {
  /**
   * Imported as a type alone, because the control itself imports this panel.
   */
  @Input({ required: true }) of!: DatetimeComponent;
  protected readonly steps = STEPS;
  /** The date has its own picker, and the minutes their own list. */
  protected readonly notForTheWheel = ['dayValues', 'min', 'max', 'minuteValues'] as const;
}
