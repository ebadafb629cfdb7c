/*
 * Tells the entity pages how to load, complete, search and show the hands that vehicles went
 * through. A single record is read with deeply nested relations and gets a computed total from
 * `withTotal`. List rows carry less, and `list.map` adds the month and the receiver's name, on
 * which grouping and the text filter rely.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { GATEWAY_ACCOUNT } from '@app/pagos/pagos.schema';
import { PRESTACION_REALIZADA } from '@core/constants/trips';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { monthText } from '@core/localization/month-text';
import { createdControls } from '@core/pages/search/created-search';
import { round } from '@core/util/number';
import type { Colaboracion, ColaboracionRow } from './colaboracion.model';

const { required } = Validators;

/**
 * Shared by the creator of the service and the provider of the ride, so a change here reaches
 * both.
 */
const USER = '(idreg,nombre,apellidos,email,telefono,idRole,idAbstractRole)';
/**
 * Stands behind the vehicle as well as the companies.
 */
const COMPANY = '(-created,updated,deleted)';
/**
 * Gives two entries, a location and the nested list that hangs on it, so they must be spread in
 * this order. The nested one refers to the alias of the first: `recogida` makes
 * `recogidaUbicacion`, joined by `servicio.recogidaIdUbicacion`.
 */
const place = (end: 'recogida' | 'destino') => [
  `ubicacion->${end}Ubicacion{servicio.${end}IdUbicacion}`,
  [`poblacion{${end}Ubicacion.idPoblacion=poblacion.idreg}(locality,aliasLocality)`],
];

/** What the ride has come to, tip included. */
function withTotal(row: Colaboracion): Colaboracion {
  const { prestacion } = row;
  if (!prestacion) return row;
  // The discount comes off before the tip, which is a fraction of what remains: 40 less 4 is 36,
  // and a tip of 0.1 makes 39.6. Missing amounts count as 0.
  const due = Number(prestacion.importe ?? 0) - Number(prestacion.descuento ?? 0);
  return { ...row, prestacion: { ...prestacion, total: round(due * (1 + Number(prestacion.propina ?? 0))) } };
}

/** The schema's texts need a translator, which the list page brings. */
interface Translating {
  /**
   * `map` gets its page as a plain object and casts it to this without a check, so a page without
   * `translate` fails there.
   */
  translate: { instant(key: string): unknown };
}

export const colaboracionesSchema: EntitySchema<ColaboracionRow> = {
  name: { singular: 'colaboracion', plural: 'colaboraciones' },
  detail: {
    // It comes from the back-end and can only be read.
    confirmDelete: false,
    mapping: withTotal,
    relations: [
      'flotas->flotaEmisora{idFlotaEmisora}',
      'flotas->flotaReceptora{idFlotaReceptora}',
      'prestacion{idPrestacion}',
      [
        'atributosPersona->requisitosPersona{idRequisitosPersona}',
        'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
        'atributosConductor->requisitosConductor{idRequisitosConductor}',
        'servicio{prestacion.idServicio}',
        [
          'atributosCliente->requisitosCliente{idRequisitosCliente}',
          'proveedor->creador{idCreador}',
          [`user{proveedor.idUser}${USER}`, `empresa{proveedor.idEmpresa}${COMPANY}`],
          ...place('recogida'),
          ...place('destino'),
          'cliente{servicio.idCliente}',
          ['user{cliente.idUser}(-validated,pin,deleted)', `empresa{cliente.idEmpresa}${COMPANY}`],
        ],
        `vehiculo${COMPANY}`,
        [`empresa{vehiculo.idEmpresa}${COMPANY}`],
        'proveedor(idreg,alias,idVehiculo,idUser,idEmpresa,esConductor,vehiculoPropio)',
        [`user{proveedor.idUser}${USER}`],
        GATEWAY_ACCOUNT,
      ],
    ],
    frm: new FormGroup({
      idreg: new FormControl<number | typeof NEW>(NEW),
      idPrestacion: new FormControl<number | null>(null, required),
      idFlotaEmisora: new FormControl<number | null>(null, required),
      idFlotaReceptora: new FormControl<number | null>(null, required),
      nivel: new FormControl<number | null>(null),
      tipo: new FormControl<number | null>(null, required),
      comision: new FormControl<number | null>(null, required),
    }),
  },
  list: {
    addNewText: 'buttons.add',
    ofFleet: true,
    requestOnInit: false,
    groupBy: 'mesCreacion',
    // Writes into the row itself and returns that same object. A hand without a receiving fleet
    // gets a translated text in brackets, looked up only when it is needed.
    map: (row: ColaboracionRow, page: object) => {
      const { translate } = page as Translating;
      const nobody = () => `(${String(translate.instant('flota.prestadoraServicio'))})`;
      return Object.assign(row, {
        mesCreacion: monthText(row.created),
        flota: row.flotaReceptora?.nombre ?? nobody(),
      });
    },
    relations: [
      'flotas->flotaEmisora{idFlotaEmisora}(nombre)',
      'flotas->flotaReceptora{idFlotaReceptora}(nombre)',
      'prestacion{idPrestacion}(idServicio,estado,importe,propina,numVehiculo)',
      ['servicio{prestacion.idServicio}(numVehiculos)'],
    ],
    // Those that carry something, of rides that are done.
    search: {
      AND: [
        ['comision', '<>', 0],
        ['prestacion.estado', '>=', PRESTACION_REALIZADA],
      ],
    },
    filter: {
      pipe: ['flota', 'prestacion.idServicio'],
      // `flota` is made up by `map`, so a search for it has to go by the column the name comes
      // from. Other fields, such as `prestacion.idServicio`, keep their name.
      mapFilterBackend: (field) => (/flota$/.test(field) ? 'flotaReceptora.nombre' : field),
      // Each read builds a new form, whereas the detail's `frm` is one instance made when the
      // module loads.
      get frm() {
        return new FormGroup(createdControls());
      },
    },
    orderBy: 'flotaReceptora.nombre',
    menuId: 'colaboraciones-list',
  },
};
