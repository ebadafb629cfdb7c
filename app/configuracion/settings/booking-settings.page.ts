/*
 * Edits the booking settings that are plain values, of which the template shows three as toggles,
 * and links to the pages that hold the lists of towns. A save passes through saving(), which
 * remembers the row that goes out; saveRow() then publishes that row, laid over the settings
 * already held, to whoever follows them.
 */
import { Component, inject } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import type { EntityRow } from '@core/entity/entity-schema';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { IonIcon, IonItem, IonLabel } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { settingsSchema } from './settings-schema';
import type { BookingSettings } from './settings.model';
import { BookingSettingsService } from './settings.service';

/**
 * Each name becomes a control with no validator and no starting value, also the seven for which
 * the template has no field.
 */
const FIELDS = [
  'metrosDistanciaParada',
  'minutosUmbralCreacion',
  'minutosUmbralCancelacion',
  'horasUmbralAnularPago',
  'metrosDistanciaMinima',
  'maxVehiculos',
  'validarDireccionesParaAbonado',
  'usarPrecioCerradoParaAbonado',
  'usarTarifaParaCargoPasajero',
  'mostrarImportesAbonado',
] as const;

@Component({
  selector: 'app-booking-settings',
  imports: [...RecordParts, IonIcon, IonItem, IonLabel, TranslatePipe],
  template: `
    <record-frame [record]="this" [showDelete]="false">
      <record-section title="booking.settings">
        <p class="hint">{{ 'booking.settings_text' | translate }}</p>
        <app-toggle
          formControlName="usarTarifaParaCargoPasajero"
          label="bookingSettings.usarTarifaParaCargoPasajero"
        />
        <p class="hint">{{ 'bookingSettings.usarTarifaParaCargoPasajero_text' | translate }}</p>
        <app-toggle
          formControlName="usarPrecioCerradoParaAbonado"
          label="bookingSettings.usarPrecioCerradoParaAbonado"
        />
        <p class="hint">{{ 'bookingSettings.usarPrecioCerradoParaAbonado_text' | translate }}</p>
        <app-toggle formControlName="mostrarImportesAbonado" label="bookingSettings.mostrarImportesAbonado" />
        <p class="hint">{{ 'bookingSettings.mostrarImportesAbonado_text' | translate }}</p>
      </record-section>
      <record-section>
        @for (rule of townRules; track rule.route) {
          <ion-item button lines="none" [disabled]="hasChanges" (click)="navigate([rule.route])">
            <ion-icon slot="start" name="lock-closed" aria-hidden="true" />
            <ion-label>{{ rule.text | translate }}</ion-label>
          </ion-item>
        }
      </record-section>
    </record-frame>
  `,
})
export class BookingSettingsPage extends AbstractDetailComponent {
  override readonly service = inject(BookingSettingsService);
  /**
   * The controls are made from FIELDS, so a name added there becomes part of the form without
   * another change here.
   */
  override readonly schema = settingsSchema(
    'bookingSettings',
    new FormGroup(Object.fromEntries(FIELDS.map((field) => [field, new FormControl()]))),
  );
  /**
   * The template disables these links while hasChanges is true, so that nobody leaves the page
   * with a toggle still unsaved.
   */
  readonly townRules = [
    { route: '/booking-reservas-permitidas', text: 'bookingSetting.reservas_permitidas' },
    { route: '/booking-solicitudes-permitidas', text: 'bookingSetting.solicitudes_permitidas' },
    { route: '/booking-entre-restringidas', text: 'bookingSetting.entre_poblaciones_restringidas' },
  ];

  /**
   * Undefined until the service has received a value; spreading undefined in saveRow adds nothing
   * and raises no error.
   */
  get bookingSettings(): BookingSettings | undefined {
    return this.service.bookingSettings;
  }

  /**
   * Empty before the first save, so that the merge in saveRow has something to spread.
   */
  private sent: BookingSettings = {};
  /**
   * Remembers the row here because saveRow may be called without one, and its answer may be just a
   * number or undefined.
   */
  override saving(row: EntityRow): EntityRow {
    return (this.sent = row as BookingSettings);
  }

  /** Trips and bookings in this console take the new values at once, and keep what this page doesn't know. */
  override async saveRow(
    row?: EntityRow | null,
    options?: SaveRowOptions,
  ): Promise<EntityRow | number | undefined> {
    // Awaited before anything is published: if the save rejects, the error leaves from here and
    // the followers keep the old values.
    const answer = await super.saveRow(row, options);
    // The later spread wins. With maxVehiculos 4 and a list of towns held, and maxVehiculos 6
    // sent, followers get 6 and the same list.
    this.service.blob.updated.next({
      key: 'bookingSettings',
      value: { ...this.bookingSettings, ...this.sent },
    });
    return answer;
  }
}
