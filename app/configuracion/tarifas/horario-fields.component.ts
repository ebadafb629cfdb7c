/*
 * Fields for a span of time, to be placed inside a page's form. The component has no form of its
 * own: its view provider passes on the ControlContainer from outside, so formControlName finds
 * horario, horaInicio and horaFin in the page's group. skipSelf makes the lookup start above this
 * component, or the provider would ask itself.
 */
import { Component, inject, Input } from '@angular/core';
import { ControlContainer } from '@angular/forms';
import { FRANJA_HORARIA, TODO_EL_DIA } from '@core/constants/fleets';
import { RecordParts } from '@core/pages/detail/record-parts';
import type { Horario } from './tarifa.model';

/** The whole day, or from one hour to another. */
@Component({
  selector: 'horario-fields',
  imports: [...RecordParts],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    <app-segment formControlName="horario" label="horario.Horario" [options]="options" />
    @if (row.horario === FRANJA_HORARIA) {
      <app-datetime
        formControlName="horaInicio"
        label="festivos.hora_inicio"
        presentation="time"
        presentedAs="popover"
        parseFormat="HH:mm"
        displayDateFormat="HH:mm"
      />
      <app-datetime
        formControlName="horaFin"
        label="festivos.hora_fin"
        presentation="time"
        presentedAs="popover"
        parseFormat="HH:mm"
        displayDateFormat="HH:mm"
      />
    }
  `,
})
export class HorarioFields {
  /** The page's row, which follows the form. */
  @Input({ required: true }) row!: Partial<Horario>;
  /**
   * Repeated as a member because a template can't see the constants that its module imports.
   */
  protected readonly FRANJA_HORARIA = FRANJA_HORARIA;
  protected readonly options = [
    { value: TODO_EL_DIA, display: 'horario.TodoElDia' },
    { value: FRANJA_HORARIA, display: 'horario.FranjaHoraria' },
  ];
}
