/*
 * Offers printing, e-mailing and the way to the commissions for the invoice on screen. Choosing an
 * entry hands the name of its action to executeAction of the base class, and a condition of its
 * own decides whether the entry is offered.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Factura } from '../factura.model';
import { FacturasService } from '../facturas.service';

/** What can be done with an invoice that is stored. */
@Component({
  selector: 'app-menu-factura-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" />`,
})
export class MenuFacturaDetailComponent extends AbstractMenuComponent<Factura> {
  override readonly service = inject(FacturasService);

  override actions: MenuActionItem[] = [
    this.entry('print.imprimir', 'print-outline', 'imprimirFactura', () => true),
    this.entry(
      'enviarFacturaPorEmail',
      'mail-outline',
      'enviarFacturaPorEmail',
      () => this.user.isAdminOrSuper,
    ),
    this.entry('verComisiones', 'assets/icon/commission.svg', 'goToComisiones', () => this.user.isFlota),
  ];

  private entry(text: string, icon: string, action: string, isOffered: () => boolean): MenuActionItem {
    return {
      label: `facturas.${text}`,
      icon,
      do: () => this.executeAction(action),
      // The row and the user are read when this runs, not when the entries are built, so an
      // invoice that loads later still counts. Without a row, or with a new one, no entry shows.
      setVisible: () => !!this.row && !this.isNew && isOffered(),
    };
  }
}
