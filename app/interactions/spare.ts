/*
 * Holds names, choices and type guards for the channels of a conversation. The choices pair a
 * stored value with an icon and a display text, which is either a plain name or a key of the
 * dictionary; message kinds go without an icon. The guards take an unknown value and build on
 * narrower ones, so a test for a certain call step first makes sure that there is a call event at
 * all.
 */
import type { ChatProviderEventName } from '@core/realtime/channel-contract';
import {
  isAuthFailureEvent,
  isCloseEventData,
  isNoticeEvent,
  isRequirePairingCodeEvent,
  isRequireQrEvent,
} from './chat-provider.model';
import {
  isOneOf,
  isVoiceIpCallEvent,
  QUEUE_COMMANDS,
  recordOf,
  type VoiceIpCallCenterCommand,
  type VoiceIpCallEvent,
  type VoiceIpCallRef,
  type VoiceIpQueueCommand,
} from './exchange.model';
import {
  type InteractionChannelType,
  type InteractionMessageKind,
  InteractionMode,
  type InteractionOption,
  InteractionProviderType,
} from './interaction.model';

// Nothing uses these at present.

export enum InteractionChannelName {
  WhatsAppChat = 'WhatsAppChat',
  TelegramChat = 'TelegramChat',
  ClientTroncalCall = 'ClientTroncalCall',
  ClientAppCall = 'ClientAppCall',
  FlotaAppCall = 'FlotaAppCall',
}

export enum InteractionModeName {
  Manual = 'manual',
  Assistida = 'assistida',
  Automatica = 'automatica',
}

export const interactionProviders: InteractionOption<InteractionProviderType>[] = [
  { value: InteractionProviderType.WhatsApp, display: 'WhatsApp', icon: 'assets/icon/whatsapp.svg' },
  { value: InteractionProviderType.VoiceIp, display: 'VoiceIp', icon: 'assets/icon/voiceip.svg' },
  { value: InteractionProviderType.Telegram, display: 'Telegram', icon: 'assets/icon/telegram.svg' },
];

/**
 * Unlike the providers, channels tell the ways of calling apart: one provider of calls stands
 * against three channels, 3 to 5.
 */
export const interactionChannels: InteractionOption<InteractionChannelType>[] = [
  { value: 1, display: 'WhatsApp', icon: 'assets/icon/whatsapp.svg' },
  { value: 2, display: 'Telegram', icon: 'assets/icon/telegram.svg' },
  {
    value: 3,
    display: 'interaction.channelType.clientTroncalCall',
    icon: 'assets/icon/client-troncal-call.svg',
  },
  { value: 4, display: 'interaction.channelType.clientAppCall', icon: 'assets/icon/client-app-call.svg' },
  { value: 5, display: 'interaction.channelType.flotaAppCall', icon: 'assets/icon/flota-app-call.svg' },
];

export const interactionModes: InteractionOption<InteractionMode>[] = [
  { value: InteractionMode.Manual, display: 'Manual', icon: 'assets/icon/manual.svg' },
  { value: InteractionMode.Assistida, display: 'Assistida', icon: 'assets/icon/assistida.svg' },
  { value: InteractionMode.Automatica, display: 'Automàtica', icon: 'assets/icon/automatica.svg' },
];

/**
 * The place in this list makes the value: text is 1, media 2 and buttons 8. A new kind belongs at
 * the end, as one put in between would shift the numbers of those after it.
 */
const KINDS = ['text', 'media', 'location', 'voice', 'document', 'sticker', 'poll', 'buttons'];
export const interactionMessageKinds: InteractionOption<InteractionMessageKind>[] = KINDS.map(
  (name, index) => ({ value: index + 1, display: `interaction.messageKind.${name}` }),
);

/** Queues that every exchange reserves: of those who wait, and of those whom no rule sends elsewhere. */
export const QUEUE_EN_ESPERA = 1;
export const QUEUE_BY_DEFAULT = 2;

/**
 * Typed as unknown so that includes() accepts a value of whatever type; a list of strings would
 * refuse it at compile time.
 */
const EVENTS: readonly unknown[] = [
  ...['requireAction', 'ready', 'closed', 'notice', 'authFailure', 'statusChanged', 'commandExecuted'],
];
export const isChatProviderEvent = (value: unknown): value is ChatProviderEventName => EVENTS.includes(value);

/**
 * One match is enough. The result is a plain boolean, so the caller learns that the data fits but
 * not which of the shapes it has.
 */
export const isChatProviderEventData = (value: unknown): boolean =>
  isRequirePairingCodeEvent(value) ||
  isRequireQrEvent(value) ||
  isAuthFailureEvent(value) ||
  isCloseEventData(value) ||
  isNoticeEvent(value);

/**
 * The order matters: event.type may be read only once the first guard has found a call event.
 */
export const isVoiceIpCallQueued = (value: unknown): value is VoiceIpCallEvent =>
  isVoiceIpCallEvent(value) && value.event.type === 'callQueued';
export const isVoiceIpQueueCallEvent = (value: unknown): value is VoiceIpCallEvent =>
  isVoiceIpCallEvent(value) && isOneOf(['callQueued', 'callDequeued', 'callAbandoned'], value.event.type);

/**
 * Where recordOf() yields nothing, the optional access gives undefined and the answer is false
 * instead of an error.
 */
export const isVoiceIpCallRef = (value: unknown): value is VoiceIpCallRef =>
  typeof recordOf(value)?.['callId'] === 'string';
/**
 * Besides the callId, one of the three names as text is enough. The assertion on recordOf() holds
 * because the first guard has already read a callId from it.
 */
export const isVoiceIpCallEventBase = (value: unknown): value is VoiceIpCallRef =>
  isVoiceIpCallRef(value) &&
  ['channel', 'callerId', 'callerName'].some((name) => typeof recordOf(value)![name] === 'string');

export const isVoiceIpQueueCommand = (value: unknown): value is VoiceIpQueueCommand =>
  isOneOf(QUEUE_COMMANDS, recordOf(value)?.['type']);

/**
 * Takes in whatever isVoiceIpQueueCommand() accepts and adds three types of its own. Only the type
 * is tested, not the other fields the command needs.
 */
export const isVoiceIpCallCenterCommand = (value: unknown): value is VoiceIpCallCenterCommand =>
  isVoiceIpQueueCommand(value) ||
  isOneOf(['pauseMember', 'unpauseMember', 'setAiEnabled'], recordOf(value)?.['type']);
