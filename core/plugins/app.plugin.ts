/*
 * Passes a phone's application events on to the rest of the client. Construction asks the device
 * whether it is a real phone and only then registers the handlers: two feed the subjects, the
 * third decides on the back button whether to quit. The subjects replay nothing, so a subscriber
 * misses what came before it subscribed.
 */
import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { Subject } from 'rxjs';
import { nativePlugin } from './native-host';
import { wrapperOf } from './platform-wrapper';

export interface AppState {
  isActive: boolean;
}

interface AppEvents {
  addListener(event: 'appStateChange', handler: (state: AppState) => void): void;
  addListener(event: 'appUrlOpen', handler: (event: { url: string }) => void): void;
  addListener(event: 'backButton', handler: (event: { canGoBack: boolean }) => void): void;
}

/** The application's own state: in front or not, opened by an address, and quitting. */
@Injectable({ providedIn: 'root' })
export class AppPlugin extends wrapperOf('AppPlugin') {
  private readonly router = inject(Router);

  /** Both speak on real phones only; elsewhere ask `getState()`. */
  readonly stateChangedSubject = new Subject<AppState>();
  readonly appUrlOpenSubject = new Subject<{ url: string }>();

  constructor() {
    super();
    this.device.isRealPhone.then(
      (isPhone) => isPhone && this.listen(),
      () => undefined,
    );
  }

  get isActive(): Promise<boolean> {
    // Off a real phone this answers true without asking getState().
    return this.device.isRealPhone.then(async (isPhone) => !isPhone || (await this.getState()).isActive);
  }

  private listen() {
    const app = nativePlugin<AppEvents>('App');
    app?.addListener?.('appStateChange', (state) => this.stateChangedSubject.next(state));
    app?.addListener?.('appUrlOpen', (event) => this.appUrlOpenSubject.next(event));
    app?.addListener?.('backButton', ({ canGoBack }) => {
      // On '/flotas' with history left nothing happens here; '/home' quits even then, and so does
      // a page with no way back.
      if (!canGoBack || ['/home', '/login'].includes(this.router.url)) void this.exitApp();
    });
  }
}
