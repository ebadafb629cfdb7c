/*
 * Describes offers to the generic pages: the detail route, the form with its starting values, and
 * the order and filter of the list. Date and time are two controls here, while a stored offer
 * holds both in fecha.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { EntityModel } from '@core/entity/entity-model';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { routeOf } from '@core/entity/schema-values';
import { serverClock } from '@core/util/server-clock';
import { minuteText } from '@core/util/timestamp';
import type { Oferta } from './servicio.model';

/** Other pickup times that the staff offers for a booking. */
export const ofertasSchema: EntitySchema<Oferta> = {
  name: { singular: 'oferta', plural: 'ofertas' },
  detail: {
    route: 'servicio/:idServicio/oferta/:id',
    // A getter, so each read builds a fresh form that starts at the server's current minute rather
    // than at the time this module was loaded.
    get frm() {
      const [fecha, hora] = minuteText(serverClock.now()).split(' ');
      return new FormGroup({
        idreg: new FormControl<number | string>(NEW),
        idServicio: new FormControl(),
        idProveedor: new FormControl(),
        // Edited apart, and joined before they are sent.
        fecha: new FormControl(fecha, Validators.required),
        hora: new FormControl(hora, Validators.required),
      });
    },
  },
  list: {
    headerTitle: 'menu.ofertas',
    orderBy: 'fecha',
    // Limits the list to the trip named in the route; the host must therefore have a route, and
    // the parameter is made a number for the comparison.
    search: (host: object) => [
      'idServicio',
      '=',
      Number(EntityModel.resolveParam(routeOf(host)!.snapshot, 'idServicio')),
    ],
  },
};
