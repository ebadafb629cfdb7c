import { Component, inject } from '@angular/core';
import { hasPage } from '@app/shell/entry.model';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import { empresasClienteSchema } from '../empresas.schema';
import { administers } from '../shared/administers';
import { EmpresasService } from '../empresas.service';
import { esComisionista, type EmpresaForm } from '../reglas/cliente';

/** What hangs on a client company. Entries that lead to another feature are there when it is. */
@Component({
  selector: 'app-menu-empresa-cliente-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="ficha-cliente" />`,
})
export class MenuEmpresaClienteDetailComponent extends AbstractMenuComponent<EmpresaForm> {
  override readonly service = inject(EmpresasService);
  override readonly schema = empresasClienteSchema;

  override actions: MenuActionItem[] = [
    this.entry('goToPasajeros', 'generic.pasajeros', 'people', 'mi-perfil/personas', () => this.hasLinks),
    this.entry(
      'goToTarifas',
      'permissions.menu.tarifas',
      'assets/icon/tarifas.svg',
      'precios-tarifas',
      () => !!this.row?.atributosCliente?.['usaTarifas'],
    ),
    this.entry(
      'navigatePresupuestosCliente',
      'presupuestos.presupuestosCliente',
      'document-text-outline',
      'presupuestos',
      () => this.hasLinks && this.user.canFacturar && this.user.hasPermission('servicios.allowPresupuestos'),
    ),
    this.entry(
      'navigateFacturasCliente',
      'facturas.facturasCliente',
      'assets/icon/invoice.svg',
      'facturas-pago',
      () => this.hasLinks && this.user.canFacturar,
    ),
    this.entry(
      'navigateServiciosCliente',
      'servicios.serviciosCliente',
      'assets/icon/listado-servicios.svg',
      'servicios',
      () => this.hasLinks,
    ),
    this.entry(
      'goToDireccionesCliente',
      'mis-direcciones.direcciones_del_cliente',
      'location',
      'mi-perfil/mis-direcciones',
      () => this.hasLinks,
    ),
    this.entry(
      'desvincularCodigoReferido',
      'generic.desvincularCodigoReferido',
      'qr-code-outline',
      null,
      () => !!this.row?.idReferido && this.unlinksCodes,
    ),
    this.entry(
      'goToComisionesCliente',
      'comisiones.comisiones',
      'assets/icon/commission.svg',
      'comisiones',
      () => !!this.row && esComisionista(this.row) && this.user.canFacturar,
    ),
  ];

  private entry(
    name: string,
    label: string,
    icon: string,
    route: string | null,
    isOffered: () => boolean,
  ): MenuActionItem {
    const setVisible = () =>
      !!this.row && !this.isNew && (!route || hasPage(this.router.config, route)) && isOffered();
    return { label, icon, setVisible, do: () => this.executeAction(name) };
  }

  /** Trips, invoices and the like belong to a link: without any there is nothing to open. */
  private get hasLinks(): boolean {
    return !!this.row?.clientes?.length;
  }
  private get unlinksCodes(): boolean {
    const { user, row } = this;
    return user.isAdminOrSuper || user.isCallCenter || administers(user, row?.idreg);
  }
}
