import { closeMicrophone } from '@core/plugins/web/voice-recorder';
import { BehaviorSubject, Subject, type Subscription } from 'rxjs';
import {
  CALL_REPORTS,
  type CallOptions,
  type CallReport,
  type NewCall,
  type SipCall,
} from './sip-user-agent';
import type { WhoIsCallingResult } from './voice-ip.model';

interface VoiceIpSessionStatus {
  type: CallReport;
  event: unknown;
}

/** What is known of a call before it is spoken. */
interface CallReference {
  /** Who is called. */
  callee?: string;
  /** Another call goes by this name. */
  isTaken?: (id: string) => boolean;
  /** Cluster and server, joined by a colon. */
  serverKey: string;
  callId?: string;
  linkedId?: string;
  uniqueId?: string;
  /** The exchange hears what is asked of it. */
  isReachable?: () => boolean;
  /** Does something as soon as it does. */
  whenReachable?: (act: () => void) => void;
}

const CONNECTION_EVENTS = [
  'connectionstatechange',
  'datachannel',
  'icecandidate',
  'icecandidateerror',
  'iceconnectionstatechange',
  'icegatheringstatechange',
  'negotiationneeded',
  'signalingstatechange',
  'track',
] as const;

/** Whoever listens like this hears of it before the library. */
const BEFORE = { capture: true };
/** It would say goodbye at once, also while there is no line to carry that to the other side. */
const keepFromLibrary = (event: Event) => event.stopImmediatePropagation();
/** Milliseconds after which voices don't come back. */
const SILENCE_MS = 30_000;

/** Milliseconds within which a second press is the other half of a double one. */
const DOUBLE_PRESS_MS = 400;

const ALL_MEDIA = { audio: true, video: true };

/** Opens the microphone; fails with the browser's reason. */
export const openMicrophone = (constraints: MediaStreamConstraints = { audio: true, video: false }) =>
  navigator.mediaDevices.getUserMedia(constraints);

/** The library closes only what it has opened itself. */
export function closeWithCall(stream: MediaStream, call: SipCall): void {
  const close = () => closeMicrophone(stream);
  if (call.isEnded()) close();
  call.on('ended', close);
  call.on('failed', close);
}

/** One call, from its ring to its end. */
export class VoiceIpSession {
  readonly serverKey: string;
  readonly callId?: string;
  readonly linkedId?: string;
  readonly uniqueId?: string;
  /** The same for everybody who hears of the call. */
  readonly id: string;
  /** The newest report; nothing at first. */
  readonly statusChanged = new BehaviorSubject<VoiceIpSessionStatus | undefined>(undefined);
  /** The other side can be heard. */
  readonly trackEventFired = new Subject<VoiceIpSession>();
  streams: MediaStream[] = [];
  /** Who is at the other end, once somebody has asked. */
  caller?: Promise<WhoIsCallingResult | undefined>;
  /** Milliseconds of the page's life. */
  readonly begunAt = performance.now();
  heldAt?: number;
  connection?: RTCPeerConnection | null;
  /** A change of hold that the other side has still to agree to: a second one would end the call. */
  private isHolding = false;
  private holdingSince = 0;
  private afterHolding?: () => void;
  private isAnswering = false;
  /** Voices no longer get through; runs out when they stay away. */
  private silence?: ReturnType<typeof setTimeout>;
  private readonly subscription: Subscription;

  constructor(
    readonly event: NewCall,
    private readonly reference: CallReference,
    private readonly log?: (...args: unknown[]) => void,
  ) {
    const { serverKey, callId, linkedId, uniqueId } = reference;
    Object.assign(this, { callId, linkedId, uniqueId });
    this.serverKey = serverKey;
    const id = `${serverKey}:${linkedId || this.extensionOrPhone || this.usernameOrPhone}`;
    this.id = !linkedId && reference.isTaken?.(id) ? `${id}:${callId}` : id;
    for (const type of CALL_REPORTS) {
      this.session?.on(type, (report) => this.statusChanged.next({ type, event: report }));
    }
    this.subscription = this.statusChanged.subscribe((status) => this.onStatus(status));
    if (this.originator === 'local') this.watch(this.session?.connection);
  }

  get session(): SipCall {
    return this.event.session;
  }
  get request(): NewCall['request'] {
    return this.event.request;
  }
  get originator(): NewCall['originator'] {
    return this.event.originator;
  }

  get usernameOrPhone(): string | undefined {
    if (this.originator === 'local') return this.reference.callee;
    return this.session?.remote_identity?.display_name ?? undefined;
  }
  get extensionOrPhone(): string | undefined {
    return this.session?.remote_identity?.uri.user ?? undefined;
  }
  get typeIncomingCall(): string {
    return (this.originator === 'remote' && this.request?.getHeader('Alert-Info')) || '';
  }

  get isHold(): boolean | undefined {
    return this.session?.isOnHold().local;
  }
  /** Without a line the other side can't be asked, and asking would end the call. */
  get canHold(): boolean {
    return this.reference.isReachable?.() ?? true;
  }
  /** Neither side hears the other. */
  get isSilent(): boolean {
    return this.silence !== undefined;
  }
  get isAudioMuted(): boolean | undefined {
    return this.session?.isMuted().audio;
  }
  get isMuted(): boolean | undefined {
    const { audio, video } = this.session?.isMuted() ?? {};
    return audio && video;
  }
  get isInProgress(): boolean | undefined {
    return this.session?.isInProgress();
  }
  get isEstablished(): boolean | undefined {
    return this.session?.isEstablished();
  }
  get isEnded(): boolean | undefined {
    return this.session?.isEnded();
  }
  get status(): number | undefined {
    return this.session?.status;
  }

  /** Fails without a microphone, and the caller keeps ringing. */
  async acceptCall({ mediaConstraints, ...options }: CallOptions = {}): Promise<void> {
    const { session } = this;
    if (!session?.isInProgress() || this.isAnswering) return;
    this.isAnswering = true;
    try {
      const mediaStream = await openMicrophone(mediaConstraints);
      if (!session.isInProgress()) return closeMicrophone(mediaStream);
      closeWithCall(mediaStream, session);
      session.answer({ ...options, mediaStream });
    } finally {
      this.isAnswering = false;
    }
  }

  endCall(options?: object): void {
    const { session } = this;
    const { whenReachable } = this.reference;
    const end = () => {
      if (session && !session.isEnded()) session.terminate(options);
    };
    if (this.canHold || !whenReachable) return end();
    // Over for whoever hangs up. The other side would go on waiting: it's told when there is a line again.
    whenReachable(end);
    this.connection?.addEventListener('iceconnectionstatechange', keepFromLibrary, BEFORE);
    session?.mute(ALL_MEDIA);
    this.statusChanged.next({ type: 'ended', event: {} });
  }

  /** The other half of a double press on hold. */
  get isPressedTwice(): boolean {
    return this.isHolding && performance.now() - this.holdingSince < DOUBLE_PRESS_MS;
  }
  /** On a slow line the other side has still to agree to the last change: what is asked for last comes after it. */
  whenHeld(act: () => void): void {
    if (this.isHolding) this.afterHolding = act;
    else act();
  }

  /** Answers false when it can't be done now. */
  toggleHold(options?: object): boolean {
    const { session } = this;
    if (!session || this.isHolding || !this.canHold) return false;
    const done = () => {
      this.isHolding = false;
      const next = this.afterHolding;
      this.afterHolding = undefined;
      next?.();
    };
    this.isHolding = true;
    this.holdingSince = performance.now();
    const hasBegun = this.isHold ? session.unhold(options, done) : session.hold(options, done);
    if (hasBegun) this.heldAt = this.isHold ? performance.now() : undefined;
    else done();
    return hasBegun;
  }

  toggleMute(): void {
    if (this.isMuted) this.session?.unmute(ALL_MEDIA);
    else this.session?.mute(ALL_MEDIA);
  }

  /** The call itself goes on. */
  onDestroy(): void {
    this.unwatch();
    this.subscription.unsubscribe();
  }

  private onStatus(status?: VoiceIpSessionStatus): void {
    if (status?.type === 'peerconnection') {
      this.watch((status.event as { peerconnection: RTCPeerConnection }).peerconnection);
    } else if (status?.type === 'ended' || status?.type === 'failed') this.unwatch();
  }

  private watch(connection?: RTCPeerConnection | null): void {
    this.unwatch();
    this.connection = connection;
    for (const event of CONNECTION_EVENTS) connection?.addEventListener(event, this.onConnection, BEFORE);
  }

  private unwatch(): void {
    for (const event of CONNECTION_EVENTS) {
      this.connection?.removeEventListener(event, this.onConnection, BEFORE);
    }
    this.followVoices('closed');
    this.connection = undefined;
  }

  private followVoices(state: RTCIceConnectionState): void {
    if (state === 'disconnected') this.silence ??= setTimeout(() => this.endCall(), SILENCE_MS);
    else {
      clearTimeout(this.silence);
      this.silence = undefined;
    }
  }

  private readonly onConnection = (event: Event): void => {
    this.log?.('VoiceIpSession', event.type, event);
    if (event.type === 'iceconnectionstatechange') {
      const { iceConnectionState: state } = event.target as RTCPeerConnection;
      this.followVoices(state);
      if (state !== 'failed') return;
      keepFromLibrary(event);
      this.endCall();
    }
    if (event.type !== 'track') return;
    this.streams = [(event as RTCTrackEvent).streams].flat();
    this.trackEventFired.next(this);
  };

  // Nothing uses these at present.

  get isReadyToReOffer(): boolean | undefined {
    return this.session?.isReadyToReOffer();
  }

  toggleAudioMute(): void {
    if (this.isAudioMuted) this.session?.unmute({ audio: true });
    else this.session?.mute({ audio: true });
  }

  /** Hands the other side over to somebody else. */
  refer(target: string, options?: object): void {
    this.session?.refer(target, options);
  }
}
