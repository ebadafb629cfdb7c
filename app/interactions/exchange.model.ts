import type {
  VoiceIpProviderStatus,
  VoiceIpQueueMember,
  VoiceIpQueueRef,
  VoiceIpQueueState,
} from '@core/realtime/channel-contract';
import type { InteractionMessage, InteractionSession } from './interaction.model';

/** What the telephone exchanges report, and the state that is kept of them. */

export type {
  VoiceIpCluster,
  VoiceIpFlota,
  VoiceIpGatewaySnapshot,
  VoiceIpProviderSnapshot,
  VoiceIpProviderStatus,
  VoiceIpQueueMember,
  VoiceIpQueueRef,
  VoiceIpQueueState,
  VoiceIpWaitingCall,
} from '@core/realtime/channel-contract';

/** Where and when something was observed. */
export interface VoiceIpObservation {
  gatewayKey: string;
  serverId: string;
  observedAt: number;
}

export interface VoiceIpQueueSnapshotEvent extends VoiceIpObservation {
  requestId: string;
  queues: VoiceIpQueueState[];
}
export interface VoiceIpProviderStatusEvent extends VoiceIpObservation {
  status: VoiceIpProviderStatus;
}

const RESOURCE_CHANGES = [
  'extensionStateChanged',
  'queueMemberAdded',
  'queueMemberRemoved',
  'queueMemberStateChanged',
  'queueMemberPauseChanged',
  'queueMemberPenaltyChanged',
  'queueMemberRingInUseChanged',
] as const;
/** What changed of an extension or of somebody in a queue: the new values stand beside whom they are about. */
export interface VoiceIpResourceChange extends Partial<VoiceIpQueueMember> {
  type: (typeof RESOURCE_CHANGES)[number];
  queue?: VoiceIpQueueRef;
  /** The whole of who was added. */
  member?: VoiceIpQueueMember;
}
export interface VoiceIpResourceChangedEvent extends VoiceIpObservation {
  change: VoiceIpResourceChange;
}

const CALL_EVENTS = [
  'callQueued',
  'callDequeued',
  'callAbandoned',
  'agentOfferStarted',
  'agentConnected',
  'agentConversationEnded',
  'dialStarted',
  'dialAnswered',
  'dialFailed',
  'callLegCreated',
  'callLegStateChanged',
  'callLegEnded',
  'ivrDigitReceived',
  'ivrApplicationEntered',
] as const;
export type VoiceIpCallEventType = (typeof CALL_EVENTS)[number];

export interface VoiceIpCallRef {
  callId: string;
}
/** One step of a call; which members there are depends on its type. */
export interface VoiceIpCallStep extends VoiceIpCallRef {
  type: VoiceIpCallEventType;
  channel?: string;
  callerId?: string;
  callerName?: string;
  queue?: VoiceIpQueueRef;
  position?: number;
  waitingCount?: number;
  waitSeconds?: number;
  ringSeconds?: number;
  talkSeconds?: number;
  memberKey?: string;
  memberName?: string;
  extension?: string;
  reason?: string;
  cause?: string | number;
  direction?: string;
  digit?: string;
  application?: string;
  applicationData?: string;
  context?: string;
  priority?: string | number;
}
export interface VoiceIpCallEvent extends VoiceIpObservation {
  event: VoiceIpCallStep;
}
/** As it reaches the console: with the conversation that it belongs to, and its place in it. */
export interface VoiceIpFrontendCallEvent extends VoiceIpCallEvent {
  idFlota: number;
  idCallCenter: number;
  interactionSession: InteractionSession;
  interactionMessage: InteractionMessage;
}

/** With these the call is over. */
export const CALL_ENDINGS: readonly string[] = ['callAbandoned', 'agentConversationEnded', 'callLegEnded'];

export const QUEUE_COMMANDS = [
  'createQueue',
  'deleteQueue',
  'addQueueMember',
  'removeQueueMember',
  'pauseQueueMember',
  'unpauseQueueMember',
] as const;
export interface VoiceIpQueueCommand {
  type: (typeof QUEUE_COMMANDS)[number];
  [member: string]: unknown;
}
export type VoiceIpCallCenterCommand =
  | VoiceIpQueueCommand
  | { type: 'pauseMember' | 'unpauseMember'; idCallCenter: number; extension: string }
  | { type: 'setAiEnabled'; idCallCenter: number; enabled: boolean };

// Whether a value that came from outside is what it should be. None of these ever throws.

type Members = Record<string, unknown>;
export const recordOf = (value: unknown): Members | undefined =>
  value && typeof value === 'object' && !Array.isArray(value) ? (value as Members) : undefined;
const isText = (value: unknown) => typeof value === 'string' && value !== '';
export const isOneOf = (names: readonly string[], value: unknown) => names.includes(value as string);

function observed(value: unknown): Members | undefined {
  const event = recordOf(value);
  return event && isText(event['serverId']) && Number.isFinite(event['observedAt']) ? event : undefined;
}

export function isVoiceIpQueueSnapshotEvent(value: unknown): value is VoiceIpQueueSnapshotEvent {
  const event = observed(value);
  return !!event && isText(event['requestId']) && Array.isArray(event['queues']);
}

export const isVoiceIpResourceChangedEvent = (value: unknown): value is VoiceIpResourceChangedEvent =>
  isOneOf(RESOURCE_CHANGES, recordOf(observed(value)?.['change'])?.['type']);

export function isVoiceIpProviderStatusEvent(value: unknown): value is VoiceIpProviderStatusEvent {
  const status = observed(value)?.['status'];
  return isOneOf(['connecting', 'ready', 'reconnecting', 'disconnected'], String(status ?? ''));
}

export function isVoiceIpCallEvent(value: unknown): value is VoiceIpCallEvent {
  const event = recordOf(observed(value)?.['event']);
  return !!event && isText(event['callId']) && isOneOf(CALL_EVENTS, event['type']);
}

export function isVoiceIpFrontendCallEvent(value: unknown): value is VoiceIpFrontendCallEvent {
  if (!isVoiceIpCallEvent(value)) return false;
  const { idFlota, idCallCenter } = value as Partial<VoiceIpFrontendCallEvent>;
  const isPlaced = typeof idFlota === 'number' && typeof idCallCenter === 'number';
  return isPlaced && Object.hasOwn(value, 'interactionSession') && Object.hasOwn(value, 'interactionMessage');
}
