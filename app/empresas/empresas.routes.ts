import type { Route, Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const cliente = () => import('./cliente/empresa-cliente-detail.page');

/** The list of companies under one of its uses, each with rows of its own. */
const list = (path: string, use: string, data?: Route['data']): Route =>
  page(path, () => import('./list/empresas-list.page'), null, { use, queryKey: use, ...data });

export const empresasRoutes: Routes = [
  list('clientes', 'clientes'),
  list('abonados', 'abonados', {
    title: 'generic.abonados',
    filter: ['atributosCliente.usaTarifas', '=', 1],
  }),
  page('cliente/:id', cliente, [
    'empresa-cliente-detail',
    () => import('./cliente/menu-empresa-cliente-detail.component'),
  ]),
  list('proveedores', 'proveedores'),
  page('proveedor/:id', () => import('./proveedor/empresa-proveedor-detail.page')),
  // Shown over whatever asks "which company?".
  page('empresas-selector', () => import('./list/empresas-list.page')),
  // The companies in whose name the signed-in client is billed.
  list('mi-perfil/mis-datos-facturacion', 'facturacion', { queryKey: 'misDatosFacturacion' }),
  page('mi-perfil/mis-datos-facturacion/:id', cliente),
];
