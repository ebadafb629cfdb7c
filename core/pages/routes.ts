import { reflectComponentType, type Type } from '@angular/core';
import type { Route } from '@angular/router';
import { endMenu } from './menu/end-menu';
import { canDeactivateUnsavedChanges } from './unsaved-changes.guard';

/** A file that exports one component. */
type File = () => Promise<object>;

/** A page's side menu: the name that the page has for it, and its file. */
type Menu = readonly [id: string, file: File];

const isComponent = (value: unknown): value is Type<unknown> =>
  typeof value === 'function' && !!reflectComponentType(value as Type<unknown>);

const componentOf = (file: File) => async (): Promise<Type<unknown>> =>
  Object.values(await file()).find(isComponent) as Type<unknown>;

/**
 * `page('areas', () => import('./list/areas-list.page'))`, where needed with its side menu and with data that the page
 * finds in its route. Nobody leaves it by mistake with something typed.
 */
export const page = (path: string, file: File, menu?: Menu | null, data?: Route['data']): Route => ({
  path,
  loadComponent: componentOf(file),
  canDeactivate: [canDeactivateUnsavedChanges],
  // The same page for somebody else is left, too.
  runGuardsAndResolvers: 'paramsOrQueryParamsChange',
  data: { ...(menu && endMenu(menu[0], componentOf(menu[1]))), ...data },
});
