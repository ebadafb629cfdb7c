/*
 * Offers the actions of an account's record, each with its own condition for being visible. Two
 * getters carry most of these conditions: `isOpen` for what concerns the account itself,
 * `isServed` for what staff do for its clients. Choosing an entry hands its name to
 * `executeAction`.
 */
import { Component, inject } from '@angular/core';
import { ROLE_SUPER } from '@core/constants/roles';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Usuario } from '../usuario.model';
import { UsuariosService } from '../usuarios.service';

/** The side menu of an account's record. */
@Component({
  selector: 'app-menu-usuario-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="ficha-usuario" />`,
})
export class MenuUsuarioDetailComponent extends AbstractMenuComponent<Usuario> {
  override readonly service = inject(UsuariosService);

  override actions: MenuActionItem[] = [
    this.entry('goToPermissions', 'menu.permisos', 'assets/icon/revisiones.svg', () => {
      // The permissions of a super user's account are offered to developers only.
      return this.isOpen && (this.row?.idAbstractRole !== ROLE_SUPER || this.user.isDeveloper);
    }),
    this.entry('goToPasajeros', 'generic.pasajeros', 'people', () => this.isOpen),
    this.entry(
      'crearDatosFacturacion',
      'usuario.crearDatosFacturacion',
      'business',
      () => this.isOpen && this.user.canFacturar,
    ),
    this.entry(
      'desvincularCodigoReferido',
      'generic.desvincularCodigoReferido',
      'qr-code-outline',
      () => this.isOpen && !!this.row?.clientes?.some((link) => !link.idEmpresa && link.idReferido),
    ),
    this.entry(
      'navigateServiciosCliente',
      'menuServicio.historialCliente',
      'assets/icon/reserva.svg',
      () => this.isServed,
    ),
    this.entry(
      'navigatePresupuestosCliente',
      'presupuestos.presupuestosCliente',
      'document-text-outline',
      () => this.isServed && this.user.hasPermission('servicios.allowPresupuestos'),
    ),
    this.entry('addCuponUser', 'cuponesUsers.addNew', 'ticket-outline', () => this.isServed),
  ];

  /**
   * `setVisible` is a function, so `row` and `user` are read when it is called and not while the
   * list is built. `name` is what `executeAction` receives, so renaming an entry's first argument
   * changes what is executed.
   */
  private entry(name: string, label: string, icon: string, setVisible: () => boolean): MenuActionItem {
    return { label, icon, setVisible, do: () => this.executeAction(name) };
  }

  /** A stored account that isn't deleted. */
  private get isOpen(): boolean {
    return !!this.row && !this.isNew && !this.isLocked;
  }

  /** Staff work for the clients that the account stands for. */
  private get isServed(): boolean {
    // Doesn't ask for `isOpen`: a locked account that has clients keeps these entries. Missing or
    // empty `clientes` gives false.
    return this.user.isStaff && !!this.row?.clientes?.length;
  }
}
