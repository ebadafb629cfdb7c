import { ATTR_ENTIDAD } from '@core/constants/attributes';
import type { AtributosRecord, AtributosRelation, RequisitosAtributos } from '../atributos/atributo.model';

export interface BloqueAtributos {
  /** Where the values stand in the account's record, and in the forms. */
  name: 'atributosPersona' | 'requisitosVehiculo' | 'requisitosConductor';
  idName: 'idAtributosPersona' | 'idRequisitosVehiculo' | 'idRequisitosConductor';
  relation: AtributosRelation;
  entidad: ATTR_ENTIDAD;
  /** Where a picker's requirements hold them. */
  kind: keyof RequisitosAtributos;
  title: string;
}

/** What a client's account says of the person, and of the vehicles and drivers that the person needs. */
export const BLOQUES_ATRIBUTOS: readonly BloqueAtributos[] = [
  {
    name: 'atributosPersona',
    idName: 'idAtributosPersona',
    relation: 'capacidades',
    entidad: ATTR_ENTIDAD.Persona,
    kind: 'Persona',
    title: 'atributos.capacidadesPersona',
  },
  {
    name: 'requisitosVehiculo',
    idName: 'idRequisitosVehiculo',
    relation: 'requisitos',
    entidad: ATTR_ENTIDAD.Vehiculo,
    kind: 'Vehiculo',
    title: 'atributos.requisitosVehiculo',
  },
  {
    name: 'requisitosConductor',
    idName: 'idRequisitosConductor',
    relation: 'requisitos',
    entidad: ATTR_ENTIDAD.Conductor,
    kind: 'Conductor',
    title: 'atributos.requisitosConductor',
  },
];

export type ValoresAtributos = Partial<Record<BloqueAtributos['name'], AtributosRecord | null>>;
