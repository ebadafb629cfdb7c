/*
 * Tells the shared entity code how to load, edit, list and link drivers, whom the back-end calls
 * `proveedor`; that is why foreign keys read `idProveedor`. A record brings its account, company,
 * vehicle, attributes and zone rules, and a list a smaller set of them. Rows pass through
 * `withListFields` before they are shown, as the filter and the grouping by month read fields that
 * the server doesn't send. The link sets at the end describe how fleets and areas are attached.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { cuentaControls, joiningOfCuentas } from '@app/usuarios/shared/cuenta-rules';
import { fullNameForBackend } from '@app/usuarios/usuarios.schema';
import { joiningWithReglas } from '@app/zonas/shared/reglas';
import { estadoLabel } from '@core/auth/driver-state';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { monthText } from '@core/localization/month-text';
import type { LinkSet } from '@core/pages/detail/links';
import { createdControls } from '@core/pages/search/created-search';
import { fullName } from '@core/util/text';
import { type Conductor, type ConductorRow, refreshDerived } from './conductor.model';

/**
 * Used at two levels, beside the driver's own attributes and nested under the vehicle. Matching a
 * trip needs both, since either of them may offer what client and passenger ask for.
 */
const REQUISITOS = [
  'atributosCliente->requisitosCliente{idRequisitosCliente}',
  'atributosPersona->requisitosPersona{idRequisitosPersona}',
];

/**
 * Refuses null and an empty string but accepts `false` and 0, so a driver who is in service, with
 * `disponible` at 0, passes in the form below.
 */
const { required } = Validators;

/** The places of a zone rule, which its summary names. */
const LUGARES = ['Recogida', 'Destino'].flatMap((end) => [
  `poblacion->poblacion${end}{zonasReglas.idPoblacion${end}=poblacion.idreg}`,
  `zona->zona${end}{zonasReglas.idZona${end}=zona.idreg}(-polygon)`,
]);

/**
 * Changes the row in place and returns the same object, so other holders of the row see the added
 * fields as well.
 */
function withListFields(row: ConductorRow): ConductorRow {
  row.mesCreacion = monthText(row.created);
  // The filter looks for `user?.nombre_apellidos`, so a name can't be found by it unless it is put
  // together here. Rows without an account are left as they are.
  if (row.user) row.user.nombre_apellidos = fullName(row.user);
  // Adds the two-letter state, such as 'DA' for somebody on shift but out of service, and turns
  // tracking data that came as JSON text into an object.
  return refreshDerived(row);
}

/**
 * The three state fields are joined as a whole, and their label is made from the entire row, since
 * one of them alone doesn't tell the state. The record's form is a single instance, made when the
 * module loads, and starts out of service and off shift. The list isn't paginated, which lets the
 * local filter see the rows that a page by page answer would hold back; its fixed search leaves
 * out deleted drivers.
 */
export const conductoresSchema: EntitySchema<ConductorRow> = {
  name: { singular: 'conductor', plural: 'conductores' },
  backend: { singular: 'proveedor', plural: 'proveedores' },
  // Told only to records that are open: the list follows what drivers do, not every word in their records.
  rowActionEntityName: 'proveedores',
  detail: {
    joining: {
      whole: [['fueraServicio', 'fueraTurno', 'disponible']],
      written: {
        fields: {
          fueraServicio: { label: 'generic.estado', as: (row: Conductor, say) => estadoLabel(row, row, say) },
        },
      },
      within: { ...joiningWithReglas.within, user: joiningOfCuentas },
    },
    relations: [
      'user{idUser}(-password,pin,created,updated,deleted)',
      [
        'role{user.idRole}',
        'userPins->pins(tipo,expiration)',
        'areasUsers(idreg,idUser,idArea)',
        ['areas(nombre)'],
      ],
      'empresa{idEmpresa}(-created,updated,deleted)',
      ['flota{empresa.idFlota}(nombre)', ['flotasAtributos{idFlota}(idreg,idAtributo)']],
      'vehiculo{idVehiculo}(descripcion,matricula)',
      ['atributosVehiculo{idAtributosVehiculo}', ...REQUISITOS],
      'atributosConductor{idAtributosConductor}',
      ...REQUISITOS,
      'flotasOperadas{idProveedor}(idreg,idFlota,idProveedor)',
      ['flotas{flotasOperadas.idFlota}(nombre)'],
      'zonasReglas{idProveedor}',
      LUGARES,
    ],
    frm: new FormGroup({
      idreg: new FormControl(),
      idUser: new FormControl<number | typeof NEW>(NEW),
      idEmpresa: new FormControl<number | null>(null),
      idVehiculo: new FormControl<number | null>(null),
      esConductor: new FormControl(true),
      vehiculoPropio: new FormControl(true),
      alias: new FormControl('', required),
      fueraServicio: new FormControl(true, required),
      fueraTurno: new FormControl(true, required),
      disponible: new FormControl(0, required),
      validated: new FormControl(false),
      idAtributosConductor: new FormControl(),
      idRequisitosCliente: new FormControl(),
      idRequisitosPersona: new FormControl(),
      atributosConductor: new FormControl(),
      requisitosCliente: new FormControl(),
      requisitosPersona: new FormControl(),
      user: new FormGroup(cuentaControls()),
    }),
  },
  list: {
    headerTitle: 'generic.conductores',
    ofFleet: true,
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
      // A page may offer `isCandidate` to narrow the list. Without that method the call gives
      // undefined and `??` lets the row through, whereas a plain `false` is kept and hides it.
      preFilter: (row, page) =>
        (page as { isCandidate?(row: ConductorRow): boolean }).isCandidate?.(row) ?? true,
      // Builds new controls and new empty objects on each read, so that one search form doesn't
      // carry over what was entered in another.
      get frm() {
        return new FormGroup({
          ...createdControls(),
          atributosConductor: new FormControl({}),
          atributosVehiculo: new FormControl({}),
          requisitosCliente: new FormControl({}),
          requisitosPersona: new FormControl({}),
        });
      },
    },
  },
};

/**
 * Fleets hang on the driver's record by `idProveedor`, unlike the areas below, which hang on the
 * account by `idUser`. The record's relations fetch those same keys, so renaming one here means
 * renaming it there. `satisfies` checks the shape and still leaves `flotas` a known property.
 */
export const conductorLinks = {
  flotas: {
    list: 'flotasOperadas',
    key: 'idFlota',
    owner: 'idProveedor',
    joined: 'flota',
    canReturn: true,
    route: 'flotas',
    title: 'flotas.listTitle',
    icon: 'assets/icon/flota.svg',
    shows: 'nombre',
    question: { header: 'proveedor.vincularFlota.desvincularQuestion', message: '' },
  },
} satisfies Record<string, LinkSet<Conductor>>;

/** The areas that a super user looks after hang on the account. */
export const areasDeUsuario: LinkSet<NonNullable<Conductor['user']>> = {
  list: 'areasUsers',
  key: 'idArea',
  owner: 'idUser',
  joined: 'area',
  canReturn: true,
  route: 'areas',
  title: 'areas.listTitle',
  icon: 'map-outline',
  shows: 'nombre',
  question: { header: 'areas.vincularArea.desvincularQuestion', message: '' },
};
