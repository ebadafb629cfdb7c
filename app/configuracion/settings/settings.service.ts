import { inject, Injectable } from '@angular/core';
import { BlobService } from '@core/api/blob.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { BookingSettings, TrackingSettings } from './settings.model';

/** The least that a settings page needs. */
@Injectable({ providedIn: 'root' })
export class DashboardSettingsService extends AppEntityService {}

/** The settings by which the back-end follows vehicles, with the ranges that it allows for each. */
@Injectable({ providedIn: 'root' })
export class TrackingSettingsService extends AppEntityService {
  trackingSettings?: TrackingSettings;

  constructor() {
    super();
    void this.blob.get<TrackingSettings>('trackingSettings').then((live) => {
      this.subscriptions.push(live.subscribe((value) => (this.trackingSettings = value)));
    });
  }
}

/** The settings of bookings as every console holds them. */
@Injectable({ providedIn: 'root' })
export class BookingSettingsService extends AppEntityService {
  override readonly blob = inject(BlobService);
  bookingSettings?: BookingSettings;

  constructor() {
    super();
    void this.blob.get<BookingSettings>('bookingSettings').then((live) => {
      this.subscriptions.push(live.subscribe((value) => (this.bookingSettings = value)));
    });
  }
}
