import { Component, inject } from '@angular/core';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosChipsComponent } from '@app/atributos/shared/atributos-chips.component';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { flotaOf, VEHICULO_BLOQUES, type Vehiculo } from '../vehiculo.model';
import { VehiculosService } from '../vehiculos.service';

const [VEHICULO, CLIENTE, PERSONA] = VEHICULO_BLOQUES;

/** The vehicles of a fleet under the companies that own them; also where one of them is chosen. */
@Component({
  selector: 'app-vehiculos-list',
  imports: [...ListParts, AtributosChipsComponent],
  template: `
    <list-frame [list]="this" help="vehiculos">
      <ng-template [listRow]="this" let-row>
        <i start rowIcon="car-sport"></i>
        <h3>
          <span [colorized]="filter">{{ row.licencia }}</span>&ngsp;
          <span [colorized]="filter">{{ row.descripcion }}</span>
        </h3>
        <p short [colorized]="filter">{{ row.matricula }}</p>
        <atributos-chips rest [bloques]="bloques" [idFlota]="idFlotaOf(row)" [row]="row" />
        @if (service.user.isSuper && filterProperty(row.empresa?.flota?.nombre)) {
          <p whole [colorized]="filter">{{ row.empresa?.flota?.nombre }}</p>
        }
      </ng-template>
    </list-frame>
  `,
})
export class VehiculosListPage extends AbstractListComponent<Vehiculo> {
  override readonly service = inject(VehiculosService);
  private readonly atributos = inject(AtributosService);
  readonly bloques = [CLIENTE, PERSONA, VEHICULO];
  /** What whoever chooses a vehicle asks of it. */
  requisitos?: RequisitosAtributos;

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos.keepChips(this, () => this.requestAtributos(this.rows));
  }

  override async request(options?: ListRequest): Promise<Vehiculo[]> {
    const rows = await super.request(options);
    await this.requestAtributos(rows);
    return rows;
  }

  private requestAtributos(rows: readonly Vehiculo[]): Promise<void> {
    return this.atributos.requestForChips(
      this.bloques,
      rows.map((row) => this.idFlotaOf(row)),
    );
  }

  idFlotaOf(row: Vehiculo): number | undefined {
    return flotaOf(row) ?? this.idFlota ?? undefined;
  }

  override groupOrderValue({ empresa }: Vehiculo): unknown {
    return empresa?.razonSocial ?? '';
  }
  override formatGroup({ rows: [first] }: RowGroup<Vehiculo>): GroupTitle {
    return { value: first?.empresa?.razonSocial ?? '' };
  }
}
