import { inject, Injectable, NgZone } from '@angular/core';
import { catchError, EMPTY, exhaustMap, from, interval, Observable, Subscriber, switchMap } from 'rxjs';
import { goOnWith } from '@core/util/told';
import { OrvalenDesktopShell, OutsideWindow } from './desktop-shell';
import { nativePlugin } from './native-host';
import { PlatformWrapper } from './platform-wrapper';
import { openOutside } from './web/open-outside';

export interface BrowserStatusUpdate {
  status: 'navigate' | 'close';
  /** The window's address; empty on phones, which don't tell. */
  url?: string;
}

interface BrowserSide {
  open(options: { url: string }): Promise<void>;
  close(): Promise<void>;
  addListener(event: 'browserPageLoaded' | 'browserFinished', handler: () => void): unknown;
  removeAllListeners(): unknown;
}

const LOOK_EVERY_MS = 250;

/** An outside page, such as a payment gateway's, in a window of its own that can be watched and closed. */
@Injectable({ providedIn: 'root' })
export class InAppBrowserPlugin extends PlatformWrapper {
  protected override readonly className = 'InAppBrowserPlugin';
  private readonly zone = inject(NgZone);

  /** Changes only with what the window reports. */
  isOpened = false;

  async openWindow({ url, optionsWindow }: OutsideWindow): Promise<void> {
    this.debug('openWindow', url);
    const { platform } = await this.device.ready();
    if (this.isOpened) void this.close();
    if (this.device.isDesktopShell) {
      OrvalenDesktopShell.openWindow({ url, optionsWindow }).catch(goOnWith());
      return;
    }
    try {
      if (await this.device.isRealPhone) await this.native?.open?.({ url });
      else if (platform === 'web' && !openOutside(url).completed) throw new Error(`No web page: ${url}`);
    } catch (reason) {
      console.error('Browser.open => reason ', reason);
    }
  }

  /** Where the window goes, until it is closed. A plain browser tells nothing of other windows. */
  onStatusUpdate(): Observable<BrowserStatusUpdate> {
    return from(this.device.platformClass()).pipe(
      switchMap((platform) => {
        if (platform === 'phone') return this.watchPhone();
        return platform === 'desktop' ? this.watchDesktop() : new Observable<never>();
      }),
    );
  }

  async close(): Promise<boolean> {
    if (!this.isOpened) return false;
    if (this.device.isDesktopShell) {
      OrvalenDesktopShell.closeWindow().catch(goOnWith());
    } else if (await this.device.isRealPhone) {
      await this.native?.removeAllListeners?.();
      await this.native?.close?.();
    }
    return true;
  }

  private get native() {
    return nativePlugin<BrowserSide>('Browser');
  }

  private watchPhone(): Observable<BrowserStatusUpdate> {
    return new Observable((watcher) => {
      this.native?.addListener?.('browserPageLoaded', () => this.navigated(watcher, ''));
      this.native?.addListener?.('browserFinished', () => {
        this.closed(watcher);
        this.native?.removeAllListeners?.();
      });
    });
  }

  private watchDesktop(): Observable<BrowserStatusUpdate> {
    return new Observable((watcher) => {
      let last = '';
      // Asking four times a second must not redraw the screen four times a second.
      return this.zone.runOutsideAngular(() =>
        interval(LOOK_EVERY_MS)
          .pipe(exhaustMap(() => from(OrvalenDesktopShell.getUrl()).pipe(catchError(() => EMPTY))))
          .subscribe(({ url, isClosed }) => {
            if (isClosed) return this.zone.run(() => this.closed(watcher));
            if (url === last) return;
            last = url;
            this.zone.run(() => this.navigated(watcher, url));
          }),
      );
    });
  }

  private navigated(watcher: Subscriber<BrowserStatusUpdate>, url: string) {
    this.isOpened = true;
    watcher.next({ status: 'navigate', url });
  }

  private closed(watcher: Subscriber<BrowserStatusUpdate>) {
    this.isOpened = false;
    watcher.next({ status: 'close' });
    watcher.complete();
  }
}
