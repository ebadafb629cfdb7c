import { InjectionToken } from '@angular/core';
import type { Socket } from 'socket.io-client';
import type { ChannelHandshake, ClientToServerEvents, ServerToClientEvents } from './channel-contract';

export type ChannelSocket = Socket<ServerToClientEvents, ClientToServerEvents>;

export interface ChannelAddress {
  url: string;
  path: string;
}

/** Makes a socket that connects when told to, and again only when told to. */
type OpenSocket = (address: ChannelAddress, handshake: () => ChannelHandshake) => Promise<ChannelSocket>;

/** The way to the server; its code is loaded with the first connection. */
export const OPEN_SOCKET = new InjectionToken<OpenSocket>('OPEN_SOCKET', {
  providedIn: 'root',
  factory:
    () =>
    async ({ url, path }, handshake) => {
      const { io } = await import('socket.io-client');
      return io(url, {
        path,
        forceNew: true,
        autoConnect: false,
        reconnection: false,
        transports: ['websocket', 'polling'],
        tryAllTransports: true,
        timeout: 5_000,
        // Sent inside the connection, never in its address, and read anew each time: tokens are renewed.
        auth: (present) => present(handshake()),
      });
    },
});
