/**
 * Every permission with the abstract roles that may hold it: 2 super, 3 supervisor, 4 operator, 5 fleet
 * administrator, 6 client, 7 driver, 8 collaborator. Those behind a "!" must be granted it explicitly.
 */
const STAFF = '2345';
/**
 * Each list is a set of one-digit roles in a string, tested with `includes`. That works only while
 * role ids have a single digit: 23 would be found inside '2345' as well.
 */
const FLEET = '23457';
/** Who may do something for a vehicle: staff, and whoever drives it. */
const DRIVES = '234578';
/**
 * Roles 2 to 8. No list here holds a 1 or a 9, so such a role gets no permissions.
 */
const ALL = '2345678';

/**
 * Digits before the "!" hold the permission by default, and those after it only by a grant.
 * '23458!6' gives it to 2, 3, 4, 5 and 8, while 6 has to be granted it. A digit on both sides
 * would count as opt-in. The order of the keys is also the order in which the tree shows its
 * branches.
 */
const PERMISSIONS: Record<string, string> = {
  'app.administracion': STAFF,
  'app.administracion.usuarios': STAFF,
  'app.administracion.personas': STAFF,
  'app.administracion.abonados': STAFF,
  'app.administracion.conductores': STAFF,
  'app.administracion.vehiculos': STAFF,
  'app.administracion.turnos': STAFF,
  'app.administracion.clientes': STAFF,
  'app.administracion.proveedores': '235',
  'app.administracion.colaboraciones': '235',
  'app.administracion.presupuestos': STAFF,
  'app.administracion.comisiones': '235',
  'app.administracion.facturasCobro': '235',
  'app.administracion.facturasPago': '235',
  'app.administracion.cupones': '25',
  'app.configuracion': '235',
  'app.configuracion.tarifas': '235',
  'app.configuracion.festivos': '235',
  'app.configuracion.bloqueos': '235',
  'app.configuracion.turnos': '235',
  'app.configuracion.bookingSettings': '2',
  'app.configuracion.trackingSettings': '2',
  'app.gestion.conductor': '257',
  'areas.accesoGlobal': '!2',
  'calendarios.get': '234567',
  'calendarios.calendarioObligatorio': '!57',
  'callCenterServicios.reservar': '234',
  'clientes.datosFiscalesNoRequeridos': STAFF,
  'derivados.allowDerivados': '235',
  'devices.multilogin': ALL,
  'empresas.editarCuotasApp': '2',
  'facturas.canFacturarServicio': FLEET,
  'facturas.delete': '25',
  'facturas.edit.createNewDetalle': '25',
  'facturas.edit.pagado': '25',
  'facturas.emitir': '25',
  'facturas.facturarPrestaciones': '256',
  'facturas.post': '25',
  'facturas.print.copia': '235',
  'facturas.print.original': '25',
  'features.callCenter': '234',
  'features.keepScreenOn': '7',
  'features.voiceIp': FLEET,
  'features.walkie': FLEET,
  'flotas.get': '25',
  'interactionSessions.get': STAFF,
  'preciosTarifa.mostrarImportesAbonado': '23456',
  'preciosTarifa.usarPrecioCerradoParaAbonado': ALL,
  'preciosTarifa.usarTarifaParaCargoPasajero': ALL,
  'preciosTarifa.useLegacyTarifasByPoblacion': '!2',
  'presupuestos.aceptar': '23456',
  'presupuestos.cancelar': STAFF,
  'presupuestos.emitir': STAFF,
  'presupuestos.rechazar': '6',
  'presupuestos.verPresupuesto': '23456',
  'proveedores.allowChangePassword': '25',
  'servicios.anular': STAFF,
  'servicios.cancelarProcesoPago': STAFF,
  'servicios.edit.changeCliente': STAFF,
  'servicios.get': ALL,
  'servicios.pagar': '6',
  'servicios.payment.addons': '6',
  'servicios.presupuestar': STAFF,
  'servicios.reservar': '234568',
  'servicios.solicitud': '234568',
  'servicios.solicitudesRapidas': '!2346',
  'servicios.solicitudesSinDestino': '23458!6',
  'servicios.taxiYa': '234568',
  'servicios.calle': '57',
  'servicios.parada': '57',
  'servicios.aceptar': DRIVES,
  'servicios.aceptarOferta': '6',
  'servicios.allowPresupuestos': '23456',
  'servicios.anularPagoConductor': DRIVES,
  'servicios.asignar': STAFF,
  'servicios.asignar.permitirFueraServicio': '234',
  'servicios.asignarDisponible': '78',
  'servicios.autoAsignarDisponibles': '78',
  'servicios.autoAsignarSinCoincidirRequisitos': '!27',
  'servicios.cambiarTipo': '234',
  'servicios.cancelar': '234568',
  'servicios.cancelarSolicitudes': '234568',
  'servicios.clientePuedeLlamarAlConductor': '6',
  'servicios.conductorPuedeLlamarAlPasajero': '57',
  'servicios.confirmar': STAFF,
  'servicios.derivar': '235',
  'servicios.desasignar': STAFF,
  'servicios.edit.cargoPasajero': STAFF,
  'servicios.edit.destino': FLEET,
  'servicios.edit.estado': '2',
  'servicios.edit.estadoConductor': '257',
  'servicios.edit.formaPago': FLEET,
  'servicios.edit.importe': FLEET,
  'servicios.edit.llegada': STAFF,
  'servicios.edit.observacionesConductor': FLEET,
  'servicios.edit.pasajero': STAFF,
  'servicios.edit.recogida': STAFF,
  'servicios.enCamino': DRIVES,
  'servicios.enviarOfertas': STAFF,
  'servicios.esperando': DRIVES,
  'servicios.finalizar': DRIVES,
  'servicios.imprimirTicket': DRIVES,
  'servicios.iniciar': DRIVES,
  'servicios.liberar': '235',
  'servicios.llegando': DRIVES,
  'servicios.modificar': '234568',
  'servicios.mostrarEfectivoTPVParaAbonados': FLEET,
  'servicios.mostrarPrecio': ALL,
  'servicios.pagarPorApp': DRIVES,
  'servicios.payment.bizum': '6',
  'servicios.payment.efectivo': DRIVES,
  'servicios.payment.paypal': '6',
  'servicios.payment.redsys': '6',
  'servicios.payment.stripe': '6',
  'servicios.payment.tpv': DRIVES,
  'servicios.permitirPasajeroAnonimo': STAFF,
  'servicios.rechazar': DRIVES,
  'servicios.suplementos': DRIVES,
  'servicios.tracking': ALL,
  'servicios.valorar': '6',
  'servicios.verAsignadosOtrosConductores': '!7',
  'servicios.verDestino': '!7',
  'servicios.verPendientesAsignar': FLEET,
  'situacionFlota.get': FLEET,
  'users.allowChangePassword': '25',
  'users.allowMisPasajeros': '6',
  'users.canBan': '235',
  'users.changeRole': '25',
  'users.transmuteRole': '!2',
  'vehiculos.intercambiables': '57',
  'zonasReglas.useLegacyReglasByPoblacion': '!2',
};

/** A permission that only makes sense with another one of the same branch. */
const DEPENDS_ON: Record<string, string> = {
  'servicios.solicitudesSinDestino': 'servicios.solicitud',
  'servicios.cancelarSolicitudes': 'servicios.cancelar',
  'servicios.tracking': 'servicios.get',
  'users.transmuteRole': 'users.changeRole',
  'facturas.emitir': 'facturas.post',
};

/**
 * The exceptions set at one level. An entry may be a full name or a branch, which covers all that
 * is below it. `denied` acts on ordinary permissions only and `granted` on opt-in ones only, so a
 * grant does not undo a denial, and a denial does not take back a granted opt-in.
 */
export interface Grants {
  denied: string[];
  granted: string[];
}

export interface PermissionNode {
  name: string;
  /**
   * Set only when true: a name that is both a permission and a parent, such as
   * 'app.administracion', has children but no `isFolder`.
   */
  isFolder?: boolean;
  expanded?: boolean;
  /**
   * Absent on a leaf, as the list is made when the first child arrives.
   */
  children?: PermissionNode[];
  /**
   * The full dotted name of the other permission. It is only carried in the tree;
   * `permissionsInForce` does not look at it.
   */
  dependsOn?: string;
  /**
   * A dictionary key and not a text, present only on nodes with children: 'app.administracion'
   * gets 'permissions.branch.app_administracion'.
   */
  display?: string;
}

/**
 * Own keys only, so 'toString' is not a permission, and neither is a mere folder such as
 * 'servicios'.
 */
export const isPermission = (name: string) => Object.hasOwn(PERMISSIONS, name);

/** Names that an abstract role may hold, opt-in ones with their "!". */
export const availablePermissions = (abstractRole: number): string[] =>
  Object.entries(PERMISSIONS)
    .filter(([, roles]) => roles.includes(String(abstractRole)))
    .map(([name, roles]) => (roles.split('!')[1]?.includes(String(abstractRole)) ? `${name}!` : name));

/**
 * The added dot keeps a match to whole segments: 'servicios.asignar' covers
 * 'servicios.asignar.permitirFueraServicio' but not 'servicios.asignarDisponible'. An empty list
 * covers nothing.
 */
const under = (list: readonly string[], name: string) =>
  list.some((prefix) => name === prefix || name.startsWith(`${prefix}.`));

/** The names in force: ordinary ones unless denied, opt-in ones only when granted, at any level. */
export function permissionsInForce(abstractRole: number, grants: readonly Grants[]): string[] {
  // The levels are merged with no precedence among them: one denial at any level is enough, and so
  // is one grant.
  const denied = grants.flatMap((one) => one.denied);
  const granted = grants.flatMap((one) => one.granted);
  return availablePermissions(abstractRole).flatMap((entry) => {
    // The mark is the only difference between an entry and its name, so comparing the two below
    // tells ordinary from opt-in.
    const name = entry.replace(/!$/, '');
    // Role 6 without grants loses 'servicios.solicitudesSinDestino' and
    // 'servicios.solicitudesRapidas', both opt-in for it; a grant of 'servicios' brings in both.
    return (entry === name ? !under(denied, name) : under(granted, name)) ? [name] : [];
  });
}

/** All permissions nested by their names; what only groups others is a folder. */
export function permissionTree(): PermissionNode[] {
  // One node for each name, so that siblings share the same parent object.
  const nodes = new Map<string, PermissionNode>();
  const top: PermissionNode[] = [];
  // Finds or makes the node, and makes its missing ancestors on the way: 'app.gestion.conductor'
  // asks for 'app.gestion', which asks for 'app'. Each step drops a segment, so the recursion ends
  // at a name without a dot.
  const nodeOf = (name: string): PermissionNode => {
    let node = nodes.get(name);
    if (!node) {
      // Spreading undefined adds nothing, so a node without a dependency has no `dependsOn` key at
      // all.
      node = { name, ...(DEPENDS_ON[name] && { dependsOn: DEPENDS_ON[name] }) };
      if (!(name in PERMISSIONS)) node.isFolder = true;
      nodes.set(name, node);
      // Without a dot this only cuts off the last letter, which is why the next line checks for
      // one before using it.
      const parent = name.slice(0, name.lastIndexOf('.'));
      const above = name.includes('.') ? nodeOf(parent) : null;
      // The dictionary has a section under the name of a branch, and its title elsewhere.
      if (above) above.display = `permissions.branch.${above.name.replaceAll('.', '_')}`;
      // Reached only for a new node, so it is attached once, however often its children ask for
      // it.
      (above ? (above.children ??= []) : top).push(node);
    }
    return node;
  };
  // The returned nodes are not needed here: the call fills `top` and the `children` lists.
  for (const name of Object.keys(PERMISSIONS)) nodeOf(name);
  return top;
}
