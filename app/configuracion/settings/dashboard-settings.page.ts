/*
 * Edits which parts of the dashboard are shown and by what the statistics are grouped. The form is
 * nested as the record is: each section of the template names a group, and the controls inside it
 * are looked up in that group. Loading and saving stay with the base class, which gets just a
 * service and a schema from here.
 */
import { Component, inject } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { TranslatePipe } from '@ngx-translate/core';
import { settingsSchema } from './settings-schema';
import { DashboardSettingsService } from './settings.service';

/**
 * A function and not a constant, because situacionFlota and servicios each need a group of their
 * own; with a shared one, switching one toggle would switch the other.
 */
const show = () => new FormGroup({ show: new FormControl(false) });

@Component({
  selector: 'app-dashboard-settings',
  imports: [...RecordParts, TranslatePipe],
  template: `
    <record-frame [record]="this" [showDelete]="false">
      <record-section title="dashboard.estadisticas" formGroupName="estadisticas">
        <app-toggle formControlName="show" label="dashboard.estadisticas_show" />
        <app-select
          formControlName="groupBy"
          label="dashboard.routes_groupBy"
          required
          [options]="[{ value: 'idPayment', display: 'dashboard.groupBy_idPayment' }]"
        />
        <p class="hint">
          <b>{{ 'dashboard.groupBy_idPayment' | translate }}:</b>
          {{ 'dashboard.groupBy_idPayment_text' | translate }}
        </p>
      </record-section>
      <record-section title="generic.situacionFlota" formGroupName="situacionFlota">
        <app-toggle formControlName="show" label="dashboard.situacionFlota_show" />
        <p class="hint">{{ 'dashboard.situacionFlota_show_text' | translate }}</p>
      </record-section>
      <record-section title="dashboard.servicios" formGroupName="servicios">
        <app-toggle formControlName="show" label="dashboard.servicios" />
        <p class="hint">{{ 'dashboard.servicios_show_text' | translate }}</p>
      </record-section>
    </record-frame>
  `,
})
export class DashboardSettingsPage extends AbstractDetailComponent {
  override readonly service = inject(DashboardSettingsService);
  /**
   * Until a record fills the form, the three toggles are off and groupBy is 'idPayment'. That is
   * also the one option on offer, so the required rule is met from the start.
   */
  override readonly schema = settingsSchema(
    { singular: 'dashboardSettings', plural: 'dashboardSettings' },
    new FormGroup({
      estadisticas: new FormGroup({
        show: new FormControl(false),
        groupBy: new FormControl('idPayment', Validators.required),
      }),
      situacionFlota: show(),
      servicios: show(),
    }),
  );
}
