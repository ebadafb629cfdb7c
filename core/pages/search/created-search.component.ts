/*
 * Draws a switch and two day fields within a form that belongs to the parent: the outer
 * `ControlContainer` is what the control names are resolved against.
 */
import { Component, inject, Input } from '@angular/core';
import { ControlContainer, ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import type { CreatedSearch } from './created-search';

/** The days of a `CreatedSearch`, open while they are switched on. */
@Component({
  selector: 'created-search',
  imports: [...FormControlsBarrel, ReactiveFormsModule],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    <app-checkbox formControlName="creacion" label="presupuestosListSettings.fechaEmision" />
    @if (value.creacion) {
      <app-datetime formControlName="creacionDesde" label="common.desde" looks="back" />
      <app-datetime
        formControlName="creacionHasta"
        label="common.hasta"
        looks="back"
        [from]="value.creacionDesde"
      />
    }
  `,
})
export class CreatedSearchFields {
  /**
   * Should be the current value of that same form, as it decides whether the days are drawn and
   * where the second one starts.
   */
  @Input({ required: true }) value!: CreatedSearch;
}
