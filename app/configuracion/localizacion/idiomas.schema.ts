/*
 * Describes how languages are edited and listed, against the backend entity 'lang'. The list loads
 * without pages, which lets its filter on the native name work locally.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import type { Idioma } from './idioma.model';

const { required } = Validators;

/**
 * active starts as null and is required, so a new language can't be saved until somebody decides.
 * A 0 passes, because Validators.required refuses null and empty text but not zero.
 */
export const idiomasSchema: EntitySchema<Idioma> = {
  name: { singular: 'idioma', plural: 'idiomas' },
  backend: 'lang',
  detail: {
    frm: new FormGroup({
      idreg: new FormControl(),
      isoName: new FormControl('', required),
      nativeName: new FormControl('', required),
      isoCode: new FormControl('', required),
      langCode: new FormControl('', required),
      active: new FormControl(null, required),
      phpDateFormat: new FormControl('', required),
      phpDateTimeFormat: new FormControl('', required),
    }),
  },
  list: {
    fields: 'idreg,nativeName,active,isoCode',
    orderBy: 'nativeName',
    paginate: false,
    filter: { pipe: 'nativeName', filterBehavior: 'local' },
  },
};
