/*
 * Shows one account for editing, either to those who manage accounts or to its owner, who reaches
 * it with miPerfil in the address. Loading runs through mapping, which turns the stored row into
 * the form and, for clients, completes their attributes; saving runs back through saving, which
 * sends the form in the back-end's columns. The address and the client links live on the row
 * rather than in the form, so pickMap and selectReferido change the row and then hand the matching
 * key or code to takeChoice. After owners save their record, the session's copy of it is brought
 * up to date as well.
 */
import { Component, inject } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { UserValidation } from '@core/auth/user-validation';
import type { UserService } from '@core/auth/user.service';
import { openPage } from '@core/base/open-page';
import { AppConfig } from '@core/config/app-config';
import { ROLE_CLIENTE } from '@core/constants/roles';
import { TextRowComponent } from '@core/controls/text-row.component';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { withAccessoryBar } from '@core/plugins/keyboard.plugin';
import { WebsocketService } from '@core/realtime/websocket.service';
import { deepMerge } from '@core/util/deep';
import { goOnWith } from '@core/util/told';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { AtributosService } from '../../atributos/atributos.service';
import type { BloqueAtributos } from '../../atributos/bloque-atributos.model';
import { AtributosForm } from '../../atributos/shared/atributos-form';
import { Cuenta } from '../shared/cuenta';
import { CuentaFields } from '../shared/cuenta-fields.component';
import { CUENTA, viewerOf } from '../shared/cuenta-rules';
import {
  ATRIBUTOS_CLIENTE,
  type Direccion,
  isCliente,
  type Referido,
  resolveFlotaReferida,
} from '../usuario.model';
import { UsuariosService } from '../usuarios.service';
import { usuarioActions } from './usuario-actions';
import { UsuarioEmpresasComponent } from './usuario-empresas.component';
import { UsuarioReferidoComponent } from './usuario-referido.component';
import {
  banUntil,
  companyLinks,
  isLocked,
  missingValidation,
  privateLinks,
  toForm,
  toSave,
  type UsuarioForm,
} from './usuario-rules';

/** An address that is saved for later, and where somebody lives. */
const HOME_ADDRESS = 10;

/** An account, for those who manage it and for the person it belongs to. */
@Component({
  selector: 'app-usuario-detail',
  imports: [
    ...RecordParts,
    CuentaFields,
    IonButton,
    IonIcon,
    TextRowComponent,
    TranslatePipe,
    UsuarioEmpresasComponent,
    UsuarioReferidoComponent,
  ],
  templateUrl: './usuario-detail.page.html',
})
export class UsuarioDetailPage extends AbstractDetailComponent<UsuarioForm> {
  override readonly service = inject(UsuariosService);
  /** What a client's account may say of the person. */
  readonly atributos = new AtributosForm(inject(AtributosService), ATRIBUTOS_CLIENTE);
  /**
   * Must stand above rules, which reads cuenta.following while the fields are being set. The
   * callbacks look at the page only when called, so they see the record of that moment.
   */
  readonly cuenta: Cuenta = new Cuenta(this, {
    defaultRole: ROLE_CLIENTE,
    banUntil: () => banUntil(),
    canConfirm: () => this.miPerfil,
    sendElement: true,
    confirmed: (stored) => this.rememberConfirmed(stored),
  });
  /**
   * Built once for the page's life; the entries read page.row when they are chosen, so a record
   * loaded later needs no new menu.
   */
  protected override readonly menuActions = usuarioActions(this);

  get user(): UserService {
    return this.service.user;
  }

  constructor() {
    super();
    withAccessoryBar();
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos.keep(this, () => this.resolveAtributosDefinitions(this.row));
  }

  // Whose record it is

  /** People edit their own account under other rules; the address alone makes nobody the owner of one. */
  get miPerfil(): boolean {
    // The row's own key comes first, and the id in the address counts only while the row has none.
    // With miPerfil set and id 9, the user 7 gets false, since 9 is not 7; a new record gives NaN,
    // which equals no key.
    const { params, queryParams } = this.route.snapshot;
    return !!queryParams['miPerfil'] && Number(this.row.idreg ?? params['id']) === this.user.idreg;
  }
  override readonly rules = new RecordRules(this, {
    fields: CUENTA,
    // A row without a key counts as unlocked, so isLocked is asked only once there is a record to
    // judge.
    of: (row: UsuarioForm) => ({
      isLocked: !!row.idreg && isLocked(row, this.user, this.miPerfil),
      isNew: this.isNew,
      isOwn: this.miPerfil,
      isBanned: !!row.isBanned,
      ...viewerOf(this.user, 'users'),
      seesRole: this.user.isStaff,
    }),
    locked: (of) => of.isLocked,
    following: this.cuenta.following,
  });
  override get headerTitle(): string {
    return this.miPerfil ? super.headerTitle : this.translate.instant('usuario.ficha-usuario');
  }
  /**
   * Without an id there is no side menu: fleets get it on other people's accounts, not on their
   * own.
   */
  override get menuId(): string | undefined {
    return this.user.isFlota && !this.miPerfil ? 'usuario-detail' : undefined;
  }

  // Loading

  override adding(row: UsuarioForm): UsuarioForm {
    // A missing or unreadable role gives NaN and a zero is falsy, so both fall back to the
    // client's role; idAbstractRole=5 in the address gives 5.
    return {
      ...row,
      idAbstractRole: Number(this.route.snapshot.queryParams['idAbstractRole']) || ROLE_CLIENTE,
    };
  }

  override async mapping(row: UsuarioForm): Promise<UsuarioForm> {
    const form = toForm(row, AppConfig);
    // The definitions are looked up from the form, where toForm has left only live links, so a
    // deleted link can't decide the fleet. The promise is handed over unawaited, and complete is
    // what gets awaited.
    if (isCliente(form)) await this.atributos.complete(form, this.resolveAtributosDefinitions(form), this);
    return form;
  }

  // Attributes of clients

  /** Under the fleet to which a code ties the client, unless another is given. */
  async resolveAtributosDefinitions(row: UsuarioForm, idFlota?: number): Promise<void> {
    if (!isCliente(row)) return;
    const flota = resolveFlotaReferida(row);
    // A given fleet wins over the one found through the row's code. If the row leads to fleet 3
    // and idFlota is 5, id is 5.
    const id = idFlota ?? (flota && Number(flota.idreg));
    // Activations belong to the row's own fleet, so they go along only if that is the one asked
    // for: with 5 given and 3 on the row they are left out. Without any fleet, undefined is
    // compared with NaN and they are left out too.
    const activations = id === Number(flota?.idreg) ? flota?.flotasAtributos : undefined;
    await this.atributos.resolve(id, activations, !!idFlota);
  }

  /** Clients needn't look at what nobody has filled in for them. */
  get hasAtributos(): boolean {
    return this.atributos.bloques.some((bloque) => this.showsAtributos(bloque));
  }
  get hasEmpresas(): boolean {
    return !!companyLinks(this.row).length;
  }
  showsAtributos(bloque: BloqueAtributos): boolean {
    if (!isCliente(this.row) || !this.atributos.of(bloque).length) return false;
    // Only the block about the person can be hidden here, and only from a client, while its values
    // are still the default ones.
    return !(this.isAboutPerson(bloque) && AtributosService.isDefaultAtributos(this.row.atributosPersona));
  }
  /** Others say what a client is like; the client reads it. */
  isAboutPerson({ kind }: BloqueAtributos): boolean {
    return kind === 'Persona' && this.user.isCliente;
  }

  // Fields

  get direccionText(): string {
    const { direccion } = this.row;
    // The address's own text, such as one with floor and door, goes before the plain text of its
    // place; with neither, the result is an empty string.
    return direccion?.direccion || direccion?.ubicacion?.direccion || '';
  }
  get canPickMap(): boolean {
    return !this.rules.isLocked;
  }

  async pickMap(): Promise<void> {
    const initializeDireccion = { current: this.row.direccion, hideDescripcion: true };
    const picked = await openPage<Direccion>(this, 'pick-map', {
      present: 'modal',
      inputs: { initializeDireccion },
    });
    if (!picked) return;
    const { direccion, ...place } = picked;
    // Text equal to the place's is stored as null, so that only a real addition is kept: 'Calle
    // Mayor 1' for that very place gives null, 'Calle Mayor 1, 3º 2ª' stays.
    const isOwnText = direccion && direccion !== picked.ubicacion?.direccion;
    this.row.direccion = { ...place, direccion: isOwnText ? direccion : null, tipo: HOME_ADDRESS };
    // An account that had an address keeps its key even though the place is another. That is why
    // toSave also compares the place and the text, not just idDireccion.
    this.takeChoice({ idDireccion: this.row.idDireccion || NEW });
  }

  // Referral codes

  get codigoReferido(): string | undefined {
    return (AppConfig.multiFlota && privateLinks(this.row)[0]?.referido?.codigoReferido) || undefined;
  }
  /** Only clients are tied to fleets; who books for a company alone follows that company. */
  get showsReferido(): boolean {
    if (!isCliente(this.row) || (this.user.isCliente && !this.miPerfil)) return false;
    // An account without links still gets the field, so a first code can be entered; one whose
    // links are all for companies doesn't.
    return !!this.codigoReferido || !this.row.clientes?.length || !!privateLinks(this.row).length;
  }
  get canPickReferido(): boolean {
    const { isCallCenter, isSuper } = this.user;
    // The call centre may give a first code but not replace one; a super user may do both.
    return isSuper || (isCallCenter && !this.codigoReferido);
  }

  async selectReferido(): Promise<void> {
    const picked = await this.service.pickRow<Referido>({ route: 'referidos' });
    if (!picked) return;
    const referido = await firstValueFrom(this.service.requestReferido(Number(picked.idreg))).catch(
      goOnWith(),
    );
    // The row is still untouched here, so giving up leaves the former code and attributes in
    // place.
    if (!referido) return;
    const { row } = this;
    for (const link of privateLinks(row)) link.referido = referido;
    const flota = resolveFlotaReferida({ clientes: row.clientes?.length ? row.clientes : [{ referido }] });
    // Awaited before refill, so that the attributes are filled in under the new fleet's
    // definitions and not the former ones.
    await this.resolveAtributosDefinitions(row, flota && Number(flota.idreg));
    this.atributos.refill(row, this.frm);
    this.takeChoice({ codigoReferido: referido.codigoReferido });
  }

  async desvincularCodigoReferido(): Promise<void> {
    // Links without a code have nothing to undo, so they aren't offered.
    const links = privateLinks(this.row).filter(({ idReferido }) => idReferido);
    const link = await this.service.selectCodigoReferido(links);
    if (!link) return;
    await this.service
      .desvincularCodigoReferido(Number(this.row.idreg), Number(link.idreg))
      .catch(goOnWith());
  }

  // Saving and deleting

  override canSaveChanges(): boolean {
    const { validated } = this.row;
    // Asked only of owners saving an existing record. With validated at 1 the phone alone is
    // confirmed: enough for a client, while others need the address too, as 3 has it.
    const isConfirmed =
      UserValidation.phone(validated) && (this.user.isCliente || UserValidation.email(validated));
    return super.canSaveChanges() && (this.isNew || !this.miPerfil || isConfirmed);
  }

  override saving(form: UsuarioForm): UsuarioForm {
    // The row supplies the address, which the form lacks, and pristine the values against which
    // toSave decides what changed.
    const saved = toSave(form, { row: this.row, loaded: this.pristine });
    if (isCliente(form)) this.atributos.dropEmpty(saved);
    return saved as UsuarioForm;
  }

  override async saveRow(
    row?: UsuarioForm | null,
    options?: SaveRowOptions,
  ): Promise<UsuarioForm | number | undefined> {
    // Read once before the save, so the check in front of it and the session's update after it
    // rest on the same answer.
    const isOwn = this.miPerfil;
    // False for somebody else's record, null if all is confirmed, otherwise the key of the text to
    // show; in that last case nothing is sent.
    const missing = isOwn && missingValidation(this.row, this.user.isFlota);
    if (missing) {
      await this.showAlert({ header: missing });
      return undefined;
    }
    const saved = await this.cuenta.keepCredentials(() => super.saveRow(row, options));
    if (isOwn) await this.rememberOwnRecord();
    return saved;
  }

  private async rememberConfirmed(stored: Partial<UsuarioForm>) {
    const own = this.user.instant;
    // Object.assign writes into the session's record itself; what stored doesn't mention stays as
    // it was.
    if (own) await this.user.set(Object.assign(own, stored));
  }

  /** What was stored holds for the session at once: name, language, the next taxi's address and its fleet. */
  private async rememberOwnRecord() {
    const { idDireccion, direccion, clientes } = this.row;
    const own = toSave(this.frm.value as UsuarioForm, { row: this.row, loaded: this.pristine });
    // Passwords never rest with the record.
    delete own.password;
    this.localize.setLanguage(own.idLang);
    const { instant } = this.user;
    // The last three come whole from the row and override the merge, because toSave leaves out an
    // unchanged address and sends a known place without its ubicacion, which the session would
    // then lack.
    if (instant) await this.user.set({ ...deepMerge(instant, own), idDireccion, direccion, clientes });
  }

  async recuperar(): Promise<void> {
    const row = { ...this.frm.value, deleted: null };
    // Goes through this class's saveRow, so owners meet the same demand for confirmation here, and
    // the page stays open afterwards.
    await this.saveRow(row, { navigateBackOnSave: false }).catch(goOnWith());
  }

  override async deleteRow(options?: Parameters<AbstractDetailComponent['deleteRow']>[0]): Promise<boolean> {
    // Taken before the deletion, since all three are needed after it. For a new record idreg
    // becomes NaN, but the method returns before using it.
    const { isNew, miPerfil, row } = this;
    const idreg = Number(row.idreg);
    const deleted = await super.deleteRow(options);
    if (!deleted || isNew) return deleted;
    // Sent before an owner is logged out; without a socket the message is simply skipped.
    this.injector.get(WebsocketService).socket?.emit('deleteVoiceIpUserExtension', idreg);
    if (miPerfil) await this.injector.get(AuthService).logout();
    return true;
  }
}
