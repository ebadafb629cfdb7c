/*
 * Describes how billable trip services are read, filtered and checked. The query brings each with
 * its vehicle, supplier, trip, client and their companies, restricted to what may be billed; map
 * then adds the computed fields. fitsOthers asks the page's own preFilter, and serves both as the
 * filter of the list and as the condition for checking a row. A page without preFilter lets all
 * rows through.
 */
import { totalPrestacion } from '@app/servicios/reglas/prices';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { PAGADA } from '@core/constants/payments';
import { PRESTACION_REALIZADA } from '@core/constants/trips';
import type { EntitySchema } from '@core/entity/entity-schema';

/** A vehicle of a trip that can still be billed, with its trip. */
export interface PrestacionPendiente extends Prestacion {
  servicio: Servicio;
  /**
   * This and diaRecogida are filled in by the schema's map, not asked for in the query.
   */
  total?: number;
  diaRecogida?: string;
}

/**
 * Shared by the companies of the vehicle, of the fleet and of the client; a column added here is
 * read for all three.
 */
const COMPANY =
  'idreg,tipo,entidad,razonSocial,registroMercantil,codigo,email,cuentaBancaria,prefixNumFactura,tipoIva';
/**
 * The address of one end of the trip, followed by the nested relation for its town.
 * place('destino') joins on servicio.destinoIdUbicacion and names the result destinoUbicacion.
 */
const place = (end: 'recogida' | 'destino') => [
  `ubicacion->${end}Ubicacion{servicio.${end}IdUbicacion}(direccion)`,
  [`poblacion{${end}Ubicacion.idPoblacion=poblacion.idreg}(locality,aliasLocality)`],
];

/** Whether the row can stand on one invoice with what is checked. */
const fitsOthers = (row: PrestacionPendiente, page: object): boolean =>
  (page as { preFilter?(row: PrestacionPendiente): boolean }).preFilter?.(row) ?? true;

/**
 * The search asks for an amount above 0, no charge to the passenger and a client with a company.
 * Besides, the row is either paid, whatever its estado, or belongs to a company with deferred
 * payment and has reached PRESTACION_REALIZADA. An unpaid row below that state stays out even with
 * deferred payment.
 */
export const prestacionesPendientesSchema: EntitySchema<PrestacionPendiente> = {
  name: { singular: 'prestacionPendiente', plural: 'prestacionesPendientes' },
  backend: { singular: 'prestacion', plural: 'prestaciones' },
  list: {
    headerTitle: 'prestacionesPendientes.listTitle',
    loadingText: 'common.loading',
    relations: [
      'proveedor{idProveedor}(idEmpresa,idUser,esConductor,vehiculoPropio)',
      'vehiculo{idVehiculo}(idEmpresa,licencia)',
      [
        `empresa{vehiculo.idEmpresa}(${COMPANY},tipoIrpf,idFlota)`,
        ['flota{empresa.idFlota}', [`empresa{flota.idEmpresa}(${COMPANY},tipoIrpf,idFlota)`]],
      ],
      'servicio{idServicio}(idreg,idCliente,tipo,estado,recogida,sistema,numVehiculos)',
      [
        'cliente{servicio.idCliente}(idEmpresa,idUser)',
        [
          `empresa{cliente.idEmpresa}(${COMPANY},pagoDemorado,idPagoDemorado,anticiparPagoDemorado,periodoFacturacion,diaPago,diasGiro)`,
        ],
        ...place('recogida'),
        ...place('destino'),
      ],
      'gatewaysCredentials{idGatewayCredentials}(idreg,idEmpresa,gatewayId,cardsIds,enabled,storeIdentifier)',
    ],
    search: {
      AND: [
        ['importe', '>', 0],
        ['cargoPasajero', '=', 0],
        ['servicio.idCliente', 'is not', null],
        ['servicio.cliente.idEmpresa', 'is not', null],
        {
          OR: [
            ['pagada', '=', PAGADA],
            {
              AND: [
                ['servicio.cliente.empresa.pagoDemorado', '=', 1],
                ['estado', '>=', PRESTACION_REALIZADA],
              ],
            },
          ],
        },
      ],
    },
    // Writes into the row itself and returns that same object. The day is the first ten characters
    // of the pickup time, so '2026-10-01T08:30:00' gives '2026-10-01'.
    map: (row: PrestacionPendiente) =>
      Object.assign(row, {
        total: totalPrestacion(row),
        diaRecogida: row.servicio.recogida.slice(0, 10),
      }),
    filter: {
      pipe: [
        'idServicio',
        'servicio.recogida',
        'servicio.recogidaUbicacion?.poblacion?.locality',
        'servicio.destinoUbicacion?.poblacion?.locality',
      ],
      preFilter: fitsOthers,
    },
    multiSelectModes: [
      {
        name: 'facturar',
        multi: true,
        icon: 'assets/icon/invoice.svg',
        color: 'highlighted',
        checkedIcon: 'checkbox',
        uncheckedIcon: 'square-outline',
        checkable: fitsOthers,
      },
    ],
  },
};
