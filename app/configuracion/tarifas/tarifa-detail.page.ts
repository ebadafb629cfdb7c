/*
 * Edits one tariff: its description, its hours, the days of the week and whether it holds on
 * holidays. The template asks `everHolds` about the current row and shows a hint once loading is
 * done and no day is left. On saving, the row passes through `saving`, which settles its hours and
 * its fleet.
 */
import { Component, inject } from '@angular/core';
import { DIAS } from '@core/constants/fleets';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { TranslatePipe } from '@ngx-translate/core';
import { HorarioFields } from './horario-fields.component';
import { type Tarifa } from './tarifa.model';
import { everHolds, wholeDay } from './tarifa-rules';
import { TarifasService } from './tarifas.service';

@Component({
  selector: 'app-tarifa-detail',
  imports: [...RecordParts, HorarioFields, TranslatePipe],
  template: `
    <record-frame [record]="this" help="tarifas">
      <app-input formControlName="descripcion" label="common.descripcion" required />
      <app-toggle formControlName="usarEnFestivos" icon="calendar-outline" label="tarifa.usarEnFestivos" />
      <horario-fields [row]="row" />
      <record-section class="ticks" does title="turno.dias">
        @for (dia of dias; track dia) {
          <app-checkbox [formControlName]="dia" [label]="'common.' + dia" />
        }
        @if (loaded && !everHolds(row)) {
          <p class="hint" role="status">{{ 'tarifa.ningunDia' | translate }}</p>
        }
      </record-section>
    </record-frame>
  `,
})
export class TarifaDetailPage extends AbstractDetailComponent<Tarifa> {
  override readonly service = inject(TarifasService);
  readonly dias = DIAS;
  protected readonly everHolds = everHolds;

  /**
   * A tariff switched to the whole day loses hours typed earlier: 08:00 to 14:00 becomes 00:00
   * twice. The page's fleet replaces the one in the form, with null where there is none.
   */
  override saving(tarifa: Tarifa): Tarifa {
    return { ...wholeDay(tarifa), idFlota: this.idFlota ?? null };
  }
}
