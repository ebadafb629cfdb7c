import type { Direccion, Ubicacion } from '@app/mapas/direccion.model';
import type { Flag } from '@core/auth/driver-state';
import { DIRECCION_DOMICILIO } from '@core/constants/places';
import type { EntityRow } from '@core/entity/entity-schema';
import { fullName } from '@core/util/text';

/** A place that a client or a passenger uses again and again, under the name that they gave it. */
export interface MiDireccion extends EntityRow {
  idCliente?: number | null;
  idEmpresa?: number | null;
  idPersona?: number | null;
  idUbicacion?: number | 'new' | null;
  /** Bits, `DIRECCION_GUARDADA` and the like. */
  tipo?: number;
  /** Empty where the place's own says the same; so is `direccion`. */
  descripcion?: string | null;
  direccion?: string | null;
  observaciones?: string | null;
  favorito?: Flag;
  ubicacion?: Ubicacion | null;
  cliente?: {
    empresa?: { razonSocial?: string } | null;
    user?: { nombre?: string; apellidos?: string } | null;
  } | null;
  persona?: { nombre?: string; apellidos?: string } | null;
  /** Whose it is, for the lists. */
  owner?: string;
}

export const isDomicilio = ({ tipo }: MiDireccion): boolean => !!((tipo ?? 0) & DIRECCION_DOMICILIO);

export function ownerOf({ cliente, persona }: MiDireccion): string {
  if (cliente) return cliente.user ? fullName(cliente.user) : (cliente.empresa?.razonSocial ?? '');
  return fullName(persona);
}

/** The name and the line of its own, or those of the place. */
export const textsOf = ({ descripcion, direccion, ubicacion }: MiDireccion) => ({
  descripcion: descripcion || ubicacion?.descripcion || null,
  direccion: direccion || ubicacion?.direccion || null,
});

/**
 * What the address is called once a place was chosen for it. A name of its own stays, unless another one was typed on
 * the map; one that was only the former place's goes with it.
 */
export function nameAfter(picked: Direccion, { descripcion, idUbicacion, ubicacion }: Partial<MiDireccion>) {
  const isSamePlace = typeof idUbicacion === 'number' && picked.idUbicacion === idUbicacion;
  const isTyped = !!picked.descripcion && picked.descripcion !== picked.ubicacion?.descripcion;
  const isOwn = !!descripcion && descripcion !== ubicacion?.descripcion;
  return (isOwn && !isTyped && !isSamePlace) || !picked.descripcion ? descripcion : picked.descripcion;
}

/** A saved address as a trip takes it: the record itself stays what it is. */
export const savedAddress = ({ idreg, descripcion, direccion, ...more }: MiDireccion): Direccion => ({
  descripcion,
  direccion,
  idDireccion: Number(idreg),
  idUbicacion: more.idUbicacion,
  ubicacion: more.ubicacion,
  observaciones: more.observaciones,
});
