/*
 * Lists commissions in three ways: found by a search, narrowed to the invoice or company in the
 * address, or embedded in another screen that hands its rows over through `source`. `readAddress`
 * turns the address into ids and an initial filter, `ngOnInit` chooses the way in, and the shared
 * list then asks back for group titles, order and sums. Searching and exporting use the same form,
 * and an export keeps the address's filter.
 */
import { Component, inject, Input } from '@angular/core';
import type { Params } from '@angular/router';
import { tripColumns, tripOf } from '@app/colaboraciones/shared/trip-columns';
import { FacturasService } from '@app/facturas/facturas.service';
import { PaymentsService } from '@app/pagos/payments.service';
import { showOverlay } from '@core/base/show-overlay';
import { tiposComision } from '@core/constants/commissions';
import type { ApiSearchClause } from '@core/entity/clauses';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { createdClauses } from '@core/pages/search/created-search';
import type { PrintSetting } from '@core/pages/settings/list-settings';
import { round } from '@core/util/number';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, take } from 'rxjs';
import type { ComisionRow } from '../comision.model';
import { ComisionesService } from '../comisiones.service';
import { type ComisionesSearch, ComisionesSearchComponent } from './comisiones-search.component';

/**
 * The operator between `idDetalleFactura` and null: 'pendiente' finds rows where the invoice line
 * is null, 'facturado' those where it is not.
 */
const FACTURADO = { pendiente: 'is', facturado: 'is not' } as const;
/**
 * Serves both as the name that `print` accepts and as the title key of the export dialogue.
 */
const EXPORT = 'comisiones.exportarExcel';

/** Who owes whom how much, for which trips: of a fleet, of a company, or of one invoice. */
@Component({
  selector: 'app-comisiones-list',
  imports: [...ListParts, LocalizePipe, TranslatePipe],
  templateUrl: './comisiones-list.page.html',
  styles: `
    .pending {
      font-weight: 600;
    }
    .sum {
      margin-inline-start: var(--space-3);
    }
  `,
})
export class ComisionesListPage extends AbstractListComponent<ComisionRow> {
  override readonly service = inject(ComisionesService);
  override canCreate = false;
  /** They are read here, and nowhere else. */
  override canDetail = false;
  private readonly payments = inject(PaymentsService);

  idEmpresa?: number;
  /** The invoice that bills them. */
  idFactura?: number;
  /**
   * Kept apart from the query, because the rows can arrive before there is one.
   */
  private given?: ComisionRow[];

  /** Rows of the screen around the list, which shows them as they are. */
  @Input() set source(rows: ComisionRow[]) {
    // Angular sets inputs before `ngOnInit`, so the first rows wait here until that shows them.
    // Rows that come later find a query and are shown at once.
    this.given = rows;
    if (this.query) this.showGiven();
  }

  override ngOnInit(): void {
    // Its rows are none of the page's below.
    if (this.embeded) this.queryKey = 'comisiones-dentro';
    super.ngOnInit();
    // An embedded list stops here: it neither waits for settings nor runs a search, as its rows
    // come from outside.
    if (this.embeded) return this.showGiven();
    this.follow(this.preferences.settingsChanged.pipe(filter(Boolean), take(1)), (settings) => {
      // An invoice goes before the month: its commissions may have been created in other months
      // than the current one.
      if (this.idFactura) return this.showFactura();
      return this.letRun(this.search.findFromListSettings(settings.search?.values?.['currentMonth']));
    });
  }

  private showGiven(): void {
    if (!this.given) return;
    // The rows take the place of a server's answer, so the list has to be marked as answered
    // before `rowsChanged` makes it work with them.
    this.query!.rows = this.given;
    this.answered = true;
    this.rowsChanged();
  }

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    // '12' becomes 12; a missing id or one that is no number becomes NaN and then undefined, as
    // does 0.
    const [idFactura, idEmpresa] = [params['idFactura'], params['idEmpresa']].map(
      (id) => Number(id) || undefined,
    );
    Object.assign(this, { idFactura, idEmpresa });
    const clauses: ApiSearchClause[] = [
      ...(idFactura ? [['detalleFactura.idFactura', '=', idFactura] as ApiSearchClause] : []),
      ...(idEmpresa ? [['idEmpresaEmisora', '=', idEmpresa] as ApiSearchClause] : []),
    ];
    // Two clauses are joined by AND and a single one stands alone. With none, `clauses[0]` is
    // undefined and the list has no initial filter.
    this.initialFilter = clauses.length > 1 ? { AND: clauses } : clauses[0];
  }

  /** All that an invoice bills, of whichever month; there is nothing to search for. */
  private showFactura(): void {
    this.preferences.hide('search', 'print');
    if (this.list.filter) this.list.filter.filterBehavior = 'local';
    this.letRun(this.search.find());
    // Was taken from the invoice service when the page was built. If nothing was handed over, the
    // search text stays as it is.
    const numero = this.numeroFactura;
    if (numero)
      this.search.searchInfo = this.translate.instant('comisiones.searchInfo.facturaNumero', {
        numero,
      }) as string;
  }
  /** Whoever leads here hands the invoice over. */
  private readonly numeroFactura = (
    this.takeFrom(inject(FacturasService), 'preloadedRow') as { numero?: string } | null | undefined
  )?.numero;

  /** Without the column by which the list is grouped. */
  readonly columns: ListColumns<ComisionRow> = {
    tipo: { title: 'comisiones.tipo', icon: '', field: 'tipo', width: '2rem' },
    ...tripColumns,
    emisora: {
      title: 'comisionesListSettings.empresaEmisora',
      field: 'empresaEmisora?.razonSocial',
      width: 'minmax(8rem, 22rem)',
      // A function, so that the grouping is read when the column is asked for and not when the
      // page is built.
      shown: () => !this.preferences.isGroupedBy('empresaEmisora'),
    },
    receptora: {
      title: 'comisionesListSettings.empresaReceptora',
      field: 'empresaReceptora?.razonSocial',
      width: 'minmax(8rem, 22rem)',
      shown: () => !this.preferences.isGroupedBy('empresaReceptora'),
    },
    total: { title: 'comisiones.comision', field: 'total', width: '7rem', isFigure: true },
    comision: { title: '%', field: 'comision', width: '5rem', isFigure: true },
  };

  /** A developer also wants to know the vehicle's key. */
  tripOf(row: ComisionRow): string {
    // Without `this`, `tripOf` is the imported function, so the method doesn't call itself. Trip
    // 812, second vehicle of three, `idPrestacion` 4471: a developer reads 812-2/4471, others
    // 812-2.
    return this.service.user.isDeveloper ? `${tripOf(row)}/${row.idPrestacion}` : tripOf(row);
  }

  /** Why it is owed. */
  tipoOf({ tipo }: ComisionRow): string {
    // A type that isn't among the known ones gives an empty text instead of failing.
    const display = tiposComision.find(({ value }) => value === tipo)?.display;
    return display ? (this.translate.instant(display) as string) : '';
  }

  // Groups

  override groupOrderValue(row: ComisionRow, page: this): unknown {
    // Commissions without an invoice line have no number to be ordered by, so they share the value
    // '0' and stay together.
    if (page.preferences.isGroupedBy('numeroFactura') && !row.idDetalleFactura) return '0';
    return super.groupOrderValue(row, page);
  }

  override formatGroup(group: RowGroup<ComisionRow>): GroupTitle {
    const { key } = group;
    // The key is made a number because the options are compared strictly: '2' finds the option
    // whose value is 2. Without a match the title is empty.
    const named = (options: readonly { value: unknown; display?: string }[]) => {
      const display = options.find(({ value }) => value === Number(key))?.display;
      return { value: display ? (this.translate.instant(display) as string) : '' };
    };
    if (this.preferences.isGroupedBy('tipoComision')) return named(tiposComision);
    if (this.preferences.isGroupedBy('formaPago')) return named(this.payments.formasPago);
    // An empty key stands for what isn't invoiced yet, which gets a title of its own instead of a
    // blank one.
    if (this.preferences.isGroupedBy('numeroFactura') && !key)
      return { value: this.translate.instant('comisionesListSettings.pendientesFacturar') as string };
    // Whether somebody has it to pay or to get isn't told by the name.
    const side = (['empresaReceptora', 'empresaEmisora'] as const).find((name) =>
      this.preferences.isGroupedBy(name),
    );
    const title = super.formatGroup(group);
    // Other groupings, and groups without a name, keep the title of the base class. The rest get
    // the translated side in front, followed by a colon and the name.
    if (!side || !title.value) return title;
    return { ...title, value: `${this.translate.instant(`comisionesListSettings.${side}`)}: ${title.value}` };
  }

  /** Amounts without a rate, such as penalties, stand by themselves. */
  mapGroupRow(group: RowGroup<ComisionRow>, { comision, total }: ComisionRow): void {
    // With a sum of 10, a row of total 5 and rate 0.1 makes it 15; a row whose rate is null or 0
    // leaves it at 15. The first row starts from 0.
    group.sum['total'] = round((group.sum['total'] ?? 0) + (comision ? Number(total) : 0));
  }

  protected override get needsAll(): boolean {
    return this.isDivided || super.needsAll;
  }

  /**
   * The issuing company gets the money and the receiving one owes it, hence green for the one and
   * red for the other.
   */
  get sumColor(): string {
    if (this.preferences.isGroupedBy('empresaEmisora')) return 'var(--green)';
    return this.preferences.isGroupedBy('empresaReceptora') ? 'var(--red)' : 'var(--accent)';
  }

  // Searching and exporting

  protected override readonly advanced = {
    form: () => ComisionesSearchComponent,
    // `false` or null for `facturado` adds no clause, so invoiced and pending commissions are both
    // found.
    clauses: (values: ComisionesSearch, words: ApiSearchClause | null) =>
      createdClauses(
        values,
        values.facturado ? ['idDetalleFactura', FACTURADO[values.facturado], null] : null,
        words,
      ),
  };

  override print({ label }: PrintSetting): void {
    // The label is evaluated first, so it is the result that has to match, not the text in the
    // settings.
    const name = String(this.service.evalOrExpr(label));
    if (name !== EXPORT) throw new Error(`Print not implemented yet '${name}'`);
    // `print` returns nothing that a caller could wait for, so a failure has to be caught here.
    this.exportarExcel().catch((error: unknown) => this.tellFailure(error));
  }

  /** Asks what to export; the list stays as it is. */
  private async exportarExcel(): Promise<void> {
    const texts = { title: EXPORT, buttonText: 'buttons.export', icon: 'download-outline' };
    const { advancedSearch } = this.search;
    // The dialogue starts with the values of the current advanced search. Without one, `filter` is
    // left out entirely rather than passed as undefined.
    const componentProps = { ...texts, ...(advancedSearch && { filter: advancedSearch }) };
    const values = await showOverlay<ComisionesSearch>(this, 'export', () =>
      this.modalCtrl.create({ component: ComisionesSearchComponent, componentProps }),
    );
    // Closed without an answer, so nothing is exported.
    if (!values) return;
    const { search } = this;
    // Joined by AND, the address's filter still holds: on the page of company 7 the export stays
    // within company 7, whatever was chosen in the dialogue.
    const clauses = search.combineClauses(
      search.parseAdvancedSearch({ ...values }),
      this.initialFilter,
      'AND',
    );
    // Done once the server has answered; the service itself reports a failure in storing the file
    // afterwards.
    await this.service.exportarExcel(clauses, this.idFlota);
  }
}
