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

/** `page('areas', () => import('./list/areas-list.page'))` */
export const page = (path: string, file: File, menu?: Menu): Route => ({
  path,
  loadComponent: componentOf(file),
  ...(menu && { data: endMenu(menu[0], componentOf(menu[1])) }),
});

/** The page of one record, which nobody leaves by mistake with something typed: `recordPage('area/:id', …)`. */
export const recordPage = (path: string, file: File, menu?: Menu): Route => ({
  ...page(path, file, menu),
  canDeactivate: [canDeactivateUnsavedChanges],
});
