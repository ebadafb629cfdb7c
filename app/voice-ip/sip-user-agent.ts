import { inject, InjectionToken } from '@angular/core';
import { DevicePlugin } from '@core/plugins/device.plugin';

/**
 * What the console needs of a telephone: everything else in this folder speaks to it alone. `sip-adapter.ts` brings
 * the library, specs a telephone whose other end is the test.
 */
export interface SipAccount {
  host: string;
  port: number;
  extension: string | number;
  password: string;
}

interface SipRequest {
  getHeader(name: string): string | undefined;
}

interface SipIdentity {
  display_name?: string | null;
  uri: { user?: string | null };
}

/** What a call says of itself. */
export const CALL_REPORTS = [
  'peerconnection',
  'connecting',
  'progress',
  'accepted',
  'ended',
  'failed',
  'hold',
  'unhold',
  'muted',
  'unmuted',
] as const;
export type CallReport = (typeof CALL_REPORTS)[number];

interface Media {
  audio?: boolean;
  video?: boolean;
}

export interface CallOptions {
  mediaConstraints?: MediaStreamConstraints;
  mediaStream?: MediaStream;
}

export interface SipCall {
  readonly id: string;
  readonly status: number;
  /** There from the first on in a call placed here, and with the answer in one that comes in. */
  readonly connection?: RTCPeerConnection | null;
  readonly local_identity: SipIdentity;
  readonly remote_identity: SipIdentity;
  on(report: CallReport, listener: (event: unknown) => void): unknown;
  isInProgress(): boolean;
  isEstablished(): boolean;
  isEnded(): boolean;
  isReadyToReOffer(): boolean;
  isOnHold(): { local: boolean; remote: boolean };
  isMuted(): Media;
  answer(options?: CallOptions): void;
  terminate(options?: object): void;
  /** Answers false when it can't be done now; `done` comes once the other side has agreed. */
  hold(options?: object, done?: () => void): boolean;
  unhold(options?: object, done?: () => void): boolean;
  /** Agrees anew on the way that the voices take; what goes wrong with it ends the call. */
  renegotiate(options?: { rtcOfferConstraints?: RTCOfferOptions }, done?: () => void): boolean;
  mute(media?: Media): void;
  unmute(media?: Media): void;
  refer(target: string, options?: object): void;
}

/** A call that begins, placed here ("local") or elsewhere ("remote"). */
export interface NewCall {
  originator: 'local' | 'remote';
  session: SipCall;
  request: SipRequest;
}

export interface SipReports {
  registered(): void;
  /** The line is gone, or as good as. The agent looks for a new one by itself until it is stopped. */
  lost(reason: string): void;
  /** The exchange takes nobody with this extension and password, or no second one. Nothing more happens by itself. */
  refused(status: number): void;
  called(call: NewCall): void;
}

/** What a call says that has failed. */
export interface CallFailure {
  originator?: 'local' | 'remote' | 'system';
  message?: { status_code?: number } | null;
}

export interface OutgoingCallOptions extends CallOptions {
  /** Who calls, as the other side reads it. */
  fromDisplayName?: string;
}

/** A telephone with one extension on one exchange. */
export interface SipUserAgent {
  start(): void;
  call(target: string, options: OutgoingCallOptions): SipCall;
  /** Whether the exchange answers; on a line that has frozen that takes as long as it stays so, or half a minute. */
  isHeard(): Promise<boolean>;
  /** Ends its calls and says goodbye; reports nothing any more. */
  stop(): void;
}

export type OpenUserAgent = (account: SipAccount, reports: SipReports) => Promise<SipUserAgent>;

/** Nothing of the library is loaded before the first exchange wants a telephone. */
export const OPEN_USER_AGENT = new InjectionToken<OpenUserAgent>('OPEN_USER_AGENT', {
  providedIn: 'root',
  factory: () => {
    // Browsers open no plain line from a secure page, and don't say so; the desktop window may.
    const isSecure = location.protocol === 'https:' && !inject(DevicePlugin).isDesktopShell;
    const scheme = isSecure ? 'wss' : 'ws';
    return (account, reports) =>
      import('./sip-adapter').then(({ openUserAgent }) => openUserAgent(account, reports, scheme));
  },
});
