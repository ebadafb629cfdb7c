import { Injectable, OnDestroy } from '@angular/core';
import { nativePlugin } from './native-host';
import { wrapperOf } from './platform-wrapper';

/** A phone's soft keyboard. */
@Injectable({ providedIn: 'root' })
export class KeyboardPlugin extends wrapperOf('KeyboardPlugin') implements OnDestroy {
  ngOnDestroy() {
    nativePlugin<{ removeAllListeners(): void }>('Keyboard')?.removeAllListeners?.();
  }
}
