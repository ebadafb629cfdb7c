import type { Type } from '@angular/core';
import type { Route, Routes } from '@angular/router';

/** The side menu of a list or record page, at its end side. */
interface EndMenu {
  /** The page names it in its `menuId`. */
  id: string;
  load: () => Promise<Type<unknown>>;
}

/**
 * Declares a page's side menu beside its route, so that the page's frame finds it also where the page stands inside
 * another screen:
 *
 *     { path: 'usuarios', loadComponent: …, data: endMenu('usuarios-list', () => import('./menus/…').then(…)) }
 */
export const endMenu = (id: string, load: EndMenu['load']): NonNullable<Route['data']> => ({
  endMenu: { id, load } satisfies EndMenu,
});

export function findEndMenu(routes: Routes, id: string): EndMenu | undefined {
  for (const { data, children } of routes) {
    const own = data?.['endMenu'] as EndMenu | undefined;
    const found = own?.id === id ? own : findEndMenu(children ?? [], id);
    if (found) return found;
  }
  return undefined;
}
