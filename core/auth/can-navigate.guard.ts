import { inject } from '@angular/core';
import type { CanActivateChildFn } from '@angular/router';
import { AuthService } from './auth.service';
import { UserService } from './user.service';

/** Opens a page to whoever has been let in, or can be without typing a password. */
export const canNavigateGuard: CanActivateChildFn = async (_route, { url }) => {
  const auth = inject(AuthService);
  const user = inject(UserService);
  if (auth.isAdmitted) return true;
  auth.wanted = url;
  return (await auth.canNavigate()) && user.validate('refresh');
};
