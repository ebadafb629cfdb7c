import { Component, inject } from '@angular/core';
import type { ApiSearchClause } from '@core/entity/clauses';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import { type CreatedSearch, createdClauses } from '@core/pages/search/created-search';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, take } from 'rxjs';
import type { ColaboracionRow } from '../colaboracion.model';
import { ColaboracionesService } from '../colaboraciones.service';
import { ColaboracionesSearchComponent } from './colaboraciones-search.component';

/** What a fleet's trips have brought to others, and the other way round. */
@Component({
  selector: 'app-colaboraciones-list',
  imports: [...ListParts, LocalizePipe, TranslatePipe],
  templateUrl: './colaboraciones-list.page.html',
})
export class ColaboracionesListPage extends AbstractListComponent<ColaboracionRow> {
  override readonly service = inject(ColaboracionesService);
  override canCreate = false;
  readonly columns: ListColumns = {
    tipo: { title: 'colaboracionesListSettings.tipo', icon: '', field: 'tipo', width: '2rem' },
    fecha: {
      title: 'colaboracionesListSettings.fechaCreacion',
      icon: 'calendar-clear-outline',
      field: 'created',
      width: '5rem',
    },
    servicio: { title: 'generic.servicio', field: 'prestacion.idServicio', width: '8rem' },
    flota: { title: 'flotas.receptoras', field: 'flota', width: 'minmax(10rem, 22rem)' },
    importe: { title: 'generic.importe', field: 'prestacion.importe', width: '7rem', isFigure: true },
    comision: { title: '%', field: 'comision', width: '5rem', isFigure: true },
  };

  override ngOnInit(): void {
    super.ngOnInit();
    // Opens on this month's.
    this.follow(this.preferences.settingsChanged.pipe(filter(Boolean), take(1)), ({ search }) =>
      this.letRun(this.findFromListSettings(search?.values?.['currentMonth'])),
    );
  }

  /** The chain is read from the side of the fleet that one comes from. */
  override selectRow(row?: ColaboracionRow | 'new' | null, options: SelectRowOptions = {}): void {
    const queryParams = { idFlota: this.idFlota, ...options.extras?.queryParams };
    super.selectRow(row, { ...options, extras: { ...options.extras, queryParams } });
  }

  override showAdvancedSearch(): void {
    super.showAdvancedSearch({ component: ColaboracionesSearchComponent });
  }
  override parseAdvancedSearch(values: CreatedSearch): ApiSearchClause | undefined {
    return createdClauses(values, this.buildSearchbarClauses(values.words ?? ''));
  }

  /** The trip, with the vehicle's number where there are several. */
  tripOf({ prestacion }: ColaboracionRow): string {
    const isOneOf = Number(prestacion?.servicio?.numVehiculos) > 1;
    return `${prestacion?.idServicio ?? ''}${isOneOf ? `-${prestacion?.numVehiculo}` : ''}`;
  }
}
