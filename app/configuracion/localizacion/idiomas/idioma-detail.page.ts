/*
 * Edits one language. The template loops over the list of text fields to draw a required input for
 * each, and adds a toggle for whether the language is active. Loading and saving come from the
 * base class, fed by the service and schema set here.
 */
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import type { Idioma } from '../idioma.model';
import { idiomasSchema } from '../idiomas.schema';
import { LocalizacionService } from '../localizacion.service';

@Component({
  selector: 'app-idioma-detail',
  imports: [...FormControlsBarrel, ReactiveFormsModule, RecordFrame],
  template: `
    <record-frame [record]="this">
      @for (field of fields; track field) {
        <app-input [formControlName]="field" [label]="'idioma.' + field" required />
      }
      <app-toggle formControlName="active" label="generic.active" />
    </record-frame>
  `,
})
export class IdiomaDetailPage extends AbstractDetailComponent<Idioma> {
  override readonly service = inject(LocalizacionService);
  override readonly schema = idiomasSchema;
  /**
   * Each name is both a control of the schema's form and the end of a label key: isoName is
   * labelled 'idioma.isoName'. A new entry needs both.
   */
  readonly fields = [
    'isoName',
    'nativeName',
    'isoCode',
    'langCode',
    'phpDateFormat',
    'phpDateTimeFormat',
  ] as const;
}
