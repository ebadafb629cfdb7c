import type { ValidationPin } from '@core/auth/validation/validation-options';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { ROLE_ADMIN, ROLE_CLIENTE, ROLE_CONDUCTOR } from '@core/constants/roles';
import type { EntityRow } from '@core/entity/entity-schema';
import type { AtributosRecord, FlotaAtributo } from '../atributos/atributo.model';
import { bloqueAtributos } from '../atributos/bloque-atributos.model';
import type { Flota } from '../flotas/flota.model';

export interface UsuarioRole extends EntityRow {
  idParent?: number | null;
  name: string;
}

/** A referral code, and the fleets that it ties a client to. */
export interface Referido extends EntityRow {
  codigoReferido?: string;
  referidosFlotas?: (EntityRow & { idFlota?: number | null; flota?: FlotaReferida | null })[];
}

export type FlotaReferida = Flota & { flotasAtributos?: FlotaAtributo[] };

/** An account as a client: in person, or for a company. */
export interface UsuarioCliente extends EntityRow {
  idUser: number;
  idEmpresa?: number | null;
  idReferido?: number | null;
  esAdminEmpresa?: boolean | number;
  deleted?: string | null;
  user?: { nombre: string; apellidos: string } | null;
  empresa?: UsuarioEmpresa | null;
  referido?: Referido | null;
}

export interface UsuarioEmpresa extends EntityRow {
  razonSocial: string;
  entidad?: number;
  email?: string | null;
  codigo?: string | null;
  atributosCliente?: { usaTarifas?: boolean | number } | null;
}

export interface Direccion extends EntityRow {
  idUbicacion?: number | 'new' | null;
  direccion?: string | null;
  tipo?: number;
  ubicacion?: (EntityRow & { direccion?: string | null }) | null;
}

/** A user account, whatever its role: staff, drivers and clients share one entity. */
export interface Usuario extends EntityRow {
  idRole: number | null;
  idAbstractRole: number | null;
  idLang?: number;
  nombre: string;
  apellidos: string;
  telefono: string;
  telefono2?: string | null;
  email: string;
  nacimiento?: string | null;
  idDireccion?: number | 'new' | null;
  /** Bit mask of `UserValidation`. */
  validated: number;
  /** The account is banned until this day. */
  banned?: string | null;
  bannedReason?: string | null;
  permanentSession?: boolean | number;
  permanentTrusted?: boolean | number;
  created?: string | null;
  deleted?: string | null;

  role?: UsuarioRole | null;
  direccion?: Direccion | null;
  clientes?: UsuarioCliente[];
  pins?: ValidationPin[];
  idAtributosPersona?: number | 'new' | null;
  idRequisitosVehiculo?: number | 'new' | null;
  idRequisitosConductor?: number | 'new' | null;
  atributosPersona?: AtributosRecord | null;
  requisitosVehiculo?: AtributosRecord | null;
  requisitosConductor?: AtributosRecord | null;
}

/** An account as the list shows it. */
export interface UsuarioRow extends Usuario {
  nombre_apellidos: string;
  /** "marzo 2024" in the console's language. */
  mesCreacion: string | null;
  lastLogin?: string | null;
}

/** What a client's account says of the person, and of the vehicles and drivers that the person needs. */
export const ATRIBUTOS_CLIENTE = [
  bloqueAtributos('capacidades', ATTR_ENTIDAD.Persona),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Vehiculo),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Conductor),
];

export const isCliente = ({ idAbstractRole }: Pick<Usuario, 'idAbstractRole'>): boolean =>
  idAbstractRole === ROLE_CLIENTE;

const NATURAL_PERSON = 1;

/** Whom a client link books for: a company, or the person. */
export const clienteText = ({ empresa, user }: UsuarioCliente): string =>
  empresa?.razonSocial ?? `${user?.nombre ?? ''} ${user?.apellidos ?? ''}`.trim();

export const clienteIcon = ({ empresa }: UsuarioCliente): string =>
  empresa
    ? `assets/icon/entidad-${empresa.entidad === NATURAL_PERSON ? 'fisica' : 'juridica'}.svg`
    : 'person';

/** Accounts in the order of their roles: by abstract role, then branch, then role. */
export function roleOrder({
  idAbstractRole,
  idRole,
  role,
}: Pick<Usuario, 'idAbstractRole' | 'idRole' | 'role'>): string {
  const digits = (value: unknown, length: number) => String(value ?? null).padStart(length, '0');
  return digits(idAbstractRole, 2) + digits(role?.idParent, 3) + digits(idRole, 3);
}

export function usuarioIcon({ idAbstractRole }: Pick<Usuario, 'idAbstractRole'>): string {
  if (idAbstractRole === ROLE_CLIENTE) return 'assets/icon/avatar.svg';
  const drives = idAbstractRole === ROLE_CONDUCTOR || idAbstractRole === ROLE_ADMIN;
  return drives ? 'assets/icon/conductor.svg' : 'assets/icon/entidad-fisica.svg';
}

/**
 * The fleet to which a referral code ties the account: of its first link as a client whose code has one. A code
 * without fleets ties nobody.
 */
export function resolveFlotaReferida({
  clientes,
}: {
  clientes?: Pick<UsuarioCliente, 'referido'>[];
}): FlotaReferida | undefined {
  const fleets = clientes?.flatMap(({ referido }) => referido?.referidosFlotas ?? []);
  return fleets?.find(({ idFlota }) => idFlota)?.flota ?? undefined;
}
