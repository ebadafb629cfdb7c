/*
 * Lists collaborations on the shared list screen, which supplies loading, sorting and the search
 * bar, while this class names the service, the columns and the search form. Opening it runs one
 * search as soon as the list settings are there. The trip columns and the trip number come from
 * code that the commissions list uses too.
 */
import { Component, inject } from '@angular/core';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import { createdClauses } from '@core/pages/search/created-search';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, take } from 'rxjs';
import type { ColaboracionRow } from '../colaboracion.model';
import { ColaboracionesService } from '../colaboraciones.service';
import { tripColumns, tripOf } from '../shared/trip-columns';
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
  /**
   * Puts the imported function on the class, as a template can reach members of its component but
   * no imports.
   */
  protected readonly tripOf = tripOf;
  readonly columns: ListColumns<ColaboracionRow> = {
    tipo: { title: 'colaboracionesListSettings.tipo', icon: '', field: 'tipo', width: '2rem' },
    ...tripColumns,
    flota: {
      title: 'flotas.receptoras',
      field: 'flota',
      serverField: 'flotaReceptora.nombre',
      // The row holds the fleet's name directly in `flota`, whereas `serverField` gives the path
      // by which the server knows it.
      cell: ({ flota }) => flota,
      width: 'minmax(10rem, 22rem)',
    },
    importe: { title: 'generic.importe', field: 'prestacion.importe', width: '7rem', isFigure: true },
    comision: { title: '%', field: 'comision', width: '5rem', isFigure: true },
  };

  protected override readonly advanced = {
    form: () => ColaboracionesSearchComponent,
    clauses: createdClauses,
  };

  /**
   * `filter(Boolean)` skips empty settings and `take(1)` stops after the first real ones, so
   * changing the settings later doesn't start this search again.
   */
  override ngOnInit(): void {
    super.ngOnInit();
    // Opens on this month's.
    this.follow(this.preferences.settingsChanged.pipe(filter(Boolean), take(1)), ({ search }) =>
      this.letRun(this.search.findFromListSettings(search?.values?.['currentMonth'])),
    );
  }
}
