/*
 * Shows and edits one person's record, together with their account and the attributes their fleet
 * asks for. A new row passes through `adding`, and `mapping` fills in what the form expects,
 * resolves the attribute definitions for the fleet and hydrates their values. From then on the
 * rules decide from row and viewer which fields show, while the select methods change the row.
 * Saving goes through `saveRow`, with `saving` building what is sent by comparing the form with
 * `pristine`. The definitions depend on the fleet, so they are resolved again when another company
 * is chosen or the attribute cache is cleared.
 */
import { Component, inject } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import type { BloqueAtributos } from '@app/atributos/bloque-atributos.model';
import { AtributosForm } from '@app/atributos/shared/atributos-form';
import { Cuenta } from '@app/usuarios/shared/cuenta';
import { CuentaFields } from '@app/usuarios/shared/cuenta-fields.component';
import { viewerOf } from '@app/usuarios/shared/cuenta-rules';
import { ZonasReglasOwner } from '@app/zonas/shared/zonas-reglas-owner';
import { ZonasReglas } from '@app/zonas/shared/zonas-reglas.component';
import { equals, type EstadoConductor } from '@core/auth/driver-state';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import { ROLE_ADMIN, ROLE_CONDUCTOR, ROLE_SUPER } from '@core/constants/roles';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import type { LinkedRecord } from '@core/pages/detail/link-list.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { numberInAddress } from '@core/pages/page-owner';
import { rowActionsOf } from '@core/realtime/row-actions';
import { WebsocketService } from '@core/realtime/websocket.service';
import { fullName } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import { momentOf, now } from '@core/util/wall-clock';
import { TranslatePipe } from '@ngx-translate/core';
import { CONDUCTOR_ATRIBUTOS, VEHICULO_ATRIBUTOS } from '../conductor-needs';
import type { Conductor } from '../conductor.model';
import { areasDeUsuario, conductorLinks } from '../conductores.schema';
import { ConductoresService } from '../conductores.service';
import {
  CONDUCTOR,
  conductorToSave,
  drivesAs,
  flotaDeEmpresa,
  flotasOperadasOf,
  isAutonomo,
  vehiculoText,
} from './conductor-rules';
import { EstadoRowComponent } from './estado-row.component';

const BAN_HOURS = 8;
const MOMENT = 'YYYY-MM-DD HH:mm';
/**
 * Taken by position, so the order of `CONDUCTOR_ATRIBUTOS` matters here.
 */
const [CLIENTE, PERSONA, DRIVER] = CONDUCTOR_ATRIBUTOS;

/** Everybody who works for a fleet or the platform: the account, what the person does, and whom for. */
@Component({
  selector: 'app-conductor-detail',
  imports: [...RecordParts, CuentaFields, EstadoRowComponent, TranslatePipe, ZonasReglas],
  templateUrl: './conductor-detail.page.html',
})
export class ConductorDetailPage extends ZonasReglasOwner<Conductor> {
  override readonly service = inject(ConductoresService);
  override readonly reglaOwner = 'idProveedor';
  override readonly links = conductorLinks;
  readonly areas = areasDeUsuario;
  readonly cuenta: Cuenta = new Cuenta(this, {
    at: 'user',
    defaultRole: ROLE_CONDUCTOR,
    // Worked out at the moment it is asked for. A ban set at 20:00 ends at 04:00 on the next day,
    // which is why the format carries the date as well.
    banUntil: () => now().add(BAN_HOURS, 'hours').format(MOMENT),
    // Passes the present `esConductor` along, because for some roles the answer depends on whether
    // the person drove before: an administrator who drives goes on driving.
    roleChosen: (role) => this.frm.patchValue({ esConductor: drivesAs(role, !!this.row.esConductor) }),
  });
  /** The areas are the account's. */
  readonly account = this.accountRecord();

  /** In the order in which they are asked for. */
  readonly bloques = [DRIVER, CLIENTE, PERSONA];
  /**
   * Client and person blocks are shown for the vehicle too, but their definitions aren't in
   * `atributosVehiculo`; `definitionsOf` finds them in the driver's form.
   */
  readonly bloquesVehiculo = [...VEHICULO_ATRIBUTOS, CLIENTE, PERSONA];
  readonly atributos = new AtributosForm(inject(AtributosService), this.bloques);
  readonly atributosVehiculo = new AtributosForm(inject(AtributosService), VEHICULO_ATRIBUTOS);

  /**
   * Locked either by the address, through the `isLocked` query parameter, or by rank. It is a
   * getter, so it follows the row that is shown at the time.
   */
  get isLocked(): boolean {
    return !!this.route.snapshot.queryParams['isLocked'] || this.isAbove;
  }
  /** Somebody above the user, whose record can only be read. */
  private get isAbove(): boolean {
    return !this.isNew && this.user.isBelow(this.row.user);
  }
  override readonly rules = new RecordRules(this, {
    fields: CONDUCTOR,
    // Translates record and viewer into the plain situation that the field rules in `CONDUCTOR`
    // are evaluated against. What is missing becomes a definite answer: without an account,
    // `isBanned` and `isConfirmed` are both false.
    of: (row: Conductor) => {
      const { isLocked, isNew, user } = this;
      return {
        isLocked,
        isNew,
        isBanned: !!row.user?.isBanned,
        seesRole: true,
        ...viewerOf(user, 'proveedores'),
        isSuper: user.isSuper,
        isSuperGlobal: user.isSuperGlobal,
        isSupervisor: user.isSupervisor,
        role: row.user?.idAbstractRole,
        drives: !!row.esConductor,
        isAutonomo: isAutonomo(row),
        isValidated: !!row.validated,
        isConfirmed: Number(row.user?.validated) > 0,
      };
    },
    // Rank alone counts here. The lock from the address reaches the fields through `isLocked` in
    // the situation above.
    locked: () => this.isAbove,
    // Combines the account's own consequences with those of the driver. The taxi is released only
    // on the step from driving to not driving and if there is one; otherwise the condition is
    // falsy and spreads nothing.
    following: (was, is) => ({
      ...this.cuenta.following(was, is),
      // Who no longer drives leaves the taxi.
      ...(was.esConductor && !is.esConductor && is.idVehiculo && { idVehiculo: null }),
    }),
  });

  protected override readonly menuActions = {
    goToPermissions: () =>
      this.navigate(['/permissions'], {
        queryParams: { idUser: this.row.user?.idreg, userName: this.userName },
      }),
    goToTurnos: () =>
      this.navigate(['/turnos'], {
        queryParams: {
          idProveedor: this.row.idreg,
          userName: this.userName,
          idFlota: this.row.empresa?.idFlota,
        },
      }),
  };

  override get menuId(): string {
    return 'conductor-detail';
  }
  private get user() {
    return this.service.user;
  }
  private get userName(): string {
    return fullName(this.row.user);
  }
  override get headerTitle(): string {
    const role = this.row.user?.idAbstractRole;
    return role === ROLE_ADMIN || role === ROLE_SUPER
      ? this.translate.instant('conductor.administrador')
      : super.headerTitle;
  }
  /**
   * Read from `pristine`, so a name that is still being typed doesn't appear in the header.
   */
  override get headerName(): string {
    return fullName(this.pristine?.user);
  }

  /**
   * A cleared attribute cache leads to resolving the definitions again for the current row. By
   * then the record is normally loaded, so a failure there ends in a warning and the previous
   * definitions stay.
   */
  override ngOnInit(): void {
    super.ngOnInit();
    const { cacheCleared } = this.injector.get(AtributosService);
    this.follow(cacheCleared, () => void this.resolveAtributos(this.row));
    this.follow(rowActionsOf(this.ws, 'proveedores'), (action) => void this.onWsRowAction(action));
  }

  /**
   * Lets the account part work on `row.user` as if it were a record of its own. `row` is a getter
   * because the page's row can be replaced; a copied reference would go on pointing at the old
   * account. `page` is needed since `this` inside the getter is the returned object.
   */
  private accountRecord(): LinkedRecord<Conductor> {
    const page = this as AbstractDetailComponent<Conductor>;
    return {
      get row() {
        return page.row.user as unknown as Conductor;
      },
      service: this.service,
      markAsDirty: () => this.markAsDirty(),
      showAlert: (options) => this.showAlert(options),
    };
  }

  // Loading

  /** Somebody new starts with the first role of their kind. */
  override async adding(row: Conductor): Promise<Conductor> {
    // The address may name the kind of role; otherwise it is a driver. The first role that isn't
    // abstract is taken, and if the list has none, `idRole` is null and has to be chosen in the
    // form.
    const idAbstractRole = numberInAddress(this, 'idAbstractRole') ?? ROLE_CONDUCTOR;
    const roles = await this.user.getRoles(idAbstractRole).catch(goOnWith([]));
    const role = roles.find(({ abstract }) => !abstract);
    const account = { idreg: NEW, idAbstractRole, idRole: role?.idreg ?? null, role } as const;
    return {
      ...row,
      esConductor: drivesAs(idAbstractRole, true),
      user: { ...row.user, ...account },
    };
  }

  override async mapping(row: Conductor): Promise<Conductor> {
    const { user } = row;
    // Missing lists become empty ones, and `isBanned` is derived from whether there is an end
    // date. The password fields start out null.
    const mapped: Conductor = {
      ...row,
      flotasOperadas: row.flotasOperadas ?? [],
      zonasReglas: row.zonasReglas ?? [],
      user: {
        ...user,
        areasUsers: user?.areasUsers ?? [],
        isBanned: !!user?.banned,
        // Where an account stands by itself, a ban ends with a day.
        banned: user?.banned ? momentOf(user.banned).format(MOMENT) : null,
        passwords: { password: null, confirm: null },
      },
    };
    // Definitions come first, then the values are hydrated. The mapped row is passed on, so that
    // the fleet is that of the record being loaded. A failure here rejects the loading.
    await this.resolveAtributos(mapped);
    this.atributos.hydrate(mapped);
    if (mapped.vehiculo) this.atributosVehiculo.hydrate(mapped.vehiculo);
    return mapped;
  }

  protected override get reglaProveedor() {
    return { empresa: { idFlota: this.row.empresa?.idFlota } };
  }

  /** The company's fleet, or the one of the list that the record was opened from. */
  private flotaOf(row: Conductor): number | undefined {
    return flotaDeEmpresa(row) ?? this.idFlota;
  }

  private async resolveAtributos(row: Conductor, isChosen = false): Promise<void> {
    const { empresa } = row;
    const flota = this.flotaOf(row);
    // Without a fleet there is nothing to resolve by, and both forms keep what they had.
    if (!flota) return;
    const activations = empresa?.flota?.flotasAtributos;
    try {
      // One after the other: if the driver's definitions fail, the vehicle's aren't tried.
      await this.atributos.resolve(flota, activations, isChosen);
      await this.atributosVehiculo.resolve(flota, activations, isChosen);
    } catch (error) {
      // A record that has just been stored isn't refused for them: those of before still hold.
      if (!this.loaded) throw error;
      console.warn('ConductorDetailPage: the attributes stay as they were =>', error);
    }
  }

  // Fields

  get vehiculo(): string {
    return vehiculoText(this.row);
  }
  definitionsOf(bloque: BloqueAtributos) {
    // The vehicle's form has precedence; a block without definitions there falls back to the
    // driver's.
    const own = this.atributosVehiculo.of(bloque);
    return own.length ? own : this.atributos.of(bloque);
  }
  valuesOf(vehiculo: object, { name }: BloqueAtributos): unknown {
    return (vehiculo as Record<string, unknown>)[name];
  }
  get empresaIcon(): string {
    return `entidad-${this.row.empresa?.entidad === ENTIDAD_FISICA ? 'fisica' : 'juridica'}.svg`;
  }

  selectVehiculo({ pickFrom }: SelectForeignSelectedEvent): void {
    void pickFrom({ route: 'vehiculos', initialize: { idFlota: this.flotaOf(this.row) } });
  }

  async selectEmpresa({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    // Has to be read before picking, since the row holds the new company afterwards. For a new
    // person moving from fleet 1 to fleet 3, `before` is 1 and tells `flotasOperadasOf` which
    // entry the new fleet replaces.
    const before = flotaDeEmpresa(this.row);
    const empresa = await pickFrom({
      route: 'proveedores',
      canCreate: this.user.hasPermission('app.administracion.proveedores'),
      // A stored one may move to another fleet's company.
      ofFleet: this.isNew,
      queryParamsForDetail: { idFlota: this.idFlota },
    });
    // Nothing picked leaves fleets and attributes untouched.
    if (!empresa) return;
    if (this.isNew) {
      const idreg = flotaDeEmpresa(this.row);
      const flota = idreg ? { idreg, nombre: this.row.empresa?.flota?.nombre } : undefined;
      this.row.flotasOperadas = flotasOperadasOf(this.row.flotasOperadas, { before, flota });
    }
    // `refill` comes after this, so that it works with the definitions of the chosen company's
    // fleet. On a loaded page a failure is only warned about, and `refill` still runs.
    await this.resolveAtributos(this.row, true);
    this.atributos.refill(this.row, this.frm);
  }

  get hasNewState(): boolean {
    // `pristine` is the state to compare with; a new record, or one without it, has no changed
    // state to report.
    return !this.isNew && !!this.pristine && !equals(this.row, this.pristine);
  }

  async selectEstado(event: Event): Promise<void> {
    const { fueraServicio, fueraTurno, disponible } = this.row;
    const current: EstadoConductor = { fueraServicio, fueraTurno, disponible };
    const chosen = await this.user.selectEstadoConductor(event, current).catch(goOnWith());
    if (!chosen) return;
    // Somebody new has no stored `idreg` to ask about, so `mayGoOut` is skipped. For others a
    // refusal leaves the row as it is.
    if (this.isNew || (await this.user.mayGoOut(Number(this.row.idreg), current, chosen)))
      this.takeChoice(chosen);
  }

  // Saving and deleting

  override saving(form: Conductor): Conductor {
    // With `stored` given, `conductorToSave` can leave out a taxi or state that hasn't been
    // changed here, so that saving an alias doesn't overwrite what the driver has done meanwhile.
    const stored = this.isNew ? undefined : this.pristine;
    const saved = { ...conductorToSave(form, this.row, stored), zonasReglas: this.zonasReglasToSave() };
    // Whoever turned out to be no operator looks after none.
    if (this.isNew && !this.rules.shows('flotasOperadas')) saved.flotasOperadas = [];
    // Works on the object that is about to be sent, so it has to follow its assembly.
    this.atributos.dropEmpty(saved);
    return saved;
  }

  override async saveRow(
    row?: Conductor | null,
    options?: SaveRowOptions,
  ): Promise<Conductor | number | undefined> {
    // The base class's save runs inside `keepCredentials`. When the saved record is the user's
    // own, the session's `proveedor` is updated too, without the nested `user`; it is taken from a
    // clone, so the caller still gets the complete record. A result that is a bare number skips
    // this step.
    const saved = await this.cuenta.keepCredentials(() => super.saveRow(row, options));
    if (saved && typeof saved === 'object' && saved.idreg === this.user.proveedor?.idreg) {
      const { user: _user, ...own } = this.clone(saved);
      await this.user.updateProveedor(own as Parameters<typeof this.user.updateProveedor>[0]);
    }
    return saved;
  }

  override async deleteRow(options?: Parameters<AbstractDetailComponent['deleteRow']>[0]): Promise<boolean> {
    const { isNew } = this;
    // Noted before deleting, so that nothing done to the row meanwhile can change whose extension
    // is dropped. Nothing is emitted for a new record, a deletion that didn't happen or a missing
    // socket.
    const { idUser } = this.row;
    const deleted = await super.deleteRow(options);
    if (deleted && !isNew)
      this.injector.get(WebsocketService).socket?.emit('deleteVoiceIpUserExtension', Number(idUser));
    return deleted;
  }
}
