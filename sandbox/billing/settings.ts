/*
 * Builds one constant object with the settings an invoice list opens with: searches, filter bar,
 * groupings, views and print entries. The two helpers below and the imported ones spell out the
 * repeated entry shapes. Where a section has a `current`, it names the entry chosen at first; for
 * the views that is the entry's `name`, `list-table`, and not its key `tabla`. The object is built
 * once on import, so importers share it and a change made in place reaches them all.
 */
import { group, inState, SEARCH_BAR, set, ofThisMonth } from '../data/list-settings.ts';

const print = (name: string, label: string, icon: string) => ({ name, label, icon: { value: icon } });
/**
 * One number serves both as the state's value and in its clause: `state('pagada', 3)` is labelled
 * `factura.pagada` and filters on `['estado', '=', 3]`.
 */
const state = (name: string, value: number) =>
  inState(name, `factura.${name}`, value, ['estado', '=', value]);

/** What everybody's invoices lists start with. */
export const invoiceListSettings = {
  search: {
    current: 'currentMonth',
    toggleable: false,
    values: {
      currentMonth: {
        name: 'currentMonth',
        label: 'listSettings.mesActual',
        search: {
          info: 'listSettings.infoMesActual',
          // Drafts wait for whoever made them, however long ago.
          clauses: { expr: `{ OR: [${ofThisMonth('DATE(emision)')}, ['estado', '=', 1]] }` },
        },
      },
      pendiente: state('pendiente', 1),
      emitida: state('emitida', 2),
      pagada: state('pagada', 3),
      impagada: state('impagada', 4),
    },
    filter: {
      ...SEARCH_BAR,
      pipe: {
        numero: set('listSettings.numero', 'interno?,numero'),
        fechas: set('facturas.fechaEmision', 'emision,vencimiento'),
        entidad: set('empresas.cliente', 'entidad?.razonSocial,entidad?.codigo'),
      },
    },
  },
  group: {
    current: 'mesVencimiento',
    visible: true,
    values: {
      mesVencimiento: group('mesVencimiento', 'facturas.fechaVencimiento', 'mesVencimiento', 'vencimiento'),
      estado: group('estado', 'listSettings.estado', 'estado'),
    },
  },
  view: {
    current: 'list-table',
    visible: true,
    values: {
      items: { name: 'list-items', label: 'listSettings.vistaLista' },
      tabla: { name: 'list-table', label: 'listSettings.vistaTabla' },
    },
  },
  print: {
    visible: true,
    values: {
      emitir: print('emitir', 'facturas.emitirFacturas', 'paper-plane-outline'),
      lista: print('lista', 'facturas.printList', 'print-outline'),
      iva: print('iva', 'facturas.printIva', 'print-outline'),
      m347: print('m347', 'facturas.printModelo347', 'print-outline'),
    },
  },
};
