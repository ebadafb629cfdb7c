/*
 * Builds the one large object that describes a signed-in user to the console. The constants spell
 * out which related records answer has to attach to the user, to each client link and to the
 * supplier. apiUser joins those answers with permissions, device settings, counts and versioned
 * records. Reading may also write, because missing settings rows are created on the way.
 */
import type { Call } from './engine/action.ts';
import type { Row, Values } from './engine/entity.ts';
import { storedCards } from './entities/pagos.ts';
import { permissionsOf } from './entities/roles.ts';
import { versionedRecords } from './http/versions.ts';
import { telephonePassword } from './telephone/directory.ts';

/**
 * Used inside CLIENTS, in brackets after the referral it belongs to.
 */
const REFERRAL =
  'referidosFlotas{idReferido}(idreg,idFlota,idReferido),[flota{idFlota}(idreg,nombre,singular,idEmpresa,logo)]';
const CLIENTS = `user{idUser}(nombre,apellidos),empresa{idEmpresa},[atributosCliente{idAtributosCliente}],referido{idReferido},[${REFERRAL}]`;
/**
 * Used only inside SUPPLIER, nested under the company, for that company's fleet.
 */
const FLEET =
  'flota{idFlota},[flotasConfig->config{idFlotaConfig},flotasAtributos{idFlota}(idreg,idAtributo),referidosFlotas{idFlota},[referido{idReferido}(idreg,codigoReferido)]]';
const SUPPLIER = `empresa{idEmpresa},[${FLEET}],vehiculo{idVehiculo},[vehiculoDispositivo->dispositivos{idVehiculo},atributosVehiculo{idAtributosVehiculo}],atributosConductor{idAtributosConductor},turnos{idProveedor},flotasOperadas{idProveedor},[flota{idFlota},[referidosFlotas{idFlota},[referido{idReferido}(idreg,codigoReferido)]]]`;

const ACCOUNT =
  'role{idRole},userPins->pins(tipo,expiration),direccion{idDireccion},[ubicacion{idUbicacion}],atributosPersona{idAtributosPersona},atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo},atributosConductor->requisitosConductor{idRequisitosConductor}';

/** The signed-in user as the console keeps it: the account and all that its screens ask of it. */
export function apiUser(call: Call<unknown>, idUser: number, idDevice: number, token: string): Values {
  const { store, query, answer } = call;
  // The casts take it that the user and the device exist; callers must pass ids of stored rows.
  const user = store.table('users').get(idUser) as Row;
  const device = store.table('devices').get(idDevice) as Row;
  // Only the first supplier row of the user is taken; without one, proveedor is answered as null.
  const [proveedor] = store.table('proveedores').by('idUser', idUser);
  /** The device's own settings row where it has one, else the user's. */
  const settings = (plural: string) => {
    const table = store.table(plural);
    const rows = table.by('idUser', idUser);
    // The user's common row is the one with a null idDevice. It is added when missing, even if the
    // device turns out to have its own row.
    const common = rows.find((row) => row['idDevice'] === null) ?? table.add({ idUser });
    // With one common row and one for device 8, device 8 gets its own and device 9 gets the common
    // one.
    return rows.find((row) => row['idDevice'] === idDevice) ?? common;
  };
  // Later keys override earlier ones, so the values set here replace those of the account's
  // answer, and versioned records come last of all. The device counts as trusted through its own
  // flag or through the user's permanentTrusted.
  return {
    ...answer('users', user, ACCOUNT, ''),
    acceptedPolicy: Boolean(user['acceptedPolicy']),
    permissions: permissionsOf(store, user),
    apiToken: token,
    idUnique: telephonePassword(user),
    device: {
      ...device,
      trusted: Boolean(device['trusted'] || user['permanentTrusted']),
      security: settings('deviceSecurity'),
      notifications: settings('deviceNotifications'),
      calls: settings('deviceCalls'),
      walkie: settings('deviceWalkie'),
    },
    clientes: store
      .table('clientes')
      .by('idUser', idUser)
      .map((row) => answer('clientes', row, CLIENTS, '')),
    proveedor: proveedor ? answer('proveedores', proveedor, SUPPLIER, '') : null,
    devicesCount: store.table('devices').by('idUser', idUser).length,
    paymentsClientesCount: storedCards(store, idUser).length,
    keyboardShortcuts: [],
    ...versionedRecords(store, query, idUser),
  };
}
