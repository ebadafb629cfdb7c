/** What a field of an attribute object holds. */
export enum ATTR_TIPO {
  Boolean = 1,
  Number,
  String,
  DateTime,
}

/** Whose attributes they are. */
export enum ATTR_ENTIDAD {
  Vehiculo = 1,
  Conductor,
  Cliente,
  Persona,
  Zona,
}

/** Of whom, and of what, a trip may require something. */
export const REQUIRED_OF = [
  ATTR_ENTIDAD.Cliente,
  ATTR_ENTIDAD.Persona,
  ATTR_ENTIDAD.Vehiculo,
  ATTR_ENTIDAD.Conductor,
];

export function attrEntidadName(entidad: number): string {
  const name: string | undefined = ATTR_ENTIDAD[entidad];
  if (!name) throw new Error(`Entidad '${entidad}' no implementada.`);
  return name;
}
