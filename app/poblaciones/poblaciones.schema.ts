/*
 * Describes towns to the shared pages: the form of one town, and the fields, order and paging of
 * the list. The list page changes paging and filter mode when it is opened to pick.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import type { Poblacion } from './poblacion.model';

const { required, maxLength } = Validators;

/**
 * An alias of five characters passes and one of six fails; an empty one is fine. The list reads
 * just three fields, so the others are not there in its rows.
 */
export const poblacionesSchema: EntitySchema<Poblacion> = {
  name: { singular: 'poblacion', plural: 'poblaciones' },
  detail: {
    frm: new FormGroup({
      idreg: new FormControl(),
      locality: new FormControl(null, required),
      aliasLocality: new FormControl('', maxLength(5)),
      administrative_area_level_2: new FormControl(null, required),
      administrative_area_level_1: new FormControl(null, required),
      country: new FormControl(null, required),
      lat: new FormControl(null, required),
      lng: new FormControl(null, required),
    }),
  },
  list: {
    fields: 'idreg,locality,aliasLocality',
    orderBy: 'locality',
    paginate: true,
    itemsPerPage: 500,
    ofFleet: true,
    filter: { pipe: ['locality', 'aliasLocality'], filterBehavior: 'local' },
  },
};
