/*
 * Builds the menu of a client company: every item pairs a label and an icon with a rule for when
 * it is offered and an action to run by name. The rules are closures that read `row` and `user`
 * when they are called, so the items can be built once, before a company is loaded.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import { empresasClienteSchema } from '../empresas.schema';
import { administers } from '../shared/administers';
import { EmpresasService } from '../empresas.service';
import { esComisionista, type EmpresaForm } from '../reglas/cliente';

/** What hangs on a client company. */
@Component({
  selector: 'app-menu-empresa-cliente-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="ficha-cliente" />`,
})
export class MenuEmpresaClienteDetailComponent extends AbstractMenuComponent<EmpresaForm> {
  override readonly service = inject(EmpresasService);
  override readonly schema = empresasClienteSchema;

  override actions: MenuActionItem[] = [
    this.entry('goToPasajeros', 'generic.pasajeros', 'people', () => this.hasLinks),
    this.entry(
      'goToTarifas',
      'permissions.menu.tarifas',
      'assets/icon/tarifas.svg',
      () => !!this.row?.atributosCliente?.['usaTarifas'],
    ),
    this.entry(
      'navigatePresupuestosCliente',
      'presupuestos.presupuestosCliente',
      'document-text-outline',
      () => this.hasLinks && this.user.canFacturar && this.user.hasPermission('servicios.allowPresupuestos'),
    ),
    this.entry(
      'navigateFacturasCliente',
      'facturas.facturasCliente',
      'assets/icon/invoice.svg',
      () => this.hasLinks && this.user.canFacturar,
    ),
    this.entry(
      'navigateServiciosCliente',
      'servicios.serviciosCliente',
      'assets/icon/listado-servicios.svg',
      () => this.hasLinks,
    ),
    this.entry(
      'goToDireccionesCliente',
      'mis-direcciones.direcciones_del_cliente',
      'location',
      () => this.hasLinks,
    ),
    this.entry(
      'desvincularCodigoReferido',
      'generic.desvincularCodigoReferido',
      'qr-code-outline',
      () => !!this.row?.idReferido && this.unlinksCodes,
    ),
    this.entry(
      'goToComisionesCliente',
      'comisiones.comisiones',
      'assets/icon/commission.svg',
      () => !!this.row && esComisionista(this.row) && this.user.canFacturar,
    ),
  ];

  /**
   * Puts the shared conditions before the item's own: without a row, or for a company that is
   * still new, `isOffered` isn't even called. `name` is a plain string, so the compiler won't
   * notice when the action it stands for is renamed.
   */
  private entry(name: string, label: string, icon: string, isOffered: () => boolean): MenuActionItem {
    const setVisible = () => !!this.row && !this.isNew && isOffered();
    return { label, icon, setVisible, do: () => this.executeAction(name) };
  }

  /** Trips, invoices and the like belong to a link: without any there is nothing to open. */
  private get hasLinks(): boolean {
    // A missing list and an empty one both give false. The company's own link, without a person,
    // counts as well, so a company with no people can still have these items.
    return !!this.row?.clientes?.length;
  }
  /**
   * Staff may do so in any company; for others `administers` decides, given this company's id.
   */
  private get unlinksCodes(): boolean {
    const { user, row } = this;
    return user.isStaff || administers(user, row?.idreg);
  }
}
