import type { Injector } from '@angular/core';
import { pause } from '@core/util/pause';
import { MenuController } from '@ionic/angular';
import { SideMenu } from './side-menu.component';

const ATTEMPTS = 20;

/** Closes the main menu. The kit ignores this while it is still opening, so it is asked again. */
export async function closeMainMenu(injector: Injector): Promise<void> {
  const menus = injector.get(MenuController);
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const isClosed = await menus.close('main').catch(() => false);
    if (isClosed || !document.querySelector('ion-menu.show-menu')) return;
    await pause(50);
  }
}

/** For what stands in a page's side menu: settles when the menu no longer lies over the page. */
export async function closeSideMenu(injector: Injector): Promise<void> {
  await injector.get(SideMenu, null)?.close();
}
