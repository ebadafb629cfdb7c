import { inject } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { TIPO_AUTONOMO } from '@core/constants/companies';
import {
  ROLE_ADMIN,
  ROLE_CLIENTE,
  ROLE_COLABORADOR,
  ROLE_CONDUCTOR,
  ROLE_OPERADOR,
  ROLE_SUPER,
  ROLE_SUPERVISOR,
} from '@core/constants/roles';
import {
  SERVICIO_ACEPTADO,
  SERVICIO_ASIGNADO,
  SERVICIO_CONFIRMADO,
  SERVICIO_EN_CAMINO,
} from '@core/constants/trips';
import { answered } from '../api/api-error';
import { AbstractUserService } from '../api/abstract-user.service';
import { ApiService } from '../api/api.service';
import type { ApiSearchClause } from '../entity/clauses';
import { AuthService } from './auth.service';
import { roleFilter, type RoleBearer, type RoleFilterOptions } from './role-filter';
import { isDeveloperAddress } from './session-rules';
import type { SignedInUser, UserCliente, UserEmpresa, UserFlota, UserProveedor } from './signed-in-user';

export interface RoleRow {
  idreg: number;
  idParent?: number | null;
  abstract?: number;
  name: string;
}

/** Who is signed in, for whom that person works, and in which role. */
export abstract class UserIdentity extends AbstractUserService {
  protected readonly auth = inject(AuthService);
  protected readonly api = inject(ApiService);

  /** The signed-in record with the fields that these services know. */
  get user(): SignedInUser | undefined {
    return this.instant as SignedInUser | undefined;
  }
  get isAuthenticated(): boolean {
    return this.auth.isAuthenticated;
  }
  get canFacturar(): boolean {
    return AppConfig.canFacturar;
  }

  get isFlota(): boolean {
    return this.isAbstractRole([ROLE_SUPER, ROLE_ADMIN, ROLE_CONDUCTOR, ROLE_COLABORADOR]);
  }
  get isCallCenter(): boolean {
    return this.isAbstractRole([ROLE_SUPERVISOR, ROLE_OPERADOR]);
  }
  /** Works for the platform, or runs a fleet. */
  get isStaff(): boolean {
    return this.isAdminOrSuper || this.isCallCenter;
  }
  get isAdminOrSuper(): boolean {
    return this.isAbstractRole([ROLE_ADMIN, ROLE_SUPER]);
  }
  get isSuper(): boolean {
    return this.isAbstractRole(ROLE_SUPER);
  }
  get isSuperGlobal(): boolean {
    return this.isSuper && this.hasPermission('areas.accesoGlobal');
  }
  get isSupervisor(): boolean {
    return this.isAbstractRole(ROLE_SUPERVISOR);
  }
  get isOperador(): boolean {
    return this.isAbstractRole(ROLE_OPERADOR);
  }
  get isAdmin(): boolean {
    return this.isAbstractRole(ROLE_ADMIN);
  }
  get isCliente(): boolean {
    return this.isAbstractRole(ROLE_CLIENTE);
  }
  get isConductor(): boolean {
    return this.isAbstractRole(ROLE_CONDUCTOR);
  }
  get isColaborador(): boolean {
    return this.isAbstractRole(ROLE_COLABORADOR);
  }
  /** Nobody changes or deletes somebody above them. */
  isBelow(account?: { idAbstractRole?: number | null } | null): boolean {
    return !!account?.idAbstractRole && account.idAbstractRole < Number(this.user?.idAbstractRole);
  }
  get isDeveloper(): boolean {
    return isDeveloperAddress(this.user?.email, AppConfig.developerEmail);
  }

  /** The companies on whose behalf a client travels. */
  get clientes(): UserCliente[] {
    return this.user?.clientes?.filter((cliente) => !cliente.deleted) ?? [];
  }
  get empresas(): UserEmpresa[] {
    return this.clientes.flatMap(({ idEmpresa, empresa }) => (idEmpresa && empresa ? [empresa] : []));
  }
  get esParticular(): boolean {
    return !this.empresas.length;
  }
  get esComisionista(): boolean {
    // Decimals may come as text: "0.00" is none.
    return this.empresas.some(
      (empresa) => !!Number(empresa.comisionFija) || !!Number(empresa.comisionVariable),
    );
  }
  get multiEmpresa(): boolean {
    return this.empresas.length > 1;
  }
  get monoEmpresa(): boolean {
    return this.empresas.length === 1;
  }

  /** Asks again for whom the user travels. */
  async refreshClientes(): Promise<SignedInUser | undefined> {
    const { user } = this;
    if (!user) return undefined;
    const clientes = await answered(
      this.api.post<UserCliente[]>('search/clientes?rel=user,empresa', { user: ['idreg', '=', user.idreg] }),
    );
    const present = this.user;
    if (present?.idreg !== user.idreg) return undefined;
    present.clientes = withWhatIsKnown(clientes ?? [], present.clientes);
    return this.set(present);
  }

  get proveedor(): UserProveedor | undefined {
    return this.user?.proveedor ?? undefined;
  }
  get esConductor(): boolean | undefined {
    return this.proveedor && !!this.proveedor.esConductor;
  }
  get esAutonomo(): boolean | undefined {
    return this.proveedor && this.proveedor.empresa?.tipo === TIPO_AUTONOMO;
  }
  get idEmpresa(): number | undefined {
    return this.proveedor?.empresa?.idreg;
  }
  get idFlota(): number | null | undefined {
    return this.proveedor?.empresa?.idFlota;
  }
  get idCallCenter(): number | null | undefined {
    return this.proveedor?.empresa?.idCallCenter;
  }
  get flota(): UserFlota | undefined {
    return this.proveedor?.empresa?.flota ?? undefined;
  }

  getAbstractRoleName(idAbstractRole: number): string {
    const key =
      idAbstractRole === ROLE_ADMIN
        ? 'conductor.administrador'
        : idAbstractRole === ROLE_CONDUCTOR
          ? 'conductor.conductor'
          : 'common.usuario';
    return this.translate.instant(key);
  }

  /** A client sees a trip as confirmed until the taxi arrives. */
  reduceEstadoConfirmado(estado: number): number {
    const unseen = [SERVICIO_ASIGNADO, SERVICIO_ACEPTADO, SERVICIO_EN_CAMINO];
    return this.isCliente && unseen.includes(estado) ? SERVICIO_CONFIRMADO : estado;
  }

  /** The fleet of the first client row that a referral code ties to one. */
  resolveFlotaReferida(clientes: readonly (UserCliente | null | undefined)[]): UserFlota | undefined {
    const fleets = clientes.flatMap((cliente) =>
      cliente && !cliente.deleted
        ? (cliente.referido?.referidosFlotas?.find(({ idFlota, flota }) => idFlota || flota?.idreg) ?? [])
        : [],
    );
    return fleets[0]?.flota ?? undefined;
  }

  /** Whether a referral code belongs to the fleets of the signed-in user. */
  isReferido(idReferido: number | null | undefined): boolean {
    if (!idReferido) return false;
    if (this.isSuper) return true;
    const fleets = this.isAbstractRole([ROLE_ADMIN, ROLE_CONDUCTOR, ROLE_COLABORADOR])
      ? [this.flota]
      : (this.proveedor?.flotasOperadas?.map(({ flota }) => flota) ?? []);
    return fleets.some((flota) => flota?.referidosFlotas?.some((row) => row.idReferido === idReferido));
  }

  /** The roles below an abstract one that the signed-in user may give. */
  async getRoles(idAbstractRole: number): Promise<RoleRow[]> {
    if (!this.user) return [];
    const clause: ApiSearchClause = {
      AND: [
        ['getAbstractRole(idreg)', '=', idAbstractRole],
        [`isValidRole(idreg, ${this.user.idRole}, 0, 1)`, '=', 1],
      ],
    };
    return answered(this.api.post<RoleRow[]>('search/roles?fields=-permissions', clause));
  }

  /** The roles that the signed-in user may give to `record`. */
  getRoleFilter(record: RoleBearer, options?: RoleFilterOptions): ApiSearchClause {
    const giver = {
      idRole: this.user?.idRole,
      mayTransmute: this.hasPermission('users.transmuteRole'),
      mayChange: this.hasPermission('users.changeRole'),
    };
    return roleFilter(record, giver, options);
  }

  // Nothing uses these at present.

  get isSuperArea(): boolean {
    return this.isSuper && !this.hasPermission('areas.accesoGlobal');
  }

  get esFlotaSingular(): boolean | undefined {
    return this.proveedor && !!this.flota?.singular;
  }
}

/** The answer has less of codes and companies than the one at sign-in: what is already known of them stays. */
function withWhatIsKnown(clientes: UserCliente[], known: readonly UserCliente[] = []): UserCliente[] {
  const codes = new Map(known.map((cliente) => [cliente['idReferido'], cliente.referido]));
  const companies = new Map(known.map(({ idEmpresa, empresa }) => [idEmpresa, empresa]));
  return clientes.map((cliente) => ({
    ...(cliente['idReferido'] ? { referido: codes.get(cliente['idReferido']) } : {}),
    ...cliente,
    ...(cliente.empresa && { empresa: { ...companies.get(cliente.idEmpresa), ...cliente.empresa } }),
  }));
}
