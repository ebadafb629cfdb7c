import { FormControl, FormGroup } from '@angular/forms';
import { fullNameForBackend } from '@app/usuarios/usuarios.schema';
import type { EntitySchema } from '@core/entity/entity-schema';
import dayjs from 'dayjs';
import { type ConductorRow, refreshDerived } from './conductor.model';

const today = dayjs().format('YYYY-MM-DD');

const REQUISITOS = [
  'atributosCliente->requisitosCliente{idRequisitosCliente}',
  'atributosPersona->requisitosPersona{idRequisitosPersona}',
];

function withListFields(row: ConductorRow): ConductorRow {
  row.mesCreacion = row.created ? dayjs(row.created).format('MMMM YYYY') : null;
  if (row.user) row.user.nombre_apellidos = `${row.user.nombre ?? ''} ${row.user.apellidos ?? ''}`;
  return refreshDerived(row);
}

export const conductoresSchema: EntitySchema<ConductorRow> = {
  name: { singular: 'conductor', plural: 'conductores' },
  backend: { singular: 'proveedor', plural: 'proveedores' },
  list: {
    headerTitle: 'generic.conductores',
    params: ({ idFlota }: { idFlota?: number | null }) => `idFlota=${idFlota || ''}`,
    fields: '-updated,deleted',
    relations: [
      'user{idUser}(idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono,validated,banned)',
      ['role{user.idRole}'],
      'vehiculo{idVehiculo}(descripcion,matricula)',
      ['atributosVehiculo{idAtributosVehiculo}', ...REQUISITOS],
      'empresa{idEmpresa}(-created,updated,deleted)',
      ['flota{empresa.idFlota}(nombre)'],
      'atributosConductor{idAtributosConductor}',
      ...REQUISITOS,
    ],
    orderBy: 'user.nombre,empresa.codigo',
    groupBy: 'user.idRole',
    paginate: false,
    search: ['deleted', 'is', null],
    menuId: 'conductores-list',
    map: withListFields,
    filter: {
      filterBehavior: 'local',
      pipe: [
        ...['user?.nombre_apellidos', 'user?.email', 'user?.telefono', 'user?.role?.name', 'alias'],
        ...['razonSocial', 'codigo', 'nif', 'email', 'telefono', 'flota?.nombre'].map((f) => `empresa?.${f}`),
      ],
      mapFilterBackend: fullNameForBackend,
      preFilter: (row, page) =>
        (page as { isCandidate?(row: ConductorRow): boolean }).isCandidate?.(row) ?? true,
      frm: new FormGroup({
        creacion: new FormControl(false),
        creacionDesde: new FormControl(today),
        creacionHasta: new FormControl(today),
        atributosConductor: new FormControl({}),
        atributosVehiculo: new FormControl({}),
        requisitosCliente: new FormControl({}),
        requisitosPersona: new FormControl({}),
        words: new FormControl<string | null>(null),
      }),
    },
  },
};
