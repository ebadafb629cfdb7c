/*
 * Describes passengers to the shared list and detail pages: what is read with them, the form that
 * edits them and how a list is narrowed. The list page itself is handed to search and preFilter,
 * which read from it whose passengers are wanted and what a trip asks for. The back-end applies
 * the first, while the second tests rows that have already been read.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import type { ApiSearchClause } from '@core/entity/clauses';
import type { EntitySchema } from '@core/entity/entity-schema';
import { patterns } from '@core/util/patterns';
import { meetsRequisitos, type Persona } from './persona.model';

const { email, pattern, required } = Validators;

/**
 * Used by both list and detail. The names to the right of the arrows are the fields of Persona
 * where the page looks for those records.
 */
const RELATIONS = [
  'atributosPersona{idAtributosPersona}',
  'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
  'atributosConductor->requisitosConductor{idRequisitosConductor}',
  'flota{idFlota}(nombre)',
];

/** What the schema asks of the list. */
interface PersonasPage {
  isPickRowMode?: boolean;
  requisitos?: RequisitosAtributos;
  /** Null asks for the passengers of nobody. */
  idCliente?: number | null;
}

export const personasSchema: EntitySchema<Persona> = {
  name: { singular: 'persona', plural: 'personas' },
  detail: {
    route: 'mi-perfil/persona/:id',
    relations: [...RELATIONS, ['flotasAtributos{idFlota}(idreg,idAtributo)']],
    frm: new FormGroup({
      idreg: new FormControl(),
      idCliente: new FormControl(),
      idFlota: new FormControl(),
      nombre: new FormControl('', required),
      apellidos: new FormControl('', required),
      telefono: new FormControl('', [required, pattern(patterns.phoneNumber)]),
      email: new FormControl('', email),
      cargoPasajero: new FormControl(true),
      observaciones: new FormControl(),
      idAtributosPersona: new FormControl(),
      idRequisitosVehiculo: new FormControl(),
      idRequisitosConductor: new FormControl(),
      atributosPersona: new FormControl(),
      requisitosVehiculo: new FormControl(),
      requisitosConductor: new FormControl(),
    }),
  },
  list: {
    ofFleet: true,
    headerTitle: 'generic.pasajeros',
    loadingText: 'common.loading',
    relations: RELATIONS,
    orderBy: 'nombre,apellidos',
    // Three cases: undefined sets no condition, null needs the operator 'is', and 42 gives
    // ['idCliente', '=', 42]. Testing for falsy values instead would mix up nobody's with
    // everybody's.
    search: ({ idCliente }: PersonasPage): ApiSearchClause | undefined =>
      idCliente === undefined
        ? undefined
        : idCliente === null
          ? ['idCliente', 'is', null]
          : ['idCliente', '=', idCliente],
    filter: {
      pipe: ['nombre', 'apellidos', 'telefono', 'email', 'flota?.nombre'],
      filterBehavior: 'backend',
      // Outside of picking every row passes. While picking, a passenger has to meet all kinds of
      // requirements to be offered.
      preFilter: (row, { isPickRowMode, requisitos }: PersonasPage) =>
        !isPickRowMode || meetsRequisitos(row, requisitos),
    },
  },
};
