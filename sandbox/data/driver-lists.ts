/*
 * Builds the starting settings of two driver lists, each split into search, view, group and print.
 * Both lists hold the same VIEW, ROLE and FLEET objects by reference, so a change made through one
 * list shows in the other; whoever needs to alter settings for one list has to copy them first. In
 * each group section, current must name a key of the values beside it: role in the first list,
 * zona in the second.
 */
import { SEARCH_BAR, set, VIEW } from './list-settings.ts';

/**
 * Groups are labelled by the role's name but ordered by user.idRole, so their order follows the id
 * and not the alphabet.
 */
const ROLE = { name: 'role', label: 'generic.role', fields: 'user.role.name', orderBy: 'user.idRole' };
/**
 * The paths are plain strings, so the compiler won't notice when a property they name is renamed.
 */
const FLEET = {
  name: 'flota',
  label: 'generic.flota',
  fields: 'empresa?.flota?.nombre',
  orderBy: 'empresa.flota.nombre',
};

/** What everybody's lists of drivers start with, in the office and on the wall. */
export const driverLists = {
  conductoresListSettings: {
    search: {
      current: 'cache',
      toggleable: true,
      values: {
        bloqueados: {
          name: 'bloqueados',
          label: 'listSettings.bloqueados',
          icon: { tipo: 'icono', value: 'ban', color: 'danger' },
          search: { clauses: ['user.banned', 'is not', null], info: 'listSettings.infoBloqueados' },
        },
      },
      filter: {
        ...SEARCH_BAR,
        pipe: {
          nombre: set('generic.nombreApellidos', 'user?.nombre_apellidos,alias'),
          contacto: set('listSettings.contacto', 'user?.email,user?.telefono,user?.telefono2'),
          empresa: set('generic.empresa', 'empresa?.razonSocial,empresa?.codigo'),
          vehiculo: set('generic.vehiculo', 'vehiculo?.matricula,vehiculo?.descripcion'),
        },
      },
    },
    view: VIEW,
    group: {
      current: 'role',
      visible: true,
      values: {
        role: ROLE,
        mesCreacion: {
          name: 'mesCreacion',
          label: 'conductoresListSettings.mesCreacion',
          fields: 'mesCreacion',
          orderBy: 'created',
        },
        flota: FLEET,
      },
    },
    print: { visible: false, values: {} },
  },
  situacionFlotaListSettings: {
    search: { current: 'cache', toggleable: false, values: {} },
    view: VIEW,
    group: {
      current: 'zona',
      visible: true,
      values: {
        flota: FLEET,
        zona: { name: 'zona', label: 'generic.zona', fields: 'zonaAgrupacio', orderBy: 'zonaAgrupacio' },
        role: ROLE,
      },
    },
    print: { visible: false, values: {} },
  },
};
