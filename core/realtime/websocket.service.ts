import { inject, Injectable } from '@angular/core';
import { filter, Observable, Subject } from 'rxjs';
import { ActiveComponentsService } from '../base/active-components.service';
import { ConsoleService } from '../base/console.service';
import type { AppState } from '../plugins/app.plugin';
import { DevicePlugin } from '../plugins/device.plugin';
import { AbstractWebsocketService } from './abstract-websocket.service';
import type {
  ChannelDriverState,
  ChannelInteractionMessage,
  ChannelRow,
  ChatProviderCommand,
  ChatProviderEventName,
  ClientEventName,
  RedButtonPressedAlert,
  RedButtonPressedPayload,
  SocketAck,
  SocketAckAnswer,
  TrackingNotified,
  TrackingSample,
  VoiceIpCallCenterCommand,
  VoiceIpExtension,
  VoiceIpGatewaySnapshot,
  VoiceIpOwner,
  VoiceIpProviderPayload,
  VoiceIpUnresolvedResourceAlert,
  WalkieAudioPayload,
  WalkieSubscriptorPayload,
} from './channel-contract';
import type { ChannelSocket } from './channel-socket';
import { nextMove } from './connection-rules';
import { perFrame } from './per-frame';
import type { Topic } from './rooms';

export interface ChatProviderEventMessage {
  providerType: number;
  idFlota: number;
  event: ChatProviderEventName;
  data: unknown;
}

interface ChatMessageReceived {
  message: ChannelInteractionMessage;
  /** The stored form of a message that this console sent. */
  isCallback: boolean;
}

const TRACKING: Topic = { join: 'subscribeTracking', leave: 'unsubscribeTracking', isAnswered: true };
const CHAT: Topic = { join: 'subscribeChatMessages', leave: 'unsubscribeChatMessages' };
const VOICE: Topic = { join: 'subscribeVoiceIpMessages', leave: 'unsubscribeVoiceIpMessages' };
const WALKIE: Topic = { join: 'subscribeWalkie', leave: 'unsubscribeWalkie' };

const CHAT_TIMEOUT_MS = 20_000;
const COMMAND_TIMEOUT_MS = 30_000;
/** `InteractionError` of a message that got no answer. */
const NO_ANSWER = 8;

const INTERACTION_SCREENS = ['app-interaction-sessions', 'app-interaction-messages'];
const COMPANY_SCREENS = ['app-empresas-list', 'app-empresa-cliente-detail', 'app-empresa-proveedor-detail'];

const SCREENS: Readonly<Record<string, readonly string[]>> = {
  servicios: ['app-servicios-list', 'app-servicio-detail', 'app-solicitudes-rapidas'],
  empresas: COMPANY_SCREENS,
  empresasCliente: COMPANY_SCREENS,
  empresasProveedor: COMPANY_SCREENS,
  presupuestos: ['app-presupuestos-list', 'app-presupuesto-detail'],
  interactionSessions: INTERACTION_SCREENS,
  interactionMessages: INTERACTION_SCREENS,
  zona: ['app-zonas-list'],
  zonas: ['app-zonas-list'],
};

/** Every event of the server on a subject of its own, and whatever the console has to tell the server. */
@Injectable({ providedIn: 'root' })
export class WebsocketService extends AbstractWebsocketService {
  readonly activeComponents = inject(ActiveComponentsService);
  readonly device = inject(DevicePlugin);
  readonly console = inject(ConsoleService);

  readonly checkAppMantinanceSubject = new Subject<void>();
  /** A driver's user id. */
  readonly conductorConnectedSubject = new Subject<number>();
  readonly conductorDisconnectedSubject = new Subject<number>();
  readonly conductorCambioEstadoSubject = new Subject<{ estado: ChannelDriverState }>();
  readonly conductorCambioDeTurnoSubject = new Subject<{ fueraTurno: boolean | 0 | 1 }>();
  /** Comes outside the zone, several times a second: who listens draws what it changes by itself. */
  readonly trackingNotifiedSubject = new Subject<TrackingNotified>();
  readonly redButtonAlertChanged = new Subject<RedButtonPressedAlert>();
  readonly userWalkieConnected = new Subject<unknown>();
  readonly userWalkieDisconnected = new Subject<unknown>();
  readonly userWalkieListSubject = new Subject<WalkieSubscriptorPayload[]>();
  readonly audioStreamSubject = new Subject<WalkieAudioPayload>();
  readonly empresaAppChanged = new Subject<ChannelRow>();
  readonly chatProviderEventSubject = new Subject<ChatProviderEventMessage>();
  readonly chatMessagesReceivedSubject = new Subject<ChatMessageReceived>();
  readonly voiceIpGatewaySnapshot = new Subject<VoiceIpGatewaySnapshot>();
  /** Queues, states and resources of the telephone servers, told apart by their members. */
  readonly voiceIpProviderEventSubject = new Subject<VoiceIpProviderPayload>();
  readonly voiceIpCallEventSubject = new Subject<VoiceIpProviderPayload>();
  /** Trips that another user changes while they are being booked. */
  readonly serviciosSubject = new Subject<ChannelRow>();

  async onAppStateChanged({ isActive }: AppState): Promise<void> {
    const [{ connected }, isAndroid] = await Promise.all([this.network.getStatus(), this.device.isAndroid]);
    const isAuthenticated = this.auth.isAdmitted;
    if (this.debug) {
      const { status, socket } = this;
      const ts = new Date().toISOString();
      const state = { isActive, networkConnected: connected, isAuthenticated, socketId: socket?.id, status };
      this.console.log(JSON.stringify({ event: 'ws_app_state_changed', ts, ...state }));
    }
    const isOpen = this.hasActiveConnectionOrAttempt;
    const move = nextMove({ isAuthenticated, hasNetwork: connected, isActive, isAndroid, isOpen });
    if (move === 'close') return this.close();
    if (move === 'stay') return;
    if (isAndroid) this.status = 'reconnecting';
    await this.reconnect();
  }

  protected override listen(socket: ChannelSocket): void {
    super.listen(socket);
    socket.on('checkAppMantinance', () => this.publish(this.checkAppMantinanceSubject, undefined));
    socket.on('conductorConnected', (idUser) => this.publish(this.conductorConnectedSubject, idUser));
    socket.on('conductorDisconnected', (idUser) => this.publish(this.conductorDisconnectedSubject, idUser));
    socket.on('conductorCambioEstado', (change) => this.publish(this.conductorCambioEstadoSubject, change));
    socket.on('conductorCambioDeTurno', (change) => this.publish(this.conductorCambioDeTurnoSubject, change));
    socket.on('trackingNotified', (sample) => this.trackingNotifiedSubject.next(sample));
    socket.on('redButtonAlertChanged', (alert) => this.publish(this.redButtonAlertChanged, alert));
    socket.on('userWalkieConnected', (value) => this.publish(this.userWalkieConnected, value));
    socket.on('userWalkieDisconnected', (value) => this.publish(this.userWalkieDisconnected, value));
    socket.on('walkieUserList', (users) => this.publish(this.userWalkieListSubject, users));
    socket.on('walkieReceiveAudio', (clip) => this.publish(this.audioStreamSubject, clip));
    socket.on('empresaAppChanged', (empresa) => {
      this.empresaApp = empresa;
      this.publish(this.empresaAppChanged, empresa);
    });
    socket.on('chatProviderEvent', (providerType, idFlota, event, data) =>
      this.publish(this.chatProviderEventSubject, { providerType, idFlota, event, data }),
    );
    socket.on('chatMessageReceived', (message, ack) => {
      ack?.({ success: true });
      this.publish(this.chatMessagesReceivedSubject, { message, isCallback: false });
    });
    socket.on('voiceIpGatewaySnapshot', (snapshot) => this.publish(this.voiceIpGatewaySnapshot, snapshot));
    for (const event of [
      'voiceIpQueueSnapshot',
      'voiceIpProviderStatusChanged',
      'voiceIpResourceChanged',
    ] as const) {
      socket.on(event, (change) => this.publish(this.voiceIpProviderEventSubject, change));
    }
    socket.on('voiceIpCallEvent', (event) => this.publish(this.voiceIpCallEventSubject, event));
    socket.on('voiceIpUnresolvedResourceAlert', (alert) =>
      this.zone.run(() => this.showVoiceIpUnresolvedResourceAlert(alert)),
    );
  }

  get someInteractionActiveComponent(): boolean {
    return INTERACTION_SCREENS.some((selector) => this.isOpen(selector));
  }

  private isOpen(selector: string): boolean {
    return !!this.activeComponents.find(selector);
  }

  // Drivers on the road

  /**
   * Where and how a driver is, or with null the whole visible fleet: first what is known, then the changes of each
   * frame together, one sample for each driver. Outside the zone, like `trackingNotifiedSubject`.
   */
  tracking(key: number | null): Observable<TrackingNotified[]> {
    return new Observable((subscriber) => {
      const samples = this.trackingNotifiedSubject.pipe(
        filter(({ idProveedor }) => key === null || idProveedor === key),
      );
      subscriber.add(perFrame(samples, ({ idProveedor }) => idProveedor, mergeSamples).subscribe(subscriber));
      subscriber.add(this.subscribeTracking(key, (known) => subscriber.next(known)));
    });
  }

  /**
   * Follows a driver, or with null the whole visible fleet; counted for each key. The callback gets what is known: now,
   * and after every reconnection. Answers how to stop, as `unsubscribeTracking` does.
   */
  subscribeTracking(key: number | null, callback?: (samples: TrackingNotified[]) => void): () => void {
    if (!callback) return this.rooms.follow(TRACKING, [key]);
    return this.rooms.follow(TRACKING, [key], (answer) => {
      const { success } = (answer ?? {}) as SocketAckAnswer<TrackingNotified[]>;
      callback(Array.isArray(success) ? success : []);
    });
  }

  unsubscribeTracking(key: number | null): void {
    this.rooms.leave(TRACKING, [key]);
  }

  emitTrackingData(sample: TrackingSample): void {
    if (this.socket?.connected) this.socket.volatile.emit('trackingChanged', sample);
    else this.sayUnsent();
  }

  emitRedButtonPressed(payload: RedButtonPressedPayload): void {
    if (this.socket?.connected) this.socket.emit('redButtonPressed', payload);
    else this.sayUnsent();
  }

  private sayUnsent() {
    if (this.debug) this.console.log('No socket connected!!!');
  }

  // Conversations

  subscribeChatMessages(): void {
    this.followConversations(CHAT);
  }
  unsubscribeChatMessages(): void {
    this.followConversations(CHAT);
  }
  subscribeVoiceIpMessages(): void {
    this.followConversations(VOICE);
  }
  unsubscribeVoiceIpMessages(): void {
    this.followConversations(VOICE);
  }

  /** One room for all screens of the kind, for as long as one of them is open. */
  private followConversations(topic: Topic) {
    const isWanted = this.someInteractionActiveComponent;
    if (isWanted === this.rooms.has(topic)) return;
    if (isWanted) this.rooms.follow(topic);
    else this.rooms.leave(topic);
  }

  async sendChatMessage(
    message: ChannelInteractionMessage,
    callback: SocketAck<ChannelInteractionMessage>,
  ): Promise<void> {
    const { idInteractionSession } = message;
    const answer = await this.ask<ChannelInteractionMessage>('sendChatMessage', [message], {
      timeoutMs: CHAT_TIMEOUT_MS,
      fallback: {
        failed: {
          message: "S'ha superat el temps d'espera enviant el missatge. Torneu-ho a provar.",
          code: NO_ANSWER,
          data: { idInteractionSession },
        },
      },
    });
    callback(answer);
    const { success } = answer;
    if (success) this.publish(this.chatMessagesReceivedSubject, { message: success, isCallback: true });
  }

  sendChatProviderCommand(
    providerType: number,
    idFlota: number,
    command: ChatProviderCommand,
    callback: SocketAck,
  ): void {
    void this.command('sendChatProviderCommand', [providerType, idFlota, command], callback);
  }

  sendVoiceIpCommand(command: VoiceIpCallCenterCommand, callback: SocketAck): void {
    void this.command('voiceIpProviderCommand', [command], callback);
  }

  /** The telephone of a person or a fleet; an empty record when there is none, or no answer in time. */
  resolveVoiceIpExtension(
    owner: number | Record<string, unknown>,
    kind?: VoiceIpOwner['kind'],
  ): Promise<VoiceIpExtension> {
    const asked = typeof owner === 'number' ? { ownerId: owner, kind } : owner;
    return this.emitWithSingleResolution<VoiceIpExtension>('resolveVoiceIpExtension', [asked], {
      fallback: {},
      mapResponse: ({ success }) => success ?? {},
    });
  }

  /** Says that a queue of the telephone server belongs to nobody, so its calls reach nobody. */
  showVoiceIpUnresolvedResourceAlert(alert: VoiceIpUnresolvedResourceAlert): void {
    const { number, name, serverId, clusterId } = alert;
    const queue = number ? `#${number}${name ? ` (${name})` : ''}` : name || 'sense identificador';
    void this.showToast({
      header: 'Configuració de veu incompleta',
      icon: 'warning-outline',
      duration: 12_000,
      message:
        `La cua ${queue} del servidor ${serverId} no es pot associar a cap flota ni ` +
        `call center. Reviseu el nom de la cua i la topologia del clúster ${clusterId}.`,
    });
  }

  // Walkie-talkie

  /** Whom to hear and be heard by; a new choice takes the place of the former. */
  subscribeWalkie(activateFlota: boolean, activateSuper: boolean): void {
    this.unsubscribeWalkie();
    this.rooms.follow(WALKIE, [activateFlota, activateSuper]);
  }
  unsubscribeWalkie(): void {
    for (const choice of this.rooms.argsOf(WALKIE)) this.rooms.leave(WALKIE, choice);
  }
  /** Answers whether it was sent: words that come minutes later mislead. */
  startAudioTransmission(clip: WalkieAudioPayload): boolean {
    return this.tell('walkieSendAudio', [clip]);
  }

  private ask<Result>(
    event: ClientEventName,
    args: readonly unknown[],
    options: { timeoutMs: number; fallback: SocketAckAnswer<Result> },
  ): Promise<SocketAckAnswer<Result>> {
    return this.emitWithSingleResolution(event, args, { ...options, requireConnected: false });
  }

  /** An order that can't go out now is refused: it must not be carried out when nobody expects it any more. */
  private async command(
    event: ClientEventName,
    args: readonly unknown[],
    callback: SocketAck,
  ): Promise<void> {
    const failed = { message: this.translate.instant('api.noAnswer'), code: NO_ANSWER };
    const answer = await this.emitWithSingleResolution<SocketAckAnswer, SocketAckAnswer>(event, args, {
      timeoutMs: COMMAND_TIMEOUT_MS,
      fallback: { failed },
    });
    this.zone.run(() => callback(answer));
  }

  // Nothing uses this at present.

  /** Whether a screen that shows the entity is open. */
  someActiveComponents(entity: string): boolean {
    if (Object.hasOwn(SCREENS, entity)) return SCREENS[entity].some((selector) => this.isOpen(selector));
    void this.showAlert({
      header: 'common.Atencion',
      message:
        `No s'ha implementat la verificació de components actius de l'entitat '${entity}' al servei ` +
        `'WebsocketService' dins la funció 'someActiveComponents(entity: string)'.`,
    });
    this.console.error(`No s'ha implementat la verificació de components actius de l'entitat '${entity}'.`);
    return false;
  }
}

/** A sample tells what it knows: a state and the position right after it come one by one. */
const mergeSamples = (before: TrackingNotified, sample: TrackingNotified) => ({ ...before, ...sample });
