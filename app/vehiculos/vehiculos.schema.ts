import type { ActivatedRoute } from '@angular/router';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import type { EntitySchema } from '@core/entity/entity-schema';
import { meetsRequisitos, type Vehiculo, type VehiculoDispositivo } from './vehiculo.model';

const { required } = Validators;

const ATRIBUTOS = [
  'atributosVehiculo{idAtributosVehiculo}',
  'atributosCliente->requisitosCliente{idRequisitosCliente}',
  'atributosPersona->requisitosPersona{idRequisitosPersona}',
];
const EMPRESA = 'empresa{idEmpresa}(-created,updated,deleted)';

interface VehiculoPicker {
  isPickRowMode?: boolean;
  requisitos?: RequisitosAtributos;
}

export const vehiculosSchema: EntitySchema<Vehiculo> = {
  name: { singular: 'vehiculo', plural: 'vehiculos' },
  detail: {
    relations: [
      ...ATRIBUTOS,
      'area{idArea}(nombre)',
      EMPRESA,
      [
        'flota{empresa.idFlota}(idreg,nombre)',
        ['flotasConfig{flota.idFlotaConfig}', 'flotasAtributos{idFlota}(idreg,idAtributo)'],
      ],
    ],
    frm: new FormGroup({
      idreg: new FormControl(),
      idArea: new FormControl(),
      idEmpresa: new FormControl(),
      tipo: new FormControl(),
      propio: new FormControl(),
      autonomo: new FormControl(),
      descripcion: new FormControl('', required),
      matricula: new FormControl('', required),
      licencia: new FormControl(),
      suplemento: new FormControl(),
      idAtributosVehiculo: new FormControl(),
      idRequisitosCliente: new FormControl(),
      idRequisitosPersona: new FormControl(),
      atributosVehiculo: new FormControl(),
      requisitosCliente: new FormControl(),
      requisitosPersona: new FormControl(),
    }),
  },
  list: {
    ofFleet: true,
    fields: 'idreg,idEmpresa,idAtributosVehiculo,matricula,descripcion,licencia,tipo,propio,autonomo',
    relations: [...ATRIBUTOS, EMPRESA, ['flota{empresa.idFlota}(nombre)']],
    orderBy: 'licencia,matricula,descripcion',
    groupBy: 'idEmpresa',
    paginate: false,
    filter: {
      filterBehavior: 'local',
      pipe: [
        ...['matricula', 'descripcion', 'licencia'],
        ...['razonSocial', 'codigo', 'nif', 'email', 'telefono', 'flota?.nombre'].map((f) => `empresa?.${f}`),
      ],
      preFilter: (row, page) => {
        const { isPickRowMode, requisitos } = page as VehiculoPicker;
        return !isPickRowMode || meetsRequisitos(row, requisitos);
      },
    },
  },
};

interface DispositivosPage {
  idVehiculo?: number;
  route?: ActivatedRoute;
}

export const vehiculoDispositivoSchema: EntitySchema<VehiculoDispositivo> = {
  name: { singular: 'vehiculoDispositivo', plural: 'vehiculoDispositivo' },
  detail: {
    frm: new FormGroup({
      idreg: new FormControl(),
      idVehiculo: new FormControl(),
      nombre: new FormControl(),
      address: new FormControl(),
      model: new FormControl(null, required),
      data: new FormControl(),
    }),
  },
  list: {
    fields: 'idreg,idVehiculo,nombre,address,model,data',
    orderBy: 'nombre',
    paginate: false,
    filter: { pipe: 'nombre', filterBehavior: 'local' },
    search: ({ route, idVehiculo }: DispositivosPage) => [
      'idVehiculo',
      '=',
      Number(route?.snapshot.queryParams['idVehiculo'] ?? idVehiculo ?? 0),
    ],
  },
};
