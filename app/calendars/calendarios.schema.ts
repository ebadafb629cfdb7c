/*
 * Describes to the generic entity pages how the user's chosen calendars are listed, filtered and
 * deleted: one required name for each, all of them read in a single page, ordered by that name and
 * filtered on the device.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { Calendario } from './calendar.model';

export const calendariosSchema: EntitySchema<Calendario> = {
  name: { singular: 'calendario', plural: 'calendarios' },
  detail: {
    confirmDelete: { header: 'buttons.delete', message: 'calendario.deleteMessage' },
    frm: new FormGroup({
      idreg: new FormControl(NEW),
      calendario: new FormControl('', Validators.required),
    }),
  },
  list: {
    headerTitle: 'calendarios.calendarios',
    fields: 'idreg,calendario',
    orderBy: 'calendario',
    paginate: false,
    filter: { pipe: ['calendario'], filterBehavior: 'local' },
  },
};
