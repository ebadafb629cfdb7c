import { type ATTR_ENTIDAD, attrEntidadName } from '@core/constants/attributes';
import type { AtributosRelation, RequisitosAtributos } from './atributo.model';

/** The attributes of one kind in a record: what it offers of them, or what it requires. */
export interface BloqueAtributos {
  entidad: ATTR_ENTIDAD;
  relation: AtributosRelation;
  /** Where a picker's requirements hold them. */
  kind: keyof RequisitosAtributos;
  /** Where the record holds the values, and their key. */
  name: string;
  idName: string;
  /** Translation key. */
  title: string;
}

export function bloqueAtributos(relation: AtributosRelation, entidad: ATTR_ENTIDAD): BloqueAtributos {
  const kind = attrEntidadName(entidad) as keyof RequisitosAtributos;
  const name = `${relation === 'requisitos' ? 'requisitos' : 'atributos'}${kind}`;
  const idName = `id${name[0].toUpperCase()}${name.slice(1)}`;
  return { entidad, relation, kind, name, idName, title: `atributos.${relation}${kind}` };
}
