import { inject } from '@angular/core';
import { AuthService } from './auth.service';

/** Opens a route to whoever is signed in, or can be again without typing anything. */
export const canNavigateGuard = (): Promise<boolean> => inject(AuthService).canNavigate();
