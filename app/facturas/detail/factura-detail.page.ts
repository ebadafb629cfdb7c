/*
 * Runs the page of one invoice, from a new one with its parties and number to saving, issuing and
 * printing. The lines live in `row.detalles` beside the form, so changes to them go through
 * `changeDetalles`, which renumbers them, applies the rules, adds them up and marks the page
 * dirty. `pristine` is the invoice as stored: once it is issued, its amounts stand and lines no
 * longer change them. Others may work on the same invoice, so saving, issuing and printing compare
 * the total that was seen with the one that holds after the newest data has been taken in, and
 * stop if they differ.
 */
import { Component, inject } from '@angular/core';
import { PaymentsService } from '@app/pagos/payments.service';
import { isPaid } from '@app/servicios/reglas/payments';
import { totalPrestacion } from '@app/servicios/reglas/prices';
import { ServiciosService } from '@app/servicios/servicios.service';
import { isUncertain } from '@core/api/api-error';
import { focusOn } from '@core/base/page-focus';
import { showOverlay } from '@core/base/show-overlay';
import { withKeys } from '@core/base/type-ahead';
import {
  estadosFactura,
  FACTURA_EMITIDA,
  FACTURA_PAGADA,
  TIPO_FACTURA_5,
  TIPO_FACTURA_6,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_APP_PROVEEDOR,
  TIPO_FACTURA_PROVEEDOR_APP,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import { PAGO_PASARELA, PAGO_TALON } from '@core/constants/payments';
import { NEW } from '@core/entity/entity-schema';
import { LocalizePipe } from '@core/localization/localize.pipe';
import {
  AbstractDetailComponent,
  KeptBack,
  type SaveRowOptions,
} from '@core/pages/detail/abstract-detail.component';
import type { RowPatchOptions } from '@core/pages/detail/detail-form';
import { reordered, shownRows, withoutRow, withRow } from '@core/pages/detail/own-rows';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { deepClone } from '@core/util/deep';
import { round } from '@core/util/number';
import { serverClock } from '@core/util/server-clock';
import { goOnWith } from '@core/util/told';
import { IonButton, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { newDetalle, termsOf, withTerms } from '../calculation/lines';
import { amount, type TotalesFactura } from '../calculation/totals';
import { calculateVencimiento } from '../calculation/due-date';
import type { DetalleFactura, Factura } from '../factura.model';
import { FacturasService, wasIssued } from '../facturas.service';
import { FacturaConceptoComponent } from './factura-concepto.component';
import {
  amountsOf,
  asIssued,
  buildAssociateClauses,
  billedOnce,
  billsVehicle,
  consequences,
  FACTURA,
  type FacturaSituation,
  hasGoneOut,
  hasOtherLines,
  isAdded,
  isEmitida,
  isForeign,
  isLocked,
  lineRights,
  nextStep,
  reorderNumLines,
  repriced,
  numberPrefix,
  paidByState,
  stateByPayment,
  toSave,
  totalesDe,
  isTipoIrpfRequired,
  yearOf,
} from './factura-rules';

/** An invoice: who bills whom, its lines, and what they come to. */
@Component({
  selector: 'app-factura-detail',
  imports: [...RecordParts, IonButton, IonIcon, IonSpinner, LocalizePipe, TranslatePipe],
  templateUrl: './factura-detail.page.html',
  styleUrl: './factura-detail.page.css',
})
export class FacturaDetailPage extends AbstractDetailComponent<Factura> {
  override readonly service = inject(FacturasService);
  readonly payments = inject(PaymentsService);
  private readonly servicios = inject(ServiciosService);
  /**
   * The rules get callbacks instead of values, so a rule is judged by the row, the user and the
   * permissions as they are at that moment.
   */
  override readonly rules = new RecordRules(this, {
    fields: FACTURA,
    of: (row: Factura) => this.situation(row),
    locked: isLocked,
    following: (before, now) => this.following(before, now),
  });
  readonly estados = estadosFactura;
  /** What the lines come to. */
  totales?: TotalesFactura;
  /** The same with a line that is being typed. */
  typedTotales?: TotalesFactura;
  /** What is under way: issuing, or printing. */
  running?: 'emitir' | 'imprimir';
  /**
   * While this is set, `checkFacturaPagada` leaves the state alone; `leftPagado` clears it and
   * checks again.
   */
  isTypingPagado = false;
  /** What stood in "paid" before the state filled it in, until that is saved. */
  private paidBefore?: number;

  protected override readonly menuActions = {
    goToComisiones: () => this.goToComisiones(),
    imprimirFactura: () => this.imprimirFactura(),
    enviarFacturaPorEmail: () => this.enviarFacturaPorEmail(),
  };

  /** Of a new one there is nothing to print or to send. */
  override get menuId(): string | undefined {
    // Before a row is there, the id in the route tells whether the invoice is new.
    return (this.row.idreg ?? this.route.snapshot.params['id']) === NEW ? undefined : 'factura-detail';
  }
  /** A new one has its number: what it lacks are its lines. */
  override focusToDo(): boolean {
    if (!this.isNew || !this.lineRights.add) return super.focusToDo();
    const first = this.elementRef.nativeElement.querySelector<HTMLElement>('record-rows .add');
    // Answers false until the page is loaded and set up, since the button for adding a line may
    // not be drawn before.
    return this.loaded && this.initialized && focusOn(first);
  }
  override get headerName(): string {
    return this.pristine?.numero ?? '';
  }
  get user() {
    return this.service.user;
  }

  // Who may do what

  situation(row = this.row): FacturaSituation {
    const { user } = this;
    // Gathers what the rules need into one plain object, so they needn't know the page or its
    // services. For payment through a gateway the text is translated here, because the gateway's
    // name is added to it; the other ways of payment keep their translation key.
    return {
      row,
      isCliente: user.isCliente,
      isStaff: user.isFlota || user.isCallCenter,
      isManager: user.isAdminOrSuper || user.isSupervisor,
      isForeign: !!this.route.snapshot.queryParams['isLocked'] || isForeign(row, user),
      may: (name) => user.hasPermission(`facturas.${name}`),
      isTypingPagado: this.isTypingPagado,
      formasPago: this.payments.formasPago.map(({ value, display }) => ({
        value,
        display:
          value === PAGO_PASARELA ? `${this.textOf(display)} ${this.gatewayName(row)}`.trim() : display,
      })),
    };
  }
  /** Of what was issued no line changes, nor before it is stored as open again. */
  get lineRights() {
    // A stored issued invoice is judged by `pristine`, so setting its state back in the form frees
    // no lines until that is saved. While the stored one is open, the edited row decides.
    const { pristine, row } = this;
    return lineRights(this.situation(pristine && isEmitida(pristine) ? pristine : row));
  }
  get nextStep() {
    return this.loaded || this.isNew ? nextStep(this.situation(), this.frm.dirty) : undefined;
  }
  get canIssue(): boolean {
    // Issuing works on what is stored, so a form that is invalid or has unsaved changes holds it
    // back, and so does another action under way.
    const isReady = this.initialized && this.frm.valid && !this.frm.dirty && !this.running;
    return isReady && !this.isGone && this.detallesFactura.length > 0;
  }
  get mayDelete(): boolean {
    return this.user.hasPermission('facturas.delete');
  }
  get canDelete(): boolean {
    return !this.running && !hasGoneOut(this.pristine ?? this.row);
  }

  private textOf(key: string): string {
    return this.translate.instant(key) as string;
  }
  gatewayName({ gatewayCredentials }: Factura): string {
    return gatewayCredentials ? this.payments.gatewayName(gatewayCredentials.gatewayId) : '';
  }
  get cheque(): string {
    // Any payment other than `PAGO_TALON` is named a pagaré here, so this text makes sense just
    // for the two kinds of cheque.
    const { idPayment } = this.row;
    const cheque = this.textOf(idPayment === PAGO_TALON ? 'payment.talon' : 'payment.pagare');
    return this.translate.instant('facturas.vencimientoCheque', { cheque }) as string;
  }
  get abstractRoleName(): string {
    const { creador } = this.row;
    return creador ? this.user.getAbstractRoleName(creador.idAbstractRole).toLocaleLowerCase() : '';
  }

  // Loading

  override ngOnInit(): void {
    super.ngOnInit();
    // The settings arrive after the first drawing and may change later, and the ways of payment
    // depend on them, so the rules are applied again each time. The page may have been left before
    // they come.
    void this.service.blob.get('paymentsSettings').then((live) => {
      if (!this.destroyed) this.follow(live, () => this.rules.apply());
    });
  }

  override async adding(row: Factura): Promise<Factura> {
    // An absent or unreadable `tipo` gives NaN or 0 and falls back to an invoice from provider to
    // client.
    const tipo = Number(this.route.snapshot.queryParams['tipo']) || TIPO_FACTURA_PROVEEDOR_CLIENTE;
    const parties = await this.parties(tipo);
    const started = { ...row, tipo, ...parties, emision: serverClock.today(), detalles: [] } as Factura;
    // Not awaited, so the page opens without its number and a slow answer holds nothing up.
    void this.askNumbers(started);
    // The withholding is the issuer's, while the due date comes from today's date and the
    // receiver's terms.
    return {
      ...started,
      tipoIrpf: amount(parties.empresaEmisora?.tipoIrpf),
      vencimiento: calculateVencimiento(started),
    };
  }

  /** Who bills whom, as whoever opened the page has asked. */
  private chosen?: Pick<FacturasService, 'emisor' | 'receptor'>;
  private async parties(tipo: number): Promise<Partial<Factura>> {
    const { empresaApp } = this.service;
    // The choice is taken from the service once and kept, so a further call for the same page
    // finds the same two parties.
    const { emisor, receptor } = (this.chosen ??= {
      emisor: this.takeFrom(this.service, 'emisor'),
      receptor: this.takeFrom(this.service, 'receptor'),
    });
    // A function, unlike the two chosen parties: it is called below just for the kinds of invoice
    // that have the platform on one side.
    const platform = async () => {
      const empresa = await empresaApp;
      return { idEmpresa: Number(empresa.idreg), empresa };
    };
    // Each pair is issuer, then receiver, and the order is kept down to the result. A kind that
    // isn't listed gives no pair and ends in the same error as a missing choice.
    const between = {
      [TIPO_FACTURA_APP_CLIENTE]: [platform, receptor],
      [TIPO_FACTURA_APP_PROVEEDOR]: [platform, receptor],
      [TIPO_FACTURA_PROVEEDOR_APP]: [emisor, platform],
      [TIPO_FACTURA_PROVEEDOR_CLIENTE]: [emisor, receptor],
      [TIPO_FACTURA_5]: [emisor, receptor],
      [TIPO_FACTURA_6]: [emisor, receptor],
    }[tipo];
    const [issuer, receiver] = await Promise.all(
      (between ?? []).map(async (side) => (typeof side === 'function' ? side() : side)),
    );
    // Whoever comes by the address alone has chosen nobody.
    if (!issuer || !receiver) throw { api_code: 400, message: 'facturas.sinEmpresas' };
    return {
      idEmpresaEmisora: issuer.idEmpresa,
      empresaEmisora: issuer.empresa,
      idEmpresaReceptora: receiver.idEmpresa,
      empresaReceptora: receiver.empresa,
    };
  }

  /** They come when they come, and never take the place of what was typed. */
  private async askNumbers(row: Factura): Promise<void> {
    const { tipo, emision, idEmpresaEmisora: idProveedor } = row;
    const fields =
      tipo === TIPO_FACTURA_PROVEEDOR_APP ? (['numero', 'interno'] as const) : (['numero'] as const);
    const year = yearOf(row);
    // Coming back to the year it was stored under gives an invoice its own number again. One
    // stored in 2024, moved to 2025 and back, gets a new number for 2025 and then its old one for
    // 2024.
    const stored = this.pristine && !this.isNew && yearOf(this.pristine) === year ? this.pristine : undefined;
    // The fields are asked for side by side. A failure is merely logged, since the number can
    // still be typed, and the other field is filled even so if its answer comes.
    await Promise.all(
      fields.map(async (field) => {
        const prefix = field === 'numero' ? { prefix: numberPrefix(row) } : {};
        const next =
          stored?.[field] ??
          (await this.service.nextNumero({ tipo, emision, field, idProveedor, ...prefix }));
        const control = this.frm.controls[field];
        // An answer is dropped if the field was typed in meanwhile or the date has moved to
        // another year. `setValue` leaves the control pristine, so a later answer can still
        // replace this one.
        const isWanted = control.pristine && yearOf(this.frm.value) === year;
        if (!this.destroyed && isWanted) control.setValue(String(next));
      }),
    ).catch((error: unknown) => console.warn('FacturaDetailPage: no next number =>', error));
  }

  override mapping(row: Factura): Factura {
    const day = (date?: string | null) => (date ? String(date).slice(0, 10) : null);
    // Brings a record into the form the page works with: dates as plain days, lines in the order
    // of their numbers. The total put on each `prestacion` is the price that `repriceAdded` later
    // compares with the current one. `map` makes a new array, so sorting doesn't disturb the list
    // that came in.
    return {
      ...row,
      emision: day(row.emision),
      vencimiento: day(row.vencimiento),
      vencimientoCheque: day(row.vencimientoCheque),
      detalles: (row.detalles ?? [])
        .map((line) =>
          line.prestacion
            ? { ...line, prestacion: { ...line.prestacion, total: totalPrestacion(line.prestacion) } }
            : line,
        )
        .sort((a, b) => a.numLinea - b.numLinea),
    };
  }

  override setRow(row?: Factura | null): void {
    super.setRow(row);
    // The remembered amount belongs to the record that was there before and must not be given back
    // to this one.
    this.paidBefore = undefined;
    this.totales = this.sumUp();
    const { estado } = this.row;
    // After the record has been taken as it was stored: what it comes to by now is a change. A quick hand's own choice stands.
    this.later(300, () => this.row.estado === estado && this.recalcularFactura());
  }

  // What follows from a change

  private following(before: Factura, now: Factura): Partial<Factura> {
    // A change of state that fills in "paid" is dealt with first and alone: the other consequences
    // aren't looked at in that round.
    const pagado = paidByState(before, now, this.paidBefore);
    if (pagado !== undefined) {
      // If 40 of 100 had been received and the state is set to paid, the 40 is kept here and
      // handed to `paidByState` at the next change. Any other state forgets it.
      this.paidBefore = now.estado === FACTURA_PAGADA ? amount(now.pagado) : undefined;
      return { pagado };
    }
    // Each year counts anew.
    if (now.emision && yearOf(before) !== yearOf(now) && !hasGoneOut(this.pristine ?? now))
      void this.askNumbers({ ...this.row, ...now });
    if (amount(now.tipoIrpf) === amount(before.tipoIrpf)) return consequences(before, now, this.row);
    // Another withholding changes the bases of vehicle lines whose totals include VAT, so the
    // lines must be reworked before they are added up. Their totals stay as charged.
    this.row.detalles = withTerms(this.row.detalles ?? [], termsOf(this.row));
    return amountsOf((this.totales = this.sumUp()));
  }

  /**
   * The defaults give the invoice as it stands. The dialog passes lines with the one being typed,
   * and `saving` passes the withholding that will be stored.
   */
  private sumUp(lines = this.detallesFactura, tipoIrpf = this.tipoIrpf): TotalesFactura {
    const { frm, row } = this;
    const totals = totalesDe({ ...row, descuento: amount(frm.value.descuento) }, lines, tipoIrpf);
    if (!isEmitida(this.pristine ?? row)) return totals;
    // What was issued has come to what it says, however one would add it up today.
    const { importeBase, importeDescuento, baseImponible, tasas, importeIrpf, importeTotal } = row;
    // Just the split by rate is taken from the lines here; the other amounts are those of the row.
    return {
      importeBase,
      importeDescuento,
      baseImponible,
      tasas,
      importeIrpf,
      importeTotal,
      ivas: totals.ivas,
    };
  }
  private get tipoIrpf(): number {
    // An emptied field falls back to the issuer's withholding, but a typed 0 stays 0.
    return amount(this.frm.value.tipoIrpf ?? this.row.empresaEmisora?.tipoIrpf);
  }

  recalcularFactura(): void {
    // `setRow` calls this after a delay, when the page may already be gone.
    if (!this.loaded || this.destroyed) return;
    this.totales = this.sumUp();
    const totals = amountsOf(this.totales);
    // Stored amounts pass through `amount`, so an empty one equals a computed 0 and makes no
    // change. Fees alone don't count as a difference, though they are written along with the
    // others.
    const isOther = Object.entries(totals).some(
      ([name, value]) => name !== 'tasas' && value !== amount(this.row[name as keyof Factura]),
    );
    if (isOther) this.frm.patchValue({ ...totals, tipoIrpf: this.tipoIrpf });
    // Runs even if no amount has changed, because the paid amount or the state may not fit the
    // total.
    this.checkFacturaPagada();
  }

  /** Once the received amount stands: half a number pays nothing. */
  leftPagado(): void {
    // Has to be cleared first, or the check below would return without doing anything.
    this.isTypingPagado = false;
    this.checkFacturaPagada();
    this.rules.apply();
  }
  checkFacturaPagada(): void {
    const estado = stateByPayment(this.row, this.pristine);
    // Ends the round once the state fits, so patching it doesn't lead to another patch.
    if (estado === this.row.estado || this.isTypingPagado) return;
    this.frm.patchValue({ estado });
    // Patching from code doesn't make a form dirty, and the new state has to be saved.
    this.markAsDirty();
  }

  // Lines

  get detallesFactura(): DetalleFactura[] {
    return shownRows(this.row.detalles);
  }
  get hasSeveralRates(): boolean {
    // While a line is being typed its preview counts, so a second rate shows up before the line is
    // accepted.
    return ((this.typedTotales ?? this.totales)?.ivas.length ?? 0) > 1;
  }
  get hasQuantities(): boolean {
    return this.detallesFactura.some(({ cantidad }) => cantidad !== 1);
  }
  get conceptos(): string {
    const n = this.detallesFactura.length;
    // No line gives "ninguno" and one gives "uno"; from two on the list has no entry and "varios"
    // is used.
    const count = ['ninguno', 'uno'][n] ?? 'varios';
    return this.translate.instant(`facturas.conceptos.${count}`, { n }) as string;
  }
  estadoColorPrestacion(estado: number): string {
    return this.servicios.estadoColorPrestacion(estado);
  }

  newDetalle(): Promise<void> {
    return this.editDetalle(this.emptyLine());
  }
  private emptyLine(): DetalleFactura {
    return newDetalle(this.row, (this.row.detalles?.length ?? 0) + 1, serverClock.now());
  }

  async editDetalle(line: DetalleFactura): Promise<void> {
    if (!this.lineRights.edit) return;
    // The state before editing is needed by `takeDetalle`, which may have to carry the changes
    // over to a line that was read again meanwhile.
    const before = deepClone(line);
    // A line can be new and still be in the list already. Then it is edited in place and not
    // followed by another empty one, so identity is tested as well as the id.
    const isAdded = line.idreg === NEW && !this.row.detalles?.includes(line);
    const create = () =>
      this.modalCtrl.create({
        component: FacturaConceptoComponent,
        componentProps: {
          initializeDetalle: { detalle: line, terms: termsOf(this.row) },
          typed: (typed: DetalleFactura) => {
            // Adds up a list with the typed line in it without touching `row.detalles`, so
            // cancelling needs no undoing.
            this.typedTotales = this.sumUp(shownRows(withRow(this.row.detalles, line, typed)));
          },
          // The next one is written where this one was.
          ...(isAdded && {
            next: (written: DetalleFactura) => {
              // The line is about to count for real, and a preview left standing would hide the
              // new total.
              this.typedTotales = undefined;
              this.changeDetalles([...(this.row.detalles ?? []), written]);
              return this.emptyLine();
            },
          }),
        },
      });
    const edited = await showOverlay<DetalleFactura>(this, 'factura-concepto', () => withKeys(create));
    // Also after cancelling, or the page would go on showing totals of a line that was given up.
    this.typedTotales = undefined;
    if (edited) this.takeDetalle(line, before, edited);
  }

  /** The invoice may have been read again meanwhile, and its lines are others. */
  private takeDetalle(line: DetalleFactura, before: DetalleFactura, edited: DetalleFactura): void {
    const lines = this.row.detalles ?? [];
    // New lines share the same id, so they are recognised by identity alone; a stored one is also
    // found by its id after the invoice was read again.
    const current = lines.find((one) => one === line || (one.idreg !== NEW && one.idreg === line.idreg));
    // The edit is applied to the current line with the help of the state before it. A line that
    // isn't found is appended as it was written.
    const changed = current ? this.rewritten('detalles', edited, before, current) : edited;
    this.changeDetalles(current ? withRow(lines, current, changed) : [...lines, changed]);
  }

  /** What was paid for a vehicle goes with it. */
  dissociateDetalle(line: DetalleFactura): void {
    const { prestacion } = line;
    // The line goes first, so the payment check at the end compares with the smaller total.
    this.changeDetalles(withoutRow(this.row.detalles, line));
    if (!prestacion || !billsVehicle(line) || !isPaid(prestacion)) return;
    // With 50 received, removing a paid ride of 24 leaves 26. With 20 received it would be -4,
    // which is stored as 0.
    const left = round(amount(this.row.pagado) - totalPrestacion(prestacion));
    this.frm.patchValue({ pagado: Math.max(0, left) });
    this.checkFacturaPagada();
  }

  async associateDetalles(): Promise<void> {
    const chosen = await this.service.pickPrestaciones(
      buildAssociateClauses(this.row, this.service.fechaLimiteFacturacion),
    );
    if (!chosen.length) return;
    const lines = this.row.detalles ?? [];
    // Numbers go on from the end of the list. The trip is embedded because removing a line reads
    // its payment from it, and `repriceAdded` its former price.
    const added = this.service.createDetallesFactura(chosen, {
      idFactura: this.row.idreg as number,
      numLinea: lines.length + 1,
      embedPrestacion: true,
    });
    this.changeDetalles([...lines, ...added]);
  }

  doReorder({ from, to }: { from: number; to: number }): void {
    // The positions count shown lines, while the whole list is stored, so both are passed.
    this.changeDetalles(reordered(this.row.detalles ?? [], this.detallesFactura, from, to));
  }

  private changeDetalles(lines: readonly DetalleFactura[]): void {
    // Lines aren't controls of the form, so neither the rules nor the dirty flag would notice this
    // assignment: the calls below are needed after each change.
    this.row.detalles = reorderNumLines(lines);
    this.rules.apply();
    this.recalcularFactura();
    this.markAsDirty();
  }

  // Saving, issuing, printing

  override saveRow(row?: Factura | null, options?: SaveRowOptions): Promise<Factura | number | undefined> {
    // Noted before saving starts, since newer data may be merged in on the way and `saving`
    // compares with what the user saw.
    this.shownTotal = this.totales?.importeTotal;
    const saving = super.saveRow(row, options);
    // A side branch: the caller still gets the failure from `saving` itself. After an uncertain
    // error the invoice may have been stored, so nothing is changed then.
    saving.catch((error: unknown) => {
      if (!isUncertain(error) && !this.destroyed) void this.makeWay();
    });
    return saving;
  }

  /** What it came to when saving was asked for. */
  private shownTotal?: number;

  /** Another office may have taken the number that was free when this one was begun, or billed the same trips. */
  private async makeWay(): Promise<void> {
    if (this.isNew) void this.askNumbers(this.row);
    const added = this.addedVehicles;
    if (!added.length) return;
    const pending = await this.service.stillPending(added).catch(goOnWith(added));
    // If all added trips are still free, the failure had another cause and the lines stay.
    if (this.destroyed || pending.length === added.length) return;
    const free = new Set(pending.map(({ idreg }) => Number(idreg)));
    const lines = this.row.detalles ?? [];
    // Removes just the added lines whose trip is no longer pending. Ids are compared as numbers,
    // as they may arrive as text.
    this.changeDetalles(lines.filter((line) => !isAdded(line) || free.has(Number(line.idPrestacion))));
  }

  private get addedVehicles(): { idreg: number }[] {
    return this.detallesFactura.filter(isAdded).map(({ idPrestacion }) => ({ idreg: idPrestacion! }));
  }

  /** A ride that was corrected since it was put on the invoice here is billed as it is by now, once that was read. */
  private async repriceAdded(): Promise<void> {
    const added = this.addedVehicles;
    const pending = added.length ? await this.service.pendingOf(added).catch(goOnWith([])) : [];
    const { detalles = [] } = this.row;
    const corrected: string[] = [];
    const lines = detalles.map((line) => {
      const now = isAdded(line) && pending.find(({ idreg }) => Number(idreg) === Number(line.idPrestacion));
      // The price the ride had when it was put on the invoice. If it was 24 and is now 26, a line
      // still at 24 is repriced, but one typed over to 20 stays.
      const before = line.prestacion?.total;
      // What was written over on the invoice stands.
      if (!now || now.total === before || line.total !== before) return line;
      corrected.push(this.service.otherTotal(now.idServicio, before, now.total));
      return repriced(line, now, this.service.createDetallesFactura([now])[0]);
    });
    if (!corrected.length) return;
    this.changeDetalles(lines);
    const message = [this.translate.instant('facturas.otrosServicios'), ...corrected].join('<br>');
    await this.showAlert({ header: 'common.Atencion', message });
    // Stops this saving after the new amounts are in the page, so the user sees them before asking
    // to save again.
    throw new KeptBack();
  }

  protected override mergeRefreshed(row: Factura, options: RowPatchOptions): void {
    super.mergeRefreshed(row, options);
    // Both sides may have added the same trip, which shows up just after their lines have been
    // merged. The totals are added up after that.
    this.row.detalles = billedOnce(this.row.detalles ?? []);
    this.totales = this.sumUp();
  }

  /** Somebody else has issued it since its lines were changed here: they stand as they went out. */
  private keepIssued(issued: Factura): void {
    // Copies keep later edits in the page from reaching into `pristine`, which is what changes are
    // measured against.
    this.frm.patchValue(asIssued(deepClone(issued)));
    this.row.detalles = deepClone(issued.detalles);
    this.totales = this.sumUp();
    this.rules.apply();
    this.checkForChanges();
  }

  /** Lines that others have added meanwhile count, too. */
  override async saving(form: Factura): Promise<Factura> {
    const { pristine, row: shown } = this;
    // Comes before any repricing: when the stored invoice has been issued, its lines replace the
    // ones changed here and saving ends with an error.
    if (pristine && isEmitida(pristine) && hasOtherLines(pristine, shown)) {
      this.keepIssued(pristine);
      throw { api_code: 409, message: 'facturas.emitidaEntretanto' };
    }
    await this.repriceAdded();
    // Read again after the wait above rather than taken from the constant, because `pristine` may
    // have been replaced meanwhile.
    const isOpen = !isEmitida(this.pristine ?? form);
    // By its state alone it goes out as well.
    const otherTotal = isOpen && isEmitida(form) && this.otherTotal(this.shownTotal);
    if (otherTotal) {
      // The state had filled in the whole old total as paid, so the amount moves along with the
      // new total before the user is asked to look again.
      if (this.paidBefore !== undefined) this.frm.patchValue({ pagado: this.totales?.importeTotal });
      throw { api_code: 409, message: otherTotal };
    }
    const tipoIrpf = isOpen && !isTipoIrpfRequired(this.row) ? 0 : this.tipoIrpf;
    // The totals are worked out once more with the withholding that is really stored, which is 0
    // where none is required. An issued invoice keeps the form's amounts.
    const totals = isOpen ? { tipoIrpf, ...amountsOf(this.sumUp(undefined, tipoIrpf)) } : {};
    const row = { ...form, ...totals };
    // The state is judged by the row with its final totals, not by the one on the screen.
    return toSave(
      { ...row, estado: stateByPayment(row, this.pristine) },
      reorderNumLines(this.row.detalles ?? []),
    );
  }

  /** Where somebody else has changed what it comes to, that is seen before anything goes out. */
  private async isAsShown(shown: number | undefined): Promise<boolean> {
    const message = this.otherTotal(shown);
    if (message) await this.showAlert({ header: 'common.Atencion', message });
    return !message;
  }
  private otherTotal(shown: number | undefined): string | undefined {
    const now = this.totales?.importeTotal;
    // Both values are rounded results of the same addition, so plain comparison is enough;
    // undefined means there is nothing to tell.
    if (now === shown) return undefined;
    const [antes, ahora] = [shown, now].map((total) => this.localize.currency(total));
    return this.translate.instant('facturas.otroTotal', { antes, ahora }) as string;
  }

  /** Issues the invoice, or sends it once more; answers what became of it, or false. */
  async emitirFactura(): Promise<unknown> {
    if (this.running) return false;
    const isFirst = !isEmitida(this.row);
    // Noted before the choice is offered, so it is the total the user had in view when asking to
    // issue.
    const total = this.totales?.importeTotal;
    // Makes the handler for one choice: without a watermark it issues the original, with one the
    // copy. Nothing runs until the choice is made.
    const issue = (watermark?: string) => async () => {
      this.running = 'emitir';
      // A colleague may have been quicker.
      await this.takeNewest();
      if (isFirst && isEmitida(this.row)) return this.showAlert({ message: 'facturas.yaEmitida' });
      // What the page has added up itself isn't stored yet.
      if (isFirst && amount(this.pristine?.importeTotal) !== this.totales?.importeTotal)
        await this.saveRow(undefined, { navigateBackOnSave: false });
      // Comes after reading and saving, the two steps that can change the total, and before
      // anything is sent.
      if (!(await this.isAsShown(total))) return false;
      // The service gets a copy, so the page's own row changes just when `wasIssued` finds this
      // invoice in the results.
      const copy = deepClone(this.row);
      const issuing = this.service.emitirFacturas([copy], { watermark, showAlert: false });
      const results = await issuing.catch(async (error: unknown) => {
        // Without an answer it may be issued all the same.
        await this.readAgain();
        // Passed on so that the outer catch tells the user, after the page shows what is stored
        // now.
        throw error;
      });
      if (results && isFirst && wasIssued(results, copy)) this.showIssued();
      // Somebody may have changed it at the last moment.
      else if (isFirst) await this.readAgain();
      return results;
    };
    try {
      return await this.showActionSheet([
        { text: 'facturas.emitirOriginal', icon: 'paper-plane-outline', handler: issue() },
        { text: 'facturas.emitirCopia', icon: 'copy-outline', handler: issue('copia') },
      ]);
    } catch (error) {
      await this.tellFailure(error);
      return false;
    } finally {
      // Runs after cancelling and after errors as well; a flag left standing would block issuing,
      // printing and deleting.
      this.running = undefined;
    }
  }

  private showIssued(): void {
    this.row.emitida = true;
    this.frm.patchValue({ estado: FACTURA_EMITIDA });
    this.frm.markAsPristine();
    // From here on the page treats the invoice as issued: `lineRights` and `sumUp` look at
    // `pristine`, so the row has to carry its new state before this call.
    this.setPristineRow(this.row);
    this.service.modified.next({ entity: this.model, row: this.row, isWhole: false });
  }

  /** One that isn't issued yet is issued by it, and only as its button would. */
  private async enviarFacturaPorEmail(): Promise<unknown> {
    if (isEmitida(this.row)) return this.emitirFactura();
    // Changes have to be stored first, because `canIssue` is false while the form is dirty. The
    // total is noted before saving and compared after it, as in `emitirFactura`.
    if (this.hasUnsavedChanges()) {
      const question = { header: 'common.Atencion', message: 'common.guardarCambios', YesNo: true };
      if (!this.canSaveChanges() || !(await this.showAlert(question))) return false;
      const total = this.totales?.importeTotal;
      await this.saveRow(undefined, { navigateBackOnSave: false });
      if (!(await this.isAsShown(total))) return false;
    }
    // Sending follows the same conditions as the button: if issuing isn't the next step, a message
    // says so and nothing is sent.
    if (this.nextStep === 'issue' && this.canIssue) return this.emitirFactura();
    return this.showAlert({ header: 'facturas.emitirFacturas', message: 'facturas.sinEmitir' });
  }

  async imprimirFactura(): Promise<boolean> {
    if (this.running) return false;
    const total = this.totales?.importeTotal;
    const print = (watermark?: string) => async () => {
      this.running = 'imprimir';
      // A printed sheet can't be taken back, so the newest data is read and its total compared
      // with the one in view before printing starts.
      await this.takeNewest();
      if (!(await this.isAsShown(total))) return false;
      await this.service.printFactura(this.row, { watermark });
      return true;
    };
    const icon = 'print-outline';
    try {
      return await this.showActionSheet(
        [
          { text: 'facturas.print.original', icon, handler: print() },
          { text: 'facturas.print.copia', icon, handler: print('copia') },
        ],
        { header: 'permissions.facturas.menu.print' },
      );
    } catch (error) {
      await this.tellFailure(error);
      return false;
    } finally {
      this.running = undefined;
    }
  }

  async goToComisiones(): Promise<void> {
    // A super user's list isn't narrowed to a fleet; other users send the id of their own along
    // with the invoice's.
    const { user } = this;
    // The invoice alone says which: other fleets than one's own have some, too.
    const queryParams = { ...(!user.isSuper && { idFlota: user.idFlota }), idFactura: this.row.idreg };
    await this.openWith(this.service, { preloadedRow: this.row }, () =>
      this.navigate(['/comisiones'], { queryParams }),
    );
  }

  /** The trip of a line. */
  openServicio(idServicio: unknown): void {
    void this.navigate(['/servicio', idServicio]);
  }
}
