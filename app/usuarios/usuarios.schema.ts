/*
 * Describes to the generic entity pages how accounts are fetched, edited, listed and filtered. The
 * detail part names the nested relations and one form; the list part names its columns, and each
 * row passes through withListFields, which adds the full name and month that the columns lack. The
 * text filter searches that added name, so fullNameForBackend rewrites it into SQL over the two
 * real columns.
 */
import { FormControl, FormGroup } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import { monthText } from '@core/localization/month-text';
import { createdControls } from '@core/pages/search/created-search';
import { fullName } from '@core/util/text';
import { cuentaControls, joiningOfCuentas } from './shared/cuenta-rules';
import type { Usuario, UsuarioRow } from './usuario.model';

/**
 * Shared by detail and list, so both load the same three records. The name after an arrow is the
 * field of Usuario that receives the record.
 */
const ATRIBUTOS = [
  'atributosPersona{idAtributosPersona}',
  'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
  'atributosConductor->requisitosConductor{idRequisitosConductor}',
];

/**
 * mapFilterBackend is read while this object is built, which works because fullNameForBackend is a
 * hoisted function declaration; as a const arrow further down it would throw.
 */
export const usuariosSchema: EntitySchema<Usuario> = {
  name: { singular: 'usuario', plural: 'usuarios' },
  backend: { singular: 'user', plural: 'users' },
  subscribeToRowAction: true,
  rowActionEntityName: 'users',
  detail: {
    relations: [
      'role{idRole}',
      'direccion',
      ['ubicaciones{direccion.idUbicacion}', ['poblaciones(locality,aliasLocality)']],
      'clientes(idreg,idUser,idEmpresa,esAdminEmpresa,deleted,idReferido)',
      [
        'user{cliente.idUser}(nombre,apellidos)',
        'empresa{cliente.idEmpresa}(-created,updated)',
        ['atributosCliente{idAtributosCliente}'],
        'referido{cliente.idReferido}(idreg,codigoReferido)',
        [
          'referidosFlotas{idReferido}(idreg,idFlota)',
          [
            'flota{referidosFlotas.idFlota}(idreg,nombre,singular,idEmpresa,logo)',
            ['flotasAtributos{idFlota}(idreg,idAtributo)'],
          ],
        ],
      ],
      'userPins->pins(tipo,expiration)',
      ...ATRIBUTOS,
    ],
    joining: {
      ...joiningOfCuentas,
      whole: [...joiningOfCuentas.whole!, ['idDireccion', 'direccion']],
      written: {
        fields: {
          idDireccion: {
            label: 'generic.direccion',
            // The readable text for the id lies two levels down, in the place of the address; it
            // is undefined when either is missing.
            as: ({ direccion }: Usuario) => direccion?.ubicacion?.direccion,
          },
        },
      },
    },
    frm: new FormGroup({
      ...cuentaControls(),
      nacimiento: new FormControl(),
      idDireccion: new FormControl(),
      codigoReferido: new FormControl(''),
      idAtributosPersona: new FormControl(),
      idRequisitosVehiculo: new FormControl(),
      idRequisitosConductor: new FormControl(),
      atributosPersona: new FormControl(),
      requisitosVehiculo: new FormControl(),
      requisitosConductor: new FormControl(),
    }),
  },
  list: {
    ofFleet: true,
    map: (row) => withListFields(row),
    headerTitle: 'common.usuarios',
    fields:
      'idreg,idRole,idAbstractRole,nombre,apellidos,telefono,telefono2,email,created,banned,validated,deleted',
    relations: ['role{idRole}', ...ATRIBUTOS],
    orderBy: 'nombre, apellidos',
    groupBy: 'idRole',
    menuId: 'usuarios-list',
    filter: {
      pipe: 'nombre_apellidos,email,telefono,telefono2,role.name',
      filterBehavior: 'combined',
      // Rows are held against the attributes only while the list serves as a picker; otherwise
      // each one passes. The cast is unchecked, so a page in pick mode must have
      // matchingAtributos.
      preFilter: (row, page) => {
        const list = page as { isPickRowMode?: boolean; matchingAtributos(row: Usuario): boolean };
        return !list.isPickRowMode || list.matchingAtributos(row);
      },
      mapFilterBackend: fullNameForBackend,
      // A getter, so each read builds a new form with empty attributes. Code that needs the same
      // values twice must keep the form it got.
      get frm() {
        return new FormGroup({
          ...createdControls(),
          atributosPersona: new FormControl({}),
          requisitosVehiculo: new FormControl({}),
          requisitosConductor: new FormControl({}),
        });
      },
    },
  },
};

export function withListFields(row: Usuario): UsuarioRow {
  // Writes into the row itself and returns that same object, so other holders of the row see the
  // added fields too.
  return Object.assign(row, {
    mesCreacion: monthText(row.created),
    nombre_apellidos: fullName(row),
  });
}

/** The back-end knows the full name in two columns: a phrase may reach from one into the other. */
export function fullNameForBackend(field: string): string {
  // 'user.nombre_apellidos' gives the prefix 'user.', and the bare name gives an empty prefix,
  // which is still a match; hence the test against undefined. 'email' doesn't match and comes back
  // unchanged.
  const [, prefix] = /^(.*)nombre_apellidos$/.exec(field) ?? [];
  return prefix === undefined ? field : `CONCAT(${prefix}nombre, ' ', ${prefix}apellidos)`;
}
