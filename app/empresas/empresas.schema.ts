/*
 * Describes companies to the generic entity code: what to read, with which relations, how lists
 * are narrowed, sorted and searched, and which form edits a row. Clients and suppliers are the
 * same back-end entity, `empresa`, and are told apart by `tipo`, which both list searches fix.
 * Their forms share the controls of `common()`, a function so that each form gets instances of its
 * own; a control can have only one parent. Each form is made once, when the module loads, so
 * whatever uses the schema works on the same form. The last two schemas have no form here.
 */
import { FormControl, FormGroup, type ValidatorFn, Validators } from '@angular/forms';
import {
  ENTIDAD_JURIDICA,
  TIPO_AUTONOMO,
  TIPO_CLIENTE,
  TIPO_EMPRESA_PROVEEDOR,
} from '@core/constants/companies';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { Empresa, EmpresasRequisitos } from './empresa.model';
import type { EmpresaForm } from './reglas/cliente';
import type { ProveedorForm } from './reglas/proveedor';

/**
 * Rejects null and empty text but accepts 0: `descuento` is valid at its starting 0 and becomes
 * invalid once it is emptied to null.
 */
const { required } = Validators;
/**
 * Makes a new control on each call: the first argument is the starting value, null when left out,
 * and the rest are validators. Null stays in the type even where a starting value is given,
 * because resetting such a control without a value sets it to null: `field(0.1)` starts at 0.1 but
 * can become null. Controls written after `...common()` replace the shared one of the same name,
 * as `cuentaBancaria` does for suppliers.
 */
const field = <Value>(value: Value | null = null, ...validators: ValidatorFn[]) =>
  new FormControl<Value | null>(value, validators);

/**
 * The three attribute records of a company. Braces hold the company's column that points to the
 * record; where there is an arrow, the name after it is the property under which `Empresa` carries
 * the record, so `atributosVehiculo` arrives as `requisitosVehiculo`. Client detail, client list
 * and the general list share these. The client menu reads `usaTarifas` from `atributosCliente` and
 * so relies on the first. Suppliers don't read them, and their detail leaves out the three key
 * columns too.
 */
const ATRIBUTOS = [
  'atributosCliente{idAtributosCliente}',
  'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
  'atributosConductor->requisitosConductor{idRequisitosConductor}',
];
/**
 * Read with the supplier list because its text filter also searches `flota?.nombre`; without
 * `nombre` here that part would find nothing. The supplier detail asks for the same three columns,
 * but names the key with its table.
 */
const FLOTA = 'flota{idFlota}(nombre,idEmpresa,singular)';

/** What client companies and suppliers have in common. What is asked of them, their rules say. */
const common = () => ({
  idreg: field<number | typeof NEW>(NEW),
  idFlota: field<number>(),
  codigo: field<string>(),
  nif: field(''),
  razonSocial: field(''),
  direccionFiscal: field(''),
  telefono: field(''),
  telefono2: field(''),
  email: field(''),
  entidad: field(ENTIDAD_JURIDICA, required),
  tipoIva: field(0.1),
  descuento: field(0, required),
  facturarComisiones: field<number | boolean>(false),
  idCobroComisiones: field<number>(),
  periodoFacturacion: field<number>(),
  diaPago: field(0),
  diasGiro: field(0),
  cuentaBancaria: field<string>(),
  observaciones: field<string>(),
});

/** Companies for which people travel. */
export const empresasClienteSchema: EntitySchema<EmpresaForm> = {
  name: { singular: 'empresaCliente', plural: 'empresasCliente' },
  backend: { singular: 'empresa', plural: 'empresas' },
  subscribeToRowAction: true,
  detail: {
    route: 'cliente/:id',
    relations: [
      ...ATRIBUTOS,
      'clientes(idEmpresa,idUser,esAdminEmpresa,idReferido,deleted)',
      [
        'user{cliente.idUser}(idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono)',
        ['role{user.idRole}(name)'],
        'referido{cliente.idReferido}(idreg,codigoReferido)',
        [
          'referidosFlotas{idReferido}(idreg,idFlota)',
          [
            'flota{referidosFlotas.idFlota}(idreg,nombre,singular,idEmpresa,logo)',
            ['flotasAtributos{idFlota}(idreg,idAtributo)'],
          ],
        ],
      ],
    ],
    // Who pays later isn't billed at once: each way of paying brings its method and its period.
    joining: {
      whole: [
        [
          ...['facturarAutomaticamente', 'pagoDemorado', 'anticiparPagoDemorado'],
          ...['idPagoDemorado', 'periodoFacturacion'],
        ],
        ['tipoComisionCliente', 'comisionFija', 'comisionVariable'],
      ],
    },
    frm: new FormGroup({
      ...common(),
      tipo: field(TIPO_CLIENTE, required),
      comisionFija: field<number>(),
      comisionVariable: field<number>(),
      tipoComisionCliente: field('sinComision'),
      pagoDemorado: field<number | boolean>(false),
      idPagoDemorado: field<number>(),
      anticiparPagoDemorado: field<number | boolean>(false),
      facturarAutomaticamente: field<number | boolean>(false),
      enviarEmailAutomaticamente: field<number | boolean>(false),
      trazabilidad: field<string>(),
      idReferido: field<number>(),
      idAtributosCliente: field<number | typeof NEW>(),
      idRequisitosVehiculo: field<number | typeof NEW>(),
      idRequisitosConductor: field<number | typeof NEW>(),
      atributosCliente: field<object>(),
      requisitosVehiculo: field<object>(),
      requisitosConductor: field<object>(),
    }),
  },
  list: {
    ofFleet: true,
    headerTitle: 'generic.clientes',
    fields: '-created,updated',
    relations: ATRIBUTOS,
    search: {
      AND: [
        ['tipo', '=', TIPO_CLIENTE],
        ['deleted', 'is', null],
      ],
    },
    orderBy: 'razonSocial,codigo',
    filter: {
      pipe: 'razonSocial,codigo,nif,email,telefono',
      // The list can be shown by pages that don't match attributes: without `matchingAtributos`
      // the call gives undefined and the row stays. It has to be `??`, since a page that answers
      // false must drop the row, and `||` would turn that false into true and let every row
      // through.
      preFilter: (row, page) => (page as EmpresasRequisitos).matchingAtributos?.(row) ?? true,
    },
  },
};

/** Companies that drive, or work for the platform. */
export const empresasProveedorSchema: EntitySchema<ProveedorForm> = {
  name: { singular: 'empresaProveedor', plural: 'empresasProveedor' },
  backend: { singular: 'empresa', plural: 'empresas' },
  subscribeToRowAction: true,
  detail: {
    route: 'proveedor/:id',
    fields: '-idAtributosCliente,idRequisitosVehiculo,idRequisitosConductor',
    relations: [
      'flota{empresas.idFlota}(nombre,idEmpresa,singular)',
      'proveedores(idUser,esConductor,vehiculoPropio,alias,deleted)',
      [
        'user{proveedor.idUser}(idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono,banned)',
        ['role{user.idRole}(name)'],
      ],
    ],
    joining: {
      whole: [
        ['tipo', 'entidad'],
        ['tipoRepartoComision', 'repartoComision'],
      ],
    },
    frm: new FormGroup({
      ...common(),
      idCallCenter: field<number>(),
      tipo: field(TIPO_EMPRESA_PROVEEDOR, required),
      registroMercantil: field<string>(),
      prefixNumFactura: field<string>(),
      tipoIrpf: field(0),
      cuotaFijaApp: field(0),
      variableApp: field(0),
      cuotaFijaFlota: field(0),
      variableFlota: field(0),
      repartoComision: field<number>(),
      tipoRepartoComision: field<number>(),
      cuentaBancaria: field(''),
    }),
  },
  list: {
    ofFleet: true,
    headerTitle: 'proveedores.proveedores',
    fields: '-created,updated,deleted',
    relations: [FLOTA],
    search: {
      AND: [
        ['deleted', 'is', null],
        {
          OR: [
            ['tipo', '=', TIPO_AUTONOMO],
            ['tipo', '=', TIPO_EMPRESA_PROVEEDOR],
          ],
        },
      ],
    },
    orderBy: 'razonSocial,codigo',
    filter: 'razonSocial,codigo,nif,email,telefono,flota?.nombre',
  },
};

/** Companies of every kind, for whoever has to choose one. */
export const empresasSchema: EntitySchema<Empresa> = {
  name: { singular: 'empresa', plural: 'empresas' },
  subscribeToRowAction: true,
  list: {
    ofFleet: true,
    relations: ATRIBUTOS,
    search: ['deleted', 'is', null],
    orderBy: 'razonSocial',
    filter: {
      pipe: 'idreg,razonSocial,email,flotas?',
      // The names of its fleets are worked out for the answer: they are no column.
      mapFilterBackend: (field) => (field === 'flotas' ? '' : field),
    },
  },
};

/** The companies in whose name the signed-in client is billed. */
export const misDatosFacturacionSchema: EntitySchema<Empresa> = {
  name: 'misDatosFacturacion',
  detail: {
    route: 'mi-perfil/mis-datos-facturacion/:id',
    headerTitle: 'empresaCliente.detailTitle',
    confirmDelete: { message: 'empresaCliente.deleteMessage' },
  },
  list: {
    headerTitle: 'miPerfil.misDatosfacturacion',
    fields: 'idreg,entidad,razonSocial,email,deleted',
    orderBy: 'razonSocial',
    filter: { pipe: 'idreg,razonSocial,email', filterBehavior: 'local' },
  },
};
