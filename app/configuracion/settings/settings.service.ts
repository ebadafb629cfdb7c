import { Injectable } from '@angular/core';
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
    void this.blob.follow<TrackingSettings>('trackingSettings', (value) => (this.trackingSettings = value));
  }
}

/** The settings of bookings as every console holds them. */
@Injectable({ providedIn: 'root' })
export class BookingSettingsService extends AppEntityService {
  bookingSettings?: BookingSettings;

  constructor() {
    super();
    void this.blob.follow<BookingSettings>('bookingSettings', (value) => (this.bookingSettings = value));
  }
}
