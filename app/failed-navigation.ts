import { Injectable } from '@angular/core';
import { type NavigationError, RedirectCommand } from '@angular/router';
import { AbstractBaseClass } from '@core/base/abstract-base-class';

const NO_SUCH_PAGE = 4002;

/** What becomes of a way that leads nowhere. */
@Injectable({ providedIn: 'root' })
export class FailedNavigation extends AbstractBaseClass {
  answer({ error }: NavigationError): RedirectCommand | undefined {
    const { code, message = '' } = (error ?? {}) as { code?: number; message?: string };
    if (code !== NO_SUCH_PAGE) {
      // The browser's words for code that could not be fetched differ, but for one.
      const isUnreachable = /import/i.test(message);
      void this.showAlert({
        header: 'common.error',
        message: isUnreachable ? 'api.noAnswer' : 'common.unexpectedError',
      });
      return undefined;
    }
    // An address without a page leaves the screen as it is. Where there is none yet, the way leads home.
    if (this.router.navigated) return undefined;
    return new RedirectCommand(this.router.parseUrl('/home'), { replaceUrl: true });
  }
}
