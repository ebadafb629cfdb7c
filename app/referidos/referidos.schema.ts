/*
 * Describes codes to the entity layer from two sides. The detail schema reads one code with its
 * links and fleets and holds the form, in which a new code begins as exclusive. The list schema
 * reads links under another back-end name, so its rows carry less than a whole code; the list page
 * therefore registers the detail schema before a row is opened.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { DERIVAR_AUTO, LIBERAR_AUTO } from '@core/constants/fleets';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { fleetParam, type OfFleet } from '@core/entity/fleet';
import type { LinkSet } from '@core/pages/detail/links';
import type { Referido } from './referido.model';

/** A code, with the fleets that it leads to. What is asked of its fields, the page's rules say. */
export const referidosSchema: EntitySchema<Referido> = {
  name: { singular: 'referido', plural: 'referidos' },
  queryKey: 'referidoDetail',
  detail: {
    relations: [
      'referidosFlotas{idReferido}(idreg,idFlota,idReferido)',
      ['flotas{referidosFlotas.idFlota}(nombre)'],
    ],
    frm: new FormGroup({
      idreg: new FormControl<number | typeof NEW>(NEW),
      codigoReferido: new FormControl(''),
      comisionDerivacion: new FormControl(0),
      comisionLiberacion: new FormControl(0),
      exclusivo: new FormControl<boolean | number>(true),
      autoDerivar: new FormControl(DERIVAR_AUTO),
      autoLiberar: new FormControl(LIBERAR_AUTO),
    }),
  },
};

/**
 * `owner` and `key` are the two ids in a ReferidoFlota, `joined` is the fleet beneath it and
 * `shows` a field of that fleet. They have to agree with the detail relations above, which are
 * plain strings that the compiler doesn't compare with the model.
 */
export const referidoLinks = {
  flotas: {
    list: 'referidosFlotas',
    owner: 'idReferido',
    key: 'idFlota',
    joined: 'flota',
    canReturn: true,
    route: 'flotas',
    title: 'flotas.listTitle',
    icon: 'assets/icon/flota.svg',
    shows: 'nombre',
    question: {
      header: 'generic.vincularFlota.desvincularHeader',
      message: 'referidos.vincularFlota.desvincularQuestion',
    },
  },
} satisfies Record<string, LinkSet<Referido>>;

/** The codes in a list; the back-end reads them from their links and groups these by code. */
export const referidosListSchema: EntitySchema<Referido> = {
  name: { singular: 'referido', plural: 'referidos' },
  backend: { singular: 'referidoFlota', plural: 'referidosFlotas' },
  list: {
    ofFleet: true,
    // Without the grouping, a code that leads to three fleets would fill three rows, one for each
    // link.
    params: (page: OfFleet) => [fleetParam(page), 'groupBy=referidos'],
    relations: [
      'referidos{idReferido}(idreg,codigoReferido,comisionLiberacion)',
      'flota{idFlota}(idreg,nombre)',
    ],
    orderBy: 'referidos.codigoReferido',
    filter: { pipe: 'codigoReferido', filterBehavior: 'local' },
  },
};
