import type { Params, Routes } from '@angular/router';
import type { UserService } from '@core/auth/user.service';

/** One way into a part of the console: an item of the main menu or a tile of the home screen. */
export interface Entry {
  id: string;
  /** Translation key, or the text itself where it is the same in every language. */
  label: string;
  /** An icon's name, or the path of a picture. */
  icon: string;
  /** The entry is offered only when the console has a page here. */
  route: string;
  queryParams?: Params;
  permission?: string;
  /** A condition on the user beside the permission. */
  when?: (user: UserService) => boolean | undefined;
}

export const isOffered = ({ route, permission, when }: Entry, routes: Routes, user: UserService): boolean =>
  hasPage(routes, route) && (!permission || user.hasPermission(permission)) && (!when || !!when(user));

/** Asked for every entry at every check, of a table that doesn't change. */
const answers = new WeakMap<Routes, Map<string, boolean>>();

/** Whether the router's table holds a page for an address. */
export function hasPage(routes: Routes, address: string): boolean {
  const known = answers.get(routes) ?? new Map<string, boolean>();
  answers.set(routes, known);
  let answer = known.get(address);
  if (answer === undefined) known.set(address, (answer = findPage(routes, address)));
  return answer;
}

function findPage(routes: Routes, address: string): boolean {
  const segments = address.split('/').filter(Boolean);
  return routes.some(({ path = '', children, redirectTo }) => {
    const pieces = path.split('/').filter(Boolean);
    const fits = pieces.every((piece, index) =>
      piece.startsWith(':') ? index < segments.length : piece === segments[index],
    );
    if (!fits || redirectTo !== undefined) return false;
    return (
      pieces.length === segments.length || findPage(children ?? [], segments.slice(pieces.length).join('/'))
    );
  });
}
