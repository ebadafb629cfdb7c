/*
 * Edits one festivo: its day, its month and the hours that it covers, which HorarioFields draws
 * from the same form and row. On a save the row goes through wholeDay and takes the fleet of the
 * page.
 */
import { Component, inject } from '@angular/core';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { HorarioFields } from './horario-fields.component';
import type { Festivo } from './tarifa.model';
import { wholeDay } from './tarifa-rules';
import { festivosSchema } from './tarifas.schema';
import { TarifasService } from './tarifas.service';

/**
 * The order matters, since a month's number comes from its place here; each name also ends a
 * translation key.
 */
const MESES = [
  ...['enero', 'febrero', 'marzo', 'abril', 'mayo', 'junio'],
  ...['julio', 'agosto', 'septiembre', 'octubre', 'noviembre', 'diciembre'],
];

@Component({
  selector: 'app-festivo-detail',
  imports: [...RecordParts, HorarioFields],
  template: `
    <record-frame [record]="this" help="festivos">
      <app-numeric-input
        formControlName="dia"
        icon="calendar-outline"
        label="festivos.dia"
        digits="1.0-0"
        required
      />
      <app-select
        formControlName="mes"
        icon="calendar-outline"
        label="festivos.mes"
        required
        [options]="meses"
      />
      <horario-fields [row]="row" />
    </record-frame>
  `,
})
export class FestivoDetailPage extends AbstractDetailComponent<Festivo> {
  override readonly service = inject(TarifasService);
  override readonly schema = festivosSchema;
  /**
   * Months count from 1: 'enero' at index 0 gets 1, 'diciembre' at index 11 gets 12. The texts are
   * translated once, when the page is created.
   */
  readonly meses = MESES.map((mes, index) => ({
    value: index + 1,
    display: this.translate.instant('common.' + mes),
  }));

  /**
   * idFlota comes after the spread, so the page's fleet replaces the row's; without a fleet, null
   * is sent.
   */
  override saving(festivo: Festivo): Festivo {
    return { ...wholeDay(festivo), idFlota: this.idFlota ?? null };
  }
}
