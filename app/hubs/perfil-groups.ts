/*
 * Declares what the profile hub offers below the user's own record. Conditions are functions of
 * the user, on a group or on a single entry, and an entry in a conditional group has to satisfy
 * both. `opens` tells the hub page whether to ask for a client first, to look for billing data or
 * to navigate with the fleet that there is. Clients, commission agents, self-employed users and
 * drivers thus get different selections from the same constant list.
 */
import type { UserService } from '@core/auth/user.service';
import { hubEntry, type HubGroup } from './hub.model';

const can = (permission: string) => ({ permission });
/**
 * Lets in clients and the self-employed, provided that they can bill. As not everybody let in is a
 * client, entries meant for clients check `isCliente` again.
 */
const billed = (user: UserService) => user.canFacturar && (user.isCliente || !!user.esAutonomo);
/** Who travels in person alone has no company that could be billed. */
const ofCompany = { opens: 'cliente', disabled: (user: UserService) => user.esParticular } as const;
/**
 * A missing user, a missing count and null all give 0, and a count that arrives as text is
 * converted: `'3'` becomes 3.
 */
const count = (user: UserService, what: 'devicesCount' | 'paymentsClientesCount') =>
  Number(user.user?.[what] ?? 0);

/** What belongs to the signed-in user. */
export const perfilGroups: readonly HubGroup[] = [
  {
    entries: [
      hubEntry('security', 'deviceSettings.security', 'shield-checkmark-outline', {
        route: '/security-settings',
      }),
      hubEntry('devices', 'devices.listTitle', 'phone-portrait-outline', {
        // A single device is not worth a list: the entry begins with the second.
        when: (user) => count(user, 'devicesCount') > 1,
      }),
    ],
  },
  {
    when: (user) => user.isCliente,
    entries: [
      hubEntry('mis-direcciones', 'mis-direcciones.listTitle', 'location-outline', {
        route: '/mi-perfil/mis-direcciones',
        opens: 'cliente',
      }),
      hubEntry('personas', 'menu.pasajeros', 'people-outline', {
        route: '/mi-perfil/personas',
        opens: 'cliente',
        ...can('users.allowMisPasajeros'),
      }),
    ],
  },
  {
    entries: [
      hubEntry('calendarios', 'conductor.mis_calendarios', 'calendar-outline', {
        route: '/mi-perfil/calendarios',
        when: (user) => !user.isColaborador,
        ...can('calendarios.get'),
      }),
    ],
  },
  {
    entries: [
      hubEntry('turnos', 'turnos.listTitle', 'assets/icon/turnos.svg', {
        // `!!` turns a value that may be absent into a plain boolean. Drivers who are
        // administrators as well don't get this entry.
        when: (user) => !!user.esConductor && !user.isAdminOrSuper,
      }),
    ],
  },
  {
    when: billed,
    entries: [
      hubEntry('mis-datos-facturacion', 'miPerfil.misDatosfacturacion', 'document-text-outline', {
        route: '/mi-perfil/mis-datos-facturacion',
        opens: 'facturacion',
      }),
      hubEntry('mis-presupuestos', 'presupuestos.misPresupuestos', 'document-outline', {
        opens: 'cliente',
        // A self-employed user who is no client passes the group's condition but not this one.
        when: (user) => user.isCliente,
        ...can('servicios.allowPresupuestos'),
      }),
      hubEntry('mis-comisiones', 'comisiones.misComisiones', 'assets/icon/commission.svg', {
        route: '/mi-perfil/mis-comisiones',
        opens: 'cliente',
        when: (user) => user.esComisionista,
      }),
      hubEntry('mis-facturas-cliente-cobro', 'facturas.misFacturasCobro', 'assets/icon/invoice.svg', {
        ...ofCompany,
        // Clients who earn commissions both collect and pay, so they get this entry and the next,
        // each with its own title.
        when: (user) => user.isCliente && user.esComisionista,
      }),
      hubEntry('mis-facturas-cliente-pago', 'facturas.misFacturasPago', 'assets/icon/invoice.svg', {
        ...ofCompany,
        when: (user) => user.isCliente && user.esComisionista,
      }),
      hubEntry('mis-facturas', 'facturas.misFacturas', 'assets/icon/invoice.svg', {
        ...ofCompany,
        route: '/mis-facturas-cliente-pago',
        // The counterpart of the two entries above, for clients without commissions; the
        // conditions exclude each other. It leads to the same address as the paying entry, hence
        // the explicit `route`, but under the plain title.
        when: (user) => user.isCliente && !user.esComisionista,
      }),
      hubEntry('mis-facturas-proveedor-cobro', 'facturas.misFacturasCobro', 'assets/icon/invoice.svg', {
        // Independent of `isCliente`: a self-employed user who is also a client gets these
        // supplier invoices besides the client ones.
        when: (user) => user.esAutonomo,
      }),
      hubEntry('mis-facturas-proveedor-pago', 'facturas.misFacturasPago', 'assets/icon/invoice.svg', {
        when: (user) => user.esAutonomo,
      }),
      hubEntry('payments-clientes', 'generic.metodosPago', 'card-outline', {
        opens: 'cliente',
        // Hidden while there is no payment method to show: a count of 0 fails, 1 passes.
        when: (user) => user.isCliente && count(user, 'paymentsClientesCount') > 0,
      }),
    ],
  },
  {
    entries: [
      hubEntry('cupones', 'cupones.listTitle', 'ticket-outline', {
        route: '/mi-perfil/cupones',
        when: (user) => user.isCliente,
      }),
    ],
  },
  {
    entries: [
      hubEntry('walkie', 'Walkie Talkie', 'radio-outline', {
        route: '/walkie-settings',
        // The condition and the permission are separate restrictions; having the feature doesn't
        // bring the entry to clients.
        when: (user) => !user.isCliente,
        ...can('features.walkie'),
      }),
      hubEntry('notifications', 'deviceSettings.notifications', 'notifications-outline', {
        route: '/notifications-settings',
      }),
      hubEntry('calls', 'deviceSettings.calls', 'call-outline', {
        route: '/calls-settings',
        ...can('features.voiceIp'),
      }),
      hubEntry('visualizacion', 'menu.visualizacion', 'contrast-outline', {
        route: '/mi-perfil/visualizacion',
      }),
      hubEntry('launch-navigator', 'menu.launchNavigator', 'navigate-outline', { onPhones: true }),
    ],
  },
];
