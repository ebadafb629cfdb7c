/*
 * Shows the invoices of one side, collected or paid, narrowed by role and optionally by one
 * company. The route decides `tipo` and `propios` at start; the order, filter, title, columns and
 * settings are derived from these two, so they have to be set before anything else runs. Reading,
 * grouping and searching come from the base list, while `FacturasService` does the billing,
 * issuing and printing. Printing and issuing first load all that the search finds, not just the
 * rows read so far. Issuing then goes back and forth: the service asks the user, calls back for
 * the rows as they are by then, and its answer is written into the rows shown.
 */
import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import { showOverlay } from '@core/base/show-overlay';
import { FACTURA_DE_COBRO, FACTURA_DE_PAGO, FACTURA_EMITIDA, FACTURA_PAGADA } from '@core/constants/invoices';
import type { MenuActionEvent } from '@core/entity/app-entity.service';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { datedClauses } from '@core/pages/search/dated-search';
import type { PrintSetting } from '@core/pages/settings/list-settings';
import { round } from '@core/util/number';
import { IonProgressBar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, take } from 'rxjs';
import type { Factura, FacturaRow } from '../factura.model';
import { facturasSchema } from '../facturas.schema';
import { FacturasService, type PrintIvaOptions, wasIssued } from '../facturas.service';
import { isEmitida, isForeign } from '../detail/factura-rules';
import { companyClause, type ListaFacturas, roleClause, titleOf } from './facturas-rules';
import { FacturasPrintIvaOptionsComponent } from './facturas-print-iva-options.component';
import { FacturasSearchComponent } from './facturas-search.component';

/** Invoices of one side: what is collected, or what is paid. */
@Component({
  selector: 'app-facturas-list',
  imports: [...ListParts, IonProgressBar, LocalizePipe, TranslatePipe],
  templateUrl: './facturas-list.page.html',
  styles: `
    .dates {
      white-space: nowrap;
    }
  `,
})
export class FacturasListPage extends AbstractListComponent<FacturaRow> {
  override readonly service = inject(FacturasService);
  override readonly schema = facturasSchema;
  /**
   * New invoices start from the menu action `crearFactura` instead, which `executeMenuAction`
   * handles.
   */
  override canCreate = false;
  /** `FACTURA_DE_COBRO` or `FACTURA_DE_PAGO`. */
  tipo?: number;
  /** Only the user's own. */
  propios = false;
  /** A client company, for whoever comes from its record. */
  idEmpresa?: number;
  /** All that is shown is being issued. */
  isIssuing = false;

  override ngOnInit(): void {
    const { data, queryParams } = this.route.snapshot;
    // Route data wins over the query parameter. A missing, zero or unreadable value becomes
    // undefined, so `tipo` is never NaN.
    this.tipo = Number(data['tipo'] ?? queryParams['tipo']) || undefined;
    // The comparison binds tighter than the first `??`: route data counts if present, otherwise
    // the text of the query parameter does. Missing or "false" gives false, and other texts, even
    // an empty one, give true.
    this.propios = !!(data['propios'] ?? (queryParams['propios'] ?? 'false') !== 'false');
    // `isOfSuppliers` and `side` read `tipo` and `propios`, so this and the next line must stay
    // below their assignment.
    this.list.orderBy = { pipe: this.isOfSuppliers ? 'interno' : 'emision,numero' };
    this.initialFilter = this.search.combineClauses(roleClause(this.side), this.initialFilter);
    super.ngOnInit();
    this.follow(this.service.executeAction, (action) => void this.executeMenuAction(action));
    // Opens on this month's.
    this.follow(this.preferences.settingsChanged.pipe(filter(Boolean), take(1)), ({ search }) => {
      // Only the first settings that arrive are used, so a later change of settings doesn't throw
      // away what the user is searching for by then. Without a `currentMonth` entry no search is
      // started here.
      const month = Object.entries(search?.values ?? {}).find(([key]) => key === 'currentMonth')?.[1];
      if (month) this.letRun(this.search.findFromListSettings(month));
    });
  }

  override get settingsArgs(): Record<string, unknown> {
    const { tipo, propios } = this;
    return { tipo, propios };
  }
  private get side(): ListaFacturas {
    const { tipo, propios } = this;
    const { user } = this.service;
    return {
      tipo,
      propios,
      isCliente: user.isCliente,
      isPlatform: user.isSuper || user.isSupervisor,
      // Clients work for nobody.
      idEmpresa: user.proveedor?.['idEmpresa'] as number | undefined,
    };
  }
  override get headerTitle(): string {
    return this.translate.instant(titleOf(this.side)) as string;
  }
  get facturasCobro(): boolean {
    return this.tipo === FACTURA_DE_COBRO;
  }
  /** What suppliers bill the platform has a number of the platform's own. */
  get isOfSuppliers(): boolean {
    // Needs both: what is paid, and not the user's own. It decides the initial order as well as
    // the `interno` column.
    return this.tipo === FACTURA_DE_PAGO && !this.propios;
  }
  get showsInterno(): boolean {
    return this.isOfSuppliers && !this.idEmpresa;
  }
  get showsIssuer(): boolean {
    return this.facturasCobro && this.service.user.isSuper;
  }

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    const { idCliente, idEmpresa } = params;
    const id = Number(idEmpresa);
    // Both parameters are needed, and the id must be a number other than zero. For the same
    // company again nothing is done, and the filter stays as it is.
    if (!idCliente || !id || id === this.idEmpresa) return;
    this.idEmpresa = id;
    this.initialFilter = companyClause(this.tipo, id);
  }

  /** The issuer goes first where there is no room, then the due date; never number, counterpart and amount. */
  readonly columns: ListColumns<FacturaRow> = {
    estado: { title: 'generic.estado', icon: '', field: 'estado', width: '5.75rem' },
    interno: {
      title: 'facturas.id',
      field: 'interno',
      width: '8rem',
      cell: ({ interno }) => interno,
      // A function, because this field is initialised before `ngOnInit` has set `tipo` and
      // `propios`. The other conditions and titles that depend on them are functions for the same
      // reason.
      shown: () => this.showsInterno,
    },
    numero: { title: 'common.id', field: 'numero', width: '9rem' },
    emision: { title: 'facturas.emision', field: 'emision', width: '5rem' },
    vence: { title: 'facturas.vto', field: 'vencimiento', width: '5rem' },
    emisor: {
      title: 'empresas.proveedor',
      field: 'empresaEmisora.razonSocial',
      cell: ({ empresaEmisora }) => empresaEmisora?.razonSocial,
      width: 'minmax(0, 22rem)',
      isRepeated: true,
      shown: () => this.showsIssuer,
    },
    entidad: {
      title: () => (this.facturasCobro ? 'empresas.cliente' : 'empresas.proveedor'),
      field: 'entidad.razonSocial',
      // Here `entidad` is worked out by the method below, so the server is given the real field:
      // `empresaReceptora.razonSocial` for what is collected, `empresaEmisora.razonSocial`
      // otherwise.
      serverField: () => `empresa${this.facturasCobro ? 'Receptora' : 'Emisora'}.razonSocial`,
      width: 'minmax(17rem, 22rem)',
    },
    pago: { title: 'generic.formaPago', icon: '', field: 'idPayment', width: '1.5rem' },
    importe: { title: 'generic.importe', field: 'importeTotal', width: '7rem', isFigure: true },
  };

  // Rows

  entidad({ empresaReceptora, empresaEmisora }: Factura): Factura['empresaEmisora'] {
    return this.facturasCobro ? empresaReceptora : empresaEmisora;
  }
  color(estado: number): string {
    return this.service.estadoColorFactura(estado);
  }
  /** Of two dates in one year the second says which. */
  firstDateFormat({ emision, vencimiento }: FacturaRow): string {
    // Compares the first four characters: 2023-11-20 and 2023-12-20 give "DD MMM", whereas
    // 2023-12-20 and 2024-01-20 give the first date its year too. Two missing dates count as
    // equal.
    return emision?.slice(0, 4) === vencimiento?.slice(0, 4) ? 'DD MMM' : 'DD MMM YYYY';
  }
  paymentColor(factura: FacturaRow): string {
    return `var(--ion-color-${this.service.paymentColor(factura) ?? 'dark'})`;
  }
  get totalSum(): number | null {
    // A sum of zero or less gives null, not a figure.
    const total = round(this.totalOf('importeTotal'));
    return total > 0 ? total : null;
  }

  override selectRow(row?: FacturaRow | 'new' | null, options: SelectRowOptions = {}): void {
    // The caller's own parameters come last, so they can override `tipo`.
    const queryParams = { tipo: this.tipo, ...options.extras?.queryParams };
    super.selectRow(row, { ...options, extras: { ...options.extras, queryParams } });
  }

  override formatGroup({ key, rows }: RowGroup<FacturaRow>): GroupTitle {
    if (this.preferences.isGroupedBy('estado')) {
      // Grouped by state, the first row speaks for its group. This needs a group to have at least
      // one row.
      const [{ estado }] = rows;
      return { value: this.service.getTitleEstadoFactura(estado), estado: this.color(estado) };
    }
    const text = String(key ?? '');
    if (!text || !this.preferences.isGroupedBy('mesVencimiento')) return { value: text };
    // "mes actual" goes by another date.
    return { value: `${this.translate.instant('facturas.vto')} ${text}` };
  }

  // Searching

  protected override readonly advanced = { form: () => FacturasSearchComponent, clauses: datedClauses };

  // What the side menu asks for

  private async executeMenuAction({ name, data, page }: MenuActionEvent): Promise<void> {
    // An action that names a page is for that page alone; otherwise the list in front takes it, so
    // that several open lists don't all react.
    const isAsked = page ? page === this : this.isInFront;
    if (name !== 'crearFactura' || !isAsked) return;
    await this.service.nuevaFactura(Number(data), this).catch((error: unknown) => this.tellFailure(error));
    this.service.loadingChanged.next(false);
  }

  override print({ label }: PrintSetting): void {
    const { service, tipo = FACTURA_DE_PAGO } = this;
    const name = String(service.evalOrExpr(label, { args: this.settingsArgs }));
    // The entries are functions, so that only the chosen one runs. An unknown name throws at once,
    // whereas a failure of the work itself is told to the user.
    const work = {
      'facturas.emitirFacturas': () => this.emitirFacturas(),
      'facturas.printList': async () => service.printList(tipo, await this.allFound()),
      'facturas.printIva': () => this.printIva(tipo),
      'facturas.printModelo347': () => service.printModelo347(tipo, this.idFlota),
    }[name];
    if (!work) throw new Error(`Print not implemented yet '${name}'`);
    work().catch((error: unknown) => this.tellFailure(error));
  }

  private async allFound(): Promise<FacturaRow[]> {
    await this.readAll();
    // What has just come is arranged with the next look at the page.
    this.ngDoCheck();
    return this.shown.groups.flatMap(({ rows }) => rows);
  }

  private async emitirFacturas(): Promise<void> {
    // A second call while one is running would issue the same invoices twice; `finally` lifts the
    // block even after a failure or a refusal.
    if (this.isIssuing) return;
    this.isIssuing = true;
    try {
      const { user } = this.service;
      // Paid ones are out. Issued ones stay in and can be issued again, whoever they belong to,
      // but those not yet issued must not be foreign to the user.
      const open = (await this.allFound()).filter(
        (row) => row.estado < FACTURA_PAGADA && (isEmitida(row) || !isForeign(row, user)),
      );
      // `asShown` runs only after the user has agreed, so the time spent on the question is
      // covered by the recheck.
      const results = await this.service.emitirFacturas(open, { newest: () => this.asShown(open) });
      if (!results) return;
      // Covers those issued again too. What was left out keeps its state.
      for (const row of this.rows) if (wasIssued(results, row)) row.estado = FACTURA_EMITIDA;
      this.rowsChanged();
    } finally {
      this.isIssuing = false;
      this.service.loadingChanged.next(false);
    }
  }

  /**
   * What is to be issued as it is by now, without what others have issued or paid meanwhile. Where somebody has changed
   * what an invoice comes to, that is seen before anything goes out.
   */
  private async asShown(shown: readonly FacturaRow[]): Promise<FacturaRow[] | false> {
    const query = this.query!;
    const keys = shown.map(({ idreg }) => Number(idreg));
    await this.service.recheckRows(query, keys, { host: this });
    this.rowsChanged();
    const open = shown.flatMap((before) => {
      // `before` has to keep the old values for the comparisons below to mean anything. An invoice
      // that is no longer found gives undefined and drops out, as does one whose state has
      // changed.
      const now = query.rows[query.indexOf(before.idreg)] as FacturaRow | undefined;
      return now?.estado === before.estado ? [{ before, now }] : [];
    });
    const changed = open.filter(({ before, now }) => before.importeTotal !== now.importeTotal);
    // One changed amount holds back the whole batch: if one of three invoices went from 100 to
    // 120, none is issued and that one is listed. With nothing left open, the message says so
    // instead.
    if (open.length && !changed.length) return open.map(({ now }) => now);
    const lines = changed.map(({ before, now }) =>
      this.service.otherTotal(now.numero, before.importeTotal, now.importeTotal),
    );
    const message = `facturas.${changed.length ? 'otrosTotales' : 'noHayPendientesDeEmitir'}`;
    await this.showAlert({
      header: 'common.Atencion',
      message: [this.translate.instant(message), ...lines].join('<br>'),
    });
    // The service passes this false on, and `emitirFacturas` stops without touching the rows. They
    // have been refreshed above, so another try compares with the new amounts.
    return false;
  }

  private async printIva(tipo: number): Promise<void> {
    const options = await showOverlay<PrintIvaOptions>(this, 'print-iva', () =>
      this.modalCtrl.create({
        component: FacturasPrintIvaOptionsComponent,
        componentProps: { options: this.service.printIvaOptions },
      }),
    );
    // Closing the dialog without options prints nothing, and the period accepted earlier stays
    // remembered.
    if (options) await this.service.printIva(tipo, options, this.idFlota);
  }
}
