/*
 * Lists tariffs by description, each with its hours in words. A tariff with no weekday ticked and
 * no holidays gets an orange notice in place of the hours, by the same `everHolds` rule that the
 * record's hint uses.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { TranslatePipe } from '@ngx-translate/core';
import { HorarioPipe } from './horario.pipe';
import { everHolds } from './tarifa-rules';
import type { Tarifa } from './tarifa.model';
import { TarifasService } from './tarifas.service';

@Component({
  selector: 'app-tarifas-list',
  imports: [...ListParts, HorarioPipe, TranslatePipe],
  template: `
    <list-frame [list]="this" help="tarifas">
      <ng-template [listRow]="this" let-tarifa>
        <i start rowIcon="assets/icon/tarifas.svg"></i>
        <h3 [colorized]="filter">{{ tarifa.descripcion }}</h3>
        @if (everHolds(tarifa)) {
          <p [colorized]="filter">{{ tarifa | horario }}</p>
        } @else {
          <p class="never">{{ 'tarifa.ningunDia' | translate }}</p>
        }
      </ng-template>
    </list-frame>
  `,
  styles: `
    .never {
      color: var(--orange);
    }
  `,
})
export class TarifasListPage extends AbstractListComponent<Tarifa> {
  override readonly service = inject(TarifasService);
  /**
   * A template reaches members of its class only, so the imported function is kept as one.
   */
  protected readonly everHolds = everHolds;
}
