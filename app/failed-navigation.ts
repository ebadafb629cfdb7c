import { ErrorHandler, inject, Injectable, Injector } from '@angular/core';
import { type NavigationError, RedirectCommand } from '@angular/router';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { clientStart } from '@core/plugins/client-start';
import { showStartFailure } from './start-failure';

const NO_SUCH_PAGE = 4002;
const LOOK_FOR_MS = 5_000;

/** The browsers' words for code that could not be fetched differ, but for one. */
const isUnreachable = (error: unknown): boolean =>
  /\bimport(ed|ing)\b/i.test((error as Error | undefined)?.message ?? '');

const MAIN = 'script[src^="main"]';
const mainOf = (page: Document) => page.querySelector(MAIN)?.getAttribute('src');

/** Whether the server has another build by now: the files of this one are gone. */
async function isReplaced(): Promise<boolean> {
  try {
    const answer = await fetch('index.html', { cache: 'no-store', signal: AbortSignal.timeout(LOOK_FOR_MS) });
    const newest = answer.ok && mainOf(new DOMParser().parseFromString(await answer.text(), 'text/html'));
    return !!newest && newest !== mainOf(document);
  } catch {
    return false;
  }
}

/** What becomes of a way that leads nowhere. */
@Injectable({ providedIn: 'root' })
export class FailedNavigation extends AbstractBaseClass {
  answer({ error }: NavigationError): RedirectCommand | undefined {
    if ((error as { code?: number } | undefined)?.code !== NO_SUCH_PAGE) {
      // Behind the first page there is none to go on with.
      if (!this.router.navigated) clientStart()?.failed?.();
      void this.tell(error).then((told) => told || this.router.navigated || showStartFailure());
      return undefined;
    }
    // An address without a page leaves the screen as it is. Where there is none yet, the way leads home.
    if (this.router.navigated) return undefined;
    return new RedirectCommand(this.router.parseUrl('/home'), { replaceUrl: true });
  }

  /** False when not even that could be shown. */
  async tell(error: unknown): Promise<boolean> {
    const isMissing = isUnreachable(error);
    if (isMissing && (await isReplaced())) return this.offerNewVersion();
    return this.showAlert({
      header: 'common.error',
      message: isMissing ? 'api.noAnswer' : 'common.unexpectedError',
    });
  }

  /** Whoever needs a page that hasn't been loaded yet can only go on with the new version. */
  private async offerNewVersion(): Promise<true> {
    const question = { header: 'version-control.newVersion', message: 'version-control.askReload' };
    const isWanted = await this.showAlert({ ...question, YesNo: true });
    if (isWanted && (await globalThis.mayLeave?.()) !== false) location.reload();
    return true;
  }
}

/** A window whose code could not be fetched stays away: whoever asked for it hears why. */
@Injectable()
export class UncaughtErrors extends ErrorHandler {
  private readonly injector = inject(Injector);

  override handleError(error: unknown): void {
    super.handleError(error);
    if (isUnreachable(error)) void this.injector.get(FailedNavigation).tell(error);
  }
}
