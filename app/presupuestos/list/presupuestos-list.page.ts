/*
 * Shows quotes in a grouped table, colours their states and titles their groups. The first
 * settings to arrive start the opening search; the address may narrow it to one client through
 * `initialFilter`. Rows come with the client's name and month texts already added by the list
 * mapping of the schema, which columns and groups then read.
 */
import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { datedClauses } from '@core/pages/search/dated-search';
import { capitalize } from '@core/util/text';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, take } from 'rxjs';
import type { PresupuestoRow } from '../presupuesto.model';
import { PresupuestosService } from '../presupuestos.service';
import { PresupuestosSearchComponent } from './presupuestos-search.component';

/** The quotes of a fleet, or of one client, with what they come to. */
@Component({
  selector: 'app-presupuestos-list',
  imports: [...ListParts, LocalizePipe, TranslatePipe],
  templateUrl: './presupuestos-list.page.html',
})
export class PresupuestosListPage extends AbstractListComponent<PresupuestoRow> {
  override readonly service = inject(PresupuestosService);
  override canCreate = false;
  idCliente?: number;
  readonly columns: ListColumns<PresupuestoRow> = {
    estado: { title: 'presupuestosListSettings.estadoPresupuesto', icon: '', field: 'estado', width: '6rem' },
    numero: { title: 'common.id', field: 'numero', width: '7.5rem' },
    emision: { title: 'presupuestos.emision', field: 'emision', width: '6rem' },
    cliente: {
      title: 'empresas.cliente',
      field: 'clienteNombre',
      serverField: '',
      width: 'minmax(0, 22rem)',
    },
    importe: { title: 'generic.importe', field: 'importeTotal', width: '8rem', isFigure: true },
  };

  /**
   * Only the first truthy settings start a search here; `take(1)` keeps later changes of settings
   * from starting it again.
   */
  override ngOnInit(): void {
    super.ngOnInit();
    // Opens on this month's quotes, together with all that nobody has issued yet.
    this.follow(this.preferences.settingsChanged.pipe(filter(Boolean), take(1)), ({ search }) => {
      // Undefined when no search was saved with the settings, and passed on as such.
      const month = search?.values?.['currentMonth'];
      this.letRun(this.search.findFromListSettings(month, { extraClauses: ['emision', 'is', null] }));
    });
  }

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    this.filterByCliente(params);
  }

  filterByCliente({ idCliente }: Record<string, unknown>): void {
    // A missing, zero or non-numeric id becomes undefined: 'abc' gives NaN, then undefined.
    const id = Number(idCliente) || undefined;
    // Without a usable client, or with the same one again, the filter stays as it is.
    if (!id || id === this.idCliente) return;
    this.idCliente = id;
    this.initialFilter = ['presupuesto.idCliente', '=', id];
  }

  /**
   * `datedClauses` turns what the form holds into the clauses of the query.
   */
  protected override readonly advanced = { form: () => PresupuestosSearchComponent, clauses: datedClauses };

  override formatGroup(group: RowGroup<PresupuestoRow>): GroupTitle {
    const { key, rows } = group;
    if (this.preferences.isGroupedBy('estado')) {
      // Grouped by state, all rows of a group share it, so the first speaks for them; a group
      // needs at least one row.
      const { estado } = rows[0];
      return { value: this.service.getTitleEstadoPresupuesto(estado), estado: this.color(estado) };
    }
    // Quotes that nobody has issued come first, and say so themselves.
    return { value: key ? capitalize(String(key).toLocaleLowerCase()) : null };
  }

  color(estado: number): string {
    return this.service.estadoColorPresupuesto(estado);
  }

  clienteIcon({ cliente }: PresupuestoRow): string {
    // Without a company name the client gets a named icon, otherwise the path of an image. An
    // `entidad` other than `ENTIDAD_FISICA`, even a missing one, counts as juridica.
    if (!cliente?.empresa?.razonSocial) return 'person';
    const isPerson = cliente.empresa.entidad === ENTIDAD_FISICA;
    return `assets/icon/entidad-${isPerson ? 'fisica' : 'juridica'}.svg`;
  }
}
