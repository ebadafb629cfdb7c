/*
 * Holds the entries of three hubs as constant data. The lists are built once, when the module
 * loads, whereas the conditions are functions that get the user later, so nothing here depends on
 * who is signed in at load time. A group's `when` speaks for its entries together, and an entry
 * can add a `permission` or a `when` of its own. The small helpers make option objects for
 * `hubEntry`, which spreads them over its defaults; `can` and `plain` are merged where an entry
 * needs both.
 */
import type { UserService } from '@core/auth/user.service';
import { AppConfig } from '@core/config/app-config';
import { hubEntry, type HubGroup } from './hub.model';

/**
 * Leaves `opens` unset, which stands for the fleet that there is. Merging `plain` into the result
 * changes how the entry opens and keeps the permission.
 */
const can = (permission: string) => ({ permission });
/**
 * `as const` keeps `'choose'` a literal; widened to `string`, the result would no longer fit the
 * union that `opens` accepts.
 */
const choose = (permission: string) => ({ permission, opens: 'choose' }) as const;
/**
 * One object serves many entries: `hubEntry` copies its properties by spreading, so no entry holds
 * on to it.
 */
const plain = { opens: 'plain' } as const;

/**
 * Condition of whole groups in two hubs: by itself for `colaboraciones`, and together with
 * `isFleetAdmin` in the settings.
 */
export const allowDerivados = (user: UserService) => user.hasPermission('derivados.allowDerivados');
/**
 * Asked for the `presupuestos` entry alone, in addition to its permission and to the condition of
 * the group around it.
 */
export const allowPresupuestos = (user: UserService) => user.hasPermission('servicios.allowPresupuestos');
/**
 * Billing must be on for the user, and then one of the three permissions is enough. With
 * `canFacturar` and nothing but `app.administracion.facturasPago`, `some` fails on two names,
 * succeeds on the third, and the group's condition holds. Without `canFacturar` no permission is
 * looked at.
 */
export const allowPresupuestosFacturas = (user: UserService) =>
  user.canFacturar &&
  ['presupuestos', 'facturasCobro', 'facturasPago'].some((name) =>
    user.hasPermission(`app.administracion.${name}`),
  );

const isStaff = (user: UserService) => user.isSuper || user.isSupervisor;
/**
 * `multiFlota` is read at each call, not once at load. Where it is off, this is false for every
 * administrator, and both settings groups that build on it fail their condition.
 */
const isFleetAdmin = (user: UserService) => user.isAdmin && AppConfig.multiFlota;

/** People, companies, billing and fleets. */
export const administracionGroups: readonly HubGroup[] = [
  {
    entries: [
      hubEntry('usuarios', 'common.usuarios', 'assets/icon/avatar.svg', can('app.administracion.usuarios')),
      hubEntry(
        'administracion/personas',
        'generic.pasajeros',
        'people',
        choose('app.administracion.personas'),
      ),
      hubEntry('abonados', 'generic.abonados', 'assets/icon/abonado.svg', can('app.administracion.abonados')),
      hubEntry(
        'conductores',
        'generic.conductores',
        'assets/icon/conductores.svg',
        can('app.administracion.conductores'),
      ),
      hubEntry('vehiculos', 'generic.vehiculos', 'car-sport', can('app.administracion.vehiculos')),
      hubEntry('turnos', 'turnos.listTitle', 'assets/icon/turnos.svg', choose('app.administracion.turnos')),
    ],
  },
  {
    entries: [
      hubEntry('clientes', 'generic.clientes', 'people', can('app.administracion.clientes')),
      hubEntry(
        'proveedores',
        'proveedores.proveedores',
        'assets/icon/conductores.svg',
        choose('app.administracion.proveedores'),
      ),
    ],
  },
  {
    when: allowDerivados,
    entries: [
      hubEntry(
        'colaboraciones',
        'colaboraciones.listTitle',
        'assets/icon/colaboracion.svg',
        choose('app.administracion.colaboraciones'),
      ),
    ],
  },
  {
    when: allowPresupuestosFacturas,
    entries: [
      hubEntry('presupuestos', 'presupuestos.listTitle', 'document-text-outline', {
        permission: 'app.administracion.presupuestos',
        when: allowPresupuestos,
      }),
      hubEntry(
        'comisiones',
        'comisiones.listTitle',
        'assets/icon/commission.svg',
        choose('app.administracion.comisiones'),
      ),
      hubEntry(
        'facturas-cobro',
        'facturas.facturasCobro',
        'assets/icon/invoice.svg',
        choose('app.administracion.facturasCobro'),
      ),
      hubEntry(
        'facturas-pago',
        'facturas.facturasPago',
        'assets/icon/invoice.svg',
        choose('app.administracion.facturasPago'),
      ),
    ],
  },
  {
    when: isStaff,
    entries: [
      hubEntry('flotas', 'flotas.listTitle', 'assets/icon/flota.svg', plain),
      hubEntry('referidos', 'referidos.listTitle', 'qr-code-outline'),
    ],
  },
  {
    entries: [
      hubEntry('cupones', 'cupones.listTitle', 'ticket-outline', {
        ...can('app.administracion.cupones'),
        ...plain,
      }),
    ],
  },
];

/** The settings of a fleet, and the platform's own. */
export const configuracionGroups: readonly HubGroup[] = [
  {
    when: isFleetAdmin,
    entries: [
      hubEntry('flota/:id', 'flota.detailTitle', 'assets/icon/flota.svg', {
        ...can('flotas.get'),
        detail: true,
      }),
    ],
  },
  {
    // Wider than `isStaff`: administrators pass too, and `multiFlota` plays no part, so they keep
    // these channels where there is a single fleet.
    when: (user) => user.isAdminOrSuper || user.isSupervisor,
    entries: [
      hubEntry('whatsApp/:id', 'WhatsApp Business', 'assets/icon/whatsapp.svg'),
      hubEntry('telegram/:id', 'Telegram Business', 'assets/icon/telegram.svg'),
    ],
  },
  {
    // Both conditions must hold. `referidos` also stands in the staff group of
    // `administracionGroups`, there without `plain`; changing one leaves the other as it is.
    when: (user) => isFleetAdmin(user) && allowDerivados(user),
    entries: [
      hubEntry('derivados', 'derivados.listTitle', 'assets/icon/derivacion.svg', plain),
      hubEntry('referidos', 'referidos.listTitle', 'qr-code-outline', plain),
    ],
  },
  {
    entries: [
      hubEntry(
        'tarifas',
        'permissions.menu.tarifas',
        'assets/icon/tarifas.svg',
        can('app.configuracion.tarifas'),
      ),
      hubEntry(
        'precios-tarifas',
        'permissions.menu.tarifasPrecios',
        'assets/icon/caja.svg',
        can('app.configuracion.tarifas'),
      ),
      hubEntry(
        'festivos',
        'permissions.menu.festivos',
        'calendar-outline',
        can('app.configuracion.festivos'),
      ),
      hubEntry('bloqueos', 'permissions.menu.bloqueoServicios', 'assets/icon/bloqueos.svg', {
        route: '/bloqueo-servicios/reservas',
        ...can('app.configuracion.bloqueos'),
      }),
      hubEntry(
        'turnos',
        'permissions.menu.turnos',
        'assets/icon/turnos.svg',
        can('app.configuracion.turnos'),
      ),
    ],
  },
  {
    entries: [
      hubEntry('areas', 'areas.listTitle', 'map-outline', { when: (user) => user.isSuper }),
      hubEntry('poblaciones', 'common.poblaciones', 'location', { when: (user) => user.isSuper, ...plain }),
      hubEntry('zonas', 'zonas.listTitle', 'assets/icon/zona.svg'),
      hubEntry('roles', 'generic.roles', 'person-circle-outline', { ...can('users.changeRole'), ...plain }),
    ],
  },
  {
    // Being a developer satisfies the group, yet each of its entries still names a permission of
    // its own.
    when: (user) => user.isDeveloper,
    entries: [
      hubEntry('booking-settings', 'menu.booking', 'assets/icon/booking.svg', {
        ...can('app.configuracion.bookingSettings'),
        ...plain,
      }),
      hubEntry('tracking-settings', 'menu.tracking', 'assets/icon/tracking.svg', {
        ...can('app.configuracion.trackingSettings'),
        ...plain,
      }),
    ],
  },
  {
    // Same condition as the group above, but these entries name no permission, so it is the sole
    // restriction declared for them.
    when: (user) => user.isDeveloper,
    entries: [
      hubEntry('idiomas', 'generic.language', 'assets/icon/lang.svg', plain),
      hubEntry('traducciones', 'traducciones.traducciones', 'language', plain),
    ],
  },
];

/**
 * Declares no condition and no permission, and each entry opens as it is, without a fleet. Four of
 * the ids repeat those of `administracionGroups` and give the same route: `usuarios` becomes
 * `/usuarios` in either.
 */
export const gestionGroups: readonly HubGroup[] = [
  { entries: [hubEntry('servicios', 'home.gestionServicios', 'document-text', plain)] },
  {
    entries: [
      hubEntry('usuarios', 'common.usuarios', 'assets/icon/avatar.svg', plain),
      hubEntry('abonados', 'generic.abonados', 'people', plain),
      hubEntry('conductores', 'generic.conductores', 'assets/icon/conductores.svg', plain),
    ],
  },
  { entries: [hubEntry('vehiculos', 'generic.vehiculos', 'car-sport', plain)] },
];
