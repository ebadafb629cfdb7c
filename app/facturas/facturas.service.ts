import { inject, Injectable } from '@angular/core';
import type { Empresa } from '@app/empresas/empresa.model';
import { EmpresasService } from '@app/empresas/empresas.service';
import { fechaLimiteFacturacion } from '@app/servicios/reglas/billing';
import type { FacturacionSettings } from '@app/servicios/reglas/context';
import { PaymentsService } from '@app/pagos/payments.service';
import { paymentColor, paymentIcon } from '@app/servicios/reglas/payments';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { ApiErrorCode, apiErrorCode, apiErrorMessage, failureText, NoAnswerError } from '@core/api/api-error';
import { askText } from '@core/base/ask-text';
import {
  estadosFactura,
  FACTURA_DE_COBRO,
  FACTURA_DE_PAGO,
  FACTURA_PENDIENTE,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_APP_PROVEEDOR,
  TIPO_FACTURA_PROVEEDOR_APP,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import { PAGO_DOMICILIADO, PAGO_GIRO } from '@core/constants/payments';
import type { ApiSearchClause } from '@core/entity/clauses';
import { saveAddedUp } from '@core/entity/added-up';
import { AppEntityService } from '@core/entity/app-entity.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import type { EntityRow as Row } from '@core/entity/entity-schema';
import type { SaveRowOptions } from '@core/entity/model-service-options';
import { fleetParam, type OfFleet } from '@core/entity/fleet';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import type { PrintSetting } from '@core/pages/settings/list-settings';
import { FileSystemDirectory, FileSystemPlugin } from '@core/plugins/file-system.plugin';
import { type DocumentAnswer, receiveFile } from '@core/plugins/received-file';
import { LocalizeService } from '@core/localization/localize.service';
import { escapeHtml } from '@core/util/html';
import { serverClock } from '@core/util/server-clock';
import { capitalize } from '@core/util/text';
import { markTold } from '@core/util/told';
import { now } from '@core/util/wall-clock';
import { firstValueFrom, type Observable } from 'rxjs';
import {
  type Billed,
  type Biller,
  billersOf,
  invoicesOf,
  type LeftOut,
  leftOut,
} from './calculation/billing';
import { createDetallesFactura, type LineasOptions } from './calculation/lines';
import { addedUp, fleetsOf } from './detail/factura-rules';
import type { DetalleFactura, Factura, PrestacionFacturada } from './factura.model';
import { facturasSchema } from './facturas.schema';
import { type PrestacionPendiente, prestacionesPendientesSchema } from './prestaciones-pendientes.schema';

export interface FacturarAnswer {
  /** The client has the invoices by mail. */
  sendMail?: boolean;
  /** Vehicles that have an invoice now, and those that should and don't. */
  billed: number;
  leftOut: readonly LeftOut[];
  billers: readonly Biller[];
}

/** Keys of the invoices that were issued, issued again, and left out. */
export interface EmitirResults {
  emitidas: (number | string)[];
  reemitidas: (number | string)[];
  descartadas: (number | string)[];
}

export interface EmitirOptions {
  /** Ask before. */
  showAlert?: boolean;
  formato?: string;
  /** "copia" across the page. */
  watermark?: string;
  /** Asked once the user wants to: the invoices as they are by then, or false where they are to be looked at first. */
  newest?: () => Promise<readonly Factura[] | false>;
}

/** Which months the VAT list covers; `periodo` says which of the others count. */
export interface PrintIvaOptions {
  periodo?: 'ejercicio' | 'trimestre' | 'fechas';
  trimestre: Record<'primero' | 'segundo' | 'tercero' | 'cuarto', boolean>;
  ejercicio: number | string;
  emisionDesde: string;
  emisionHasta: string;
}

/** A company chosen for a new invoice. */
interface Party {
  idEmpresa: number;
  empresa: Empresa;
}

const party = (empresa: Empresa): Party => ({ idEmpresa: Number(empresa.idreg), empresa });
const EXERCISE = /^\d{4}$/;
const thisMonth = (): string => serverClock.today().slice(0, 7);

/** Whether this invoice is among those that the back-end has issued; keys come as numbers or texts. */
export const wasIssued = (results: EmitirResults, { idreg }: Pick<Factura, 'idreg'>): boolean =>
  [...results.emitidas, ...results.reemitidas].some((id) => Number(id) === Number(idreg));

/** Invoices, wherever they are spoken of. */
@Injectable({ providedIn: 'root' })
export class FacturasService extends AppEntityService {
  override readonly schema = facturasSchema;
  /** Who bills whom on the invoice that is about to be made. */
  emisor?: Party;
  receptor?: Party;
  private acceptedIva?: { month: string; options: PrintIvaOptions };
  private readonly servicios = inject(ServiciosService);
  private readonly payments = inject(PaymentsService);
  private readonly localize = inject(LocalizeService);

  constructor() {
    super();
    this.servicios.facturas = this;
  }

  override clearCache(): Promise<true> {
    this.acceptedIva = undefined;
    return super.clearCache();
  }

  private get empresas(): EmpresasService {
    return this.injector.get(EmpresasService);
  }
  private get settings(): FacturacionSettings | undefined {
    return this.servicios.context().settings.facturacion;
  }
  private readonly textOf = (key: string) => this.translate.instant(key) as string;

  /** The company that runs the platform. */
  get empresaApp(): Promise<Empresa> {
    return this.empresas.empresaApp;
  }
  /** Trips before this day are no longer billed. */
  get fechaLimiteFacturacion(): string {
    return fechaLimiteFacturacion(this.settings, serverClock.now());
  }

  // How it shows

  estadoColorFactura(estado: unknown): string {
    const states = this.settings?.estados ?? [];
    return states.find(({ value }) => value === Number(estado))?.color ?? '#666666';
  }
  getTitleEstadoFactura(estado: unknown): string {
    const state = estadosFactura.find(({ value }) => value === estado);
    return state ? this.textOf(state.display) : '';
  }
  /** A trip has no icon for what goes through the bank later, as most of what is invoiced does. */
  paymentIcon(factura: Factura): string | undefined {
    const { idPayment } = factura;
    const isBanked = Number(idPayment) >= PAGO_DOMICILIADO && Number(idPayment) <= PAGO_GIRO;
    return isBanked ? 'assets/icon/bank.svg' : paymentIcon({ ...factura, pagada: 1 } as Prestacion, null);
  }
  paymentText({ idPayment }: Factura): string | undefined {
    return this.payments.formasPago.find(({ value }) => value === idPayment)?.display;
  }
  paymentColor(factura: Factura): string | undefined {
    return factura.idGatewayCredentials
      ? paymentColor({ ...factura, pagada: 1 } as Prestacion, null)
      : 'dark';
  }

  // A new one

  /** Asks who bills whom, and opens the invoice. Meanwhile no row of the list opens. */
  async nuevaFactura(tipo: number, list?: OfFleet & { preloading: unknown }): Promise<void> {
    if (list) list.preloading = 'facturar';
    try {
      const parties = await this.chooseParties(tipo, list?.idFlota);
      if (!parties) return;
      await this.openWith(this as FacturasService, parties, () =>
        this.navigate(['/factura', 'new'], { queryParams: { tipo } }),
      );
    } finally {
      if (list) list.preloading = false;
    }
  }

  private async chooseParties(
    tipo: number,
    idFlota: OfFleet['idFlota'],
  ): Promise<Pick<FacturasService, 'emisor' | 'receptor'> | undefined> {
    const { empresas } = this;
    const ofList = { canCreate: false, initialize: { idFlota } };
    let issuer: Empresa | undefined;
    let receiver: Empresa | undefined;
    switch (tipo) {
      case TIPO_FACTURA_APP_CLIENTE:
        receiver = await empresas.selectEmpresaCliente(ofList);
        break;
      case TIPO_FACTURA_APP_PROVEEDOR:
        receiver = await empresas.selectEmpresaProveedor({ ...ofList, title: 'generic.conductores' });
        break;
      case TIPO_FACTURA_PROVEEDOR_CLIENTE:
        issuer = await this.chooseIssuer(ofList);
        receiver = issuer && (await empresas.selectEmpresaCliente(ofList));
        break;
      default:
        await this.showAlert({
          message: `Todavía no está implentada la opción de crear facturas de tipo = ${tipo}.`,
        });
    }
    return receiver && { emisor: issuer && party(issuer), receptor: party(receiver) };
  }

  /**
   * Of the list's fleet, and only who may change the invoice afterwards: one's own company, or those of the fleets that
   * one operates.
   */
  private chooseIssuer(ofList: PickRowWishes): Promise<Empresa | undefined> {
    const { user } = this;
    const { empresa } = user.proveedor ?? {};
    if (user.isAdmin) return Promise.resolve((empresa as unknown as Empresa | null) ?? undefined);
    const own: ApiSearchClause = {
      OR: [
        ['idreg', '=', empresa?.idreg ?? null],
        ['idFlota', 'in', fleetsOf(user.proveedor ?? {})],
      ],
    };
    const filter = user.isSupervisor ? { filter: own } : {};
    const title = 'comisionesListSettings.empresaEmisora';
    return this.empresas.selectEmpresaProveedor({ ...ofList, title, ...filter });
  }

  /** Who may not issue invoices isn't offered to. */
  override offers({ label }: PrintSetting): boolean {
    return this.evalOrExpr(label) !== 'facturas.emitirFacturas' || this.user.hasPermission('facturas.emitir');
  }

  /** The next free number, or the platform's next own one for what a supplier bills it. */
  nextNumero(body: {
    tipo: number;
    emision?: string | null;
    field: 'numero' | 'interno';
    idProveedor?: number | null;
    prefix?: string;
  }): Promise<string> {
    if (body.field === 'interno' && !body.idProveedor)
      return Promise.reject(new Error(this.textOf('facturas.no_indicado_proveedor')));
    const isUndated = body.tipo === TIPO_FACTURA_PROVEEDOR_APP && !body.emision;
    return this.ask('facturas.nextNumero', isUndated ? { ...body, emision: serverClock.today() } : body);
  }

  createDetallesFactura(
    prestaciones: readonly PrestacionFacturada[],
    options: Omit<LineasOptions, 'now' | 'text'> = {},
  ): DetalleFactura[] {
    return createDetallesFactura(prestaciones, { ...options, now: serverClock.now(), text: this.textOf });
  }

  /** Stored by two people at the same moment, it comes to the lines of both. */
  override saveRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    options?: SaveRowOptions,
  ): Observable<R | number> {
    const save = (one: R) => super.saveRow(query, one, options);
    return saveAddedUp(save, row, addedUp as unknown as (sent: R, stored: R) => R | undefined);
  }

  // Issuing and printing

  /** Has invoices issued, in one request; answers which were, or false. Failures have been told. */
  async emitirFacturas(
    chosen: readonly Factura[],
    { showAlert = true, formato = 'pdf', watermark = '', newest }: EmitirOptions = {},
  ): Promise<EmitirResults | false> {
    if (showAlert && !(await this.wantsToIssue(chosen))) return false;
    const facturas = newest ? await newest() : chosen;
    if (!facturas) return false;
    const body = { facturas, options: { showAlert, formato, watermark } };
    const { results } = await this.told(() => this.ask<{ results: EmitirResults }>('facturas.emitir', body));
    const { emitidas, reemitidas, descartadas } = results;
    const [only] = facturas;
    const isDone = facturas.length === 1 && wasIssued(results, only);
    // Of two who issue it at once, the second one does it again.
    const isLate = isDone && reemitidas.length && only.estado === FACTURA_PENDIENTE;
    const done = isLate ? 'facturas.yaEmitida' : 'facturas.facturaEmitidaResult';
    await this.showAlert({
      header: 'facturas.emisionCompletada',
      message: isDone ? done : 'facturas.facturasEmitidasResults',
      interpolateMessage: {
        emitidas: emitidas.length,
        reemitidas: reemitidas.length,
        descartadas: descartadas.length,
      },
    });
    return results;
  }

  private async wantsToIssue(facturas: readonly Factura[]): Promise<boolean> {
    const header = 'facturas.emitirFacturas';
    const count = facturas.length;
    if (!count) {
      await this.showAlert({ header, message: 'facturas.noHayPendientesDeEmitir' });
      return false;
    }
    const nuevas = facturas.filter(({ estado }) => estado === FACTURA_PENDIENTE).length;
    const several = nuevas === count ? 'facturas.deseaEmitirFacturas' : 'facturas.deseaEmitirNuevas';
    const message = count === 1 ? 'facturas.deseaEmitirFactura' : several;
    const interpolateMessage = count === 1 ? { numero: facturas[0].numero } : { count, nuevas };
    return this.showAlert({ header, message, interpolateMessage, YesNo: true });
  }

  async printFactura(
    factura: Factura,
    { formato = 'pdf', watermark = '' }: EmitirOptions = {},
  ): Promise<void> {
    const action = `facturas.print.factura${capitalize(formato.toLowerCase())}`;
    await this.print(
      action,
      { options: { formato, watermark }, factura },
      { directory: FileSystemDirectory.Cache },
    );
  }
  async printList(tipo: number, facturas: readonly Factura[]): Promise<void> {
    await this.print('facturas.print.list', { tipo, facturas });
  }
  /** The period of the VAT list as it was accepted last. Next month another one is due, and nothing is chosen for it. */
  get printIvaOptions(): PrintIvaOptions | undefined {
    return this.acceptedIva?.month === thisMonth() ? this.acceptedIva.options : undefined;
  }
  async printIva(tipo: number, options: PrintIvaOptions, idFlota?: number | null): Promise<void> {
    this.acceptedIva = { month: thisMonth(), options };
    await this.printOfFleet('facturas.print.iva', { tipo, options }, idFlota);
  }

  /** Asks for the year of the declaration first. */
  async printModelo347(kind: number, idFlota?: number | null): Promise<void> {
    const tipo = kind === FACTURA_DE_COBRO ? FACTURA_DE_COBRO : FACTURA_DE_PAGO;
    const year = now().year();
    const ejercicio = await askText(this, {
      message: 'facturas.modelo347_input_ejercicio',
      button: 'buttons.print',
      maxlength: 4,
      input: {
        type: 'number',
        placeholder: String(year),
        value: String(year - 1),
        cssClass: 'ion-text-center',
        attributes: { pattern: EXERCISE.source },
      },
    });
    if (!ejercicio) return;
    if (!EXERCISE.test(ejercicio)) {
      await this.showAlert({ header: 'common.error', message: 'facturas.print.ejecicio_invalido' });
      return;
    }
    await this.printOfFleet('facturas.print.modelo347', { tipo, ejercicio: Number(ejercicio) }, idFlota);
  }

  /** What the tax office wants to know, of one fleet or of all. */
  private printOfFleet(action: string, body: object, idFlota: number | null | undefined): Promise<void> {
    const place = { path: 'facturas', opens: false };
    return this.print(action, body, place, fleetParam({ idFlota }));
  }

  private async print(
    action: string,
    body: object,
    place?: Parameters<typeof receiveFile>[2],
    params?: string,
  ): Promise<void> {
    const document = await this.told(
      () => this.ask<DocumentAnswer>(action, body, params),
      (error) => apiErrorMessage(error) ?? 'facturas.print.generic.errorImprimiendoFactura',
    );
    receiveFile(this.injector.get(FileSystemPlugin), document, place).catch(
      (error: unknown) => void this.showError({ error }),
    );
  }

  // Billing trips

  /** Bills a finished trip. A failure is told before it reaches the caller. */
  facturarServicioAutomaticamente(servicio: Servicio): Promise<FacturarAnswer> {
    const { cliente, prestaciones } = servicio;
    return this.facturarPrestacionesPendientes({ cliente, prestaciones, servicio, isAutomatic: true });
  }

  /** Bills what the user chooses of a company's finished vehicles, and tells; false when nothing was chosen. */
  async facturarPrestaciones(): Promise<FacturarAnswer | false> {
    const empresa = await this.empresas.selectEmpresaCliente({ canCreate: false });
    if (!empresa) return false;
    const chosen = await this.pickPrestaciones([
      ['servicio.recogida', '>=', this.fechaLimiteFacturacion],
      ['servicio.cliente.idEmpresa', '=', Number(empresa.idreg)],
      ['idDetalleFactura', 'is', null],
    ]);
    if (!chosen.length) return false;
    const tell = (error: unknown) => this.tellFailure(error);
    const prestaciones = (await this.stillPending(chosen).catch(tell)) ?? [];
    const cliente = prestaciones[0]?.servicio.cliente;
    if (!cliente || !(await this.agreesToTotals(chosen, prestaciones))) return false;
    const answer =
      (await this.facturarPrestacionesPendientes({ cliente, prestaciones }).catch(tell)) ?? false;
    if (answer) void this.tellBilled(answer);
    return answer;
  }

  /** Whoever has read other amounts than they come to by now is asked. */
  private async agreesToTotals(
    read: readonly PrestacionPendiente[],
    now: readonly PrestacionPendiente[],
  ): Promise<boolean> {
    const lines = now.flatMap(({ idreg, idServicio, total }) => {
      const before = read.find((one) => Number(one.idreg) === Number(idreg))?.total;
      return before === total ? [] : this.otherTotal(idServicio, before, total);
    });
    if (!lines.length) return true;
    const question = this.textOf('facturas.otrosImportes');
    const message = [question, ...lines].join('<br>');
    return this.showAlert({ header: 'common.Atencion', message, YesNo: true });
  }
  /** One line for something that comes to another amount than somebody has read. */
  otherTotal(name: unknown, before: number | undefined, now: number | undefined): string {
    const [antes, ahora] = [before, now].map((total) => this.localize.currency(total));
    return `${escapeHtml(name)}: ${antes} → ${ahora}`;
  }

  /** What was chosen, as it is now: somebody else may bill the same trips. */
  async stillPending(chosen: readonly Pick<PrestacionPendiente, 'idreg'>[]): Promise<PrestacionPendiente[]> {
    const rows = await this.told(() => this.pendingOf(chosen));
    if (rows.length === chosen.length) return rows;
    const goesOn = await this.showAlert({
      header: 'common.Atencion',
      interpolateMessage: { count: rows.length },
      message: `facturas.${rows.length ? 'algunosFacturados' : 'todosFacturados'}`,
      YesNo: !!rows.length,
    });
    return goesOn ? rows : [];
  }

  /** Those of them that nobody has billed. */
  async pendingOf(chosen: readonly Pick<PrestacionPendiente, 'idreg'>[]): Promise<PrestacionPendiente[]> {
    const query = new EntityQuery(new EntityModel(prestacionesPendientesSchema, this.translate));
    const search: ApiSearchClause = {
      AND: [
        ['idreg', 'in', chosen.map(({ idreg }) => Number(idreg))],
        ['idDetalleFactura', 'is', null],
      ],
    };
    for (let known = -1; !query.completed && query.rows.length > known;) {
      known = query.rows.length;
      await firstValueFrom(this.getRows(query, { host: this, search }));
    }
    return query.rows;
  }

  /** Vehicles that fit on one invoice, chosen by the user. */
  pickPrestaciones(clauses: readonly ApiSearchClause[]): Promise<PrestacionPendiente[]> {
    return this.multiSelectRows<PrestacionPendiente>({
      name: 'facturar',
      route: 'prestaciones-pendientes',
      cssClass: 'full-size',
      filter: { AND: [...clauses] },
    });
  }

  private async facturarPrestacionesPendientes(work: Omit<Billed, 'now' | 'text'>): Promise<FacturarAnswer> {
    const platform = await this.empresaApp;
    const facturas = invoicesOf({ ...work, now: serverClock.now(), text: this.textOf }, platform);
    const body = { facturas, servicio: work.servicio };
    const answer = await this.told(
      () => this.ask<Pick<FacturarAnswer, 'sendMail'>>('facturas.facturarServicio', body),
      // Somebody was quicker: that is no surprise, and the back-end says so.
      (error) =>
        (apiErrorCode(error) === ApiErrorCode.CONFLICT && apiErrorMessage(error)) ||
        'facturas.errorFacturandoServicio',
    );
    const billed = facturas.flatMap(({ detalles }) => detalles ?? []).length;
    const billers = billersOf(facturas, work, platform);
    return { ...answer, billed, leftOut: leftOut(work, platform), billers };
  }

  /** Tells what was billed, and of the rest why not. */
  async tellBilled({ billed, billers, leftOut: others, sendMail }: FacturarAnswer): Promise<void> {
    const count = billed + others.length;
    const isWhole = billed > 0 && !others.length;
    const lines = [
      billed > 0 && sendMail && this.textOf('facturas.enviadoEmailConFacturas'),
      isWhole && !sendMail && this.textOf('facturas.serviciosFacturados'),
      !billed && this.textOf('facturas.nadaFacturado'),
      billed > 0 && count > 1 && this.translate.instant('facturas.facturadosDe', { billed, count }),
      ...billers.map(({ name, total }) => `${escapeHtml(name)}: ${this.localize.currency(total)}`),
      ...others.map(
        ({ idServicio, why }) => `${escapeHtml(idServicio)}: ${this.textOf(`facturas.sinFacturar.${why}`)}`,
      ),
    ];
    const header = isWhole ? 'common.message' : 'common.Atencion';
    await this.showAlert({ header, message: lines.filter(Boolean).join('<br>') });
  }

  // Asking the back-end

  private ask<Answer>(action: string, body: object, params?: string): Promise<Answer> {
    return this.act(action, null, { body, params, isPlain: true, alertError: false }) as Promise<Answer>;
  }

  /** Without an answer nobody knows whether it was done, and that is what is said. */
  private async told<Answer>(
    work: () => Promise<Answer>,
    textOf: (error: unknown) => string = failureText,
  ): Promise<Answer> {
    try {
      return await work();
    } catch (error) {
      const message = error instanceof NoAnswerError ? failureText(error) : textOf(error);
      markTold(error);
      await this.showAlert({ header: 'common.error', message });
      throw error;
    }
  }
}
