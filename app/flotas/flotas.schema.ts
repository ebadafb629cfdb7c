/*
 * Describes fleets to the generic entity code: the relations and the form of one record, the query
 * of the list, and the links that tie areas and referrals to a fleet. The link sets work on the
 * same arrays that the relations of the detail load, so names have to agree in both places.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { joiningWithReglas } from '@app/zonas/shared/reglas';
import type { EntitySchema } from '@core/entity/entity-schema';
import type { LinkSet } from '@core/pages/detail/links';
import type { Flota } from './flota.model';

/**
 * What the list parameters read from whoever shows the list.
 */
interface FlotasHost {
  isPickMultiSelect?: boolean;
  /** Only the fleets assigned to this rendered service. */
  idPrestacion?: number;
}

/**
 * Together they let a share be 0 or more and refuse an emptied field; nothing here sets an upper
 * limit.
 */
const { min, required } = Validators;

export const flotasSchema: EntitySchema<Flota> = {
  name: { singular: 'flota', plural: 'flotas' },
  detail: {
    joining: joiningWithReglas,
    relations: [
      'empresa{flotas.idEmpresa=empresas.idreg}(-created,updated,deleted)',
      'areasFlotas(idreg,idArea,idFlota)',
      ['areas(nombre)'],
      'referidosFlotas{idFlota}(idreg,idFlota,idReferido)',
      ['referidos{referidosFlotas.idReferido}(codigoReferido,comisionLiberacion)'],
      'zonasReglas{idFlota}',
      [
        'poblacion->poblacionRecogida{zonasReglas.idPoblacionRecogida=poblacion.idreg}',
        'poblacion->poblacionDestino{zonasReglas.idPoblacionDestino=poblacion.idreg}',
        'zona->zonaRecogida{zonasReglas.idZonaRecogida=zona.idreg}(-polygon)',
        'zona->zonaDestino{zonasReglas.idZonaDestino=zona.idreg}(-polygon)',
      ],
    ],
    frm: new FormGroup({
      idreg: new FormControl(),
      nombre: new FormControl(''),
      idEmpresa: new FormControl(null),
      singular: new FormControl(false),
      comisionDerivacion: new FormControl(0, [required, min(0)]),
      comisionLiberacion: new FormControl(0, [required, min(0)]),
    }),
  },
  list: {
    fields: 'idreg,nombre,mapBounds',
    paginate: false,
    orderBy: 'nombre',
    filter: { pipe: 'nombre', filterBehavior: 'local' },
    // Picking several wins: with both values set, only onlyDerivados is sent. Otherwise an
    // idPrestacion of 7 gives idPrestacion=7, and 0 or none adds no parameter.
    params: ({ isPickMultiSelect, idPrestacion }: FlotasHost) => {
      if (isPickMultiSelect) return 'onlyDerivados';
      return idPrestacion ? `idPrestacion=${idPrestacion}` : '';
    },
    multiSelectModes: [
      {
        name: 'seleccionar',
        multi: true,
        icon: 'assets/icon/flota.svg',
        color: 'highlighted',
        checkedIcon: 'checkmark-circle',
        uncheckedIcon: 'radio-button-off',
      },
    ],
  },
};

const header = 'generic.vincularFlota.desvincularHeader';

/**
 * In each set, list is the array on the fleet, owner the column that points back to the fleet and
 * key the one that points to the linked record. That record sits in the link row under joined, and
 * shows names its field to display: an area's name is found at areasFlotas[n].area.nombre.
 */
export const flotaLinks = {
  referidos: {
    list: 'referidosFlotas',
    owner: 'idFlota',
    key: 'idReferido',
    joined: 'referido',
    canReturn: true,
    route: 'referidos',
    title: 'referidos.listTitle',
    icon: 'qr-code-outline',
    shows: 'codigoReferido',
    question: { header, message: 'referidos.vincularFlota.desvincularQuestion' },
  },
  areas: {
    list: 'areasFlotas',
    owner: 'idFlota',
    key: 'idArea',
    joined: 'area',
    canReturn: true,
    route: 'areas',
    title: 'areas.listTitle',
    icon: 'map-outline',
    shows: 'nombre',
    question: { header, message: 'areas.vincularFlota.desvincularQuestion' },
  },
} satisfies Record<string, LinkSet<Flota>>;
