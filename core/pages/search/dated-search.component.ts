/*
 * Draws two switched date ranges and a switched list of states inside the parent's form, whose
 * `ControlContainer` resolves the control names. What is open depends on `value`, while the fields
 * write to the form, so both have to describe the same search.
 */
import { Component, inject, Input } from '@angular/core';
import { ControlContainer, ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import type { DatedSearch } from './dated-search';

/** The fields of a `DatedSearch`, each part open while it is switched on. */
@Component({
  selector: 'dated-search',
  imports: [...FormControlsBarrel, ReactiveFormsModule],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    @for (part of parts; track part) {
      <app-checkbox [formControlName]="part" [label]="labels[part]" />
      @if (value[part]) {
        @let looks = part === 'emision' ? 'back' : undefined;
        <app-datetime label="common.desde" [formControlName]="part + 'Desde'" [looks]="looks" />
        <app-datetime
          label="common.hasta"
          [formControlName]="part + 'Hasta'"
          [from]="value[part === 'emision' ? 'emisionDesde' : 'vencimientoDesde']"
          [looks]="looks"
        />
      }
    }
    <app-checkbox formControlName="estado" [label]="labels.estado" />
    @if (value.estado) {
      <div formArrayName="estados">
        @for (estado of value.estados; track estado.value) {
          <div [formGroupName]="$index">
            <app-toggle formControlName="selected" [label]="$any(estado).display" />
          </div>
        }
      </div>
    }
  `,
})
export class DatedSearchFields {
  /**
   * The entries of `estados` must stand in the order of the form array, because each toggle finds
   * its group by index. They also need a `display`, which the type doesn't mention, for the label.
   */
  @Input({ required: true }) value!: DatedSearch;
  /** Translation keys. */
  @Input({ required: true }) labels!: Record<'emision' | 'vencimiento' | 'estado', string>;
  /**
   * Each is a control name and also a prefix: 'emision' leads to 'emisionDesde' and
   * 'emisionHasta'.
   */
  readonly parts = ['emision', 'vencimiento'] as const;
}
