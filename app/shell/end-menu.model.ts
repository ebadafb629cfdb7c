import type { Type } from '@angular/core';
import type { Route, Routes } from '@angular/router';

/** The side menu of a list or record page, at the end side of the window. */
export interface EndMenu {
  /** The page names it in its `menuId`. */
  id: string;
  load: () => Promise<Type<unknown>>;
}

/**
 * Declares a page's side menu beside its route, so that the root screen has a place for it from the start
 * without importing it:
 *
 *     { path: 'usuarios', loadComponent: …, data: endMenu('usuarios-list', () => import('./menus/…').then(…)) }
 */
export const endMenu = (id: string, load: EndMenu['load']): NonNullable<Route['data']> => ({
  endMenu: { id, load } satisfies EndMenu,
});

export const endMenusOf = (routes: Routes): EndMenu[] =>
  routes.flatMap(({ data, children }) => [
    ...(data?.['endMenu'] ? [data['endMenu'] as EndMenu] : []),
    ...endMenusOf(children ?? []),
  ]);
