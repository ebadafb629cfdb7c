import type { AuthService } from '@core/auth/auth.service';
import type { UserService } from '@core/auth/user.service';
import type { AppPlugin } from '@core/plugins/app.plugin';
import type { NetworkPlugin } from '@core/plugins/network.plugin';
import type { VoiceIpCluster, VoiceIpProviderSnapshot } from '@core/realtime/channel-contract';
import { filter, Subject, type Subscription, take } from 'rxjs';
import type { NewCall, OpenUserAgent, OutgoingCallOptions, SipUserAgent } from './sip-user-agent';
import { closeWithCall, VoiceIpSession } from './voice-ip-session';
import type { VoiceIpSessionChange } from './voice-ip.model';

export type ServerStatus = 'initial' | 'connected' | 'reconnecting' | 'closing';

/** What a server needs of the service that keeps it. */
interface ServerKeeper {
  readonly openUserAgent: OpenUserAgent;
  readonly debug: boolean;
  /** Says why nobody can speak. */
  sayNoMicrophone(error: unknown): unknown;
}

/** Milliseconds after the first refusal, and after every other: who knocks more often is locked out. */
const AFTER_REFUSAL_MS = [60_000, 300_000] as const;
/** Milliseconds after which nobody at the other end waits for a word any more. */
const GIVEN_UP_AFTER_MS = 60_000;

/**
 * One telephone exchange, on which the signed-in user's extension is kept registered. Nothing that restarts or closes
 * the telephone ends a call: it waits until the last one is over. Only who signs out, or switches calls off, hangs up.
 */
export class VoiceIpServer {
  readonly initialReconnectPeriod = 5_000;
  readonly maxReconnectPeriod = 300_000;
  /** Milliseconds until the next restart. */
  reconnectPeriod = this.initialReconnectPeriod;
  connectionStatus: ServerStatus = 'initial';
  readonly statusChangedSubject = new Subject<ServerStatus>();
  readonly sessions: VoiceIpSession[] = [];
  readonly sessionChangedSubject = new Subject<VoiceIpSessionChange>();
  subscriptions: Subscription[] = [];

  private agent?: SipUserAgent;
  /** Extension and exchange of the agent. */
  private registeredAs = '';
  /** Counts agents asked for: one that comes too late is not taken. */
  private turn = 0;
  /** Something waits for the end of the calls. */
  private isPostponed = false;
  private isStopped = false;
  private nextTry?: ReturnType<typeof setTimeout>;
  /** The exchange doesn't take this extension: when it may be asked again. */
  private refusal?: { of: string; until: number };
  /** Who is being called. */
  private callee?: string;
  /** What the exchange has still to hear. */
  private unsaid: (() => void)[] = [];

  constructor(
    readonly id: string,
    public cluster: VoiceIpCluster,
    public settings: VoiceIpProviderSnapshot,
    private readonly voiceIp: ServerKeeper,
    private readonly app: AppPlugin,
    private readonly auth: AuthService,
    private readonly network: NetworkPlugin,
    private readonly user: UserService,
  ) {}

  get status(): ServerStatus {
    return this.connectionStatus;
  }
  set status(status: ServerStatus) {
    if (status === this.connectionStatus) return;
    this.connectionStatus = status;
    this.statusChangedSubject.next(status);
  }

  get serverKey(): string {
    return `${this.cluster?.clusterId ?? ''}:${this.id ?? ''}`;
  }
  get ready(): boolean {
    return this.status === 'connected' && !!this.settings?.userExtension;
  }
  /** The exchange answers, and takes no line of this user. */
  get isRefused(): boolean {
    return !this.ready && this.refusal?.of === this.extensionOf(this.settings);
  }
  get hasCall(): boolean {
    return this.unsaid.length > 0 || this.sessions.some(({ isEnded }) => !isEnded);
  }

  private get ringing(): VoiceIpSession[] {
    return this.sessions.filter(({ originator, isInProgress }) => originator === 'remote' && isInProgress);
  }

  start(): void {
    void this.connect();
    this.subscriptions = [
      this.app.stateChangedSubject.subscribe(() => void this.follow()),
      this.network.connectionChangedSubject.subscribe(() => void this.follow()),
      this.auth.authenticationChanged.subscribe(({ isAuthenticated }) => {
        if (isAuthenticated) return;
        this.status = 'closing';
        this.closeAllSessions();
        this.close();
      }),
    ];
  }

  stop(): void {
    this.isStopped = true;
    for (const subscription of this.subscriptions) subscription.unsubscribe();
    this.subscriptions = [];
    this.close();
  }

  async updateSettings(cluster: VoiceIpCluster, settings: VoiceIpProviderSnapshot): Promise<void> {
    const before = this.settings;
    this.cluster = cluster;
    this.settings = settings;
    const hasLeft = settings.status !== before?.status && settings.status !== 'ready';
    if (hasLeft || !settings.userExtension) {
      if (this.status !== 'closing' && this.status !== 'initial') this.shutDown();
      return;
    }
    if (!(await this.canRun())) return;
    // Nothing says that another extension is refused as well.
    const isNew = !!this.refusal && this.isElsewhere && !this.hasCall;
    if (this.status === 'closing' || isNew) this.status = 'initial';
    if (this.status === 'initial') {
      // The agent may be about to register.
      if (!this.agent || this.isElsewhere) await this.connect();
    } else if (this.status === 'connected' && this.isElsewhere) this.reconnect();
  }

  async connect(): Promise<void> {
    if (this.status === 'connected') return;
    if (this.hasCall) {
      this.isPostponed = true;
      return;
    }
    clearTimeout(this.nextTry);
    this.destroyAgent();
    const { host, port, userExtension: extension, status } = this.settings ?? {};
    if (!extension || status !== 'ready' || !this.auth.isAuthenticated) {
      // The next news of the exchange finds it ready to begin.
      if (this.status === 'reconnecting') this.status = 'initial';
      return;
    }
    const wait = this.isRefused ? this.refusal!.until - performance.now() : 0;
    if (wait > 0) {
      this.status = 'reconnecting';
      return this.connectIn(wait);
    }
    const turn = this.turn;
    const password = String(this.user.instant?.['idUnique'] ?? '');
    try {
      const agent = await this.voiceIp.openUserAgent(
        { host, port, extension, password },
        {
          registered: () => this.onConnect(),
          lost: (reason) => this.onClose(`socket disconnect: ${reason}`),
          refused: (status) => this.onRefused(status),
          called: (call) => this.onNewRtcSession(call),
        },
      );
      if (turn !== this.turn) return;
      this.agent = agent;
      this.registeredAs = this.extensionOf(this.settings);
      agent.start();
    } catch (error) {
      console.warn(`VoiceIpServer ${this.serverKey}`, error);
      // Its program hasn't come, and nobody can ring here until it does.
      if (turn !== this.turn || this.isStopped) return;
      this.slowDown();
      this.restart();
    }
  }

  reconnect(): void {
    if (this.status === 'reconnecting') return;
    if (this.hasCall) this.isPostponed = true;
    else this.restart();
  }

  close(): void {
    if (this.status !== 'reconnecting') this.status = 'closing';
    this.destroyAgent();
  }

  /** The call itself isn't ended. */
  closeSession(session: VoiceIpSession): void {
    session.onDestroy();
    const at = this.sessions.indexOf(session);
    if (at >= 0) this.sessions.splice(at, 1);
  }

  closeAllSessions(): void {
    for (const session of [...this.sessions]) {
      this.closeSession(session);
      this.tell('remove', session);
    }
  }

  /** Calls an extension, here or on the exchange of the `host`; `callee` says who that is. */
  call(
    target: string,
    { host, callee, ...options }: OutgoingCallOptions & { host?: string; callee?: string } = {},
  ): VoiceIpSession | undefined {
    if (!this.agent) return undefined;
    this.callee = callee;
    const call = this.agent.call(`sip:${target}@${host || this.settings.host}`, options);
    if (options.mediaStream) closeWithCall(options.mediaStream, call, this.noMicrophone);
    return this.sessions.find(({ session }) => session === call);
  }

  /** The network or the application has come or gone, or the machine has slept. */
  async follow(): Promise<void> {
    if (await this.canRun()) this.reconnect();
    else this.shutDown();
  }

  private restart(): void {
    this.status = 'reconnecting';
    this.close();
    this.connectIn(this.reconnectPeriod);
  }

  private connectIn(wait: number): void {
    clearTimeout(this.nextTry);
    this.nextTry = setTimeout(() => {
      if (!this.isStopped) void this.connect();
    }, wait);
  }

  /** Closes the telephone, once nobody speaks on it. */
  private shutDown(): void {
    if (this.hasCall) {
      this.isPostponed = true;
      return;
    }
    this.status = 'closing';
    this.close();
  }

  /** The last call is over: what had to wait for it is done, if it's still wanted. */
  private async catchUp(): Promise<void> {
    if (!this.isPostponed || this.hasCall) return;
    this.isPostponed = false;
    const { status, userExtension } = this.settings;
    const isWanted = status === 'ready' && !!userExtension && (await this.canRun());
    if (this.isStopped) return;
    if (!isWanted) this.shutDown();
    else if (this.status === 'connected' && !this.isElsewhere) return;
    else if (this.hasCall) this.isPostponed = true;
    else this.restart();
  }

  private async canRun(): Promise<boolean> {
    const [{ connected }, isActive] = await Promise.all([this.network.getStatus(), this.app.isActive]);
    return connected && isActive && this.auth.isAuthenticated && !this.isStopped;
  }

  private readonly noMicrophone = (error: unknown) => this.voiceIp.sayNoMicrophone(error);

  private onConnect(): void {
    if (this.status === 'reconnecting') this.reconnectPeriod = this.initialReconnectPeriod;
    this.refusal = undefined;
    this.status = 'connected';
    for (const session of this.sessions) session.findNewWaySoon();
    this.say(this.unsaid);
  }

  private say(acts: readonly (() => void)[]): void {
    const open = acts.filter((act) => this.unsaid.includes(act));
    if (!open.length) return;
    this.unsaid = this.unsaid.filter((act) => !open.includes(act));
    for (const act of open) act();
    void this.catchUp();
  }

  private slowDown(): void {
    const { initialReconnectPeriod, maxReconnectPeriod } = this;
    this.reconnectPeriod = Math.min(this.reconnectPeriod + initialReconnectPeriod, maxReconnectPeriod);
  }

  private onClose(reason: string): void {
    if (this.voiceIp.debug) console.log(`VoiceIpServer ${this.serverKey}`, reason);
    this.slowDown();
    // No answer can leave any more: whoever still wants to speak rings again.
    for (const session of this.ringing) session.session.terminate();
    if (this.status === 'closing') this.status = 'initial';
    else if (this.hasCall) {
      // Both sides go on hearing each other while the agent finds a new line by itself.
      this.isPostponed = true;
      this.status = 'reconnecting';
    } else this.reconnect();
  }

  private onRefused(status: number): void {
    console.warn(`VoiceIpServer ${this.serverKey}: registration refused`, status);
    const [first, later] = AFTER_REFUSAL_MS;
    const wait = this.refusal?.of === this.registeredAs ? later : first;
    this.refusal = { of: this.registeredAs, until: performance.now() + wait };
    if (this.hasCall) {
      this.isPostponed = true;
      this.status = 'reconnecting';
    } else this.restart();
  }

  private onNewRtcSession(event: NewCall): void {
    const header = (name: string) => event.request.getHeader(name) ?? undefined;
    const session = new VoiceIpSession(
      event,
      {
        serverKey: this.serverKey,
        callId: header('Call-ID'),
        linkedId: header('X-Asterisk-Linkedid'),
        uniqueId: header('X-Asterisk-Uniqueid'),
        callee: this.callee,
        isTaken: (id) => this.sessions.some((other) => other.id === id && !other.isEnded),
        isReachable: () => this.status === 'connected',
        isHeard: async () => !!(await this.agent?.isHeard()),
        noMicrophone: this.noMicrophone,
        whenReachable: (act) => {
          this.unsaid.push(act);
          setTimeout(() => this.say([act]), GIVEN_UP_AFTER_MS);
        },
      },
      this.voiceIp.debug ? console.log : undefined,
    );
    const ended = session.statusChanged.pipe(
      filter((status) => status?.type === 'ended' || status?.type === 'failed'),
      take(1),
    );
    const at = this.sessions.findIndex(({ id }) => id === session.id);
    const [former] = at < 0 ? [] : this.sessions.splice(at, 1, session);
    if (!former) this.sessions.push(session);
    ended.subscribe(() => {
      const isListed = this.sessions.includes(session);
      this.closeSession(session);
      if (isListed) this.tell('remove', session);
      void this.catchUp();
    });
    this.tell(former ? 'update' : 'add', session);
  }

  private tell(action: VoiceIpSessionChange['action'], session: VoiceIpSession): void {
    const { id: sessionId, callId, linkedId, uniqueId } = session;
    this.sessionChangedSubject.next({ action, sessionId, callId, linkedId, uniqueId });
  }

  private destroyAgent(): void {
    this.turn++;
    const { agent } = this;
    this.agent = undefined;
    try {
      agent?.stop();
    } catch (error) {
      console.warn(`VoiceIpServer ${this.serverKey}`, error);
    }
  }

  /** The agent is registered where the user's telephone was before. */
  private get isElsewhere(): boolean {
    return this.registeredAs !== this.extensionOf(this.settings);
  }

  private extensionOf({ host, userExtension }: VoiceIpProviderSnapshot): string {
    return `${userExtension}@${host}`;
  }
}
