/*
 * Tells the entity layer how to ask for the fleet's rows and how to group, order and search them.
 * Rows pass through openRow as they arrive, which builds the full name that the local filter looks
 * in. Zones and derived fields aren't settled here: the service fills them in after a load.
 */
import { fullNameForBackend } from '@app/usuarios/usuarios.schema';
import type { EntitySchema } from '@core/entity/entity-schema';
import { openRow, type SituacionFlotaRow } from './situacion-flota.model';

/**
 * Spread in twice: in the nested list after the vehicle for its attributes, and at the top level
 * for the driver's own.
 */
const REQUISITOS = [
  'atributosCliente->requisitosCliente{idRequisitosCliente}',
  'atributosPersona->requisitosPersona{idRequisitosPersona}',
];

export const situacionFlotaSchema: EntitySchema<SituacionFlotaRow> = {
  name: 'situacionFlota',
  list: {
    // Whoever shows the fleet asks for it: list and map live on the same rows.
    requestOnInit: false,
    clearQueryOnDestroy: false,
    paginate: false,
    headerTitle: 'generic.situacionFlota',
    loadingText: 'common.loading',
    menuId: 'situacion-flota-list',
    fields: 'idreg,idUser,idEmpresa,alias,fueraServicio,fueraTurno,disponible',
    relations: [
      'user{idUser}(idreg,nombre,apellidos,telefono,idRole,idAbstractRole)',
      ['role{idRole}(idreg,name,idParent)'],
      'vehiculo{idVehiculo}(idreg,matricula,descripcion,licencia)',
      ['atributosVehiculo{idAtributosVehiculo}', ...REQUISITOS],
      'empresa{idEmpresa}(idreg,razonSocial,idFlota)',
      ['flota{idFlota}(idreg,nombre)'],
      'atributosConductor{idAtributosConductor}',
      ...REQUISITOS,
    ],
    map: openRow,
    groupBy: 'empresa?.flota?.nombre',
    orderBy: 'empresa.flota.nombre,user.nombre,user.apellidos',
    search: ['deleted', 'is', null],
    filter: {
      filterBehavior: 'local',
      pipe: [
        // Trips call a driver by his alias.
        ...['alias', 'user?.nombre_apellidos', 'empresa?.flota?.nombre', 'empresa?.razonSocial'],
        ...['vehiculo?.matricula', 'vehiculo?.licencia', 'vehiculo?.descripcion'],
      ],
      mapFilterBackend: fullNameForBackend,
      // A page without isWanted keeps all rows. With ?? only a missing answer becomes true, so a
      // page's false still hides the row.
      preFilter: (row, page) =>
        (page as { isWanted?(row: SituacionFlotaRow): boolean }).isWanted?.(row) ?? true,
    },
  },
};
