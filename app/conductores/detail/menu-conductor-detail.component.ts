/*
 * Offers the actions of one person's record. Each entry passes the name of an action to
 * `executeAction`, and its visibility is a function, so it follows the row as it is when asked.
 * Both entries need a stored, unlocked record.
 */
import { Component, inject } from '@angular/core';
import { ROLE_SUPER } from '@core/constants/roles';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Conductor } from '../conductor.model';
import { ConductoresService } from '../conductores.service';

@Component({
  selector: 'app-menu-conductor-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="ficha-conductor" />`,
})
export class MenuConductorDetailComponent extends AbstractMenuComponent<Conductor> {
  override readonly service = inject(ConductoresService);

  override actions: MenuActionItem[] = [
    {
      label: 'menu.permisos',
      icon: 'assets/icon/revisiones.svg',
      do: () => this.executeAction('goToPermissions'),
      // The permissions of somebody with ROLE_SUPER are offered to developers only; for other
      // roles an open record is enough.
      setVisible: () => this.isOpen && (!this.isOfSuper || this.user.isDeveloper),
    },
    {
      label: 'turnos.listTitle',
      icon: 'assets/icon/turnos.svg',
      do: () => this.executeAction('goToTurnos'),
      setVisible: () => this.isOpen && !!this.row?.esConductor,
    },
  ];

  private get isOfSuper(): boolean {
    // Without a row or user this is false, so `isOpen` has to be tested as well.
    return this.row?.user?.idAbstractRole === ROLE_SUPER;
  }

  /** A stored record that isn't deleted. */
  private get isOpen(): boolean {
    return !!this.row && !this.isNew && !this.isLocked;
  }
}
