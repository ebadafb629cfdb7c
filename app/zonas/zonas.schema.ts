/*
 * Describes zones and their rules as plain data for the entity services: names, request
 * parameters, relations, and the form in which a row is edited. Zones also have a list, which is
 * ordered by `descripcion`, grouped by `tipo`, not split into pages and filtered locally; rules
 * have a detail only. Each form is one `FormGroup` built when the module loads, so all who use a
 * schema share its controls and the values in them.
 */
import type { ActivatedRoute } from '@angular/router';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { REGLA_ZONA_ALLOW, TIPO_UBICACION_ZONA } from '@core/constants/places';
import type { EntitySchema } from '@core/entity/entity-schema';
import { fleetParam } from '@core/entity/fleet';
import type { Zona } from './zona.model';
import type { ZonaRegla } from './zona-regla.model';

/**
 * The list's `search` looks only at whether `misZonas` has a value in the address: `?misZonas=1`
 * leaves the rows whose `idFlota` is not null, and so would `?misZonas=false`, since that is text
 * and not empty. Without the parameter, or without a route, no clause is added.
 */
export const zonasSchema: EntitySchema<Zona> = {
  name: { singular: 'zona', plural: 'zonas' },
  subscribeToRowAction: true,
  rowActionEntityName: 'zonas',
  detail: {
    params: fleetParam,
    headerTitle: 'zonas.listTitle',
    confirmDelete: false,
    frm: new FormGroup({
      idreg: new FormControl(),
      tipo: new FormControl(null, Validators.required),
      descripcion: new FormControl('', Validators.required),
    }),
  },
  list: {
    params: fleetParam,
    paginate: false,
    requestOnInit: false,
    orderBy: 'descripcion',
    groupBy: 'tipo',
    filter: { pipe: 'descripcion', filterBehavior: 'local' },
    loadingText: 'zonas.listTitle',
    // A fleet's staff work on its own zones, though they see those of everybody.
    search: ({ route }: { route?: ActivatedRoute }) =>
      route?.snapshot.queryParams['misZonas'] ? ['idFlota', 'is not', null] : null,
  },
};

/** Rules are read and saved with their owner; alone only when their page is opened by its address. */
export const zonasReglasSchema: EntitySchema<ZonaRegla> = {
  name: { singular: 'zonaRegla', plural: 'zonasReglas' },
  detail: {
    relations: [
      'poblacion->poblacionRecogida{zonasReglas.idPoblacionRecogida=poblacion.idreg}',
      'poblacion->poblacionDestino{zonasReglas.idPoblacionDestino=poblacion.idreg}',
      'zona->zonaRecogida{zonasReglas.idZonaRecogida=zona.idreg}(-polygon)',
      'zona->zonaDestino{zonasReglas.idZonaDestino=zona.idreg}(-polygon)',
      'proveedor{idProveedor}',
      ['user{idUser}(idreg,nombre,apellidos)', 'empresa{idEmpresa}(idreg,idFlota,razonSocial)'],
    ],
    confirmDelete: false,
    frm: new FormGroup({
      idreg: new FormControl(),
      idregNew: new FormControl(null),
      activa: new FormControl(true),
      tipoServicio: new FormControl(null),
      efecto: new FormControl(REGLA_ZONA_ALLOW),
      prioridad: new FormControl(1),
      idFlota: new FormControl(null),
      idProveedor: new FormControl(null),
      idPoblacionRecogida: new FormControl(null),
      idPoblacionDestino: new FormControl(null),
      idZonaRecogida: new FormControl(null),
      idZonaDestino: new FormControl(null),
      recogidaTipo: new FormControl(TIPO_UBICACION_ZONA, Validators.required),
      destinoTipo: new FormControl(TIPO_UBICACION_ZONA, Validators.required),
    }),
  },
};
