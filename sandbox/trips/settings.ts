/*
 * Describes as plain data how the trips list and the quotes list start out: which searches, filter
 * fields, groupings, views and exports they offer, and which of these is current. The helpers
 * imported here build the entries, and where a list needs more than they give, the result is
 * spread and extended. Nothing is queried or evaluated in this module: clauses are arrays, and
 * conditions and field paths are strings for whoever reads the settings. Entries that differ by
 * user come in pairs, one for clients and one for others, told apart by their `available`
 * expression.
 */
import { group, inState, option, SEARCH_BAR, set, ofThisMonth, VIEW } from '../data/list-settings.ts';

/** To a client a trip is confirmed until the taxi arrives, whatever the office knows. */
const FOR_CLIENTS = { expr: 'this.user.isCliente' };
/**
 * The exact opposite of FOR_CLIENTS, so for one user just one of a pair such as `estado` and
 * `estadoUser` is available. Change both together, or a user gets both entries or neither. The
 * expression is text, so the type checker won't notice when `isCliente` is renamed.
 */
const FOR_OTHERS = { expr: '!this.user.isCliente' };
/**
 * Both ends count: between(4, 7) takes in 4, 5, 6 and 7. The clients' ranges therefore have to
 * meet without overlapping: 1 to 4 is confirmed and 5 to 7 under way, so a trip in state 4 is
 * confirmed to its client while others find it under way.
 */
const between = (first: number, last: number) => ({
  AND: [
    ['servicio.estado', '>=', first],
    ['servicio.estado', '<=', last],
  ],
});

/** What everybody's trips list starts with. */
export const tripListSettings = {
  search: {
    current: 'cache',
    toggleable: true,
    values: {
      pendientes: inState('pendientes', 'estado.Pendiente', 0, ['servicio.estado', '=', 0]),
      confirmados: {
        ...inState('confirmados', 'estado.Confirmado', 1, ['servicio.estado', '=', 1]),
        available: FOR_OTHERS,
      },
      enCurso: { ...inState('enCurso', 'estado.En curso', 7, between(4, 7)), available: FOR_OTHERS },
      confirmadosUser: {
        ...inState('confirmadosUser', 'estado.Confirmado', 1, between(1, 4)),
        available: FOR_CLIENTS,
      },
      enCursoUser: { ...inState('enCursoUser', 'estado.En curso', 7, between(5, 7)), available: FOR_CLIENTS },
      realizados: inState('realizados', 'estado.Realizado', 8, ['servicio.estado', '=', 8]),
      cancelados: inState('cancelados', 'listSettings.cancelado', 10, ['servicio.estado', '>', 8]),
      sinPagar: {
        name: 'sinPagar',
        label: 'listSettings.sinPagar',
        icon: { tipo: 'icono', value: 'assets/icon/cash-outline.svg', color: 'danger' },
        search: {
          info: 'listSettings.infoSinPagar',
          clauses: {
            AND: [
              ['servicio.estado', '=', 8],
              ['prestacion.pagada', '=', 0],
              ['prestacion.importe', '>', 0],
            ],
          },
        },
      },
      facturables: {
        name: 'facturables',
        label: 'listSettings.facturables',
        icon: { tipo: 'icono', value: 'assets/icon/invoice.svg', color: 'primary' },
        search: {
          info: 'listSettings.infoFacturables',
          clauses: {
            AND: [
              ['servicio.estado', '>=', 8],
              ['servicio.cliente.idEmpresa', 'is not', null],
              ['prestacion.importe', '>', 0],
              ['prestacion.cargoPasajero', '=', 0],
              ['prestacion.idDetalleFactura', 'is', null],
            ],
          },
        },
      },
    },
    filter: {
      ...SEARCH_BAR,
      pipe: {
        numero: set('listSettings.numero', 'servicio.idreg'),
        cliente: set(
          'empresas.cliente',
          'servicio.cliente?.user?.nombre_apellidos,servicio.cliente?.user?.telefono,servicio.cliente?.user?.email,servicio.cliente?.empresa?.razonSocial,servicio.cliente?.empresa?.codigo',
        ),
        pasajeros: set(
          'generic.pasajeros',
          'pasajeros|.persona?.nombre_apellidos,pasajeros|.persona?.telefono,pasajeros|.persona?.email',
        ),
        direcciones: set(
          'mis-direcciones.listTitle',
          'servicio.recogidaUbicacion?.direccion,servicio.destinoUbicacion?.direccion',
        ),
        conductor: set(
          'conductor.conductor',
          'proveedor?.alias,proveedor?.user?.nombre_apellidos,proveedor?.user?.telefono,proveedor?.user?.email',
        ),
        vehiculo: set('generic.vehiculo', 'vehiculo?.matricula'),
      },
    },
  },
  group: {
    current: 'diaRecogida',
    visible: true,
    values: {
      diaRecogida: group('diaRecogida', 'listSettings.diaRecogida', 'diaRecogida'),
      estado: {
        ...group('estado', 'listSettings.estado', 'servicio.estado'),
        available: FOR_OTHERS,
      },
      estadoUser: {
        ...group('estadoUser', 'listSettings.estado', 'servicio.estadoUser'),
        available: FOR_CLIENTS,
      },
      conductor: group('conductor', 'conductor.conductor', 'idProveedor', 'proveedor?.alias'),
    },
  },
  view: {
    current: 'list',
    visible: true,
    values: {
      list: { name: 'list', label: 'listSettings.vistaLista' },
      card: {
        name: 'card',
        label: 'listSettings.vistaTarjetas',
        options: {
          pasajero: option('reservar.pasajero'),
          direcciones: option('mis-direcciones.listTitle'),
          conductor: option('conductor.conductor'),
        },
      },
    },
  },
  print: {
    visible: true,
    values: {
      excel: { name: 'excel', label: 'servicios.exportarExcel', icon: { value: 'print-outline' } },
    },
  },
};

/**
 * Builds the search for quotes in a single state. quotes('aceptados', 2) is labelled
 * 'presupuestosListSettings.aceptados', explained by 'presupuestosListSettings.aceptadosInfo' and
 * matches where `estado` is 2.
 */
const quotes = (name: string, estado: number) => {
  // The text keys are put together from the name, so a search for a full key won't find it here,
  // and renaming a state changes both its label and its info key.
  const label = `presupuestosListSettings.${name}`;
  // A quote has its state on itself, hence plain `estado` and not `servicio.estado` as for trips.
  // `search` is taken out because it has to be rebuilt below.
  const { search, ...entry } = inState(name, label, estado, ['estado', '=', estado]);
  // The order matters: `info` comes last to win over one that `search` may already have. Without
  // spreading `search` first, its other fields would be lost.
  return { ...entry, search: { ...search, info: `${label}Info` } };
};
/**
 * Here the name is only the end of the label's key and may differ from the filter's own: `numero`
 * is labelled by 'numeroPresupuesto'. Several paths go into one string, separated by commas.
 */
const ofQuotes = (name: string, fields: string) => set(`presupuestosListSettings.${name}`, fields);

/** What everybody's quotes list starts with. */
export const quoteListSettings = {
  search: {
    current: 'presupuestosDelMes',
    toggleable: false,
    values: {
      currentMonth: {
        name: 'presupuestosDelMes',
        label: 'listSettings.mesActual',
        search: { info: 'listSettings.infoMesActual', clauses: { expr: ofThisMonth('emision') } },
      },
      pendientesEmision: quotes('pendientesEmision', 0),
      pendientesAceptar: quotes('pendientesAceptar', 1),
      aceptados: quotes('aceptados', 2),
      rechazados: quotes('rechazados', 3),
      cancelados: quotes('cancelados', 4),
    },
    filter: {
      ...SEARCH_BAR,
      pipe: {
        numero: ofQuotes('numeroPresupuesto', 'numero'),
        nombre: ofQuotes('clienteFilterNombreApellidos', 'cliente?.user?.nombre_apellidos'),
        contacto: ofQuotes('clienteFilterEmailTel', 'cliente?.user?.email,cliente?.user?.telefono'),
        empresa: ofQuotes('clienteFilterRazonSocial', 'cliente?.empresa?.razonSocial'),
        codigo: ofQuotes('clienteFilterCodigo', 'cliente?.empresa?.codigo'),
      },
    },
  },
  group: {
    current: 'mesEmision',
    visible: true,
    values: {
      mesEmision: group('mesEmision', 'presupuestosListSettings.mesEmision', 'mesEmision', 'emision'),
      mesVencimiento: group(
        'mesVencimiento',
        'presupuestosListSettings.mesVencimiento',
        'mesVencimiento',
        'vencimiento',
      ),
      estado: group('estado', 'listSettings.estado', 'estado'),
    },
  },
  view: VIEW,
  print: { visible: false, values: {} },
};
