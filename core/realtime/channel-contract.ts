/**
 * The real-time channel's events, as the console and its back-end stand-in agree on them. Plain types:
 * both sides hand `ServerToClientEvents` and `ClientToServerEvents` to their typed sockets.
 */

/** Presented when the socket opens; the server takes the session from `apiToken`. */
export interface ChannelHandshake {
  apiToken: string;
  idreg: number;
  idAbstractRole: number;
}

export type ChannelRow = { idreg: number } & Record<string, unknown>;

/** Rows that changed on the server. A negative `idreg` marks a deleted row whose key is the absolute value. */
export interface RowAction<Row = ChannelRow> {
  action: string;
  entity: string;
  data: Row | Row[];
  notifications?: NotifiedUser[];
  /** More may have changed than anybody can name: whoever shows rows of the entity reads them again. */
  isIncomplete?: boolean;
}

export interface NotificationType {
  idreg?: number;
  idLocalize: number;
  description: string;
  interpolateParams?: unknown;
  localize: { idreg?: number; path: string; key: string };
}

interface NotificationRecord {
  idreg: number;
  idNotificationType: number;
  /** JSON text on the wire. */
  data: string | Record<string, unknown> | null;
  created: string;
  idServicio?: number | null;
  idPrestacion?: number | null;
  idProveedor?: number | null;
  idConductor?: number | null;
  notificationType?: NotificationType;
}

export interface Notified {
  idreg: number;
  idNotification: number;
  action: string;
  mandatory: boolean | 0 | 1;
  /** 1 informative, 2 may be acted upon, 3 must be acted upon. */
  needToSolve: 1 | 2 | 3;
  idAttended: number | null;
  attended: string | null;
  notification: NotificationRecord;
}

/** One notification as delivered to one user. */
export interface NotifiedUser {
  idreg: number;
  idUser: number;
  idNotified: number;
  title?: string;
  notified: Notified;
}

export interface ChannelPosition {
  lat: number;
  lng: number;
}

export interface ChannelDriverState {
  fueraServicio: boolean | 0 | 1;
  fueraTurno: boolean | 0 | 1;
  /** 0 not available, 1 available, 2 pending, 3 busy. */
  disponible: number;
}

interface ChannelDeviceState {
  dispositivoConectado: boolean;
  luzEncendida: boolean;
}

export interface TrackingNotified {
  idProveedor: number;
  location?: ChannelPosition;
  estado?: ChannelDriverState;
  background?: boolean;
  dispositivo?: ChannelDeviceState;
  zonas?: { idZona: number; horaEntrada: string; horaActualizacion: string }[];
  occurredAt?: string;
}

export interface TrackingSample {
  sampleId: string;
  occurredAt: string;
  idProveedor: number;
  idVehiculo: number;
  estado: ChannelDriverState;
  dispositivo: ChannelDeviceState;
  location: ChannelPosition;
  background: boolean;
}

export interface RedButtonPressedPayload {
  eventId: string;
  occurredAt: string;
  idProveedor: number;
  idVehiculo: number;
  location?: ChannelPosition;
  background: false;
  source?: 'autocab';
}

export interface RedButtonPressedAlert extends Partial<Omit<RedButtonPressedPayload, 'idProveedor'>> {
  idProveedor: number;
  active: boolean;
}

/** POST `auditoria`: what the channel could not carry, in both directions. */
export interface AuditRequest {
  lastAuditTime: string;
  tracking: readonly object[];
  /** All trips, those with these keys, or none. */
  auditServicios: boolean | readonly number[];
}

export interface AuditAnswer {
  servicios?: ChannelRow[];
  notifiedUsers?: NotifiedUser[];
}

/** The server's reply to an event that expects one: `success` or `failed`, never both. */
export interface SocketAckAnswer<Result = unknown> {
  success?: Result;
  failed?: { message: string; code: number; data?: unknown };
}

export type SocketAck<Result = unknown> = (answer: SocketAckAnswer<Result>) => void;

/** Chat and voice records that pass through the channel unread; their features know them in full. */
export type ChannelInteractionMessage = { idreg?: number; idInteractionSession?: number } & Record<
  string,
  unknown
>;

export interface ChatProviderCommand {
  type: 'getProviderSnapshot' | 'start' | 'startWithCredentials' | 'stop' | 'setAiEnabled';
  [member: string]: unknown;
}

export type ChatProviderEventName =
  'requireAction' | 'ready' | 'closed' | 'notice' | 'authFailure' | 'statusChanged' | 'commandExecuted';

export interface VoiceIpQueueRef {
  number?: string;
  name?: string;
}

export interface VoiceIpQueueMember {
  memberKey: string;
  extension: string;
  name?: string;
  /** "idle", "paused", "busy", "unavailable" or "unknown". */
  presence?: string;
  deviceState?: string;
  paused?: boolean;
  inCall?: boolean;
  callsTaken?: number;
  callsMissed?: number;
  callsRescued?: number;
  lastCallAt?: number | string | null;
  lastPauseAt?: number | string | null;
  activeSince?: number | string | null;
  abstractRoleCode?: string;
  [member: string]: unknown;
}

export interface VoiceIpWaitingCall {
  callId: string;
  position?: number;
  callerId?: string;
  callerName?: string;
  [member: string]: unknown;
}

export interface VoiceIpQueueState {
  queue: VoiceIpQueueRef;
  metrics: { waitingCount: number; completedCount: number; abandonedCount: number };
  waitingCalls: VoiceIpWaitingCall[];
  members: VoiceIpQueueMember[];
}

export type VoiceIpProviderStatus = 'connecting' | 'ready' | 'reconnecting' | 'disconnected';

/** One exchange server. */
export interface VoiceIpProviderSnapshot {
  serverId: string;
  status: VoiceIpProviderStatus;
  host: string;
  port: number;
  /** The signed-in user's; empty when there is none on this server. */
  userExtension?: string | number | null;
  queues: VoiceIpQueueState[];
}

export interface VoiceIpFlota {
  idreg: number;
  /** The telephone numbers that reach this fleet. */
  inboundNumbers?: string[];
}
export interface VoiceIpCluster {
  clusterId: string;
  primaryServerId?: string;
  callCenters?: { idreg: number; aiEnabled?: boolean; flotas?: VoiceIpFlota[] }[];
}

/** A gateway to telephone exchanges, with everything that the console knows of them. */
export interface VoiceIpGatewaySnapshot {
  gatewayKey: string;
  /** Anything but "connected" retires its servers. */
  status: string;
  cluster: VoiceIpCluster;
  providers: Record<string, VoiceIpProviderSnapshot>;
}

export interface VoiceIpProviderPayload {
  gatewayKey: string;
  serverId: string;
  observedAt: number;
  [member: string]: unknown;
}

export interface VoiceIpCallCenterCommand {
  type: string;
  [member: string]: unknown;
}

export interface VoiceIpOwner {
  ownerId: number;
  kind: 'user' | 'flota' | 'referidos';
}

/** The telephone of an owner, or the owner of a telephone. */
export interface VoiceIpExtension {
  host?: string;
  extension?: string;
  /** Only who is "idle" is called. */
  state?: string;
  kind?: VoiceIpOwner['kind'];
  ownerId?: number;
}

export interface VoiceIpUnresolvedResourceAlert {
  number?: string | number;
  name?: string;
  serverId: string;
  clusterId: string;
}

export interface WalkieSubscriptorPayload {
  idreg: number;
  nombre: string;
  apellidos: string;
  idAbstractRole: number;
  idRole: number;
  idFlota?: number | null;
  flotaNombre?: string;
}

export interface WalkieAudioPayload {
  audio: unknown;
  idUser?: number;
  idFlota?: number;
}

export interface ServerToClientEvents {
  /** The server has accepted the signed-in user on a first connection, and tells what its clock shows. */
  userLogged: (time?: string) => void;
  /** The same, after a connection that this session had before. */
  reconnectedSecurly: (time?: string) => void;
  rowAction: (rowAction: RowAction, ack?: () => void) => void;
  notifiedUsers: (notifiedUsers: NotifiedUser[]) => void;
  checkAppMantinance: () => void;
  conductorConnected: (idUser: number) => void;
  conductorDisconnected: (idUser: number) => void;
  conductorCambioEstado: (change: { estado: ChannelDriverState }) => void;
  conductorCambioDeTurno: (change: { fueraTurno: boolean | 0 | 1 }) => void;
  trackingNotified: (sample: TrackingNotified) => void;
  redButtonAlertChanged: (alert: RedButtonPressedAlert) => void;
  userWalkieConnected: (value: unknown) => void;
  userWalkieDisconnected: (value: unknown) => void;
  walkieUserList: (users: WalkieSubscriptorPayload[]) => void;
  walkieReceiveAudio: (clip: WalkieAudioPayload) => void;
  empresaAppChanged: (empresa: ChannelRow) => void;
  chatProviderEvent: (
    providerType: number,
    idFlota: number,
    event: ChatProviderEventName,
    data: unknown,
  ) => void;
  chatMessageReceived: (
    message: ChannelInteractionMessage,
    ack?: (answer: { success: true }) => void,
  ) => void;
  voiceIpGatewaySnapshot: (snapshot: VoiceIpGatewaySnapshot) => void;
  voiceIpQueueSnapshot: (event: VoiceIpProviderPayload) => void;
  voiceIpProviderStatusChanged: (event: VoiceIpProviderPayload) => void;
  voiceIpResourceChanged: (event: VoiceIpProviderPayload) => void;
  voiceIpCallEvent: (event: VoiceIpProviderPayload) => void;
  voiceIpUnresolvedResourceAlert: (alert: VoiceIpUnresolvedResourceAlert) => void;
}

export interface ClientToServerEvents {
  /** Join and leave the room of an entity's row changes, by its plural name; answered once it is done. */
  subscribeRowAction: (entity: string, ack?: SocketAck) => void;
  unsubscribeRowAction: (entity: string) => void;
  /** A driver's id, or null for the whole visible fleet. */
  subscribeTracking: (idProveedor: number | null, ack?: SocketAck<TrackingNotified[]>) => void;
  unsubscribeTracking: (idProveedor: number | null) => void;
  trackingChanged: (sample: TrackingSample) => void;
  redButtonPressed: (payload: RedButtonPressedPayload) => void;
  subscribeChatMessages: () => void;
  unsubscribeChatMessages: () => void;
  sendChatMessage: (message: ChannelInteractionMessage, ack: SocketAck<ChannelInteractionMessage>) => void;
  sendChatProviderCommand: (
    providerType: number,
    idFlota: number,
    command: ChatProviderCommand,
    ack: SocketAck,
  ) => void;
  subscribeVoiceIpMessages: () => void;
  unsubscribeVoiceIpMessages: () => void;
  resolveVoiceIpExtension: (
    owner: VoiceIpOwner | Record<string, unknown>,
    ack: SocketAck<VoiceIpExtension>,
  ) => void;
  voiceIpProviderCommand: (command: VoiceIpCallCenterCommand, ack: SocketAck) => void;
  deleteVoiceIpUserExtension: (idUser: number) => void;
  subscribeWalkie: (activateFlota: boolean, activateSuper: boolean) => void;
  unsubscribeWalkie: () => void;
  walkieSendAudio: (clip: WalkieAudioPayload) => void;
}

export type ServerEventName = keyof ServerToClientEvents;
export type ClientEventName = keyof ClientToServerEvents;
