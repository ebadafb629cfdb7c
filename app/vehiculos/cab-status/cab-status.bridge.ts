import { Injectable } from '@angular/core';
import { nativePlugin } from '@core/plugins/native-host';
import { deepClone } from '@core/util/deep';
import { CabDevicesFacade } from './cab-devices';
import type { CabStatusPlugin, CabWebsocketOptions } from './cab-status.model';

const NAME = 'CapacitorCabStatus';

/** The telephone's side of it; everywhere else one that knows no taxi. */
async function cabStatusPlugin(): Promise<CabStatusPlugin> {
  const native = nativePlugin<CabStatusPlugin>(NAME) as CabStatusPlugin | undefined;
  return native ?? (elsewhere ??= import('./cab-status-web').then((web) => new web.CapacitorCabStatusWeb()));
}
let elsewhere: Promise<CabStatusPlugin> | undefined;

/** The telephone's own channel to the server, for while the application sleeps. */
class CabWebsocket {
  private options: CabWebsocketOptions = {};

  configure({ query, ...options }: CabWebsocketOptions): void {
    this.options = deepClone({ ...options, ...(query !== null && { query }) });
  }
  async start() {
    if (!this.options.url?.trim()) {
      throw new Error('WebSocket no configurat. Crida websocket.configure() abans de websocket.start().');
    }
    return (await cabStatusPlugin()).websocketConnect(deepClone(this.options));
  }
  async stop() {
    return (await cabStatusPlugin()).websocketDisconnect();
  }
}

/** The one way to the devices in a taxi. */
@Injectable({ providedIn: 'root' })
export class CabStatusBridge {
  readonly devices = new CabDevicesFacade(cabStatusPlugin);
  readonly websocket = new CabWebsocket();
  readonly bluetooth = {
    initialize: async () => (await cabStatusPlugin()).initialize(),
    enableBluetooth: async () => (await cabStatusPlugin()).enableBluetooth(),
    scanDevices: async () => (await cabStatusPlugin()).scanDevices(),
    discoverDevices: async (options: { durationMs: number }) =>
      (await cabStatusPlugin()).discoverDevices(options),
  };
}
