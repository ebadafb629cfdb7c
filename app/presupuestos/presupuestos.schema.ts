/*
 * Describes quotes and their lines to the shared entity code: names, relations to read, forms,
 * search and list order. Rows read for the list pass through `withListFields`, whose added fields
 * the grouping, the columns and the word filter rely on. Changes made by two people at once are
 * joined by `joiningOfQuotes`.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { fullNameForBackend } from '@app/usuarios/usuarios.schema';
import { estadosPresupuesto, PRESUPUESTO_PENDIENTE } from '@core/constants/quotes';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { monthText } from '@core/localization/month-text';
import { datedControls } from '@core/pages/search/dated-search';
import { serverClock } from '@core/util/server-clock';
import { fullName } from '@core/util/text';
import type { DetallePresupuesto, Presupuesto, PresupuestoRow } from './presupuesto.model';
import { joiningOfQuotes } from './presupuesto-rules';

const { required } = Validators;

/**
 * Writes on the row it is given and returns that same row, so the nested user changes too.
 */
function withListFields(row: PresupuestoRow): PresupuestoRow {
  const { user, empresa } = row.cliente ?? {};
  // Has to come before `clienteNombre`, which reads it, as does the word filter of the list.
  if (user) user.nombre_apellidos = fullName(user);
  // A company goes before the person: with a company that has no `razonSocial` the name stays
  // undefined and doesn't fall back to the user.
  row.clienteNombre = (empresa ? empresa.razonSocial : user?.nombre_apellidos) ?? undefined;
  // The list groups by this text; a quote without an issue date gets null and falls into the group
  // without a title.
  row.mesEmision = monthText(row.emision);
  row.mesVencimiento = monthText(row.vencimiento);
  return row;
}

/**
 * The list asks for nothing on its own (`requestOnInit`), because its page starts the first search
 * once the settings are there. `detail.frm` is built once, when the module loads, so whoever reads
 * it gets the same controls and the values left in them.
 */
export const presupuestosSchema: EntitySchema<Presupuesto> = {
  name: { singular: 'presupuesto', plural: 'presupuestos' },
  subscribeToRowAction: true,
  detail: {
    navigateBackOnSave: false,
    joining: joiningOfQuotes,
    relations: [
      'cliente{presupuestos.idCliente}',
      ['empresa{clientes.idEmpresa}', 'user{clientes.idUser}(-deleted,password)', ['role{user.idRole}']],
      'detallesPresupuesto->detalles',
      [
        'prestacion{detallesPresupuesto.idPrestacion}',
        [
          'servicio{prestacion.idServicio}',
          'gatewaysCredentials{idGatewayCredentials}(idreg,idEmpresa,gatewayId,cardsIds,enabled,storeIdentifier)',
        ],
      ],
    ],
    frm: new FormGroup({
      idreg: new FormControl<number | typeof NEW>(NEW),
      idCliente: new FormControl<number | null>(null, required),
      numero: new FormControl('', required),
      estado: new FormControl(PRESUPUESTO_PENDIENTE),
      emision: new FormControl<string | null>(null),
      vencimiento: new FormControl<string | null>(null),
      importeTotal: new FormControl(0, required),
      observaciones: new FormControl<string | null>(null),
    }),
  },
  list: {
    ofFleet: true,
    requestOnInit: false,
    fields: '-deleted',
    groupBy: 'mesEmision',
    orderBy: 'emision,numero',
    menuId: 'presupuestos-list',
    relations: [
      'cliente{presupuestos.idCliente}(idreg,idEmpresa,idUser,idReferido,esAdminEmpresa)',
      [
        'empresa{clientes.idEmpresa}(idreg,tipo,entidad,razonSocial,codigo,nif,email,telefono)',
        'user{cliente.idUser}(idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono)',
        ['role{user.idRole}(name)'],
      ],
    ],
    map: withListFields,
    filter: {
      pipe: [
        ...['numero', 'emision', 'vencimiento'],
        ...['nombre_apellidos', 'email', 'telefono'].map((field) => `cliente?.user?.${field}`),
        ...['razonSocial', 'codigo', 'nif', 'email', 'telefono'].map((field) => `cliente?.empresa?.${field}`),
      ],
      mapFilterBackend: fullNameForBackend,
      // A getter, so each read builds new controls: keep the result instead of reading it again,
      // or typed values are lost from view.
      get frm() {
        return new FormGroup({
          ...datedControls(estadosPresupuesto),
          words: new FormControl<string | null>(null),
        });
      },
    },
  },
};

/** The form in which a line is corrected; lines have no pages of their own. */
export const detallesPresupuestoSchema: EntitySchema<DetallePresupuesto> = {
  name: { singular: 'detallePresupuesto', plural: 'detallesPresupuesto' },
  detail: {
    headerTitle: 'presupuestoDetalle.title',
    confirmDelete: false,
    // Built anew at each read, so one line never inherits the values of another and `fecha` is
    // today's date by the server clock at that moment, not at loading. `required` accepts 0, so a
    // line without an amount is valid here; `confirmImportes` asks about it when the quote is
    // issued.
    get frm() {
      return new FormGroup({
        idreg: new FormControl<number | typeof NEW>(NEW),
        idPresupuesto: new FormControl<number | null>(null, required),
        idPrestacion: new FormControl<number | null>(null),
        fecha: new FormControl(serverClock.today()),
        concepto: new FormControl('', required),
        cantidad: new FormControl(1, required),
        importeUnitario: new FormControl(0, required),
        total: new FormControl(0, required),
      });
    },
  },
};
