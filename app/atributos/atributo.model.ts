import type { ATTR_ENTIDAD, ATTR_TIPO } from '@core/constants/attributes';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import type { EntityRow } from '@core/entity/entity-schema';
import type { RowId } from '@core/util/rows';

export type IconoAtributo = NonNullable<JsonFieldDefinition['icon']>;

/** One attribute of the catalogue: air conditioning, a seat for a child, a pet allowed. */
export interface Atributo extends EntityRow {
  idreg: number;
  /** The key of its value in value objects. */
  attrName: string;
  /** Translation key, or plain text. */
  labelName: string;
  codigo?: string;
  /** Name of an icon, file name, or name and size as JSON text or object. */
  icono?: string | IconoAtributo | null;
  color?: string;
  entidad: ATTR_ENTIDAD;
  tipo: ATTR_TIPO;
  prioridad?: number;
  /** Every fleet has it, whatever it activates. */
  requerido?: boolean | number;
  /** Its value is a column of its own. */
  indexado?: boolean | number;
}

/** Makes an attribute that isn't global available in a fleet. */
export interface FlotaAtributo {
  idreg?: number;
  idFlota?: number;
  idAtributo: number;
}

export type AtributoValue = string | number | boolean | null;

/** The attribute values of a record, or what it requires of another, by `attrName`. */
export interface AtributosRecord {
  /** "new" for values not stored yet, negative for stored ones that the next save deletes. */
  idreg?: RowId;
  [attrName: string]: AtributoValue | undefined;
}

/** What a driver or vehicle must offer to be chosen; a missing member asks for nothing. */
export interface RequisitosAtributos {
  Cliente?: AtributosRecord;
  Persona?: AtributosRecord;
  Vehiculo?: AtributosRecord;
  Conductor?: AtributosRecord;
}

/** What a record offers, or what it requires. */
export type AtributosRelation = 'capacidades' | 'requisitos';

/** Whether several fleets count with what any of them has, or with what all of them have. */
export type AtributosMode = 'union' | 'intersection';

export type BooleanOperator = 'or' | 'and' | 'xor' | 'nor' | 'nand' | 'xnor' | 'first' | 'last';

export type FlotaIds = number | string | readonly (number | string)[] | null | undefined;
