/*
 * Describes stands as a view on the backend's locations: the records are 'ubicaciones', and the
 * list keeps those whose parada is 1. Form and list share the relation that brings the name of the
 * town.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { Ubicacion } from '@app/mapas/direccion.model';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';

/** A place where taxis wait: a location that is marked as one. */
export type Parada = EntityRow & Omit<Ubicacion, 'idreg'>;

const { required } = Validators;

/**
 * A new record starts with parada at 1, so it appears in the list once saved; set to 0, the
 * location drops out of it. lat and lng are joined as one whole, because half a coordinate pair
 * has no meaning.
 */
export const paradasSchema: EntitySchema<Parada> = {
  name: { singular: 'parada', plural: 'paradas' },
  backend: { singular: 'ubicacion', plural: 'ubicaciones' },
  detail: {
    relations: 'poblacion{idPoblacion}(locality,aliasLocality)',
    joining: { whole: [['lat', 'lng']] },
    frm: new FormGroup({
      idreg: new FormControl(),
      idPoblacion: new FormControl(null, required),
      descripcion: new FormControl('', required),
      infraestructura: new FormControl(),
      parada: new FormControl(1, required),
      direccion: new FormControl('', required),
      codigoPostal: new FormControl('', required),
      lat: new FormControl(null, required),
      lng: new FormControl(null, required),
      url: new FormControl(),
    }),
  },
  list: {
    fields: 'idreg,descripcion,codigoPostal,direccion,infraestructura',
    relations: 'poblacion{idPoblacion}(locality,aliasLocality)',
    orderBy: 'descripcion',
    filter: 'descripcion,codigoPostal,direccion',
    search: { AND: [['parada', '=', 1]] },
  },
};
