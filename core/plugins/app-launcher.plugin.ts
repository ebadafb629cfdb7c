import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** Hands an address to the system, which opens the application that knows it. */
@Injectable({ providedIn: 'root' })
export class AppLauncherPlugin extends wrapperOf('AppLauncherPlugin') {
  protected override readonly switchName = 'AppPlugin';
}
