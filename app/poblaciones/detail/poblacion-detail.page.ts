/*
 * Shows one town and lets its alias be changed. The template binds its fields to the form of the
 * towns' schema, which comes in through the service, and loading and saving are left to the base
 * class. All inputs but the alias are switched off and deleting is hidden, so the geocoded names
 * and coordinates can be read but not altered here. The message under the alias unfolds when the
 * maxlength validator of the schema fails, which happens from the sixth character on.
 */
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import type { Poblacion } from '../poblacion.model';
import { PoblacionesService } from '../poblaciones.service';

/** Towns come from geocoded places; a person only gives them a short alias. */
@Component({
  selector: 'app-poblacion-detail',
  imports: [...FormControlsBarrel, ErrorMessageComponent, ReactiveFormsModule, RecordFrame],
  template: `
    <record-frame [record]="this" help="poblaciones" [showDelete]="false">
      <app-input
        formControlName="locality"
        icon="location-outline"
        label="common.poblacion"
        [enabled]="false"
      />
      <app-input formControlName="aliasLocality" label="poblaciones.aliasLocality" />
      <error-message
        text="poblaciones.aliasLocality_maxlength"
        [expanded]="controlHasError(frm, 'aliasLocality', false, 'maxlength')"
      />
      <app-input
        formControlName="administrative_area_level_2"
        label="poblaciones.administrative_area_level_2"
        [enabled]="false"
      />
      <app-input
        formControlName="administrative_area_level_1"
        label="poblaciones.administrative_area_level_1"
        [enabled]="false"
      />
      <app-input formControlName="country" label="poblaciones.country" [enabled]="false" />
      <app-numeric-input
        formControlName="lat"
        icon="location-outline"
        label="generic.lat"
        digits="1.0-10"
        [enabled]="false"
      />
      <app-numeric-input
        formControlName="lng"
        icon="location-outline"
        label="generic.lng"
        digits="1.0-10"
        [enabled]="false"
      />
    </record-frame>
  `,
})
export class PoblacionDetailPage extends AbstractDetailComponent<Poblacion> {
  /**
   * Brings poblacionesSchema with it. Each formControlName in the template has its control in that
   * schema's form, so a field added here needs one there too.
   */
  override readonly service = inject(PoblacionesService);
}
