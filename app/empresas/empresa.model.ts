import type { AtributosRecord } from '@app/atributos/atributo.model';
import { bloqueAtributos } from '@app/atributos/bloque-atributos.model';
import type { FlotaReferida, Referido } from '@app/usuarios/usuario.model';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import type { EntityRow } from '@core/entity/entity-schema';

type Flag = boolean | number | null;
type Key = number | 'new' | null;

/** A person of a company, with its name and role. */
export interface EmpresaUser extends EntityRow {
  idRole?: number;
  idAbstractRole?: number;
  nombre: string;
  apellidos: string;
  email?: string | null;
  telefono?: string | null;
  role?: { name: string } | null;
}

/** Ties a person to a client company; without a person it is the company as a client itself. */
export interface EmpresaCliente extends EntityRow {
  idEmpresa?: number | null;
  idUser?: number | null;
  esAdminEmpresa?: Flag;
  idReferido?: number | null;
  deleted?: string | null;
  user?: EmpresaUser | null;
  referido?: Referido | null;
}

/** Who drives or works for a supplier. */
export interface EmpresaProveedor extends EntityRow {
  idUser?: number | null;
  esConductor?: Flag;
  vehiculoPropio?: Flag;
  alias?: string | null;
  deleted?: string | null;
  user?: EmpresaUser | null;
}

/** Any company: clients, self-employed drivers, suppliers, creditors and the platform's own. */
export interface Empresa extends EntityRow {
  idFlota?: number | null;
  idCallCenter?: number | null;
  /** Of `tiposEmpresa`. */
  tipo: number;
  /** A natural or a legal person. */
  entidad: number;
  codigo?: string | null;
  nif?: string | null;
  razonSocial: string;
  direccionFiscal?: string | null;
  registroMercantil?: string | null;
  prefixNumFactura?: string | null;
  telefono?: string | null;
  telefono2?: string | null;
  email?: string | null;
  // Rates are fractions, fees and fixed commissions amounts.
  tipoIva?: number | null;
  tipoIrpf?: number | null;
  descuento?: number | null;
  comisionFija?: number | null;
  comisionVariable?: number | null;
  facturarComisiones?: Flag;
  idCobroComisiones?: number | null;
  cuotaFijaApp?: number | null;
  cuotaFijaFlota?: number | null;
  variableApp?: number | null;
  variableFlota?: number | null;
  /** The share of commissions: null for none, 0 for an equal one. */
  repartoComision?: number | null;
  pagoDemorado?: Flag;
  idPagoDemorado?: number | null;
  anticiparPagoDemorado?: Flag;
  facturarAutomaticamente?: Flag;
  enviarEmailAutomaticamente?: Flag;
  periodoFacturacion?: number | null;
  diaPago?: number | null;
  diasGiro?: number | null;
  cuentaBancaria?: string | null;
  trazabilidad?: string | null;
  observaciones?: string | null;
  deleted?: string | null;

  idAtributosCliente?: Key;
  idRequisitosVehiculo?: Key;
  idRequisitosConductor?: Key;
  atributosCliente?: AtributosRecord | null;
  requisitosVehiculo?: AtributosRecord | null;
  requisitosConductor?: AtributosRecord | null;

  clientes?: EmpresaCliente[];
  proveedores?: EmpresaProveedor[];
  flota?: (EntityRow & { nombre: string; idEmpresa?: number | null; singular?: Flag }) | null;
  /** Names of the fleets that know the company. */
  flotas?: string | null;
}

export interface EmpresasRequisitos {
  matchingAtributos?(row: Empresa): boolean;
}

/** What a client company is like, and what it requires of vehicles and drivers. */
export const ATRIBUTOS_EMPRESA = [
  bloqueAtributos('capacidades', ATTR_ENTIDAD.Cliente),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Vehiculo),
  bloqueAtributos('requisitos', ATTR_ENTIDAD.Conductor),
];

export const entidadIcon = (entidad?: number | null): string =>
  `assets/icon/entidad-${entidad === ENTIDAD_FISICA ? 'fisica' : 'juridica'}.svg`;

type Referring = Pick<EmpresaCliente, 'deleted' | 'idUser' | 'referido'>;

const fleetLink = ({ referido }: Referring) =>
  referido?.referidosFlotas?.find(({ idFlota, flota }) => idFlota || flota?.idreg);

/** The fleet that a company belongs to by its referral code; the company's own link goes before its people's. */
export function resolveFlotaReferida(
  clientes: readonly (Referring | null | undefined)[] = [],
): FlotaReferida | undefined {
  const live = clientes.filter((link): link is Referring => !!link && !link.deleted);
  const link = live.find(({ idUser }) => !idUser) ?? live.find(fleetLink) ?? live[0];
  return (link && fleetLink(link)?.flota) ?? undefined;
}

const names = new Intl.Collator();

/** The company's people, by name. */
export const usersOf = <Link extends { user?: EmpresaUser | null; deleted?: string | null }>(
  links: readonly Link[] = [],
): (Link & { user: EmpresaUser })[] =>
  links
    .filter((link): link is Link & { user: EmpresaUser } => !!link.user && !link.deleted)
    .sort(
      ({ user: a }, { user: b }) =>
        names.compare(a.nombre, b.nombre) || names.compare(a.apellidos, b.apellidos),
    );
