/*
 * Tells the shared entity code how to fetch and show commissions: which related records come along
 * with one record or with a list, and how the list is filtered, grouped and ordered. In
 * `relations`, a nested array belongs to the entry before it, so `factura` is reached through
 * `detalleFactura`. The list doesn't load by itself, since its page first has to know its settings
 * or its invoice.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { GATEWAY_ACCOUNT } from '@app/pagos/pagos.schema';
import type { EntitySchema } from '@core/entity/entity-schema';
import { fleetParam, type OfFleet } from '@core/entity/fleet';
import { monthText } from '@core/localization/month-text';
import { createdControls } from '@core/pages/search/created-search';
import type { ComisionRow } from './comision.model';

/**
 * What the parameters below read from the page that shows the list.
 */
interface Host extends OfFleet {
  idEmpresa?: number | null;
}

export const comisionesSchema: EntitySchema<ComisionRow> = {
  name: { singular: 'comision', plural: 'comisiones' },
  detail: {
    // It comes from the back-end and can only be read.
    confirmDelete: false,
    relations: [
      'empresas->empresaEmisora{idEmpresaEmisora}',
      'empresas->empresaReceptora{idEmpresaReceptora}',
      'colaboracion{idColaboracion}',
      'detalleFactura{idDetalleFactura}',
      ['factura{detalleFactura.idFactura}'],
      'prestacion{idPrestacion}',
      [
        'servicio{prestacion.idServicio}',
        [
          'proveedor->creador{idCreador}',
          [
            'user{proveedor.idUser}(idreg,nombre,apellidos,email,telefono,idRole,idAbstractRole)',
            'empresa{proveedor.idEmpresa}(-created,updated,deleted)',
          ],
        ],
        GATEWAY_ACCOUNT,
      ],
    ],
  },
  list: {
    addNewText: 'buttons.add',
    ofFleet: true,
    requestOnInit: false,
    // Company 7 gives `idEmpresa=7`; without one the parameter is still sent, with nothing after
    // the equals sign.
    params: (page: Host) => [fleetParam(page), `idEmpresa=${page.idEmpresa || ''}`],
    // `Object.assign` changes the row itself and returns it; the default grouping needs the
    // `mesCreacion` that is added here.
    map: (row: ComisionRow) => Object.assign(row, { mesCreacion: monthText(row.created) }),
    relations: [
      'empresas->empresaEmisora{idEmpresaEmisora}(razonSocial)',
      'empresas->empresaReceptora{idEmpresaReceptora}(razonSocial)',
      'prestacion{idPrestacion}(idreg,idServicio,estado,importe,propina,fueraTurno,numVehiculo,cobro,pagada,idPayment,idGatewayCredentials,paymentCardId,idDetalleFactura,cargoPasajero,idRequisitosVehiculo)',
      [
        'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
        'servicio{prestacion.idServicio}(tipo,recogida,numVehiculos,trazabilidad)',
        GATEWAY_ACCOUNT,
      ],
      'detalleFactura{idDetalleFactura}(idFactura)',
      ['factura{detalleFactura.idFactura}(numero)'],
      'colaboracion{idColaboracion}(idFlotaEmisora,idFlotaReceptora,tipo,nivel)',
    ],
    filter: {
      pipe: ['prestacion.idServicio', 'empresaEmisora?.razonSocial', 'empresaReceptora.razonSocial'],
      // A getter, so that two forms that read it get controls of their own. `Validators.required`
      // refuses null and an empty string but accepts `false`, which here means invoiced or not.
      get frm() {
        const facturado = new FormControl<string | false>(false, Validators.required);
        return new FormGroup({ ...createdControls(), facturado });
      },
    },
    groupBy: 'mesCreacion',
    orderBy: 'created,prestacion.idServicio',
    menuId: 'comisiones-list',
  },
};
