/*
 * Spells out, as data, which related rows and columns are to be read along with a trip: one list
 * starts from the trip itself, the other from its passenger links. An array right after a string
 * holds the relations of the row that string names, so position carries meaning: moving a string
 * without the array behind it hangs those relations on another row. An arrow gives the table and
 * then the property it is read into, braces the joining key, parentheses the columns, and a
 * leading minus leaves the named columns out. The constants are fragments that both lists are
 * built from.
 */
import type { RelationList } from '@core/entity/relations';

/**
 * Goes into both exported lists, for the credentials of a vehicle's own row and, in the detail
 * list, of its company and of the company behind its fleet too. A column added here is therefore
 * read in each of those places.
 */
const GATEWAY = 'idreg,idEmpresa,gatewayId,cardsIds,enabled,storeIdentifier';
/**
 * For the users of the trip's creator and of each vehicle's provider. The client's user has a
 * longer column list of its own, so a change here doesn't reach it.
 */
const PERSON = 'idreg,nombre,apellidos,email,telefono,idRole,idAbstractRole';

/**
 * Stands whole, not spread, right behind a pickup or destination, which makes the town a child of
 * that place: `recogidaUbicacion.poblacion`.
 */
const town = ['poblacion(locality,aliasLocality)'];
/**
 * To be spread into a list that belongs to a row holding both keys. A vehicle's
 * `idRequisitosVehiculo`, for example, leads to a row of `atributosVehiculo` that is read as
 * `requisitosVehiculo`.
 */
const requirements = [
  'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
  'atributosConductor->requisitosConductor{idRequisitosConductor}',
];
/**
 * For the vehicles of a trip in both lists. The client's user takes only `requirements`, as its
 * `atributosPersona` are joined by another key, `idAtributosPersona`.
 */
const personRequirements = ['atributosPersona->requisitosPersona{idRequisitosPersona}', ...requirements];
/**
 * Passed whole below an assigned fleet, but spread below the fleet of a vehicle's company, where
 * the fleet's own company follows as a sibling.
 */
const fleetSettings = ['flotasConfig{flota.idFlotaConfig}', 'flotasAtributos{idFlota}(idreg,idAtributo)'];
/**
 * The inner list belongs to `factura`. Both companies come from the same table, and the names
 * after the arrow keep issuer and receiver apart. It must directly follow a detail row, as it does
 * behind `detalleFactura` and `detallesFactura`.
 */
const invoice = [
  'factura{idFactura}(-created,updated,deleted)',
  [
    'empresa->empresaEmisora{idEmpresaEmisora}(-created,updated,deleted)',
    'empresa->empresaReceptora{idEmpresaReceptora}(-created,updated,deleted)',
  ],
];

/** One trip with everything that its screen, its actions and the rules ask of it. */
export const servicioDetailRelations: RelationList = [
  'cliente{idCliente}(idreg,idUser,idEmpresa,esAdminEmpresa,idReferido,deleted)',
  [
    'user{cliente.idUser}(idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono,telefono2,banned,idDireccion,acceptedPolicy,nacimiento)',
    ['atributosPersona{idAtributosPersona}', ...requirements],
    'empresa{cliente.idEmpresa}(-created,updated,deleted)',
    ['atributosCliente{idAtributosCliente}', ...requirements],
  ],
  'proveedor->creador{idCreador}',
  [
    `user{proveedor.idUser}(${PERSON})`,
    'empresa{proveedor.idEmpresa}(-created,updated,deleted)',
    ['flota{idFlota}'],
  ],
  'ubicacion->recogidaUbicacion{recogidaIdUbicacion}',
  town,
  'ubicacion->destinoUbicacion{destinoIdUbicacion}',
  town,
  'route{idRoute}',
  'servicios->servicioAnterior{servicioAnterior.idreg=idServicioAnterior}(idreg,estado,recogida)',
  ['flotasAsignadas{servicioAnterior.idreg=flotasAsignadas.idServicio}(idFlota,idPrestacion)'],
  'servicios->servicioSiguiente{servicioSiguiente.idreg=idServicioSiguiente}(idreg,estado,recogida)',
  ['flotasAsignadas{servicioSiguiente.idreg=flotasAsignadas.idServicio}(idFlota,idPrestacion)'],
  'flotasAsignadas(idFlota,idPrestacion)',
  ['flota{flotasAsignadas.idFlota}(idreg,nombre)', fleetSettings],
  'prestaciones{idServicio}',
  [
    'vehiculo{idVehiculo}(-created,updated,deleted)',
    [
      'atributosVehiculo{idAtributosVehiculo}',
      'empresa{vehiculo.idEmpresa}(-created,updated,deleted)',
      [
        'flota{empresa.idFlota}(-created,updated,deleted)',
        [
          ...fleetSettings,
          'empresa{flota.idEmpresa}(-created,updated,deleted)',
          [`gatewaysCredentials{idEmpresa}(${GATEWAY})`],
        ],
        `gatewaysCredentials{idEmpresa}(${GATEWAY})`,
      ],
    ],
    'proveedor{idProveedor}(idreg,alias,idVehiculo,idUser,idEmpresa,esConductor,vehiculoPropio,fueraServicio)',
    [`user{proveedor.idUser}(${PERSON})`, 'empresa{proveedor.idEmpresa}(-created,updated,deleted)'],
    'detallesPresupuesto->detallePresupuesto{prestaciones.idDetallePresupuesto}(-created,updated)',
    [
      'presupuesto{detallePresupuesto.idPresupuesto=presupuestos.idreg}(-created,updated,deleted,observaciones)',
    ],
    `gatewaysCredentials{prestaciones.idGatewayCredentials}(${GATEWAY})`,
    'detalleFactura{prestaciones.idDetalleFactura=detalleFactura.idreg}(-created,updated)',
    invoice,
    'detallesFactura{detallesFactura.idPrestacion=prestacion.idreg}(-created,updated)',
    invoice,
    'pasajeros(idreg,idPersona)',
    ['persona{pasajeros.idPersona}'],
    'colaboraciones(-created,updated)',
    ['flota->flotaEmisora{idFlotaEmisora}(nombre)', 'flota->flotaReceptora{idFlotaReceptora}(nombre)'],
    ...personRequirements,
  ],
  'atributosCliente->requisitosCliente{idRequisitosCliente}',
  'ofertas',
  'cuponesUsers',
  [
    'cupon{cuponesUsers.idCupon}',
    [
      'localize->title{cupon.idLocalizeTitle}(path,key)',
      'localize->description{cupon.idLocalizeDescription}(path,key)',
    ],
  ],
  'notifications{idServicio}(idreg,idNotificationType,created,data,idPrestacion)',
  ['notified{notified.idNotification=notifications.idreg}(attended,mandatory)'],
];

/**
 * The same columns as in `PERSON`, in another order; the two are separate, so a column needed on
 * both the detail screen and the trips list has to be added to each.
 */
const LIST_PERSON = 'idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono';

/** A vehicle of a trip as the trips list shows it, asked of the passengers and grouped by vehicle. */
export const prestacionesListRelations: RelationList = [
  'prestaciones{idPrestacion}',
  [
    'servicio',
    [
      'cliente{idCliente}(idUser,idEmpresa,esAdminEmpresa,idReferido)',
      [
        'user{cliente.idUser}(-validated,password,pin,deleted,banned,bannedReason,created,updated,idRole,idAbstractRole,idLang,idAtributosPersona,idRequisitosVehiculo,idRequisitosConductor)',
        'empresa{cliente.idEmpresa}(codigo,razonSocial,pagoDemorado,idPagoDemorado,facturarAutomaticamente)',
        'referido{idReferido}(codigoReferido)',
      ],
      'proveedor->creador{idCreador}(alias)',
      [
        `user{proveedor.idUser}(${LIST_PERSON})`,
        'empresa{proveedor.idEmpresa}(idFlota)',
        ['flota{idFlota}(nombre)'],
      ],
      'ubicacion->recogidaUbicacion{recogidaIdUbicacion}',
      town,
      'ubicacion->destinoUbicacion{destinoIdUbicacion}',
      town,
      'atributosCliente->requisitosCliente{idRequisitosCliente}',
    ],
    'vehiculo(descripcion,matricula,licencia)',
    'proveedor{idProveedor}(alias,fueraServicio)',
    [`user{proveedor.idUser}(${LIST_PERSON})`, 'empresa{proveedor.idEmpresa}(idFlota)'],
    'detallePresupuesto{prestacion.idDetallePresupuesto}(idPresupuesto,total)',
    [
      'presupuesto{detallePresupuesto.idPresupuesto=presupuestos.idreg}(idCliente,numero,estado,emision,vencimiento)',
    ],
    `gatewaysCredentials{idGatewayCredentials}(${GATEWAY})`,
    ...personRequirements,
  ],
  'persona(idreg,nombre,apellidos,telefono,email)',
];
