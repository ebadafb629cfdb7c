/*
 * Offers, in an overlay, the calendars of this phone that aren't matched yet, and closes with the
 * one that is tapped. It stores nothing itself: the page that opened it saves the name. The list
 * is read once, when the component starts.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent, IonProgressBar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceCalendar } from '../calendar.model';
import { CalendarsService } from '../calendars.service';

/** The calendars of this phone that get no bookings yet. */
@Component({
  selector: 'app-device-calendars-list',
  imports: [IonContent, IonProgressBar, PageHeader, RowIcon, TranslatePipe],
  styles: `
    p {
      padding: var(--space-4);
    }
  `,
  template: `
    <page-header [page]="this" [title]="'calendars.list' | translate" />
    <ion-content>
      @for (calendar of calendars; track calendar.id) {
        <button type="button" class="plain-row" (click)="close(calendar)">
          <i rowIcon="calendar-outline"></i>
          <span>{{ calendar.name }}</span>
        </button>
      } @empty {
        @if (calendars) {
          <p>{{ 'calendarios.noHayCalendarios' | translate }}</p>
        } @else {
          <ion-progress-bar type="indeterminate" />
        }
      }
    </ion-content>
  `,
})
export class DeviceCalendarsListComponent extends AbstractComponent implements OnInit {
  private readonly service = inject(CalendarsService);
  /**
   * Undefined until the phone has answered, which shows the progress bar. An empty array means
   * that there is nothing to offer, and shows the text instead.
   */
  calendars?: DeviceCalendar[];

  override ngOnInit(): void {
    super.ngOnInit();
    void this.load();
  }

  /**
   * Both sides come from this same phone, so the id can be compared here along with the name.
   */
  isMatched({ id, name }: DeviceCalendar): boolean {
    return this.service.matchedCalendars.some((calendar) => calendar.id === id && calendar.name === name);
  }

  private async load(): Promise<void> {
    // A plugin that refuses gives an empty list, so the progress bar doesn't run on for ever.
    const found = await this.service.getDeviceCalendars();
    // The filter makes a new array, so sorting in place changes nobody else's.
    this.calendars = found
      .filter((calendar) => !this.isMatched(calendar))
      .sort((a, b) => a.name.localeCompare(b.name));
  }
}
