/*
 * Lists the trip services that can still be billed and lets the user check those for one invoice.
 * The first checked row sets filtro, the way it was paid, and preFilter then holds back rows that
 * were paid otherwise; the schema calls preFilter both for showing and for checking rows. Each
 * change of the checked count runs checkFiltro, which renews the filter and the text about it. The
 * names of the payment forms come from settings that are read separately and may arrive after the
 * rows.
 */
import { Component, inject } from '@angular/core';
import { paymentColor, paymentIcon } from '@app/servicios/reglas/payments';
import { BlobService } from '@core/api/blob.service';
import { gateways } from '@core/constants/payments';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { round } from '@core/util/number';
import { FacturasService } from './facturas.service';
import { type PrestacionPendiente, prestacionesPendientesSchema } from './prestaciones-pendientes.schema';

interface FormaPago {
  value: number;
  display: string;
  enabled?: boolean;
}

/**
 * The fields that must agree for rows to share an invoice.
 */
type Payment = Pick<PrestacionPendiente, 'pagada' | 'idPayment' | 'idGatewayCredentials'>;

/**
 * Credentials that are null, undefined or 0 are left out altogether, and isPaidLike then doesn't
 * compare that field.
 */
const paymentOf = ({ pagada, idPayment, idGatewayCredentials }: Payment): Payment => ({
  pagada,
  idPayment,
  ...(idGatewayCredentials && { idGatewayCredentials }),
});
/**
 * Compares just the fields that `payment` has, strictly. With no payment there is nothing to
 * compare and every row fits, which is the state before anything is checked.
 */
const isPaidLike = (row: Payment, payment: Payment = {}): boolean =>
  Object.entries(payment).every(([field, value]) => row[field as keyof Payment] === value);

/** What can still be billed. With the first one checked only those remain that fit on the same invoice. */
@Component({
  selector: 'app-prestaciones-pendientes',
  imports: [...ListParts, LocalizePipe],
  template: `
    <list-frame
      [list]="this"
      noun="facturas.prestaciones"
      one="facturas.prestacion"
      [showAdd]="false"
      [sum]="checkedImporte"
      [title]="headerTitle + ' ' + searchInfo"
      tracks="'check day number from arrow to payment total' / 20px 4rem 4rem minmax(2.4rem, 12rem) 14px minmax(2.4rem, 1fr) 18px 6rem"
      smallTracks="'check day day number payment total' 'check from arrow to to to' / 20px 2fr 14px minmax(3rem, 1fr) 18px auto"
    >
      <ng-template [listRow]="this" let-row>
        <i track="check" [rowIcon]="checks.isChecked(row) ? 'checkbox' : 'square-outline'"></i>
        <span track="day">{{ row.servicio.recogida | localize: 'DD MMM' }}</span>
        <b track="number" [colorized]="filter">{{ row.idServicio }}</b>
        <span track="from" [colorized]="filter">{{
          row.servicio.recogidaUbicacion?.poblacion?.locality
        }}</span>
        <i track="arrow" class="row-arrow" rowIcon="arrow-forward"></i>
        <span track="to" [colorized]="filter">{{ row.servicio.destinoUbicacion?.poblacion?.locality }}</span>
        <i
          track="payment"
          [rowIcon]="icon(row)"
          [label]="paidWith(row)"
          [style.color]="'var(--ion-color-' + color(row) + ')'"
        ></i>
        <b track="total" class="row-amount" [style.color]="(row.total ?? 0) < 0 ? 'var(--red)' : null">{{
          row.total | localize: 'currency'
        }}</b>
      </ng-template>
    </list-frame>
  `,
})
export class PrestacionesPendientesPage extends AbstractListComponent<PrestacionPendiente> {
  override readonly service = inject(FacturasService);
  override readonly schema = prestacionesPendientesSchema;
  override canDetail = false;
  /** How what is checked was paid; nothing while nothing is. */
  filtro?: Payment;

  /**
   * Empty until the settings arrive; paidWith finds no payment form until then.
   */
  private formasPago: readonly FormaPago[] = [];

  /** Of what is checked. */
  get checkedImporte(): number {
    // Rounded once, after adding, so that the remainders of decimal fractions don't show in the
    // sum. A row without a total counts as 0.
    return round(this.checks.checkedRows.reduce((sum, { total = 0 }) => sum + total, 0));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.checks.checkedCountChanged, () => this.checkFiltro());
    void this.readFormasPago();
  }

  /** What fits on one invoice may lie on any page. */
  protected override get needsAll(): boolean {
    return true;
  }

  /** All at once means all that fit on one invoice: first it has to be clear which. */
  override get canCheckAll(): boolean {
    // Until the query is complete, a later page could still bring a row paid otherwise. Without a
    // filter the loaded rows must all be paid like the first one. For an empty list `first` is
    // undefined, but `every` then never calls paymentOf, which would fail on it.
    const [first] = this.rows;
    return (
      !!this.query?.completed &&
      (!!this.filtro || this.rows.every((row) => isPaidLike(row, paymentOf(first))))
    );
  }

  private async readFormasPago(): Promise<void> {
    const settings = await this.injector
      .get(BlobService)
      .get<{ formasPago?: FormaPago[] }>('paymentsSettings');
    // The page may have been left during the wait, and a destroyed page should start following
    // nothing. Settings without payment forms give an empty list.
    if (!this.destroyed) this.follow(settings, (value) => (this.formasPago = value?.formasPago ?? []));
  }

  /**
   * Unchecking the last row leaves `first` undefined, which clears both the filter and the text. A
   * payment without a known name still filters; just the text stays empty.
   */
  private checkFiltro(): void {
    const [first] = this.checks.checkedRows;
    this.filtro = first && paymentOf(first);
    const means = first && this.paidWith(first);
    const paidWith = this.translate.instant('prestacionesPendientes.pagadasCon') as string;
    this.search.searchInfo = means ? `${paidWith} ${means}` : '';
  }

  /**
   * What is checked stays visible whatever the filter says, so that it can be unchecked again.
   */
  preFilter(row: PrestacionPendiente): boolean {
    return this.checks.isChecked(row) || isPaidLike(row, this.filtro);
  }
  protected override displayState(): unknown {
    // Turns the filter into text: { pagada: 1, idPayment: 3 } becomes '1,3' and no filter becomes
    // ''. checkFiltro makes a new object each time, but equal filters give equal text.
    return Object.values(this.filtro ?? {}).join();
  }

  protected icon(row: PrestacionPendiente): string | undefined {
    return paymentIcon(row, row.servicio.cliente);
  }
  protected color(row: PrestacionPendiente): string | undefined {
    return row.idGatewayCredentials ? paymentColor(row, row.servicio.cliente) : 'dark';
  }
  /**
   * A known gateway goes before the payment form. A form is passed over when `enabled` is false,
   * not when it is missing. The result is '' where neither has a name to display, and checkFiltro
   * relies on that.
   */
  protected paidWith({ idPayment, gatewayCredentials }: PrestacionPendiente): string {
    const gateway = gateways.find(({ value }) => value === gatewayCredentials?.gatewayId);
    const forma = this.formasPago.find(({ value, enabled }) => value === idPayment && enabled !== false);
    const { display } = gateway ?? forma ?? {};
    return display ? (this.translate.instant(display) as string) : '';
  }
}
