import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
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
    params: ({ idFlota }: { idFlota?: number }) => `idFlota=${idFlota || ''}`,
    paginate: false,
    orderBy: 'nombre',
    filter: { pipe: 'nombre', filterBehavior: 'local' },
  },
};
