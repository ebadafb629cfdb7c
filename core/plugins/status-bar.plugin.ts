import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** The bar with clock and battery at the top of a phone. */
@Injectable({ providedIn: 'root' })
export class StatusBarPlugin extends wrapperOf('StatusBarPlugin') {
  /** A tap on the bar, which the phone reports to the page as an event of its own. */
  async addListenerStatusTap(handler: (event: Event) => void): Promise<void> {
    const { platform, isVirtual } = await this.device.ready();
    if (platform !== 'ios' || !isVirtual) window.addEventListener('statusTap', handler);
  }
}
