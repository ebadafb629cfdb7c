/*
 * Offers the creation of invoices from the menu of an invoice list. The three actions come from
 * one builder, nuevaFactura, which ties an invoice type to the side it belongs to. Whether an
 * action shows depends on the page the menu belongs to and on the user, and is worked out when
 * setVisible is called.
 */
import { Component, inject } from '@angular/core';
import {
  FACTURA_DE_COBRO,
  TIPO_FACTURA_APP_PROVEEDOR,
  TIPO_FACTURA_PROVEEDOR_APP,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Factura } from '../factura.model';
import { FacturasService } from '../facturas.service';

/** New invoices of the list's own side, and the settings of the list. */
@Component({
  selector: 'app-menu-facturas-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" [estadoColor]="estado" />`,
})
export class MenuFacturasListComponent extends AbstractMenuComponent<Factura> {
  override readonly service = inject(FacturasService);
  override readonly settingsKey = 'facturasListSettings';
  /**
   * An arrow function, so that it keeps its `this` when the menu frame calls it through the input.
   */
  readonly estado = (estado: unknown) => this.service.estadoColorFactura(estado);

  override actions: MenuActionItem[] = [
    this.nuevaFactura('nuevaFacturaCliente', TIPO_FACTURA_PROVEEDOR_CLIENTE, true),
    this.nuevaFactura('nuevaFacturaConductorCliente', TIPO_FACTURA_APP_PROVEEDOR, true),
    this.nuevaFactura('nuevaFacturaProveedor', TIPO_FACTURA_PROVEEDOR_APP, false),
  ];

  private nuevaFactura(name: string, tipo: number, isCollected: boolean): MenuActionItem {
    return {
      label: `facturas.${name}`,
      icon: 'add',
      do: () => this.executeAction('crearFactura', tipo),
      setVisible: () => {
        const { user } = this;
        const list = this.page as { tipo?: number; propios?: boolean } | undefined;
        // Invoices from supplier to client are open to anyone with the permission below; the other
        // two types need a super user or a supervisor.
        const isForAll = tipo === TIPO_FACTURA_PROVEEDOR_CLIENTE || user.isSuper || user.isSupervisor;
        // A list of any other tipo counts as the paid side: there the comparison gives false,
        // which equals isCollected for nuevaFacturaProveedor alone.
        const isOfSide = (list?.tipo === FACTURA_DE_COBRO) === isCollected;
        return !!list && !list.propios && isOfSide && isForAll && user.hasPermission('facturas.post');
      },
    };
  }
}
