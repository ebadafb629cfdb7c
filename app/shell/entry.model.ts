import type { Params } from '@angular/router';
import type { UserService } from '@core/auth/user.service';

/** One way into a part of the console: an item of the main menu or a tile of the home screen. */
export interface Entry {
  id: string;
  /** Translation key, or the text itself where it is the same in every language. */
  label: string;
  /** An icon's name, or the path of a picture. */
  icon: string;
  route: string;
  queryParams?: Params;
  permission?: string;
  /** A condition on the user beside the permission. */
  when?: (user: UserService) => boolean | undefined;
}

export const isOffered = ({ permission, when }: Entry, user: UserService): boolean =>
  (!permission || user.hasPermission(permission)) && (!when || !!when(user));
