/*
 * Describes the list of points: loaded whole, without pages, because the filter works locally on
 * the loaded rows, grouped by town, and with the zones' polygons left out.
 */
import type { EntitySchema } from '@core/entity/entity-schema';
import type { ZonaUbicacion } from './infraestructura.model';

export const zonasUbicacionesSchema: EntitySchema<ZonaUbicacion> = {
  name: { singular: 'zonaUbicacion', plural: 'zonasUbicaciones' },
  list: {
    headerTitle: 'infraestructuras.listTitle',
    loadingText: 'common.loading',
    relations: ['zonas(-polygon)', 'ubicacion', ['poblacion']],
    paginate: false,
    groupBy: 'ubicacion.poblacion.locality',
    filter: { pipe: ['ubicacion.descripcion', 'ubicacion.poblacion.locality'], filterBehavior: 'local' },
  },
};
