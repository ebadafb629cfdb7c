import { Component, inject } from '@angular/core';
import { hasPage } from '@app/shell/entry.model';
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
      setVisible: () => this.offers('permissions') && (!this.isOfSuper || this.user.isDeveloper),
    },
    {
      label: 'turnos.listTitle',
      icon: 'assets/icon/turnos.svg',
      do: () => this.executeAction('goToTurnos'),
      setVisible: () => this.offers('turnos') && !!this.row?.esConductor,
    },
  ];

  private get isOfSuper(): boolean {
    return this.row?.user?.idAbstractRole === ROLE_SUPER;
  }

  /** Of a stored record that isn't deleted. */
  private offers(route: string): boolean {
    return !!this.row && !this.isNew && !this.isLocked && hasPage(this.router.config, route);
  }
}
