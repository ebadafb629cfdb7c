import { Component, inject, Input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosForm } from '@app/atributos/shared/atributos-form';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import { CONDUCTOR_ATRIBUTOS, VEHICULO_ATRIBUTOS } from '../conductor-needs';
import type { ConductorRow } from '../conductor.model';
import { conductoresSchema } from '../conductores.schema';
import { isDate } from '@core/pages/search/date-range';

/** Finds people by when they came, by what they and their vehicles offer, and by words. */
@Component({
  selector: 'app-conductores-search',
  imports: [...FormControlsBarrel, ReactiveFormsModule, SearchFrame],
  template: `
    <search-frame [search]="this">
      <app-checkbox formControlName="creacion" label="api.fecha_alta_text" />
      @if (frm.value.creacion) {
        <app-datetime formControlName="creacionDesde" label="common.desde" />
        <app-datetime formControlName="creacionHasta" label="common.hasta" />
      }
      @for (bloque of atributos.bloques; track bloque) {
        <app-json-fields-editor
          [definitions]="atributos.of(bloque)"
          [expandedOnInit]="false"
          [formControlName]="bloque.name"
          [omitEmptyFields]="true"
          [stringifyValue]="false"
          [title]="bloque.title"
        />
      }
      <app-input
        formControlName="words"
        enterkeyhint="search"
        label="common.searchEntitiesByWords"
        labelPlacement="stacked"
        placeholder="common.searchEntitiesByWordsPlaceholder"
      />
    </search-frame>
  `,
})
export class ConductoresSearchComponent extends AbstractSearchComponent<ConductorRow> {
  override readonly schema = conductoresSchema;
  /** Whose attributes are offered. */
  @Input() idFlota?: number;
  readonly atributos = new AtributosForm(inject(AtributosService), [
    ...CONDUCTOR_ATRIBUTOS,
    ...VEHICULO_ATRIBUTOS,
  ]);

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos
      .resolve(this.idFlota)
      .catch((error: unknown) => console.warn('ConductoresSearchComponent: no attributes =>', error));
  }

  override get isValid(): boolean {
    const { creacion, creacionDesde, creacionHasta } = this.frm.value;
    return !creacion || isDate(creacionDesde) || isDate(creacionHasta);
  }
}
