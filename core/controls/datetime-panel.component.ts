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
import { addIcons } from 'ionicons';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { DatetimeComponent } from './datetime.component';

addIcons({ chevronDown, chevronUp });

/** The pickers of one date-time control. Nothing reaches the form until Done. */
@Component({
  selector: 'datetime-panel',
  imports: [IonButton, IonButtons, IonContent, IonDatetime, IonHeader, IonIcon, IonTitle, IonToolbar],
  templateUrl: './datetime-panel.component.html',
})
export class DatetimePanelComponent {
  @Input({ required: true }) of!: DatetimeComponent;
}
