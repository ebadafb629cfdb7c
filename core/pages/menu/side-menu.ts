import type { Injector } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { MenuController } from '@ionic/angular';

const MAIN_MENU = 'main';

/**
 * A page's own side menu takes the place of the main menu while the page shows. Where the window has room for
 * the main menu beside every page, that one stays.
 */
export async function switchSideMenu(injector: Injector, menuId: string, shown: boolean): Promise<void> {
  const menus = injector.get(MenuController);
  void menus.enable(shown, menuId);
  const main = await menus.get(MAIN_MENU);
  const beside = main?.classList.contains('menu-pane-visible');
  if (shown ? !beside : injector.get(AuthService).isAuthenticated) await menus.enable(!shown, MAIN_MENU);
}

/** The window has changed its width under a page with a menu of its own: now there is room for both, or no more. */
export async function shareRoom(injector: Injector, beside: boolean): Promise<void> {
  const menus = injector.get(MenuController);
  const all = await menus.getMenus();
  if (all.some(({ side, disabled }) => side === 'end' && !disabled)) await menus.enable(beside, MAIN_MENU);
}

const PATIENCE = 20;

/** Closes the menu that is open. The kit ignores this while one is still opening, so it is asked again. */
export async function closeSideMenu(injector: Injector, menuId?: string): Promise<void> {
  const menus = injector.get(MenuController);
  for (let attempt = 0; attempt < PATIENCE; attempt++) {
    const isClosed = await menus.close(menuId).catch(() => false);
    if (isClosed || !document.querySelector('ion-menu.show-menu')) return;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}
