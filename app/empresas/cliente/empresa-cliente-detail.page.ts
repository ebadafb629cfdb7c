/*
 * Shows and edits one client company, under rules that depend on who looks at it. A row passes
 * through toForm on its way in and toSave on its way out, and RecordRules works out what follows
 * from each change in between. The payment settings arrive later and feed the rules, which are
 * then applied again. The attributes depend on a fleet, taken from a chosen code, the company's
 * code or the page. Once a client has saved or deleted a company, the session's companies are
 * refreshed, as the rules go by them too.
 */
import { Component, inject } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosForm } from '@app/atributos/shared/atributos-form';
import type { Referido } from '@app/usuarios/usuario.model';
import { UsuariosService } from '@app/usuarios/usuarios.service';
import { tipoEntidad } from '@core/constants/companies';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { TextRowComponent } from '@core/controls/text-row.component';
import type { SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { numberInAddress } from '@core/pages/page-owner';
import { goOnWith } from '@core/util/told';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ATRIBUTOS_EMPRESA, type EmpresaCliente, resolveFlotaReferida } from '../empresa.model';
import { empresasClienteSchema } from '../empresas.schema';
import {
  CLIENTE,
  type ClienteSituation,
  consequences,
  type EmpresaForm,
  entidadNueva,
  filledIn,
  type FormaPago,
  type FormasPorDefecto,
  isLocked,
  missingForPagoDemorado,
  toForm,
  toSave,
} from '../reglas/cliente';
import { EmpresaContactoComponent } from '../shared/empresa-contacto.component';
import { EmpresaDetailComponent } from '../shared/empresa-detail.component';
import { administers } from '../shared/administers';
import { clienteActions } from './cliente-actions';
import { EmpresaUsuariosComponent } from './empresa-usuarios.component';

interface PaymentsSettings {
  formasPago?: FormaPago[];
  defaultFormasPago?: FormasPorDefecto;
}

/** A company for which people travel: for the staff who look after it, and for its own administrators. */
@Component({
  selector: 'app-empresa-cliente-detail',
  imports: [
    ...RecordParts,
    EmpresaContactoComponent,
    EmpresaUsuariosComponent,
    IonButton,
    IonIcon,
    TextRowComponent,
    TranslatePipe,
  ],
  templateUrl: './empresa-cliente-detail.page.html',
})
export class EmpresaClienteDetailPage extends EmpresaDetailComponent<EmpresaForm> {
  override readonly schema = empresasClienteSchema;
  readonly atributos = new AtributosForm(inject(AtributosService), ATRIBUTOS_EMPRESA, () =>
    // Whether a company pays by tariff the staff decide.
    this.user.isCliente ? ['usaTarifas'] : [],
  );
  readonly tiposEntidad = tipoEntidad;
  readonly tiposComision = [
    { value: 'sinComision', icon: 'remove-outline', hint: 'cliente.sinComision' },
    { value: 'comisionFija', icon: 'logo-euro', hint: 'cliente.comisionFija' },
    { value: 'comisionVariable', icon: 'assets/icon/commission.svg', hint: 'cliente.comisionVariable' },
  ];
  /**
   * Runs while the page is still being built: payments and rules below don't exist yet, so
   * clienteActions may keep the page but must not read them at once.
   */
  protected override readonly menuActions = clienteActions(this);
  /**
   * Starts as an empty object, since the rules may read it before the settings have arrived.
   */
  private payments: PaymentsSettings = {};
  override readonly rules = new RecordRules(this, {
    fields: CLIENTE,
    of: (row: EmpresaForm) => this.situation(row),
    locked: isLocked,
    following: (before, now) => {
      // Stays undefined for staff, so that their own personal data can't end up in a company they
      // look after.
      const person = this.user.isCliente ? this.user.user : undefined;
      return consequences(before, now, { porDefecto: this.payments.defaultFormasPago, person });
    },
  });

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos.keep(this, () => this.resolveAtributosDefinitions(this.row));
    // Not awaited: the page opens without the payment settings, and the rules catch up when they
    // come.
    void this.followPayments();
  }

  private async followPayments() {
    const live = await this.service.blob.get<PaymentsSettings>('paymentsSettings');
    // The page may have been left while the settings were fetched, and then there is nothing left
    // to follow them for.
    if (this.destroyed) return;
    this.follow(live, (settings) => {
      this.payments = settings ?? {};
      // payments is a plain field, so new settings take effect only when the rules are applied
      // again.
      this.rules.apply();
    });
  }

  // Who looks at it, and where

  private param(name: string): string | undefined {
    return this.route.snapshot.queryParams[name] || undefined;
  }
  get miPerfil(): boolean {
    return !!this.param('miPerfil');
  }
  get forcedEntidad(): number | undefined {
    // Anything missing, zero or not numeric gives undefined, and adding then keeps the row's own
    // entidad.
    return Number(this.param('entidad')) || undefined;
  }
  /** The fleet of the list behind it, the one that the company's code names, or the administrator's own. */
  override get idFlota(): number | undefined {
    const { user } = this;
    // The first known one counts: 5 in the address wins over 2 from the code. For anyone but an
    // administrator the last part is false, which ends as undefined.
    const known = numberInAddress(this, 'idFlota') ?? resolveFlotaReferida(this.row.clientes)?.idreg;
    return Number(known ?? (user.isAdmin && user.idFlota)) || undefined;
  }
  get isStaff(): boolean {
    return this.user.isStaff;
  }
  get help(): string | undefined {
    if (!this.user.isCliente) return undefined;
    return this.miPerfil ? 'mis-datos-facturacion' : 'ficha-cliente';
  }
  override get menuId(): string | undefined {
    return this.user.isFlota || this.user.isCallCenter ? 'empresa-cliente-detail' : undefined;
  }

  /**
   * Judges the row handed in, not this.row, and reads the rest anew on each run. isAdminEmpresa
   * depends on the session's companies, which is why refreshOwn has to apply the rules again.
   */
  private situation(row: EmpresaForm): ClienteSituation {
    const { forcedEntidad, isStaff, user } = this;
    return {
      row,
      isStaff,
      forcedEntidad,
      isCliente: user.isCliente,
      isAdminEmpresa: administers(user, row.idreg),
      omitsFiscalData: user.hasPermission('clientes.datosFiscalesNoRequeridos'),
      canFacturar: user.canFacturar,
      formasPago: this.payments.formasPago,
    };
  }

  get missingForPagoDemorado(): string | undefined {
    // Asked only while the field shows, so nobody is told of data missing for a payment that isn't
    // offered.
    return this.rules.shows('pagoDemorado') ? missingForPagoDemorado(this.row) : undefined;
  }
  get hasAtributos(): boolean {
    return this.atributos.bloques.some((bloque) => this.atributos.offeredOf(bloque).length);
  }
  /** A natural person's company has no people but that one. */
  get canManageUsers(): boolean {
    return this.loaded && !this.isNew && !this.rules.isLocked && this.row.entidad === 2;
  }

  // Loading

  override adding(row: EmpresaForm): EmpresaForm {
    const { user } = this;
    const entidad = this.forcedEntidad ?? row.entidad;
    // Only clients get their own data filled in; staff adding a company of this kind enter
    // somebody else's.
    const isOwnPerson = user.isCliente && entidad === 1;
    const [code, ...others] = this.referidosFlotasByUser;
    const own = user.isCliente ? user.clientes.find(({ ['idReferido']: id }) => !!id) : undefined;
    // A client goes on with the first code among their own links. Otherwise the fleet's code is
    // preset only if it is the single one: with two codes others isn't empty, so none is set and
    // the choice is left open.
    const source = (own ?? (others.length ? undefined : code)) as Partial<EmpresaCliente> | undefined;
    return {
      ...row,
      entidad,
      ...(isOwnPerson && filledIn(row, user.user ?? {})),
      idFlota: this.idFlota ?? row.idFlota,
      ...(this.param('listadoAbonados') === 'true' && { atributosCliente: { usaTarifas: true } }),
      ...(source && { idReferido: source.idReferido, referido: source.referido }),
    };
  }

  override async mapping(row: EmpresaForm): Promise<EmpresaForm> {
    const form = toForm(row);
    // Awaited, so that the form isn't handed on before its attributes are complete.
    await this.atributos.complete(form, this.resolveAtributosDefinitions(form), this);
    return form;
  }

  /** Under the fleet that the company's code names, unless another one was chosen. */
  async resolveAtributosDefinitions(row: EmpresaForm, chosen?: number | null): Promise<void> {
    // A new company has its code before it has links.
    const flota = resolveFlotaReferida(row.clientes?.length ? row.clientes : [{ referido: row.referido }]);
    // undefined means that nothing was chosen, so the fleet of the code counts, or else the
    // page's. null means a chosen code without a fleet, and must not fall back on the former one.
    const id = chosen === undefined ? (flota?.idreg ?? this.idFlota) : chosen;
    // The activations belong to the fleet of the code: if that is 2 and 5 was chosen, they are
    // left out.
    const isReferred = !!flota && Number(flota.idreg) === Number(id);
    const activations = isReferred ? flota.flotasAtributos : undefined;
    await this.atributos.resolve(Number(id) || undefined, activations, chosen !== undefined);
  }

  // The code that ties the company to a fleet

  /** The codes of the staff's own fleet. */
  get referidosFlotasByUser(): { idReferido?: number | null; referido?: Referido }[] {
    const { user } = this;
    if (user.isAdmin) return user.flota?.referidosFlotas ?? [];
    if (!user.isCallCenter) return [];
    // A call centre gets codes only for the fleet on this page, and only if its provider operates
    // that fleet.
    const operated = user.proveedor?.flotasOperadas?.find(({ flota }) => flota?.idreg === this.idFlota);
    return operated?.flota?.referidosFlotas ?? [];
  }
  /** Where the fleet has a single code there is nothing to choose, once the company has it. */
  get referidoSelectable(): boolean {
    // A company that still lacks the single code keeps the field open, so that it can be given
    // one.
    const isGiven = this.referidosFlotasByUser.length === 1 && !!this.row.idReferido;
    return this.isStaff && !isGiven;
  }

  async selectReferido({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    const { idFlota } = this;
    // Without a known fleet there is no filter, and the codes aren't narrowed down.
    const filter = idFlota && { AND: [['idFlota', '=', idFlota]] };
    const referido = (await pickFrom({ route: 'referidos', filter })) as Referido | undefined;
    if (!referido) return;
    const [link] = referido.referidosFlotas ?? [];
    // A link that names a fleet decides; one that doesn't leaves the page's fleet, as read before
    // the selection opened. A code without links passes null.
    await this.resolveAtributosDefinitions(this.row, link ? (link.idFlota ?? idFlota) : null);
    // Has to wait for the line above, as the form is refilled by the new definitions.
    this.atributos.refill(this.row, this.frm);
  }

  async desvincularCodigoReferido(): Promise<void> {
    const question = {
      header: 'generic.desvincularCodigoReferido',
      message: 'generic.desvincularCodigoReferidoQuestion',
    };
    if (!(await this.showAlert({ ...question, YesNo: true }))) return;
    const idEmpresa = Number(this.row.idreg);
    // The failure handler belongs to the same then, so a failed request skips the refresh.
    await this.service
      .desvincularCodigoReferido(idEmpresa)
      .then(() => this.service.refreshDetail.next(idEmpresa), goOnWith());
  }

  // Saving and deleting

  override saving(form: EmpresaForm): EmpresaForm {
    const saved = toSave(form, this.row.clientes);
    this.atributos.dropEmpty(saved);
    return saved as EmpresaForm;
  }

  override async saveRow(
    row?: EmpresaForm | null,
    options?: SaveRowOptions,
  ): Promise<EmpresaForm | number | undefined> {
    // Read before saving, since the company may no longer count as new afterwards, and the list
    // needs to know whether to insert or update.
    const { isNew, user } = this;
    const idUser = this.param('idUser');
    // Staff send idUser even when the address has none, then without a value; clients send no
    // parameters.
    const params = user.isCliente ? undefined : `idUser=${idUser ?? ''}`;
    const saved = await super.saveRow(row, { ...options, params });
    if (saved === undefined) return saved;
    // Clients get their own list and session refreshed; for staff who came with an idUser, that
    // person's record is refreshed instead.
    if (user.isCliente) await this.refreshOwn(isNew ? 'insertCacheRow' : 'updateCacheRow');
    else if (idUser) this.injector.get(UsuariosService).refreshDetail.next(Number(idUser));
    return saved;
  }

  override async deleteRow(options?: Parameters<EmpresaDetailComponent<EmpresaForm>['deleteRow']>[0]) {
    // Read before deleting, as a company that was never stored is in no list and needs no refresh.
    const { isNew } = this;
    const deleted = await super.deleteRow(options);
    if (deleted && !isNew && this.user.isCliente) await this.refreshOwn('deleteCacheRow');
    return deleted;
  }

  /** The user's own companies are listed under another name, and come with the session. */
  private async refreshOwn(how: 'insertCacheRow' | 'updateCacheRow' | 'deleteCacheRow') {
    // The list may not be there yet; then only the session is refreshed.
    const [list] = this.service.findQueries<EmpresaForm>('misDatosFacturacion', { throwError: false });
    try {
      // By now the company is stored or deleted, so a failure here is only logged and doesn't make
      // the whole action fail.
      await Promise.all([list && this.service[how](list, this.row), this.user.refreshClientes()]);
    } catch (error) {
      console.warn('EmpresaClienteDetailPage: the own companies are read again later =>', error);
    }
    // Whoever has founded a company administers it from now on.
    this.rules.apply();
  }

  get canAddOther(): boolean {
    return this.user.isCliente && !this.isNew && this.row.entidad === 2;
  }
  async addOther(): Promise<void> {
    const queryParams = {
      miPerfil: true,
      entidad: entidadNueva(this.user.empresas as { entidad?: unknown }[]),
    };
    // Waits until this page has closed, so that the two navigations don't cross.
    await this.close();
    await this.navigate(['/mi-perfil/mis-datos-facturacion/new'], { queryParams });
  }
}
