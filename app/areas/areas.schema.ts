/*
 * Describes areas to the generic entity code: which relations a detail loads, which form it edits,
 * how the list is ordered and filtered, and how linked fleets and towns are shown. In the
 * relations, the link rows come first and the names are then fetched through the ids they hold.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import type { LinkSet } from '@core/pages/detail/links';
import type { Area } from './area.model';

export const areasSchema: EntitySchema<Area> = {
  name: { singular: 'area', plural: 'areas' },
  detail: {
    relations: [
      'areasFlotas(idreg,idFlota)',
      ['flotas{areasFlotas.idFlota}(nombre)'],
      'areasPoblaciones(idreg,idPoblacion)',
      ['poblaciones{areasPoblaciones.idPoblacion}(locality,aliasLocality)'],
    ],
    frm: new FormGroup({
      idreg: new FormControl(),
      nombre: new FormControl('', Validators.required),
      precioCerrado: new FormControl(false),
    }),
  },
  list: {
    ofFleet: true,
    paginate: false,
    orderBy: 'nombre',
    filter: { pipe: 'nombre', filterBehavior: 'local' },
  },
};

/**
 * For a link row such as { idFlota: 3, flota: { nombre: 'Norte' } }, 'key' names the id, 'joined'
 * the nested record and 'shows' the text taken from it. These names must match the Area model.
 */
export const areaLinks = {
  flotas: {
    list: 'areasFlotas',
    key: 'idFlota',
    joined: 'flota',
    route: 'flotas',
    title: 'flotas.listTitle',
    icon: 'assets/icon/flota.svg',
    shows: 'nombre',
    question: {
      header: 'generic.vincularFlota.desvincularHeader',
      message: 'areas.vincularFlota.desvincularQuestion',
    },
  },
  poblaciones: {
    list: 'areasPoblaciones',
    key: 'idPoblacion',
    joined: 'poblacion',
    route: 'poblaciones',
    title: 'common.poblaciones',
    icon: 'location-outline',
    shows: 'locality',
    question: {
      header: 'areas.vincularPoblacion.desvincularHeader',
      message: 'areas.vincularPoblacion.desvincularQuestion',
    },
  },
} satisfies Record<string, LinkSet<Area>>;
