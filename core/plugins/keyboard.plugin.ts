import { DestroyRef, inject, Injectable, OnDestroy } from '@angular/core';
import { nativePlugin } from './native-host';
import { wrapperOf } from './platform-wrapper';

/** A phone's soft keyboard. */
@Injectable({ providedIn: 'root' })
export class KeyboardPlugin extends wrapperOf('KeyboardPlugin') implements OnDestroy {
  ngOnDestroy() {
    nativePlugin<{ removeAllListeners(): void }>('Keyboard')?.removeAllListeners?.();
  }
}

/** For a screen with many fields: above a phone's keyboard stands the bar that leads from one to the next. */
export function withAccessoryBar(): void {
  const keyboard = inject(KeyboardPlugin);
  void keyboard.setAccessoryBarVisible({ isVisible: true });
  inject(DestroyRef).onDestroy(() => void keyboard.setAccessoryBarVisible({ isVisible: false }));
}
