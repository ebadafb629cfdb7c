import type { Route, Routes } from '@angular/router';
import { FACTURA_DE_COBRO, FACTURA_DE_PAGO } from '@core/constants/invoices';
import { page } from '@core/pages/routes';

/** One side of the invoices, everybody's or the user's own; each list has rows of its own. */
const lista = (path: string, tipo: number, propios = false): Route => {
  const route = page(path, () => import('./list/facturas-list.page'), [
    'facturas-list',
    () => import('./list/menu-facturas-list.component'),
  ]);
  return { ...route, data: { ...route.data, tipo, propios, queryKey: path } };
};

export const facturasRoutes: Routes = [
  lista('facturas-cobro', FACTURA_DE_COBRO),
  lista('facturas-pago', FACTURA_DE_PAGO),
  lista('mis-facturas-cliente-pago', FACTURA_DE_PAGO, true),
  lista('mis-facturas-cliente-cobro', FACTURA_DE_COBRO, true),
  lista('mis-facturas-proveedor-cobro', FACTURA_DE_COBRO, true),
  lista('mis-facturas-proveedor-pago', FACTURA_DE_PAGO, true),
  page('factura/:id', () => import('./detail/factura-detail.page'), [
    'factura-detail',
    () => import('./detail/menu-factura-detail.component'),
  ]),
  // Shown over whatever asks "what is to be billed?".
  page('prestaciones-pendientes', () => import('./prestaciones-pendientes.page')),
];
