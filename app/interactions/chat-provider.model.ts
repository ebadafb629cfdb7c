import type { ChatProviderCommand, ChatProviderEventName } from '@core/realtime/channel-contract';
import type { InteractionError } from './interaction.model';

/** What a fleet's WhatsApp or Telegram account reports; data is told apart by its members, whatever the event. */

export type { ChatProviderCommand, ChatProviderEventName };

export type ChatProviderStatus = 'disconnected' | 'pairing' | 'ready';

export interface ChatProviderSnapshot {
  status: ChatProviderStatus;
  aiEnabled: boolean;
  interactionSessions: unknown;
  /** The last that the account has reported, to be taken as if it came now. */
  lastEvent?: { event: ChatProviderEventName; data?: unknown };
}

/** The code to type on the telephone. */
export interface RequirePairingCodeEvent {
  pairingCode: string;
}
/** The picture to scan, a PNG. */
export interface RequireQrEvent {
  qr: { base64: string };
}
export interface AuthFailureEvent {
  reason: string;
  code?: InteractionError;
}
export interface CloseEventData {
  code: number;
  data: { message?: string } | null;
}
export interface NoticeEvent {
  lines: string[];
}

const has = (value: unknown, ...members: string[]) =>
  !!value && typeof value === 'object' && members.every((member) => Object.hasOwn(value, member));

export const isChatProviderSnapshot = (value: unknown): value is ChatProviderSnapshot =>
  has(value, 'status', 'aiEnabled', 'interactionSessions');
export const isRequirePairingCodeEvent = (value: unknown): value is RequirePairingCodeEvent =>
  has(value, 'pairingCode');
export const isRequireQrEvent = (value: unknown): value is RequireQrEvent => has(value, 'qr');
export const isAuthFailureEvent = (value: unknown): value is AuthFailureEvent =>
  has(value, 'reason') && !has(value, 'data');
export const isCloseEventData = (value: unknown): value is CloseEventData => has(value, 'code', 'data');
export const isNoticeEvent = (value: unknown): value is NoticeEvent => has(value, 'lines');
