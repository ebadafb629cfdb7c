import { closeMicrophone } from '@core/plugins/web/voice-recorder';
import { pause } from '@core/util/pause';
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
  /** The exchange answers. */
  isHeard?: () => Promise<boolean>;
  /** Nobody can speak: the microphone has gone, and there is no other. */
  noMicrophone?: (error: unknown) => unknown;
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
const SILENCE_MS = 60_000;
/** Milliseconds until an exchange is asked once more that hasn't answered. */
const ASK_AGAIN_MS = 1_000;
/** Milliseconds that whoever was called leaves to the other side: if both ask at once, the call ends. */
const AFTER_CALLER_MS = 1_000;

/** Milliseconds within which a second press is the other half of a double one. */
const DOUBLE_PRESS_MS = 400;

const ALL_MEDIA = { audio: true, video: true };

/** Opens the microphone; fails with the browser's reason. */
export const openMicrophone = (constraints: MediaStreamConstraints = { audio: true, video: false }) =>
  navigator.mediaDevices.getUserMedia(constraints);

/**
 * The microphone of a call closes with it: the library closes only what it has opened itself. One that is unplugged is
 * replaced by another, at once or as soon as there is one; whoever was muted stays so.
 */
export function closeWithCall(
  stream: MediaStream,
  call: SipCall,
  sayMissing: (error: unknown) => unknown = () => undefined,
): void {
  let open = stream;
  const close = () => closeMicrophone(open);
  const watch = (track: MediaStreamTrack) => track.addEventListener('ended', () => void replace(track));
  const replace = async (former: MediaStreamTrack, isTold = false): Promise<void> => {
    if (call.isEnded()) return;
    try {
      const next = await openMicrophone();
      if (call.isEnded()) return closeMicrophone(next);
      open = next;
      const [track] = next.getTracks();
      track.enabled = former.enabled;
      watch(track);
      const sender = call.connection?.getSenders().find((one) => one.track === former);
      await sender?.replaceTrack(track);
      track.enabled = former.enabled;
    } catch (error) {
      if (call.isEnded()) return;
      if (!isTold) sayMissing(error);
      const tryAgain = () => void replace(former, true);
      navigator.mediaDevices.addEventListener('devicechange', tryAgain, { once: true });
    }
  };
  stream.getTracks().forEach(watch);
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
  /** The voices have lost their way during such a change. */
  private isAstray = false;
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
  private get isReachable(): boolean {
    return this.reference.isReachable?.() ?? true;
  }
  /** Without a line, or on one that has frozen, the other side can't be asked, and asking would end the call. */
  get canHold(): boolean {
    return this.isReachable && !this.isSilent;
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

  /** Answers whether one speaks with them now. Fails without a microphone, and the caller keeps ringing. */
  async acceptCall({ mediaConstraints, ...options }: CallOptions = {}): Promise<boolean> {
    const { session } = this;
    if (!session?.isInProgress() || this.isAnswering) return false;
    this.isAnswering = true;
    try {
      const mediaStream = await openMicrophone(mediaConstraints);
      if (!session.isInProgress()) {
        closeMicrophone(mediaStream);
        return false;
      }
      closeWithCall(mediaStream, session, this.reference.noMicrophone);
      session.answer({ ...options, mediaStream });
      return true;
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
    if (this.isReachable || !whenReachable) return end();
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
    this.holdingSince = performance.now();
    const hasBegun = this.agree((done) =>
      this.isHold ? session.unhold(options, done) : session.hold(options, done),
    );
    if (hasBegun) this.heldAt = this.isHold ? performance.now() : undefined;
    return hasBegun;
  }

  /** After a gap of the line both sides look for a new way to each other, and the other's goodbye finds one, too. */
  findNewWay(): void {
    const { session } = this;
    this.isAstray = this.isHolding;
    if (this.isAstray || !this.isReachable || !session?.isEstablished()) return;
    this.agree((done) => session.renegotiate({ rtcOfferConstraints: { iceRestart: true } }, done));
  }

  findNewWaySoon(): void {
    if (this.originator === 'local') this.findNewWay();
    else setTimeout(() => this.findNewWay(), AFTER_CALLER_MS);
  }

  /** One change at a time. */
  private agree(begin: (done: () => void) => boolean): boolean {
    const done = () => {
      this.isHolding = false;
      if (this.isAstray) this.findNewWay();
      if (this.isHolding) return;
      const next = this.afterHolding;
      this.afterHolding = undefined;
      next?.();
    };
    this.isHolding = true;
    const hasBegun = begin(done);
    if (!hasBegun) done();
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
    if (state === 'disconnected' || state === 'failed') {
      this.silence ??= setTimeout(() => this.endCall(), SILENCE_MS);
      void this.bringVoicesBack();
    } else if (state === 'connected' || state === 'completed' || state === 'closed') {
      clearTimeout(this.silence);
      this.silence = undefined;
    }
  }

  /** A line that has frozen looks like one that works: asked for a new way on it, the call would end. */
  private async bringVoicesBack(): Promise<void> {
    const { isHeard } = this.reference;
    if (this.isAsking || !isHeard) return;
    this.isAsking = true;
    // Without a line the server asks for it, once there is a new one.
    while (this.isSilent && this.isReachable) {
      if (await isHeard()) {
        if (this.isSilent) this.findNewWay();
        break;
      }
      await pause(ASK_AGAIN_MS);
    }
    this.isAsking = false;
  }
  private isAsking = false;

  private readonly onConnection = (event: Event): void => {
    this.log?.('VoiceIpSession', event.type, event);
    if (event.type === 'iceconnectionstatechange') {
      const { iceConnectionState: state } = event.target as RTCPeerConnection;
      this.followVoices(state);
      if (state === 'failed') keepFromLibrary(event);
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
