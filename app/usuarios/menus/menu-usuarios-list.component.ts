/*
 * Binds the shared menu behaviour to the users service and to the settings key of this list, and
 * passes itself to `menu-frame` for drawing; it defines no actions of its own.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Usuario } from '../usuario.model';
import { UsuariosService } from '../usuarios.service';

/** The side menu of the users list. */
@Component({
  selector: 'app-menu-usuarios-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="usuarios" />`,
})
export class MenuUsuariosListComponent extends AbstractMenuComponent<Usuario> {
  override readonly service = inject(UsuariosService);
  override readonly settingsKey = 'usuariosListSettings';
}
