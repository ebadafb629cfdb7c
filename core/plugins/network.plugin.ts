import { Injectable, OnDestroy } from '@angular/core';
import { Subject } from 'rxjs';
import { ListenerHandle, nativePlugin } from './native-host';

interface NetworkStatus {
  connected: boolean;
}

interface NetworkSide {
  getStatus(): Promise<NetworkStatus>;
  addListener(
    event: 'networkStatusChange',
    handler: (status: NetworkStatus) => void,
  ): ListenerHandle | Promise<ListenerHandle>;
  removeAllListeners(): unknown;
}

@Injectable({ providedIn: 'root' })
export class NetworkPlugin implements OnDestroy {
  private readonly native = nativePlugin<NetworkSide>('Network');

  /** Every change of the network's status; nothing at start. */
  readonly connectionChangedSubject = new Subject<NetworkStatus>();

  constructor() {
    if (this.native?.addListener) {
      void this.native.addListener('networkStatusChange', (status) =>
        this.connectionChangedSubject.next(status),
      );
    } else {
      window.addEventListener('online', this.announce);
      window.addEventListener('offline', this.announce);
    }
  }

  async getStatus(): Promise<NetworkStatus> {
    return this.native?.getStatus?.() ?? { connected: navigator.onLine };
  }

  ngOnDestroy() {
    this.native?.removeAllListeners?.();
    window.removeEventListener('online', this.announce);
    window.removeEventListener('offline', this.announce);
  }

  private readonly announce = (event: Event) =>
    this.connectionChangedSubject.next({ connected: event.type === 'online' });
}
