/*
 * Holds the starting settings of the commission and collaboration lists: searches, filters,
 * groupings, view and printing. Both share the periods in MONTHS, and commissions add two searches
 * by billing state. In search and group, current has to be a key of the values beside it, so
 * renaming an entry means changing current too.
 */
import { group, SEARCH_BAR, set, ofThisMonth, VIEW } from '../data/list-settings.ts';
import { dayText } from '../../core/util/timestamp.ts';

/**
 * Counts back in steps of 86,400,000 milliseconds, one day of 24 hours, and returns the day as
 * text. On 31 March, 30 days ago gives 1 March.
 */
const daysAgo = (days: number) => dayText(new Date(Date.now() - days * 86_400_000));

/**
 * Built once, when the module is loaded, so the limit of the last 30 days is worked out at that
 * moment. Each entry's key repeats its name.
 */
const MONTHS = {
  currentMonth: {
    name: 'currentMonth',
    label: 'listSettings.mesActual',
    search: { info: 'listSettings.infoMesActual', clauses: { expr: ofThisMonth('DATE(created)') } },
  },
  ultimos30: {
    name: 'ultimos30',
    label: 'listSettings.ultimos30Dias',
    search: { info: 'listSettings.infoUltimos30Dias', clauses: ['DATE(created)', '>=', daysAgo(30)] },
  },
};

/**
 * Both states rest on one column: 'is' null finds commissions without an invoice line, 'is not'
 * null those that have one. The label also serves as the search's info text.
 */
const billed = (name: string, label: string, operator: string) => ({
  name,
  label,
  search: { info: label, clauses: ['idDetalleFactura', operator, null] },
});

/** What everybody's list of commissions starts with. */
export const commissionListSettings = {
  search: {
    current: 'currentMonth',
    visible: true,
    toggleable: false,
    values: {
      ...MONTHS,
      pendientes: billed('pendientes', 'search_servicio.pendiente_facturar', 'is'),
      facturadas: billed('facturadas', 'search_servicio.facturado', 'is not'),
    },
    filter: {
      ...SEARCH_BAR,
      pipe: {
        servicio: set('colaboracionesListSettings.idServicio', 'prestacion.idServicio'),
        emisora: set('comisionesListSettings.empresaEmisora', 'empresaEmisora?.razonSocial'),
        receptora: set('comisionesListSettings.empresaReceptora', 'empresaReceptora.razonSocial'),
      },
    },
  },
  group: {
    current: 'empresaReceptora',
    visible: true,
    values: {
      mesCreacion: group('mesCreacion', 'colaboracionesListSettings.mesCreacion', 'mesCreacion', 'created'),
      tipoComision: group('tipoComision', 'comisiones.tipo', 'tipo'),
      formaPago: group('formaPago', 'generic.formaPago', 'prestacion?.idPayment'),
      numeroFactura: group('numeroFactura', 'facturas.factura', 'detalleFactura?.factura?.numero'),
      empresaEmisora: group(
        'empresaEmisora',
        'comisionesListSettings.empresaEmisora',
        'empresaEmisora?.razonSocial',
      ),
      empresaReceptora: group(
        'empresaReceptora',
        'comisionesListSettings.empresaReceptora',
        'empresaReceptora?.razonSocial',
      ),
    },
  },
  view: VIEW,
  print: {
    visible: true,
    values: {
      excel: { name: 'excel', label: 'comisiones.exportarExcel', icon: { value: 'download-outline' } },
    },
  },
};

/** What everybody's list of collaborations starts with. */
export const collaborationListSettings = {
  search: {
    current: 'currentMonth',
    visible: true,
    toggleable: false,
    values: MONTHS,
    filter: {
      ...SEARCH_BAR,
      pipe: {
        flota: set('colaboracionesListSettings.flota', 'flota'),
        servicio: set('colaboracionesListSettings.idServicio', 'prestacion.idServicio'),
      },
    },
  },
  group: {
    current: 'mesCreacion',
    visible: true,
    values: {
      mesCreacion: group('mesCreacion', 'colaboracionesListSettings.mesCreacion', 'mesCreacion', 'created'),
      flota: group('flota', 'colaboracionesListSettings.flota', 'flota'),
    },
  },
  view: VIEW,
  print: { visible: false, values: {} },
};
