import { inject, Injectable } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { UserService } from '@core/auth/user.service';

const HOME = '/home';
const pathOf = (url: string) => url.split('?')[0];

/** Whoever lives on quick requests begins there: once for each sign-in, unless they have gone elsewhere by then. */
@Injectable({ providedIn: 'root' })
export class QuickStart {
  private readonly router = inject(Router);
  private isDue = false;

  constructor() {
    const { router } = this;
    const user = inject(UserService);
    user.devicePermissionsChecked.subscribe(() => {
      // After a restart the dashboard is still on its way.
      const url = router.currentNavigation()?.extractedUrl.toString() ?? router.url;
      this.isDue = pathOf(url) === HOME && user.hasPermission('servicios.solicitudesRapidas');
    });
    router.events.subscribe((event) => {
      if (event instanceof NavigationEnd && pathOf(event.urlAfterRedirects) !== HOME) this.isDue = false;
    });
  }

  /** For the dashboard, as soon as it is in front: whether it gives way. */
  take(): boolean {
    const { isDue } = this;
    if (isDue) this.isDue = false;
    return isDue;
  }
}
