import { inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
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
  VoiceIpGatewayPayload,
  VoiceIpOwner,
  VoiceIpProviderPayload,
  VoiceIpUnresolvedResourceAlert,
  WalkieAudioPayload,
  WalkieSubscriptorPayload,
} from './channel-contract';
import type { ChannelSocket } from './channel-socket';
import { nextMove } from './connection-rules';

export interface ChatProviderEventMessage {
  providerType: number;
  idFlota: number;
  event: ChatProviderEventName;
  data: unknown;
}

export interface ChatMessageReceived {
  message: ChannelInteractionMessage;
  /** The stored form of a message that this console sent. */
  isCallback: boolean;
}

const CHAT_TIMEOUT = 20_000;
/** `InteractionError` of a message that got no answer. */
const TIMEOUT = 8;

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
  readonly voiceIpGatewaySnapshot = new Subject<VoiceIpGatewayPayload>();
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
      ack({ success: true });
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

  get someInteractionActiveComponent(): boolean {
    return INTERACTION_SCREENS.some((selector) => this.isOpen(selector));
  }

  private isOpen(selector: string): boolean {
    return !!this.activeComponents.find(selector);
  }

  // Drivers on the road

  /** Follows a driver, or with null the whole visible fleet; the callback gets what is known at once. */
  subscribeTracking(key: number | null, callback?: (samples: TrackingNotified[]) => void): void {
    this.socket?.emit('subscribeTracking', key, ({ success }) =>
      callback?.(Array.isArray(success) ? success : []),
    );
  }

  unsubscribeTracking(key: number | null): void {
    this.socket?.emit('unsubscribeTracking', key);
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
    if (this.someInteractionActiveComponent) this.socket?.emit('subscribeChatMessages');
  }
  unsubscribeChatMessages(): void {
    if (!this.someInteractionActiveComponent) this.socket?.emit('unsubscribeChatMessages');
  }
  subscribeVoiceIpMessages(): void {
    if (this.someInteractionActiveComponent) this.socket?.emit('subscribeVoiceIpMessages');
  }
  unsubscribeVoiceIpMessages(): void {
    if (!this.someInteractionActiveComponent) this.socket?.emit('unsubscribeVoiceIpMessages');
  }

  async sendChatMessage(
    message: ChannelInteractionMessage,
    callback: SocketAck<ChannelInteractionMessage>,
  ): Promise<void> {
    const { idInteractionSession } = message;
    const answer = await this.ask<ChannelInteractionMessage>('sendChatMessage', [message], {
      timeoutMs: CHAT_TIMEOUT,
      fallback: {
        failed: {
          message: "S'ha superat el temps d'espera enviant el missatge. Torneu-ho a provar.",
          code: TIMEOUT,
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
    this.socket?.emit('sendChatProviderCommand', providerType, idFlota, command, this.inZone(callback));
  }

  sendVoiceIpCommand(command: VoiceIpCallCenterCommand, callback: SocketAck): void {
    this.socket?.emit('voiceIpProviderCommand', command, this.inZone(callback));
  }

  /** The telephone of a person or a fleet; an empty record when there is none, or no answer in time. */
  resolveVoiceIpExtension(
    owner: number | ChannelRow,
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

  subscribeWalkie(activateFlota: boolean, activateSuper: boolean): void {
    this.socket?.emit('subscribeWalkie', activateFlota, activateSuper);
  }
  unsubscribeWalkie(): void {
    this.socket?.emit('unsubscribeWalkie');
  }
  startAudioTransmission(clip: WalkieAudioPayload): void {
    this.socket?.emit('walkieSendAudio', clip);
  }

  private ask<Result>(
    event: ClientEventName,
    args: readonly unknown[],
    options: { timeoutMs: number; fallback: SocketAckAnswer<Result> },
  ): Promise<SocketAckAnswer<Result>> {
    return this.emitWithSingleResolution(event, args, { ...options, requireConnected: false });
  }

  private inZone(callback: SocketAck): SocketAck {
    return (answer) => this.zone.run(() => callback(answer));
  }
}
