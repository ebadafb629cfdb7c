import { inject, Injectable, signal } from '@angular/core';
import type { CallsSettings, DeviceCallsSettings, DeviceSettingsChange } from '@app/devices/device.model';
import { DevicesService } from '@app/devices/devices.service';
import { applyVoiceIpProviderEvent } from '@app/interactions/reglas/voice-snapshot';
import { answered, isRefusal } from '@core/api/api-error';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { AbstractModelService } from '@core/entity/abstract-model.service';
import { AppPlugin } from '@core/plugins/app.plugin';
import { NetworkPlugin } from '@core/plugins/network.plugin';
import type {
  SocketAck,
  VoiceIpCallCenterCommand,
  VoiceIpGatewaySnapshot,
  VoiceIpOwner,
  VoiceIpProviderPayload,
} from '@core/realtime/channel-contract';
import { WebsocketService } from '@core/realtime/websocket.service';
import { fullName } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import {
  defer,
  distinctUntilChanged,
  from,
  map,
  merge,
  type Observable,
  of,
  startWith,
  Subject,
  Subscription,
  switchMap,
} from 'rxjs';
import { metricsChangeOf, withMetrics } from './provider-events';
import { type CallFailure, OPEN_USER_AGENT } from './sip-user-agent';
import { VoiceIpServer, type ServerStatus } from './voice-ip-server';
import { openMicrophone, type VoiceIpSession } from './voice-ip-session';
import type {
  Callee,
  VoiceIpReservarRequest,
  VoiceIpSessionChange,
  WhoIsCallingResult,
} from './voice-ip.model';

/** Milliseconds without a telephone after which somebody has to know. */
const MISSED_AFTER_MS = 60_000;

/** What keeps a telephone from being reached, by the exchange's answer. */
const UNREACHED: Readonly<Record<number, string>> = {
  404: 'off',
  410: 'off',
  480: 'refused',
  486: 'busy',
  600: 'busy',
  603: 'refused',
};

interface SpokenWith {
  call: VoiceIpSession;
  /** Nothing before it is known, and of a stranger. */
  who?: WhoIsCallingResult;
}

const PRESENCE_COLORS: Record<string, string> = {
  idle: 'success',
  paused: 'warning',
  busy: 'warning',
  unavailable: 'danger',
  unknown: 'medium',
};

function unlessRefused(failure: unknown): null {
  if (isRefusal(failure)) return null;
  throw failure;
}

/** Every telephone call of the console, and what is known of the exchanges. */
@Injectable({ providedIn: 'root' })
export class VoiceIpService extends AbstractModelService {
  private readonly ws = inject(WebsocketService);
  private readonly user = inject(UserService);
  private readonly app = inject(AppPlugin);
  private readonly auth = inject(AuthService);
  private readonly network = inject(NetworkPlugin);
  readonly openUserAgent = inject(OPEN_USER_AGENT);

  /** By gateway key, each as it was last told. */
  readonly gateways = new Map<string, VoiceIpGatewaySnapshot>();
  servers: VoiceIpServer[] = [];
  readonly serverListeners = new Map<string, Subscription>();

  readonly serverStatusChangedSubject = new Subject<{ serverId: string; status: ServerStatus }>();
  /** A gateway has changed, or with `serverId` one of its exchanges. */
  readonly voiceIpSnapshotChangedSubject = new Subject<{ gatewayKey: string; serverId?: string }>();
  readonly webRTCSessionChangedSubject = new Subject<VoiceIpSessionChange>();
  readonly footerVisibilityChanged = new Subject<boolean>();
  /** Somebody is about to be spoken with. */
  readonly answering = new Subject<VoiceIpSession>();
  /**
   * Who is being spoken with, for panels that follow them: the call as soon as voices get through, then again with who
   * it is; nothing once nobody is there, or everybody waits.
   */
  readonly spokenWith = defer(() => this.webRTCSessionChangedSubject.pipe(startWith(undefined))).pipe(
    switchMap(() => merge(of(undefined), ...this.webRTCSessions.map(({ statusChanged }) => statusChanged))),
    map(() => this.webRTCSessions.find(({ isEstablished, isHold }) => isEstablished && !isHold)),
    distinctUntilChanged(),
    switchMap((call) => (call ? this.identify(call) : of(undefined))),
  );
  /** Somebody on the telephone wants a taxi. */
  readonly reservar = new Subject<VoiceIpReservarRequest>();

  callsSettings?: CallsSettings;
  /** The call cards offer a booking and the caller's trips. */
  visibleButtons = true;
  private footerIsVisible = true;
  private readonly elsewhere = signal<ReadonlySet<VoiceIpSession>>(new Set());
  /** A call is being placed: a second click places no other. */
  private isPlacing = false;
  /** A server is no longer wanted, but for the call on it. */
  private hasLeaving = false;
  private last?: VoiceIpSession;
  private readonly isMissed = signal(false);
  private missing?: ReturnType<typeof setTimeout>;

  constructor() {
    super();
    void this.blob.follow<CallsSettings>('callsSettings', (settings) => (this.callsSettings = settings));
    inject(DevicesService).deviceCallsChanged.subscribe((change) => this.onDeviceCallsChanged(change));
    this.ws.voiceIpGatewaySnapshot.subscribe((snapshot) => this.onGatewaySnapshot(snapshot));
    merge(this.ws.voiceIpProviderEventSubject, this.ws.voiceIpCallEventSubject).subscribe((event) =>
      this.onVoiceIpProviderEvent(event),
    );
    this.ws.wokeSubject.subscribe(() => this.servers.forEach((server) => void server.follow()));
    // Whoever rings goes on ringing: the next page may answer them.
    window.addEventListener('pagehide', () => {
      for (const session of this.webRTCSessions) {
        if (session.originator === 'local' || session.isEstablished) session.endCall();
      }
    });
  }

  get callsEnabled(): boolean {
    return !!this.calls?.activateCalls;
  }
  /** What holds for calls on this device. */
  get calls(): DeviceCallsSettings | undefined {
    return this.user.instant?.device?.calls as DeviceCallsSettings | undefined;
  }
  get ready(): boolean {
    return this.callsEnabled && this.servers.some(({ ready }) => ready) && this.ws.status === 'connected';
  }
  get webRTCSessions(): VoiceIpSession[] {
    return this.servers.flatMap(({ sessions }) => sessions);
  }
  /** Why nobody can ring here, once that has lasted for a minute; nothing where no telephone is meant to be. */
  get noTelephone(): 'refused' | 'silent' | undefined {
    if (!this.isMissed()) return undefined;
    return this.servers.some(({ isRefused }) => isRefused) ? 'refused' : 'silent';
  }
  /** Who waits for an answer, the first to ring first. */
  get ringing(): VoiceIpSession[] {
    return this.webRTCSessions
      .filter(({ originator, isInProgress }) => originator === 'remote' && isInProgress)
      .sort((one, other) => one.begunAt - other.begunAt);
  }
  /** Who was asked to wait, the longest first. */
  get held(): VoiceIpSession[] {
    return this.webRTCSessions
      .filter(({ isEstablished, isHold }) => isEstablished && isHold)
      .sort((one, other) => (one.heldAt ?? 0) - (other.heldAt ?? 0));
  }
  /** The call that one is in or is placing, or was in last; none once that has ended. */
  get current(): VoiceIpSession | undefined {
    const { last, webRTCSessions: sessions } = this;
    if (last && !last.isEnded && sessions.includes(last)) return last;
    return sessions.find(({ isEstablished, isHold }) => isEstablished && !isHold);
  }
  /** The calls that nothing else on the screen shows. */
  get sessionsBelow(): VoiceIpSession[] {
    return this.webRTCSessions.filter((session) => !this.elsewhere().has(session));
  }
  get isFooterVisible(): boolean {
    return this.footerIsVisible;
  }

  /** A screen shows the call itself, until the answered subscription ends. */
  showElsewhere(session: VoiceIpSession): Subscription {
    this.elsewhere.update((shown) => new Set([...shown, session]));
    return new Subscription(() =>
      this.elsewhere.update((shown) => new Set([...shown].filter((one) => one !== session))),
    );
  }

  /** Answers a call, and asks whoever is spoken with to wait. Fails without a microphone. */
  async accept(session: VoiceIpSession): Promise<void> {
    this.answering.next(session);
    const isAnswered = await session.acceptCall({ mediaConstraints: { audio: true, video: false } });
    // Whoever has hung up meanwhile takes nobody's place.
    if (isAnswered) this.turnTo(session);
  }

  /** The same, and says why it can't be done. */
  async answer(session: VoiceIpSession): Promise<void> {
    try {
      await this.accept(session);
    } catch (error) {
      if (session.isInProgress) await this.sayNoMicrophone(error);
    }
  }

  /** Lets somebody wait, or goes on speaking with them while the others wait. */
  toggleHold(session: VoiceIpSession): void {
    if (session.isPressedTwice) return;
    session.whenHeld(() => {
      if (session.toggleHold() && !session.isHold) this.turnTo(session);
    });
  }

  private turnTo(session: VoiceIpSession): void {
    this.last = session;
    this.holdOthers(session);
  }

  private holdOthers(session?: VoiceIpSession): void {
    for (const other of this.webRTCSessions) {
      if (other === session || !other.isEstablished) continue;
      if (other.canHold) other.whenHeld(() => void (other.isHold || other.toggleHold()));
      else if (!other.isHold && !other.isMuted) other.toggleMute();
    }
  }

  /** Calls somebody of the house, provided that their telephone is free. */
  async makeCall(user?: Callee | null): Promise<void> {
    const idUser = Number(user?.idreg);
    if (user && idUser)
      await this.callOwner(idUser, 'user', `${user.nombre ?? ''} ${user.apellidos ?? ''}`.trim());
  }

  /** Whoever works for a fleet, or travels with it, can ask its administrators. */
  get canCallAdmins(): boolean {
    const { isConductor, isColaborador, isCliente } = this.user;
    return this.ready && (isConductor || isColaborador || isCliente);
  }

  /** Calls whoever runs the fleet that the user belongs to, or was sent by. */
  async makeCallAdmins(): Promise<void> {
    const { clientes } = this.user;
    const referral = clientes.find(({ idReferido }) => idReferido)?.['idReferido'] as number | undefined;
    const [owner, kind] = this.user.isCliente
      ? ([referral, 'referidos'] as const)
      : ([this.user.idFlota, 'flota'] as const);
    if (owner) await this.callOwner(owner, kind, this.translate.instant('conductor.administrador'));
  }

  /** Who has this number, or is this user; nothing when nobody has it. */
  async resolveWhoIsCalling(query: {
    telephone?: string;
    idUser?: number;
  }): Promise<WhoIsCallingResult | undefined> {
    const [telephone, idUser] = [query.telephone, query.idUser].map((value) =>
      encodeURIComponent(value ?? ''),
    );
    const answer = this.api.get<WhoIsCallingResult | null>(
      `resolveWhoIsCalling?telephone=${telephone}&idUser=${idUser}`,
    );
    return (await answered(answer).catch(unlessRefused)) ?? undefined;
  }

  /**
   * Who is at the other end of a call: known as long as it lasts. Fails when nobody could say so, and is asked again
   * the next time.
   */
  whoIsCalling(session: VoiceIpSession): Promise<WhoIsCallingResult | undefined> {
    return (session.caller ??= this.lookUp(session).catch((error: unknown) => {
      session.caller = undefined;
      throw error;
    }));
  }

  private identify(call: VoiceIpSession): Observable<SpokenWith> {
    const found = from(this.whoIsCalling(call).catch(goOnWith()));
    return found.pipe(
      map((who) => ({ call, who })),
      startWith({ call }),
    );
  }

  /**
   * An extension of the house belongs to a user; any other number may be that of a client, whatever name the exchange
   * gives it: a queue's, or one of a telephone book.
   */
  private async lookUp(session: VoiceIpSession): Promise<WhoIsCallingResult | undefined> {
    const { extensionOrPhone: telephone, usernameOrPhone: name } = session;
    if (!telephone) return undefined;
    if (telephone === name) return this.resolveWhoIsCalling({ telephone });
    if (!Number.isFinite(Number(telephone))) return undefined;
    const { kind, ownerId } = await this.ws.resolveVoiceIpExtension({ extension: Number(telephone) });
    const isUser = kind === 'user' && ownerId;
    return this.resolveWhoIsCalling(isUser ? { idUser: ownerId } : { telephone });
  }

  sendCommand(command: VoiceIpCallCenterCommand, callback: SocketAck): void {
    this.ws.sendVoiceIpCommand(command, callback);
  }

  /** Shows or hides the calls; without a choice, the other way round. */
  toggleFooterVisibility(visible = !this.footerIsVisible): void {
    const hasCalls = this.webRTCSessions.length > 0;
    this.footerIsVisible = hasCalls && visible;
    this.visibleButtons = hasCalls;
    this.footerVisibilityChanged.next(this.footerIsVisible);
  }

  voiceIpQueueMemberPresenceColor(presence: string): string | undefined {
    return Object.hasOwn(PRESENCE_COLORS, presence) ? PRESENCE_COLORS[presence] : undefined;
  }

  /** Has a server for every exchange of a connected gateway, as long as this device takes calls. */
  checkStatusServers(): void {
    const { callsEnabled } = this;
    const kept = new Set<VoiceIpServer>();
    for (const { status, cluster, providers } of this.gateways.values()) {
      if (status !== 'connected' || !callsEnabled) continue;
      for (const [id, provider] of Object.entries(providers ?? {})) {
        const known = this.servers.find((server) => server.id === id);
        if (known) void known.updateSettings(cluster, provider);
        const { app, auth, network, user } = this;
        const server = known ?? new VoiceIpServer(id, cluster, provider, this, app, auth, network, user);
        kept.add(server);
        if (!known) this.addServer(server);
      }
    }
    const leaving = this.servers.filter((server) => !kept.has(server));
    // Who is speaking isn't cut off because a gateway restarts.
    this.hasLeaving = callsEnabled && leaving.some(({ hasCall }) => hasCall);
    for (const server of leaving) if (!callsEnabled || !server.hasCall) this.removeServer(server);
    this.watchTelephone();
  }

  private watchTelephone(): void {
    const providers = [...this.gateways.values()].flatMap(({ providers }) => Object.values(providers ?? {}));
    const isWanted =
      this.callsEnabled && this.auth.isAuthenticated && providers.some(({ userExtension }) => userExtension);
    if (isWanted && !this.servers.some(({ ready }) => ready)) {
      this.missing ??= setTimeout(() => this.isMissed.set(true), MISSED_AFTER_MS);
      return;
    }
    clearTimeout(this.missing);
    this.missing = undefined;
    this.isMissed.set(false);
  }

  /** The server for the next call: a gateway's first choice, or else the first that is ready. */
  getAvailableServer(): VoiceIpServer | undefined {
    for (const { cluster, providers } of this.gateways.values()) {
      const ready = Object.keys(providers ?? {}).flatMap(
        (id) => this.servers.find((server) => server.id === id && server.ready) ?? [],
      );
      if (ready.length) return ready.find(({ id }) => id === cluster.primaryServerId) ?? ready[0];
    }
    return undefined;
  }

  private addServer(server: VoiceIpServer): void {
    const { id: serverId } = server;
    const relays = new Subscription();
    relays.add(
      server.statusChangedSubject.subscribe((status) => {
        this.watchTelephone();
        this.serverStatusChangedSubject.next({ serverId, status });
      }),
    );
    relays.add(server.sessionChangedSubject.subscribe((change) => this.onSessionChange(change)));
    this.serverListeners.set(serverId, relays);
    this.servers = [...this.servers, server];
    server.start();
  }

  private removeServer(server: VoiceIpServer): void {
    server.closeAllSessions();
    server.stop();
    this.serverListeners.get(server.id)?.unsubscribe();
    this.serverListeners.delete(server.id);
    this.servers = this.servers.filter((other) => other !== server);
    if (!this.webRTCSessions.length) this.toggleFooterVisibility(false);
  }

  private onSessionChange(change: VoiceIpSessionChange): void {
    this.webRTCSessionChangedSubject.next(change);
    if (change.action !== 'remove') this.toggleFooterVisibility(true);
    else if (this.hasLeaving) this.checkStatusServers();
  }

  private async callOwner(id: number, kind: VoiceIpOwner['kind'], name: string): Promise<void> {
    const server = this.ready ? this.getAvailableServer() : undefined;
    if (!server || this.isPlacing) return;
    this.isPlacing = true;
    try {
      const { host, extension, state } = await this.ws.resolveVoiceIpExtension(id, kind);
      if (!host || !extension || state !== 'idle') {
        return this.sayUnreached(name, extension && state ? 'busy' : 'off');
      }
      const mediaStream = await openMicrophone().catch((error: unknown) => void this.sayNoMicrophone(error));
      if (!mediaStream) return;
      this.holdOthers();
      const fromDisplayName = fullName(this.user.instant);
      const call = server.call(extension, { host, callee: name, fromDisplayName, mediaStream });
      this.last = call;
      this.toggleFooterVisibility(true);
      // The call takes its listener along when it ends.
      call?.statusChanged.subscribe((status) => {
        const { originator, message } = (status?.event ?? {}) as CallFailure;
        if (status?.type !== 'failed' || originator !== 'remote') return;
        this.sayUnreached(name, UNREACHED[message?.status_code ?? 0] ?? 'silent');
      });
    } finally {
      this.isPlacing = false;
    }
  }

  /** Without a word, a telephone that can't be reached looks like a button that does nothing. */
  private sayUnreached(nombre: string, why: string): void {
    const options = { message: `voiceIp.unreached.${why}`, interpolateMessage: { nombre } };
    void this.showToast({ ...options, duration: 5_000 });
  }

  /** Says why nobody can speak. */
  sayNoMicrophone(error: unknown): Promise<boolean> {
    const isRefused = (error as Error | undefined)?.name === 'NotAllowedError';
    return this.showAlert({
      header: 'voiceIp.noMicrophone',
      message: isRefused ? 'voiceIp.microphoneRefused' : 'voiceIp.microphoneMissing',
    });
  }

  private onGatewaySnapshot(snapshot: VoiceIpGatewaySnapshot): void {
    const { gatewayKey } = snapshot;
    this.gateways.set(gatewayKey, snapshot);
    this.checkStatusServers();
    this.voiceIpSnapshotChangedSubject.next({ gatewayKey });
  }

  private onVoiceIpProviderEvent(event: VoiceIpProviderPayload): void {
    const { gatewayKey, serverId } = event;
    const gateway = this.gateways.get(gatewayKey);
    const provider = gateway?.providers?.[serverId];
    if (!gateway || !provider) return;
    const metrics = metricsChangeOf(event);
    gateway.providers[serverId] = metrics
      ? withMetrics(provider, metrics)
      : applyVoiceIpProviderEvent(provider, event);
    if ('status' in event) this.checkStatusServers();
    this.voiceIpSnapshotChangedSubject.next({ gatewayKey, serverId });
  }

  private onDeviceCallsChanged(change: DeviceSettingsChange<DeviceCallsSettings>): void {
    const { idDevice, previous, current } = change;
    const isMeant = !idDevice || idDevice === this.user.instant?.device?.idreg;
    if (isMeant && !!previous.activateCalls !== !!current.activateCalls) this.checkStatusServers();
  }

  // Nothing uses this at present.

  /** The number of a fleet's queue. */
  async getFlotaQueueExtensionId(idFlota: number): Promise<string | undefined> {
    return (await this.ws.resolveVoiceIpExtension(idFlota, 'flota')).extension;
  }
}
